#pragma once

#include <optional>
#include <string>
#include <vector>

#include "lumbrey/records/JqBaseModel.h"

// What theme and template files list. Times are milliseconds; a number that the file lacks is
// empty where that differs from 0. Paths lead to files of the theme: one that leads out is empty.

struct JqPIPTextDataEffect;

// One effect of an ordinary theme.
struct LUMBREY_API JqParserDataEffect : JqBaseModel {
    enum Type { kGlobal = 1, kTransition, kHeader, kTail, kClip, kPictureInPicture };

    int type = 0;
    std::string path;  // inside the theme
    int start_time = 0;
    static constexpr int kFilmEnd = 99999999;
    int end_time = 0;
    int duration = 0;
    bool isglobal = false;            // an effect on the whole film, not a sticker over it
    std::optional<double> play_mode;  // how the engine goes on after the effect's length
    // Of a header or tail: 1 adds a photo, 3 the film "0.mp4"; anything but 0 moves the user's own
    // items back.
    std::optional<double> is_append_clip;
    std::optional<double> text_wh_ratio;  // anything but 0 makes a header or tail a text
    std::string text_color;               // "#" and hex digits
    std::vector<std::shared_ptr<JqPIPTextDataEffect>> textPicList;
    std::optional<double> is_water;

    const lumbrey::Fields& fields() const override;
    void didReadJson() override;
};

// A text that becomes a picture beside the user's own.
struct LUMBREY_API JqPIPTextDataEffect : JqBaseModel {
    std::string text_color;  // "#" and hex digits, else white
    std::string text_bg_color;
    std::string text_content_zh;
    std::string text_content_en;
    float text_width = 0, text_height = 0;  // only their ratio counts
    int text_align = 0;                     // 1: left, 3: right, else centred
    float text_scale = 0;                   // the picture's width in widths of the preview

    const lumbrey::Fields& fields() const override;
};

struct LUMBREY_API JqParserDataMusic : JqBaseModel {
    std::string zh, en;  // names
    std::string path;    // inside the theme; absolute for the music type 2
    std::optional<double> musicType;
    std::optional<double> isClipPlay;  // anything but 0: starts after a header that is a film
    std::optional<double> trimStartTime, trimEndTime;  // both 0: the whole file
    std::string musicId, id;
    int playMode = 0;

    const lumbrey::Fields& fields() const override;
    void didReadJson() override;
};

// A place of a template that a film, photo, text or colour fills.
struct LUMBREY_API JqAESlotListParserData : JqBaseModel {
    std::string type;  // "user", "buildIn", "text" or "solid"
    int slotNum = 0;
    int startTime = 0, endTime = 0;
    float ratio = 0;          // width / height that a user's slot wants
    std::string mediaSource;  // inside the theme
    std::string layoutmode;
    int layerIn = 0, layerType = 0;
    bool keepResolution = false;
    bool premultied = false;  // the material's colours are multiplied by its alpha

    const lumbrey::Fields& fields() const override;
    void didReadJson() override;
};

// Scenes of a theme that animates the whole film.
struct LUMBREY_API JqAEThemeStickerMdoel : JqBaseModel {
    std::string configPath;
    std::optional<double> startTime, endTime, duration;
    std::string editable, repeat;

    const lumbrey::Fields& fields() const override;
    void didReadJson() override;
};

struct LUMBREY_API JqAEThemeFilterTransMdoel : JqBaseModel {
    std::string applyMode;
    std::vector<std::shared_ptr<JqAEThemeStickerMdoel>> pathList;

    const lumbrey::Fields& fields() const override;
};

struct LUMBREY_API JqAEThemeHTMdoel : JqBaseModel {
    std::string configPath;  // inside the folder of the film's shape
    std::optional<double> duration;

    const lumbrey::Fields& fields() const override;
    void didReadJson() override;
};

struct LUMBREY_API JqAEThemeAspectMdoel : JqBaseModel {
    std::string aspect;  // for example "16-9"
    std::string path;

    const lumbrey::Fields& fields() const override;
    void didReadJson() override;
};

struct LUMBREY_API JqAEThemePathListMdoel : JqBaseModel {
    std::string configPath;

    const lumbrey::Fields& fields() const override;
    void didReadJson() override;
};

// What templates in step with music say of their moments; the session keeps it for the host.
struct LUMBREY_API JqKadiaEffectFreezeTime : JqBaseModel {
    bool freezeFrame = false;
    int freezeTime = 0;

    const lumbrey::Fields& fields() const override;
};

struct LUMBREY_API JqKadiaEffectxqkkdata : JqBaseModel {
    std::optional<double> videoType, videoLength;

    const lumbrey::Fields& fields() const override;
};

struct LUMBREY_API JqKadiaEffectSpeedData : JqBaseModel {
    std::optional<double> leftTime, rightTime;
    float playRate = 0;

    const lumbrey::Fields& fields() const override;
};

struct LUMBREY_API JqKadianDataEffect : JqBaseModel {
    std::optional<double> itemID, type;
    bool needPic = false;
    std::string cartoonType;
    std::shared_ptr<JqKadiaEffectFreezeTime> FreezeTime;
    std::shared_ptr<JqKadiaEffectxqkkdata> xqkk;
    std::vector<std::shared_ptr<JqKadiaEffectSpeedData>> effectSpeedChangeList;

    const lumbrey::Fields& fields() const override;
};
