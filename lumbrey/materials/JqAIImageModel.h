#pragma once

#include <string>
#include <vector>

#include "lumbrey/records/JqBaseModel.h"

// The description of a narrated slide show. Times are milliseconds.

// A spoken part of a sentence.
struct LUMBREY_API JqSubSentenceModel : JqBaseModel {
    std::string sub_text;
    std::vector<double> sub_range;  // from the first to the last number, in the speech

    const lumbrey::Fields& fields() const override;
};

struct LUMBREY_API JqSentenceModel : JqBaseModel {
    int index = 0;
    std::string text;
    std::string image;
    double image_dur = 0;
    std::vector<std::shared_ptr<JqSubSentenceModel>> sub_sentences;

    const lumbrey::Fields& fields() const override;
};

struct LUMBREY_API JqAIImageModel : JqBaseModel {
    std::string speech;
    std::vector<std::shared_ptr<JqSentenceModel>> sentences;

    const lumbrey::Fields& fields() const override;
};

// A caption of such a film, for the host to show. Times are seconds.
struct LUMBREY_API JqAiAtuoVideoTextModel : JqBaseModel {
    std::string preText;
    std::string text;  // the same with line breaks for the film's shape
    double start = 0;
    double duration = 0;

    const lumbrey::Fields& fields() const override;
};
