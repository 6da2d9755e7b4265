/*
 * Gives each kind of entry in theme and template files its table of JSON names and members.
 * ObjectReader and ObjectWriter walk these tables, and records named in them are read the same
 * way, so an entry is complete before the record that lists it. For materials didReadJson then
 * passes the entry's path through keepInside, which leaves a path that leads out of the theme
 * empty. Entries without a path of their own need no such step.
 */
#include "lumbrey/materials/JqThemeEntries.h"

#include "lumbrey/materials/InnerPath.h"
#include "lumbrey/records/Fields.h"

const lumbrey::Fields& JqParserDataEffect::fields() const {
    using M = JqParserDataEffect;
    // In materials a name with capitals has a second spelling, here "text_pic_list" for
    // "textPicList"; the names without capitals have just one.
    static const lumbrey::Fields fields{
        {"textPicList", &M::textPicList},
        {"is_append_clip", &M::is_append_clip},
        {"duration", &M::duration},
        {"end_time", &M::end_time},
        {"path", &M::path},
        {"is_water", &M::is_water},
        {"text_wh_ratio", &M::text_wh_ratio},
        {"start_time", &M::start_time},
        {"type", &M::type},
        {"text_color", &M::text_color},
        {"play_mode", &M::play_mode},
        {"isglobal", &M::isglobal},
    };
    return fields;
}

// Runs for materials only; a record from an archive keeps its path as stored.
void JqParserDataEffect::didReadJson() {
    lumbrey::keepInside(path);
}

const lumbrey::Fields& JqPIPTextDataEffect::fields() const {
    using M = JqPIPTextDataEffect;
    static const lumbrey::Fields fields{
        {"text_color", &M::text_color},           {"text_bg_color", &M::text_bg_color},
        {"text_content_zh", &M::text_content_zh}, {"text_content_en", &M::text_content_en},
        {"text_width", &M::text_width},           {"text_height", &M::text_height},
        {"text_align", &M::text_align},           {"text_scale", &M::text_scale},
    };
    return fields;
}

// The optional members stay empty when the file lacks them, so a missing trim time can be told
// from a 0.
const lumbrey::Fields& JqParserDataMusic::fields() const {
    using M = JqParserDataMusic;
    static const lumbrey::Fields fields{
        {"zh", &M::zh},
        {"en", &M::en},
        {"path", &M::path},
        {"isClipPlay", &M::isClipPlay},
        {"musicType", &M::musicType},
        {"trimStartTime", &M::trimStartTime},
        {"trimEndTime", &M::trimEndTime},
        {"musicId", &M::musicId},
        {"id", &M::id},
        {"playMode", &M::playMode},
    };
    return fields;
}

void JqParserDataMusic::didReadJson() {
    // An absent type also differs from 2, so its path is checked. Type 2 has an absolute path,
    // which has to stay as it is. The test can't move into decoding, because "path" comes before
    // "musicType" in the table.
    if (musicType != 2) lumbrey::keepInside(path);
}

// JqMediaMdoel derives the user's slot lengths from type, slotNum, startTime and endTime, so a
// change to these names also changes that list.
const lumbrey::Fields& JqAESlotListParserData::fields() const {
    using M = JqAESlotListParserData;
    static const lumbrey::Fields fields{
        {"endTime", &M::endTime},
        {"startTime", &M::startTime},
        {"ratio", &M::ratio},
        {"slotNum", &M::slotNum},
        {"mediaSource", &M::mediaSource},
        {"layerIn", &M::layerIn},
        {"layerType", &M::layerType},
        {"type", &M::type},
        {"keepResolution", &M::keepResolution},
        {"premultied", &M::premultied},
        {"layoutmode", &M::layoutmode},
    };
    return fields;
}

// Applies to a slot of whatever type, and runs while the slotList of the owner is still being
// decoded.
void JqAESlotListParserData::didReadJson() {
    lumbrey::keepInside(mediaSource);
}

