/*
 * Draws a bar of film chapters at chosen times and reads single pixels back as characters, so that
 * a whole bar can be compared with a short string. The fixture renders over half blue, which lets
 * the tests tell the bar's dark empty part from places where nothing is drawn. Labels are checked
 * by comparing whole pictures: a long text must look exactly like the shortened one written out by
 * hand.
 */
#include "kestrom/text/VideoSegmentProgressSticker.h"
#include "tests/text/StickerFrames.h"

using namespace duzevuzuve;

namespace {

// Times are in microseconds.
constexpr int64_t kSecond = 1'000'000;
constexpr KGL::Extent2D kFrame{800, 400};  // the band: rows 340 to 380

// The chapters last 2, 4 and 2 s, so they take a quarter, a half and a quarter of the bar. The
// label goes to the middle one, the widest.
std::unique_ptr<VideoSegmentProgressSticker> threeChapters(const std::string& label = "") {
    auto bar = std::make_unique<VideoSegmentProgressSticker>(std::weak_ptr<EffectHost>());
    bar->addSegment({"", {0, 2 * kSecond}});
    bar->addSegment({label, {2 * kSecond, 6 * kSecond}});
    bar->addSegment({"", {6 * kSecond, 8 * kSecond}});
    return bar;
}

// What lies at that share of the width: filled, empty, a gap or nothing.
char at(const platform::Image& image, double x, int y = 360) {
    const uint8_t* pixel = &image.rgba[(y * image.width + int(x * image.width)) * 4];
    // White is a gap that is painted, and 'x' is a red that none of the expected rows contains.
    if (pixel[0] > 128) return pixel[1] > 128 && pixel[2] > 128 ? '|' : 'x';
    // The order matters: green is tested before blue, and the half blue background, about 128,
    // passes the 90 that the dark empty part stays below.
    return pixel[1] > 128 ? '#' : pixel[2] > 90 ? ' ' : '.';
}

std::string row(const platform::Image& image) {
    std::string text;
    // The outer two points lie beside the bar. 0.2744 and 0.7256 hit the gaps, at pixels 219 and
    // 580 of 800, and 0.49 and 0.51 lie on both sides of the middle.
    for (double x : {0.02, 0.06, 0.27, 0.2744, 0.29, 0.49, 0.51, 0.72, 0.7256, 0.94, 0.98}) {
        text += at(image, x);
    }
    return text;
}

}  // namespace

class ProgressBarTest : public StickerFrames {
protected:
    platform::Image frame(VideoEffect& bar, double seconds) {
        return draw(bar, kFrame, int64_t(seconds * kSecond), {0, 0, 0.5f, 1});
    }
};

TEST_F(ProgressBarTest, FillsInTimeWithTheFilm) {
    const auto bar = threeChapters();
    EXPECT_EQ(row(frame(*bar, 0)), " .. .... . ");
    EXPECT_EQ(row(frame(*bar, 2)), " ## .... . ");
    // 4 s is half of the chapters' 8 s, so the fill ends between 0.49 and 0.51. The 10 s of the
    // parent don't count.
    EXPECT_EQ(row(frame(*bar, 4)), " ## ##.. . ");
    // A time after the last chapter leaves the bar full.
    EXPECT_EQ(row(frame(*bar, 9)), " ## #### # ");
    bar->setIntVal("style", 1);
    EXPECT_EQ(row(frame(*bar, 0)), " ..|....|. ");
    EXPECT_EQ(row(frame(*bar, 4)), " ##|##..|. ");
    EXPECT_EQ(row(frame(*bar, 9)), " ##|####|# ");
}

