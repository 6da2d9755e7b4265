/*
 * Checks how export settings are completed before encoding. The path decides the type, sizes are
 * limited and rounded, and rates left open are filled in, while given ones are kept unless they
 * exceed a limit.
 */
#include "kestrom/core/ExportSetting.h"

#include <gtest/gtest.h>

#include "kestrom/core/ExportDefaults.h"

using namespace duzevuzuve;

TEST(ExportSetting, TakesItsTypeFromTheExtension) {
    for (const auto& [path, type] :
         {std::pair("a.gif", kExportGif), std::pair("a.GIF", kExportGif),
          std::pair("a.jpg", kExportImage), std::pair("a.jpeg", kExportImage),
          std::pair("a.b/c", kExportVideo), std::pair("", kExportVideo)}) {
        ExportSetting setting;
        setting.path = path;
        setting.normalizeSetting();
        EXPECT_EQ(setting.exportType, type) << path;
        EXPECT_EQ(setting.vsetting.framerate, type == kExportGif ? 8 : 30);
        setting.vsetting.framerate = 60;
        setting.normalizeSetting();
        // A GIF is held to 50 frames a second, as its delays count in hundredths of a second.
        EXPECT_EQ(setting.vsetting.framerate, type == kExportGif ? 50 : 60);
    }
}

TEST(ExportSetting, FitsSizesAndRatesToTheEncoders) {
    ExportSetting wide;
    wide.vsetting.width = 5000;
    wide.vsetting.height = 2000;
    wide.asetting.channels = 6;
    wide.normalizeSetting();
    // Both sides shrink by 3840 / 5000 = 0.768, so the height becomes 2000 * 0.768 = 1536.
    EXPECT_EQ(wide.vsetting.width, 3840);
    EXPECT_EQ(wide.vsetting.height, 1536);
    EXPECT_EQ(wide.asetting.bitrate, 128000);
    EXPECT_EQ(wide.asetting.samplerate, 44100);

    ExportSetting odd;
    odd.vsetting.width = 1081;
    odd.vsetting.height = 721;
    odd.vsetting.hwbitrate = 3000000;
    odd.asetting.channels = 1;
    odd.normalizeSetting();
    // Sizes are rounded up, the width in coarser steps: a multiple of 4 would be 1084, while 721
    // does become 724.
    EXPECT_EQ(odd.vsetting.width, 1088);
    EXPECT_EQ(odd.vsetting.height, 724);
    // The default is worked out from the rounded size, not from the one asked for.
    EXPECT_EQ(odd.vsetting.swbitrate, getSwDefaultExportBitrate({1088, 724}, 30));
    EXPECT_EQ(odd.vsetting.hwbitrate, 3000000);
    EXPECT_EQ(odd.asetting.bitrate, 64000);

    VideoEncSetting thorough = odd.vsetting;
    // Zero means not set, so both rates are calculated again, now by the rule for a slow preset.
    thorough.swbitrate = thorough.hwbitrate = 0;
    thorough.preset = "slow";
    thorough.checkBitrate();
    EXPECT_EQ(thorough.swbitrate, getCompressSwBitrate({1088, 724}, 30));
    EXPECT_EQ(thorough.hwbitrate, thorough.swbitrate);
}