const lumbrey::Fields& JqAEThemeStickerMdoel::fields() const {
    using M = JqAEThemeStickerMdoel;
    // "editable" and "repeat" are texts: a JSON true or 1 isn't converted and so isn't taken.
    static const lumbrey::Fields fields{
        {"configPath", &M::configPath}, {"duration", &M::duration}, {"editable", &M::editable},
        {"endTime", &M::endTime},       {"repeat", &M::repeat},     {"startTime", &M::startTime},
    };
    return fields;
}

void JqAEThemeStickerMdoel::didReadJson() {
    lumbrey::keepInside(configPath);
}

// The entries of pathList are records that check their own configPath, so nothing is left to do
// here.
const lumbrey::Fields& JqAEThemeFilterTransMdoel::fields() const {
    using M = JqAEThemeFilterTransMdoel;
    static const lumbrey::Fields fields{
        {"applyMode", &M::applyMode},
        {"pathList", &M::pathList},
    };
    return fields;
}

const lumbrey::Fields& JqAEThemeHTMdoel::fields() const {
    using M = JqAEThemeHTMdoel;
    static const lumbrey::Fields fields{
        {"configPath", &M::configPath},
        {"duration", &M::duration},
    };
    return fields;
}

void JqAEThemeHTMdoel::didReadJson() {
    lumbrey::keepInside(configPath);
}

// The aspect is kept as written. Only a name that exactly matches one in kShapes, such as "9-16",
// later yields a shape.
const lumbrey::Fields& JqAEThemeAspectMdoel::fields() const {
    using M = JqAEThemeAspectMdoel;
    static const lumbrey::Fields fields{
        {"aspect", &M::aspect},
        {"path", &M::path},
    };
    return fields;
}

void JqAEThemeAspectMdoel::didReadJson() {
    lumbrey::keepInside(path);
}

const lumbrey::Fields& JqAEThemePathListMdoel::fields() const {
    using M = JqAEThemePathListMdoel;
    static const lumbrey::Fields fields{
        {"configPath", &M::configPath},
    };
    return fields;
}

void JqAEThemePathListMdoel::didReadJson() {
    lumbrey::keepInside(configPath);
}

// freezeFrame takes a number as well as a boolean, and a fractional freezeTime loses its fraction:
// 250.7 becomes 250.
const lumbrey::Fields& JqKadiaEffectFreezeTime::fields() const {
    using M = JqKadiaEffectFreezeTime;
    static const lumbrey::Fields fields{
        {"freezeFrame", &M::freezeFrame},
        {"freezeTime", &M::freezeTime},
    };
    return fields;
}

const lumbrey::Fields& JqKadiaEffectxqkkdata::fields() const {
    using M = JqKadiaEffectxqkkdata;
    static const lumbrey::Fields fields{
        {"videoType", &M::videoType},
        {"videoLength", &M::videoLength},
    };
    return fields;
}

// A missing playRate can't be told from 0, whereas missing times stay empty.
const lumbrey::Fields& JqKadiaEffectSpeedData::fields() const {
    using M = JqKadiaEffectSpeedData;
    static const lumbrey::Fields fields{
        {"leftTime", &M::leftTime},
        {"rightTime", &M::rightTime},
        {"playRate", &M::playRate},
    };
    return fields;
}

const lumbrey::Fields& JqKadianDataEffect::fields() const {
    using M = JqKadianDataEffect;
    // The older spelling puts an underscore before each capital, even the first or neighbouring
    // ones: "FreezeTime" is also read as "_freeze_time" and "itemID" as "item_i_d".
    static const lumbrey::Fields fields{
        {"itemID", &M::itemID},
        {"type", &M::type},
        {"needPic", &M::needPic},
        {"cartoonType", &M::cartoonType},
        {"FreezeTime", &M::FreezeTime},
        {"xqkk", &M::xqkk},
        {"effectSpeedChangeList", &M::effectSpeedChangeList},
    };
    return fields;
}
