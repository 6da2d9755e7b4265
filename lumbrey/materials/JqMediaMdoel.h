#pragma once

#include "lumbrey/materials/JqThemeEntries.h"

// The "config.json" of a theme, a template or a transition. Times are milliseconds. A name that the
// file doesn't have stays empty or 0.
struct LUMBREY_API JqMediaMdoel : JqBaseModel {
    // The first entry of that kind; null when there is none.
    std::shared_ptr<JqParserDataEffect> getHeadClip() const;
    std::shared_ptr<JqParserDataEffect> getTailClip() const;

    std::string title;
    bool EngineType = false;  // whether an ordinary theme is for the second template engine
    std::string eeVersion;    // only themes that animate the whole film have one
    std::string path;         // of the template inside the theme
    double duration = 0;      // of the template or, on a transition's own model, of the transition
    int totalDuration = 0;
    double start_time = 0, end_time = 0;  // seconds; only a transition's own model has them

    // An ordinary theme.
    std::vector<std::shared_ptr<JqParserDataEffect>> effectList;
    int filterId = 0;         // the look over the whole film
    int backgroundColor = 0;  // 1: white, 2: black, 3: blurred
    std::string musicConfig;  // a JqParserDataMusic as JSON
    std::vector<double> clip_duration;
    bool isTransRand = false;  // transitions come at random, not in turn
    int translationType = 0;

    // A template with slots.
    std::vector<std::shared_ptr<JqAESlotListParserData>> slotList;
    int userSlotNum = 0;
    std::shared_ptr<JqParserDataMusic> music;
    double frameAspect = 0, frameScale = 0;  // of a text template

    // A theme that animates the whole film.
    std::shared_ptr<JqAEThemeFilterTransMdoel> filter, transition;
    std::shared_ptr<JqAEThemeHTMdoel> header, tail;
    std::vector<std::shared_ptr<JqAEThemeStickerMdoel>> global, global_sticker, pip;
    std::vector<std::shared_ptr<JqAEThemeAspectMdoel>> supportAspect;

    // What follows from the rest: the look's name, the lengths of the user's slots in their order,
    // the shapes of film that the theme is for, and whether the square is one of them. A file may
    // bring the shapes itself, even none.
    std::string globalFilterName;
    std::vector<double> userDurationArray;
    std::optional<std::vector<double>> supportSizes;
    bool themeTypeF = false;

    // Kept for the host.
    int moveType = 0, fxType = 0, supportedSize = 0;
    bool needFull = false;
    std::optional<double> clipNum;
    std::vector<std::shared_ptr<JqKadianDataEffect>> effectFeaturesList;
    float compositeHeight = 0, compositeWidth = 0;

    const lumbrey::Fields& fields() const override;
    void didReadJson() override;
};

namespace lumbrey {

// A template with slots is for the third engine. Its description has both of two names, in one of
// two spellings.
LUMBREY_API bool hasSlots(const std::string& json);

}  // namespace lumbrey

// One scene of a theme that animates the whole film.
struct LUMBREY_API JqAEMediaMdoel : JqBaseModel {
    std::string path;  // inside the scene's folder
    int duration = 0;
    std::vector<std::shared_ptr<JqAESlotListParserData>> slotList;
    int userSlotNum = 0;  // without any, a header or tail gets a photo of its own

    // Kept for the host.
    float compositeHeight = 0, compositeWidth = 0;
    int fxType = 0, supportedSize = 0;
    std::shared_ptr<JqParserDataMusic> music;
    std::vector<double> userDurationArray;
    double frameAspect = 0, frameScale = 0;

    const lumbrey::Fields& fields() const override;
    void didReadJson() override;
};
