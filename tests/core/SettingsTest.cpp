/*
 * Checks the rules that turn requested rates, sizes, codes and events into the values the core
 * works with: ceilings, minimums, rounding and fallbacks for unknown input. The size and language
 * tests call plain functions or use managers made on the spot. The preview rate, the global
 * reporter and the count of render runners outlive a single call, so their tests depend on the
 * order of their own calls and on nobody having changed that state before.
 */
#include <gtest/gtest.h>

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/CanvasSizeMgr.h"
#include "kestrom/core/EngineSettings.h"
#include "kestrom/core/EventReporter.h"
#include "kestrom/core/ExportDefaults.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/LanguageCode.h"
#include "kestrom/core/SizeUtils.h"
#include "kestrom/core/UniqueIdHelper.h"
#include "kestrom/core/VideoSizeMgr.h"

// Shown in failure messages.
namespace KGL {
// GoogleTest finds this through argument-dependent lookup, so it has to stay in this namespace.
static void PrintTo(const Extent2D& size, std::ostream* os) {
    *os << size.width << "x" << size.height;
}
}  // namespace KGL

using namespace duzevuzuve;

namespace {

TEST(EngineSettings, PreviewRateStaysBelowTheCeilingUnlessForced) {
    EXPECT_EQ(getPreviewFps(), 60);
    setMaxPreviewFps(30);
    // Raising the ceiling from 30 to 50 doesn't bring the rate back up.
    setMaxPreviewFps(50);
    EXPECT_EQ(getPreviewFps(), 30);
    setPreviewFps(90, true);
    EXPECT_EQ(getPreviewFps(), 90);
    setPreviewFps(5, false);
    EXPECT_EQ(getPreviewFps(), 8);
}

TEST(SizeUtils, LimitsAndStandardises) {
    // The area shrinks and the shape stays: 921600 / 2073600 is 4/9, so each side is multiplied by
    // 2/3.
    EXPECT_EQ(adjustPixels({1920, 1080}, 921600), Extent2D(1280, 720));
    EXPECT_EQ(adjustPixels({2, 2}, 1), Extent2D(4, 4));
    EXPECT_EQ(adjustPixels({0, 0}, 0), Extent2D(4, 4));
    // The limit is an area, not a width: 1921 x 1080 is 2074680, which is below the 2075520 of
    // 1920 x 1081.
    EXPECT_EQ(limitPixels({1921, 1080}, Extent2D{1920, 1081}), Extent2D(1921, 1080));
    EXPECT_LE(limitPixels({UINT32_MAX, UINT32_MAX}, Extent2D{1920, 1080}).width, 2100U);
    // Sides are rounded up to a multiple of 4 even when the limit isn't reached.
    EXPECT_EQ(limitMaxSize({1921, 1081}, 4096), Extent2D(1924, 1084));
    EXPECT_EQ(limitMaxSize({3840, 2160}, 1920), Extent2D(1920, 1080));
    EXPECT_EQ(limitMinSize({0, 0}, 32), Extent2D(4, 4));
    EXPECT_EQ(standardizingSize(1088), 1080);
    EXPECT_EQ(standardizingSize(1100), 1100);
    EXPECT_EQ(zoomResolution({3840, 2160}, {1920, 1080}, false), Extent2D(1920, 1080));
    EXPECT_EQ(zoomResolution({2160, 3840}, {1920, 1080}, true), Extent2D(1080, 1920));
    EXPECT_EQ(zoomResolution({100, 100}, {0, 0}, false), Extent2D(100, 100));
    EXPECT_FLOAT_EQ(getSizeRatio({1920, 1080}, 90), 0.5625F);
    EXPECT_FLOAT_EQ(getSizeRatio({1920, 0}, kOrientation90), 1.0F);
}

TEST(VideoSizeMgr, FitsTheProjectIntoTheCanvas) {
    VideoSizeMgr size;
    size.updateCanvasSize({1080, 1920});
    EXPECT_TRUE(size.updateVideoSizeRatio({16, 9}));
    // Width is the tighter side: 1080 * 9 / 16 is 607.5, which becomes 608.
    EXPECT_EQ(size.getVideoSize(), Extent2D(1080, 608));
    size.updateVideoSizeRatio({1, 1});
    EXPECT_EQ(size.getVideoSize(), Extent2D(1080, 1080));

    CanvasSizeMgr canvas;
    size.updateRenderRate(30);
    canvas.updateRenderRate(30);
    // The refused 32 isn't kept as the new base, or 33 would be only 1 away from it. The canvas
    // already accepts a step of 2.
    EXPECT_FALSE(size.updateRenderRate(32));
    EXPECT_TRUE(size.updateRenderRate(33));
    EXPECT_FALSE(canvas.updateRenderRate(31));
    EXPECT_TRUE(canvas.updateRenderRate(32));
    EXPECT_TRUE(canvas.updateRenderRate(5));
    EXPECT_EQ(canvas.getRenderRate(), 8);
}

TEST(ExportDefaults, SizesAndRates) {
    EXPECT_EQ(getExportSize(16 / 9.0F, kResolution1080, false), Extent2D(1920, 1080));
    EXPECT_EQ(getExportSize(9 / 16.0F, kResolution1080, false), Extent2D(1080, 1920));
    EXPECT_EQ(getExportSize(1, kResolution720, true), Extent2D(640, 640));
    EXPECT_EQ(getExportSize(1, ResolutionMode(9), false), Extent2D(720, 720));
    EXPECT_EQ(getExportSize(0, kResolution360, false), Extent2D(360, 360));
    // The height for such a ratio would be astronomically large; it stops at 3840.
    EXPECT_EQ(getExportSize(1e-30F, kResolution2160, false).height, 3840);

    EXPECT_EQ(getHwDefaultExportBitrate(kResolution360, kBitRateLow, 24), 1080000);
    EXPECT_EQ(getHwDefaultExportBitrate(kResolution1440, kBitRateHigh, 60), 20416000);
    EXPECT_EQ(getHwDefaultExportBitrate(kResolution2160, kBitRateMiddle, 30), 24000000);
    EXPECT_EQ(getHwDefaultExportBitrate(kResolution720, BitRateMode(-1), 30), 4800000);

    EXPECT_EQ(getSwDefaultExportBitrate({1920, 1080}, 30), 13600000);
    EXPECT_EQ(getSwDefaultExportBitrate({1280, 720}, 60), 9280000);
    EXPECT_EQ(getSwDefaultExportBitrate({320, 240}, 30), 2400000);
    EXPECT_EQ(getSwDefaultExportBitrate({7680, 4320}, 30), 21600000);
    EXPECT_EQ(getCompressSwBitrate({1280, 720}, 30), 2000000);
    // A twelfth of the pixels of 1280 x 720 still gets 600000, not a twelfth of 2000000.
    EXPECT_EQ(getCompressSwBitrate({320, 240}, 30), 600000);
}

TEST(LanguageCode, NamesTheTitleKey) {
    // Hebrew and Indonesian each have an old and a new code: he leads to the old IW, in to the new
    // ID.
    const std::map<std::string, std::string> keys = {
        {"", "nameEN"},        {"e", "nameEN"},       {"en_US", "nameEN"}, {"fr", "nameFR"},
        {"zh-Hans", "nameCN"}, {"zh-Hant", "nameTW"}, {"ZH_CN", "nameTW"}, {"he", "nameIW"},
        {"zh_Hans", "nameCN"}, {"zh-CN", "nameCN"},   {"zh-TW", "nameTW"}, {"in", "nameID"},
        {"nb", "nameNO"},      {"pt-BR", "namePT"}};
    for (const auto& [code, key] : keys) EXPECT_EQ(getCountryCodeByLanguageCode(code), key);
}

// Events go to the test's own vector, so they can still be read after the reporter is gone. The
// using declaration brings back the overloads that the override below would hide, such as the one
// that takes an AVDictionary.
struct Recorder : EventReporter {
    explicit Recorder(std::vector<std::string>& events) : events(events) {}
    using EventReporter::reportEvent;
    void reportEvent(const std::string& event, const std::string& value) override {
        events.push_back(event + "=" + value);
    }
    void reportTwoArgEvent(int type, int64_t first, int64_t second) override {
        events.push_back(std::to_string(type) + ":" + std::to_string(first) + "," +
                         std::to_string(second));
    }
    std::vector<std::string>& events;
};

TEST(EventReporter, ReportsEveryEntryAndNumber) {
    std::vector<std::string> events;
    Recorder reporter(events);
    AVDictionary* entries = nullptr;
    av_dict_set(&entries, "a", "1", 0);
    av_dict_set(&entries, "b", "2", 0);
    reporter.reportEvent(entries);
    av_dict_free(&entries);
    reporter.reportSeekComplete(7, 40);
    EXPECT_EQ(events, (std::vector<std::string>{"a=1", "b=2", "2:7,40"}));
}

TEST(EventReporter, TellsOfRenderersThatRunAtTheSameTime) {
    reportGlobalEvent("lost", "nobody listens yet");
    std::vector<std::string> events;
    setGlobalEventReporter(std::make_unique<Recorder>(events));
    // Nothing is reported when the first runner comes or the last one goes; the events belong to
    // the steps from 1 to 2 and from 2 to 1.
    videoRenderRunnerAdded();
    videoRenderRunnerAdded();
    reportGlobalEventForKGL("key", "value", true);
    videoRenderRunnerRemoved();
    videoRenderRunnerRemoved();
    // The recorder holds a reference to the local vector, so it has to be replaced before the
    // vector goes out of scope.
    setGlobalEventReporter(nullptr);
    EXPECT_EQ(events,
              (std::vector<std::string>{"vrrunnera=2", "key=value", "kglogl=2", "vrrunnerr=1"}));
}

TEST(UniqueIdHelper, NumbersInTheOrderOfAsking) {
    struct Thing : KGL::UniqueIdHelper<Thing> {};
    const Thing older;
    const Thing newer;
    EXPECT_EQ(newer.GetID(), 1U);
    EXPECT_EQ(older.GetID(), 2U);
    EXPECT_EQ(newer.GetID(), 1U);
}

}  // namespace
