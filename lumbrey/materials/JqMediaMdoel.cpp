/*
 * Pairs the JSON names of a theme, template or scene with members, and completes the record once
 * it has been read. ObjectReader::fill decodes through the table that fields() returns and then,
 * for a material, calls didReadJson. There the look's name, the lengths of the user's slots and
 * the shapes of film are derived from members already decoded, so the order matters. The derived
 * members are in the table too, so an archive brings them back without deriving them again.
 */
#include "lumbrey/materials/JqMediaMdoel.h"

#include <algorithm>
#include <array>
#include <map>

#include "lumbrey/materials/InnerPath.h"
#include "lumbrey/records/Fields.h"

namespace {

constexpr int kFirstLook = 6;
// The position is the id less kFirstLook, so the entries "none" in between hold later looks in
// place: id 23 gives index 17, "pink". Removing or inserting one shifts the looks after it.
constexpr std::array kLooks = {
    "sepia",      "sketch",    "georgia",    "sahara",    "polaroid",  "retro", "none",     "none",
    "monochrome", "lookup",    "vignette",   "tonecurve", "none",      "none",  "none",     "none",
    "none",       "pink",      "japenstyle", "oldphoto",  "stdemboss", "none",  "hdr",      "none",
    "nashville",  "lordkevin", "f1977",      "xproii",    "walden",    "lomo",  "valencia", "amaro",
    "hudson",     "rise",      "sierra",     "brannan",   "earlybird", "sutro", "toaster",  "hefe"};

const char* lookName(int id) {
    // An id outside 6 to 45 gives "none", as does the 0 of a file without a look.
    const int index = id - kFirstLook;
    return index >= 0 && index < int(kLooks.size()) ? kLooks[size_t(index)] : "none";
}

constexpr int kSquare = 3;
const std::map<std::string, int> kShapes = {{"16-9", 1}, {"4-3", 2},  {"1-1", kSquare},
                                            {"9-16", 5}, {"21-9", 6}, {"6-7", 7}};

// The lengths of the slots that the user fills, by their numbers.
std::vector<double> userDurations(const JqMediaMdoel& theme) {
    // The map sorts by slot number and keeps slots of equal number in file order. Slot 2 from 0 to
    // 3000 listed before slot 1 from 500 to 2000 gives 1500, 3000.
    std::multimap<int, double> durations;
    for (const auto& slot : theme.slotList)
        if (slot->type == "user")
            durations.emplace(slot->slotNum, double(slot->endTime) - slot->startTime);
    std::vector<double> sorted;
    for (const auto& [number, duration] : durations) sorted.push_back(duration);
    return sorted;
}

// Keeps the order of the file; a name that kShapes lacks adds nothing.
std::vector<double> shapesOf(const JqMediaMdoel& theme) {
    std::vector<double> shapes;
    for (const auto& entry : theme.supportAspect)
        if (const auto shape = kShapes.find(entry->aspect); shape != kShapes.end())
            shapes.push_back(shape->second);
    return shapes;
}

std::shared_ptr<JqParserDataEffect> firstEffect(const JqMediaMdoel& theme, int type) {
    const auto found =
        std::ranges::find(theme.effectList, type, [](const auto& effect) { return effect->type; });
    return found == theme.effectList.end() ? nullptr : *found;
}

}  // namespace

void JqMediaMdoel::didReadJson() {
    lumbrey::keepInside(path);
    // Replaces whatever list the file brought, unlike the shapes below.
    userDurationArray = userDurations(*this);
    // The optional tells a missing list from an empty one: a list from the file, even empty,
    // stays. Otherwise "16-9" and "1-1" give 1 and 3, and the 3 then sets themeTypeF.
    if (!supportSizes && !supportAspect.empty()) supportSizes = shapesOf(*this);
    // Only ever sets the flag, so a true from the file stays even when the square isn't listed.
    if (supportSizes && std::ranges::count(*supportSizes, kSquare)) themeTypeF = true;
    globalFilterName = lookName(filterId);
}

std::shared_ptr<JqParserDataEffect> JqMediaMdoel::getHeadClip() const {
    return firstEffect(*this, JqParserDataEffect::kHeader);
}

std::shared_ptr<JqParserDataEffect> JqMediaMdoel::getTailClip() const {
    return firstEffect(*this, JqParserDataEffect::kTail);
}

// Searches the raw text without parsing it, so a name counts wherever it stands: "user_slot_num"
// also satisfies "slot_num". Names from different spellings, such as "slot_num" with "slotList",
// aren't enough.
bool lumbrey::hasSlots(const std::string& json) {
    const auto has = [&](const char* key) { return json.find(key) != json.npos; };
    return (has("slot_num") && has("slot_list")) || (has("userSlotNum") && has("slotList"));
}

const lumbrey::Fields& JqMediaMdoel::fields() const {
    using M = JqMediaMdoel;
    // Built at the first call and shared by all records of the type, as it holds pointers to
    // members, not to one object.
    static const lumbrey::Fields fields{
        {"filterId", &M::filterId},
        {"globalFilterName", &M::globalFilterName},
        {"effectList", &M::effectList},
        {"backgroundColor", &M::backgroundColor},
        {"moveType", &M::moveType},
        {"musicConfig", &M::musicConfig},
        {"clip_duration", &M::clip_duration},
        {"isTransRand", &M::isTransRand},
        {"needFull", &M::needFull},
        {"supportSizes", &M::supportSizes},
        {"clipNum", &M::clipNum},
        {"EngineType", &M::EngineType},
        {"effectFeaturesList", &M::effectFeaturesList},
        {"themeTypeF", &M::themeTypeF},
        {"title", &M::title},
        {"totalDuration", &M::totalDuration},
        {"duration", &M::duration},
        {"translationType", &M::translationType},
        {"start_time", &M::start_time},
        {"end_time", &M::end_time},
        {"compositeHeight", &M::compositeHeight},
        {"compositeWidth", &M::compositeWidth},
        {"fxType", &M::fxType},
        {"music", &M::music},
        {"path", &M::path},
        {"slotList", &M::slotList},
        {"supportedSize", &M::supportedSize},
        {"userSlotNum", &M::userSlotNum},
        {"userDurationArray", &M::userDurationArray},
        {"eeVersion", &M::eeVersion},
        {"filter", &M::filter},
        {"transition", &M::transition},
        {"header", &M::header},
        {"tail", &M::tail},
        {"global", &M::global},
        {"global_sticker", &M::global_sticker},
        {"pip", &M::pip},
        {"supportAspect", &M::supportAspect},
        {"frameAspect", &M::frameAspect},
        {"frameScale", &M::frameScale},
    };
    return fields;
}

const lumbrey::Fields& JqAEMediaMdoel::fields() const {
    using M = JqAEMediaMdoel;
    static const lumbrey::Fields fields{
        {"compositeHeight", &M::compositeHeight},
        {"compositeWidth", &M::compositeWidth},
        {"duration", &M::duration},
        {"fxType", &M::fxType},
        {"music", &M::music},
        {"path", &M::path},
        {"slotList", &M::slotList},
        {"supportedSize", &M::supportedSize},
        {"userSlotNum", &M::userSlotNum},
        {"userDurationArray", &M::userDurationArray},
        {"frameAspect", &M::frameAspect},
        {"frameScale", &M::frameScale},
    };
    return fields;
}

// Derives nothing: userDurationArray of a scene is just what the file lists.
void JqAEMediaMdoel::didReadJson() {
    lumbrey::keepInside(path);
}
