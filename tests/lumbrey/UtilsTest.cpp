/*
 * Checks the small helpers for collections, digests, colours, pictures and labels, each on values
 * worked out by hand. Pictures are written as strings with one letter a pixel: picture() turns the
 * letters into RGBA bytes and letters() turns bytes back, so a whole result can be compared as a
 * short word. The label test first compares computed rectangles, then draws a real label and looks
 * at where its ink lies.
 */
#include <gtest/gtest.h>

#include "kestrom/app/KestromEnvironment.h"
#include "lumbrey/utils/Colors.h"
#include "lumbrey/utils/JqQueue.h"
#include "lumbrey/utils/JqStack.h"
#include "lumbrey/utils/UIImageResizeHelper.h"
#include "lumbrey/utils/VwVerticalAlignLabel.h"
#include "lumbrey/utils/dtMD5.h"

namespace {

using lumbrey::Color;
using lumbrey::Rect;
using platform::Image;

TEST(Utils, QueuesAndStacks) {
    // The second "A" is not kept while the first still waits, so taking "A" leaves "B" alone.
    JqQueue<std::string> queue;
    for (const char* name : {"A", "B", "A"}) queue.enterQueue(name);
    EXPECT_EQ(queue.deQueue(), "A");
    EXPECT_EQ(queue.array, std::vector<std::string>{"B"});
    EXPECT_EQ(queue.deQueue(), "B");
    EXPECT_EQ(queue.deQueue(), std::nullopt);

    JqStack<int> stack;
    stack.push(1);
    stack.push(2);
    EXPECT_EQ(stack.pop(), 2);
    EXPECT_EQ(stack.top(), 1);
    stack.clear();
    EXPECT_EQ(stack.pop(), std::nullopt);
    // An empty stack answers nullopt, so a stored 0 must still come back as a value.
    stack.push(0);
    EXPECT_EQ(stack.top(), 0);

    JqStack<std::shared_ptr<int>> objects;
    objects.push(std::make_shared<int>(7));
    // A null pointer is not stored, which keeps the size at 1.
    objects.push(nullptr);
    EXPECT_EQ(objects.size(), 1U);
}

TEST(Utils, Digests) {
    EXPECT_EQ(dtMD5::getMD5(""), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(dtMD5::getMD5("message digest"), "f96b697d7cb7938d525a2f31aaf161d0");
}

TEST(Utils, ReadsAndWritesColors) {
    const float half = 128 / 255.0F;
    // Spaces and a "#" or "0X" in front are skipped. Eight digits carry their own alpha first:
    // 80FF8000 has alpha 0x80, which is 128/255, and the argument 0.1 doesn't change it. With six
    // digits the argument counts, but 0 gives an opaque colour. A wrong number of digits or a
    // letter beyond F gives the default Color.
    const std::tuple<const char*, float, Color> cases[] = {{"  #ff8000 \n", 1, {1, half, 0, 1}},
                                                           {"80FF8000", 1, {1, half, 0, half}},
                                                           {"80FF8000", 0.1F, {1, half, 0, half}},
                                                           {"0X00FF00", 1, {0, 1, 0, 1}},
                                                           {"FF0000", 0, {1, 0, 0, 1}},
                                                           {"FF0000", 0.5F, {1, 0, 0, 0.5F}},
                                                           {"#FFF", 1, {}},
                                                           {"#12345", 1, {}},
                                                           {"#GG0000", 1, {}},
                                                           {"", 1, {}}};
    for (const auto& [text, alpha, color] : cases)
        EXPECT_EQ(lumbrey::colorWithHexString(text, alpha), color) << text;
    // Parts are cut, not rounded: 0.5 * 255 = 127.5 becomes 7f. Alpha is left out.
    EXPECT_EQ(lumbrey::hexString({1, 0.5F, 0, 0.3F}), "#ff7f00");

    const Color grey = lumbrey::displayP3ColorWithHexString("#808080");  // the same on any screen
    for (const float part : {grey.x, grey.y, grey.z}) EXPECT_NEAR(part, half, 0.001);
    // The red of Display P3 lies outside sRGB, so its red part passes 1 and must not be clamped.
    EXPECT_GT(lumbrey::displayP3ColorWithHexString("#FF0000").x, 1.05);
}

// One pixel a letter: red, green, blue, white.
Image picture(int width, int height, const std::string& letters) {
    // The number of letters has to be width * height, as nothing here checks it.
    Image image{width, height, {}};
    for (const char letter : letters) {
        for (const char part : {'r', 'g', 'b'})
            image.rgba.push_back(part == letter || letter == 'w' ? 255 : 0);
        image.rgba.push_back(255);
    }
    return image;
}

std::string letters(const Image& image) {
    std::string found;
    for (size_t i = 0; i < image.rgba.size(); i += 4) {
        const uint8_t* p = &image.rgba[i];
        // White is asked for first, because a white pixel would also pass as red. A pixel with no
        // colour at all becomes '.'.
        found += p[0] && p[1] && p[2] ? 'w' : p[0] ? 'r' : p[1] ? 'g' : p[2] ? 'b' : '.';
    }
    return found;
}

TEST(Utils, PicksColorsInsidePicturesOnly) {
    const Image image = picture(2, 2, "rgbw");
    // Places are rounded to the nearest pixel: 1.2 is column 1, the green one, while 1.6 becomes
    // column 2, which is outside a picture two wide.
    EXPECT_EQ(lumbrey::getPixelColorAtLocation({1.2, 0.4}, image), (Color{0, 1, 0, 1}));
    EXPECT_EQ(lumbrey::getPixelColorAtLocation({1.6, 0}, image), std::nullopt);
    EXPECT_EQ(lumbrey::getPixelColorAtLocation({-1, 0}, image), std::nullopt);
    EXPECT_EQ(lumbrey::colorAtPixel({0, 1}, image, 2), (Color{0, 0, 1, 1}));
    EXPECT_EQ(lumbrey::colorAtPixel({2, 0}, image, 2), std::nullopt);
    EXPECT_TRUE(lumbrey::colorAtPixel({0, 0}, image, 0));
}

// What a camera held in eight ways stores of the picture "rg/bw" comes out as that picture.
TEST(Utils, BringsPicturesUpright) {
    using Helper = UIImageResizeHelper;
    // Each word is the stored picture row by row. For kLeft, "brwg" is b r over w g; its right
    // column r, g becomes the upper row and its left column b, w the lower one, which gives
    // "rgbw".
    const std::pair<Helper::Orientation, const char*> stored[] = {
        {Helper::kUp, "rgbw"},           {Helper::kDown, "wbgr"},
        {Helper::kLeft, "brwg"},         {Helper::kRight, "gwrb"},
        {Helper::kUpMirrored, "grwb"},   {Helper::kDownMirrored, "bwrg"},
        {Helper::kLeftMirrored, "rbgw"}, {Helper::kRightMirrored, "wgbr"}};
    for (const auto& [orientation, pixels] : stored)
        EXPECT_EQ(letters(Helper::resizedImage({2, 2}, false, picture(2, 2, pixels), orientation)),
                  "rgbw")
            << orientation;
    // One by two pixels lying on their side stand upright as two by one, which fills four by two
    // exactly. A '.' would be a spot the picture didn't reach.
    const Image wide = Helper::resizedImage({4, 2}, false, picture(1, 2, "rg"), Helper::kLeft);
    EXPECT_EQ(std::pair(wide.width, wide.height), std::pair(4, 2));
    EXPECT_EQ(letters(wide).find('.'), std::string::npos);
}

TEST(Utils, PinsLabelsToEdges) {
    // The text is 40 by 10 in bounds of 100 by 50, so its centred x is (100 - 40) / 2 = 30, its
    // right x is 60 and its bottom y is 40. An edge wins over kCenter on its own axis, and no type
    // at all leaves the text where it was.
    const Rect bounds{0, 0, 100, 50}, text{0, 20, 40, 10};
    const std::pair<std::vector<int>, Rect> cases[] = {
        {{}, text},
        {{VwMaker::kCenter}, {30, 20, 40, 10}},
        {{VwMaker::kTop, VwMaker::kCenter}, {30, 0, 40, 10}},
        {{VwMaker::kLeft, VwMaker::kCenter}, {0, 20, 40, 10}},
        {{VwMaker::kBottom, VwMaker::kCenter}, {30, 40, 40, 10}},
        {{VwMaker::kRight, VwMaker::kBottom}, {60, 40, 40, 10}}};
    for (const auto& [types, place] : cases) {
        VwVerticalAlignLabel label;
        label.textAlign([&](VwMaker& maker) {
            for (const int type : types) maker.addAlignType(type);
        });
        EXPECT_EQ(label.textRectForBounds(bounds, text), place);
    }

    KestromEnvironment::initEnv();
    VwVerticalAlignLabel label;
    label.text = "x";
    label.width = 100;
    label.height = 100;
    label.textAlign(
        [](VwMaker& maker) { maker.addAlignType(VwMaker::kBottom).addAlignType(VwMaker::kRight); });
    const auto drawn = label.draw();
    ASSERT_TRUE(drawn);
    int inked = 0;
    for (size_t i = 0; i < drawn->rgba.size(); i += 4) {
        if (drawn->rgba[i + 3] == 0) continue;
        ++inked;
        // A row has 100 pixels of 4 bytes. Byte 24360 is pixel 6090, so column 90 of row 60,
        // inside the lower right quarter.
        EXPECT_TRUE(i / 4 % 100 > 50 && i / 400 > 50) << i;
    }
    // Without this, a label that drew nothing would pass the loop.
    EXPECT_GT(inked, 10);
}

}  // namespace