// Nor at the edges, which may lie within a pixel.
TEST_F(ProgressBarTest, ShowsOneColourBeforeAndAfterAChapter) {
    VideoSegmentProgressSticker bar{std::weak_ptr<EffectHost>()};
    for (int i = 0; i < 5; ++i) bar.addSegment({"", {i * kSecond, (i + 1) * kSecond}});
    for (const auto& [t, unseen] :
         {std::pair(0 * kSecond, "barFillColor"), std::pair(5 * kSecond, "barBgColor")}) {
        // The bar is reused from round to round, so both colours are set back to black before one
        // turns white.
        bar.setVec4Val("barFillColor", {0, 0, 0, 1});
        bar.setVec4Val("barBgColor", {0, 0, 0, 1});
        bar.setVec4Val(unseen, {1, 1, 1, 1});
        for (const KGL::Extent2D size : {KGL::Extent2D{640, 360}, {720, 1280}, {1920, 1080}}) {
            const platform::Image image = draw(bar, size, t);
            int lit = 0;
            // Everything that should be seen is black on black, so even a faint trace of the white
            // colour counts.
            for (size_t i = 0; i < image.rgba.size(); i += 4) lit += image.rgba[i] > 0;
            EXPECT_EQ(lit, 0) << unseen << " " << size.width;
        }
    }
}

TEST_F(ProgressBarTest, FollowsItsSegments) {
    const auto bar = threeChapters();
    bar->setFloatVal("barCornerRadius", 1);
    // This chapter has a tenth of a second out of 8.1 s, about an eightieth of the bar.
    bar->addSegment({"", {8 * kSecond, 8 * kSecond + kSecond / 10}});
    // Corners are as sharp as the narrowest segment needs them ...
    EXPECT_EQ(at(frame(*bar, 8), 0.0525, 345), '#');
    // With four segments the valid indices are 0 to 3; these two lie just outside, and the calls
    // must change nothing.
    for (int index : {-1, 4}) {
        bar->removeSegment(index);
        bar->updateSegmentLabel(index, "x");
        bar->updateSegmentTime(index, {0, 1});
    }
    EXPECT_EQ(bar->getSegmentCount(), 4);
    EXPECT_FALSE(bar->getSegment(4));
    // ... and round again once it's gone.
    bar->removeSegment(3);
    EXPECT_EQ(at(frame(*bar, 8), 0.0525, 345), ' ');
    bar->updateSegmentTime(0, {0, 0});
    // What remains is an empty chapter at 0 and the one from 6 to 8 s. The middle of the bar is
    // filled although neither contains the fourth second: the bar closes up over what was removed.
    bar->removeSegment(1);
    EXPECT_EQ(at(frame(*bar, 8), 0.5), '#');
    bar->clearSegments();
    EXPECT_EQ(row(frame(*bar, 8)), "           ");
}

TEST_F(ProgressBarTest, ShortensLabelsThatDoNotFit) {
    const auto label = [&](const std::string& text, float lineHeight) {
        const auto bar = threeChapters(text);
        // Where a text is cut depends on the widths of its letters, so the font is fixed.
        bar->setStringVal("fontPath", "/usr/share/fonts/truetype/noto/NotoSans-Regular.ttf");
        bar->setFloatVal("textLineHeight", lineHeight);
        return frame(*bar, 0).rgba;
    };
    const std::string line = "A long day at the sea, with sand in the shoes and salt";
    const std::string text =
        line + " on the skin, and then the way home by the last train of the day";
    // At 0.5 there is room for two lines. The space at the break disappears, and the second line
    // is the one that gets the dots.
    EXPECT_TRUE(label(text, 0.5) ==
                label(line + "\non the skin, and then the way home by the last train...", 0.5));
    // A slightly larger line height leaves one line, and the cut may fall within a word.
    EXPECT_TRUE(label(text, 0.6) == label("A long day at the sea, with sand in the shoe...", 0.6));
    // Guards the comparisons above, which would also hold if no label were drawn at all.
    EXPECT_FALSE(label(text, 0.6) == label("", 0.6));
    // A family stays together.
    const auto families = [](int count) {
        std::string text;
        while (count-- > 0) text += "👨‍👩‍👧";
        return text;
    };
    // Each family is three people tied by joiners. A cut between them would leave a smaller group
    // or a single person before the dots, and the pictures would differ.
    EXPECT_TRUE(label(families(13), 1) == label(families(9) + "...", 1));
}
