/*
 * Draws labels into pictures in memory and checks where the text lands, reducing a picture to the
 * tenths that its ink covers. The second test registers a font file, selects fonts by name and
 * asks the typeface itself which family and weight came out. It needs the Noto fonts in the folder
 * it names.
 */
#include <gtest/gtest.h>

#include "kestrom/text/SkTextFontManager.h"
#include "kestrom/text/TextRegistrations.h"
#include "platform/Fonts.h"
#include "platform/Label.h"
#include "skia/core/SkTypeface.h"

namespace {

// Where there is anything but the background, in tenths of the picture.
std::string inked(const platform::Image& image) {
    // Starting beyond both ends lets the first inked pixel set all four. A picture without ink
    // comes out as "10--1 10--1".
    int left = 10, right = -1, top = 10, bottom = -1;
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            // Red alone marks the text, so a test needs strongly red letters on a background
            // without red.
            if (image.rgba[(y * image.width + x) * 4] < 128) continue;
            left = std::min(left, x * 10 / image.width);
            right = std::max(right, x * 10 / image.width);
            top = std::min(top, y * 10 / image.height);
            bottom = std::max(bottom, y * 10 / image.height);
        }
    }
    return std::to_string(left) + "-" + std::to_string(right) + " " + std::to_string(top) + "-" +
           std::to_string(bottom);
}

}  // namespace

TEST(Label, PlacesItsTextAndMakesItFit) {
    duzevuzuve::registerTexts();
    platform::Label label{.text = "H", .width = 200, .height = 200, .fontSize = 40};
    label.color = {1, 0, 0, 1};
    label.background = {0, 0, 1, 0.5f};
    const auto image = platform::drawLabel(label);
    ASSERT_TRUE(image);
    // Both ranges mean pixels 80 to 119 of 200: 80 * 10 / 200 is 4 and 119 * 10 / 200 is 5.
    EXPECT_EQ(inked(*image), "4-5 4-5");
    // Colours are stored multiplied by alpha: blue 1 at alpha 0.5 gives 128 for both.
    EXPECT_EQ(std::vector(image->rgba.begin(), image->rgba.begin() + 4),
              (std::vector<uint8_t>{0, 0, 128, 128}));

    label.horizontal = platform::Label::kEnd;
    label.vertical = platform::Label::kStart;
    EXPECT_EQ(inked(*platform::drawLabel(label)), "8-9 0-2");

    label.text = "a long text that fits only in small letters, and in several lines";
    label.fontSize = 500;
    const std::string place = inked(*platform::drawLabel(label));
    EXPECT_EQ(place.substr(0, 3), "0-9");
    // The label still starts at the top, so "0-0" would mean that its ink stays within the first
    // 20 rows.
    EXPECT_NE(place, "0-9 0-0");

    label.width = 0;
    EXPECT_FALSE(platform::drawLabel(label));
}

TEST(Fonts, AreKnownByTheirOwnNamesOnceRegistered) {
    const std::string folder = "/usr/share/fonts/truetype/noto/";
    SkTextFontManager fonts;
    const auto family = [&] {
        SkString name;
        fonts.getFont().getTypeface()->getFamilyName(&name);
        return std::string(name.c_str());
    };
    EXPECT_EQ(platform::registerFontFile("/etc/hostname"), "");
    EXPECT_EQ(platform::registerFontFile(folder + "NotoSerif-Regular.ttf"), "NotoSerif-Regular");
    fonts.setFontName("NotoSerif-Regular");
    EXPECT_EQ(family(), "Noto Serif");
    fonts.setBold(true);
    EXPECT_TRUE(fonts.getFont().getTypeface()->isBold());
    // The weight has to come from a real bold face, not from thickening the regular one.
    EXPECT_FALSE(fonts.getFont().isEmbolden());
    fonts.setFontName("nobody's");
    // An unknown name leaves the former family in place.
    EXPECT_EQ(family(), "Noto Serif");

    // One of the machine's, in the style that it is named for.
    fonts.setBold(false);
    fonts.setFontName("NotoSansHebrew-Bold");
    EXPECT_EQ(family(), "Noto Sans Hebrew");
    EXPECT_TRUE(fonts.getFont().getTypeface()->isBold());
}
