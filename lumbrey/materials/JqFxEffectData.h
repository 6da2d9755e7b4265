#pragma once

#include <optional>
#include <string>
#include <vector>

#include "lumbrey/records/JqBaseModel.h"

// What the folder of an effect or a text template says of it. Times are milliseconds.

struct LUMBREY_API JqFxEffectDataSound : JqBaseModel {
    int start_time = 0, end_time = 0;  // within the effect
    int start = 0;
    int volume = 0;
    int mode = 0;
    std::string file;  // inside the folder, or empty

    const lumbrey::Fields& fields() const override;
    void didReadJson() override;
};

// An effect that covers the film.
struct LUMBREY_API JqFxEffectParserData : JqBaseModel {
    int duration = 0;
    std::vector<std::shared_ptr<JqFxEffectDataSound>> sounds;

    const lumbrey::Fields& fields() const override;
};

// An effect with a place of its own on the film.
struct LUMBREY_API JqFxEffecLocalParserData : JqBaseModel {
    int duration = 0;
    std::vector<std::shared_ptr<JqFxEffectDataSound>> sounds;
    int isGravity = 0;
    int type = 0;
    float scale = 0;
    float width = 0, height = 0;  // its shape
    float editorTime = 0;
    int gravity = 0;

    const lumbrey::Fields& fields() const override;
};

// A text template.
struct LUMBREY_API JqFxEffectSubtitleParserData : JqBaseModel {
    int duration = 0;
    float textHeight = 0, textWidth = 0;  // their ratio is the shape of the text
    std::optional<double> isGravity;
    std::optional<double> textAlign;
    float scale = 0;
    float width = 0, height = 0;
    float editorTime = 0;
    int gravity = 0;
    std::optional<double> isVertical;
    std::string font_id;

    const lumbrey::Fields& fields() const override;
};
