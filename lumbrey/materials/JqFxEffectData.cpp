/*
 * Lists the keys by which effect descriptions and their sounds are read, one table for each type,
 * built on first use and then shared. The sound type also cleans its file path once it has been
 * read.
 */
#include "lumbrey/materials/JqFxEffectData.h"

#include "lumbrey/materials/InnerPath.h"
#include "lumbrey/records/Fields.h"

const lumbrey::Fields& JqFxEffectDataSound::fields() const {
    using M = JqFxEffectDataSound;
    static const lumbrey::Fields fields{
        {"end_time", &M::end_time}, {"start_time", &M::start_time},
        {"start", &M::start},       {"volume", &M::volume},
        {"mode", &M::mode},         {"file", &M::file},
    };
    return fields;
}

void JqFxEffectDataSound::didReadJson() {
    // Works on the value file already holds, so it must run after the fields are filled.
    // "/snd/./a.mp3" becomes "snd/a.mp3", while "snd/../../a.mp3" climbs out and becomes empty.
    lumbrey::keepInside(file);
}

const lumbrey::Fields& JqFxEffectParserData::fields() const {
    using M = JqFxEffectParserData;
    static const lumbrey::Fields fields{
        {"duration", &M::duration},
        {"sounds", &M::sounds},
    };
    return fields;
}

const lumbrey::Fields& JqFxEffecLocalParserData::fields() const {
    using M = JqFxEffecLocalParserData;
    // Names duration and sounds itself, like the shorter table above; a key added there doesn't
    // appear here.
    static const lumbrey::Fields fields{
        {"duration", &M::duration}, {"sounds", &M::sounds},         {"isGravity", &M::isGravity},
        {"type", &M::type},         {"scale", &M::scale},           {"width", &M::width},
        {"height", &M::height},     {"editorTime", &M::editorTime}, {"gravity", &M::gravity},
    };
    return fields;
}

const lumbrey::Fields& JqFxEffectSubtitleParserData::fields() const {
    using M = JqFxEffectSubtitleParserData;
    // Has no sounds or type, unlike the local table, but adds the text's size, alignment,
    // direction and font.
    static const lumbrey::Fields fields{
        {"duration", &M::duration},     {"textHeight", &M::textHeight},
        {"textWidth", &M::textWidth},   {"isGravity", &M::isGravity},
        {"textAlign", &M::textAlign},   {"scale", &M::scale},
        {"width", &M::width},           {"height", &M::height},
        {"editorTime", &M::editorTime}, {"gravity", &M::gravity},
        {"isVertical", &M::isVertical}, {"font_id", &M::font_id},
    };
    return fields;
}
