#include <gtest/gtest.h>

#include "lumbrey/materials/JqFxEffectData.h"
#include "lumbrey/materials/JqMediaMdoel.h"

namespace {

using Durations = std::vector<double>;

TEST(Materials, ThemeTellsItsLookShapesAndSlots) {
    const auto theme = lumbrey::fromJson<JqMediaMdoel>(R"({
        "filterId": 24, "EngineType": 1, "title": "Summer", "music": {"path": "a.mp3"},
        "slotList": [{"type": "user", "slotNum": 3, "startTime": 0, "endTime": 500},
                     {"type": "user", "slotNum": 1, "startTime": 500, "endTime": 1200},
                     {"type": "text", "slotNum": 4, "startTime": 0, "endTime": 1},
                     {"type": "user", "slotNum": 2, "startTime": 0, "endTime": 900}],
        "supportAspect": [{"aspect": "9-16"}, {"aspect": "1-1"}, {"aspect": "3-4"}],
        "effectList": [{"type": 1}, {"type": 3, "path": "head"}, {"type": 3, "path": "other"}]})");
    ASSERT_TRUE(theme);
    EXPECT_EQ(theme->globalFilterName, "japenstyle");
    EXPECT_TRUE(theme->EngineType);
    EXPECT_EQ(theme->title, "Summer");
    EXPECT_EQ(theme->music->path, "a.mp3");
    EXPECT_FALSE(theme->music->musicType);
    EXPECT_EQ(theme->userDurationArray, (Durations{700, 900, 500}));
    EXPECT_EQ(theme->supportSizes, (Durations{5, 3}));
    EXPECT_TRUE(theme->themeTypeF);
    EXPECT_EQ(theme->getHeadClip()->path, "head");
    EXPECT_EQ(theme->getTailClip(), nullptr);
}

TEST(Materials, GivenShapesWinOverThoseOfTheFolders) {
    const auto theme = lumbrey::fromJson<JqMediaMdoel>(
        R"({"supportSizes": [], "supportAspect": [{"aspect": "1-1"}]})");
    EXPECT_EQ(theme->supportSizes, Durations());
    EXPECT_FALSE(theme->themeTypeF);
}

TEST(Materials, LooksOutsideTheTableAreNone) {
    for (const char* id : {"5", "12", "13", "18", "22", "27", "29", "46", "-1", "-2147483648"})
        EXPECT_EQ(lumbrey::fromJson<JqMediaMdoel>(std::string("{\"filterId\":") + id + "}")
                      ->globalFilterName,
                  "none")
            << id;
    EXPECT_EQ(lumbrey::fromJson<JqMediaMdoel>(R"({"filterId": 45})")->globalFilterName, "hefe");
}

// Materials are downloaded: a value of another type counts as missing, and the rest is read.
TEST(Materials, WrongTypesAreDefaults) {
    const auto effect = lumbrey::fromJson<JqFxEffecLocalParserData>(R"({
        "duration": "long", "scale": [1], "width": 1e300, "height": 2.5, "gravity": 5.0,
        "sounds": [7, {"file": 12, "end_time": 300}, null, "x"], "unknown": {"a": 1}})");
    ASSERT_TRUE(effect);
    EXPECT_EQ(effect->duration, 0);
    EXPECT_EQ(effect->scale, 0);
    EXPECT_EQ(effect->width, 0);
    EXPECT_EQ(effect->height, 2.5f);
    EXPECT_EQ(effect->gravity, 5);
    ASSERT_EQ(effect->sounds.size(), 1u);
    EXPECT_EQ(effect->sounds[0]->file, "");
    EXPECT_EQ(effect->sounds[0]->end_time, 300);

    for (const std::string& text : {std::string(), std::string("[]"), std::string("{\"a\":"),
                                    std::string("nonsense"), std::string(5000, '[')})
        EXPECT_EQ(lumbrey::fromJson<JqMediaMdoel>(text), nullptr) << text.substr(0, 20);
}

}  // namespace
