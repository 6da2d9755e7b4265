/*
 * Ties the keys of a narrated slide show's description to the members of its models. Each fields()
 * returns a table of key names and member pointers, through which sentences nest in the show and
 * sub-sentences in a sentence.
 */
#include "lumbrey/materials/JqAIImageModel.h"

#include "lumbrey/records/Fields.h"

const lumbrey::Fields& JqSubSentenceModel::fields() const {
    using M = JqSubSentenceModel;
    // Built on the first call and shared by all instances, which works because member pointers
    // name no particular object.
    static const lumbrey::Fields fields{{"sub_text", &M::sub_text}, {"sub_range", &M::sub_range}};
    return fields;
}

const lumbrey::Fields& JqSentenceModel::fields() const {
    using M = JqSentenceModel;
    static const lumbrey::Fields fields{
        {"index", &M::index},
        {"text", &M::text},
        {"image", &M::image},
        {"image_dur", &M::image_dur},
        {"sub_sentences", &M::sub_sentences},
    };
    return fields;
}

const lumbrey::Fields& JqAIImageModel::fields() const {
    using M = JqAIImageModel;
    static const lumbrey::Fields fields{{"speech", &M::speech}, {"sentences", &M::sentences}};
    return fields;
}

const lumbrey::Fields& JqAiAtuoVideoTextModel::fields() const {
    using M = JqAiAtuoVideoTextModel;
    static const lumbrey::Fields fields{
        {"preText", &M::preText},
        {"text", &M::text},
        {"start", &M::start},
        {"duration", &M::duration},
    };
    return fields;
}
