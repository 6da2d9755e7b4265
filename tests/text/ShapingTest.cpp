/*
 * Checks how text becomes placed glyphs, from single lines to paragraphs, wrapped lines and letter
 * spacing. HarfBuzz, called directly, supplies the expected glyphs for one font at a time. The
 * other tests read the clusters back as text, in the order in which they stand on the line from
 * left to right, and ask each cluster which font it ended up with. The fonts come from the
 * machine's folder, so results depend on the Noto files there.
 */
#include <gtest/gtest.h>
#include <hb-ot.h>
#include <hb.h>

#include <cmath>

#include "kestrom/text/AutoLineWarp.h"
#include "kestrom/text/ShapedParagraph.h"
#include "kestrom/text/SkTextFontManager.h"
#include "platform/FontCollection.h"
#include "skia/core/SkTypeface.h"

namespace {

constexpr char kFonts[] = "/usr/share/fonts/";

SkFont font(const std::string& file, float size = 40) {
    return SkFont(platform::FontCollection::shared().open(kFonts + file), size);
}

// The advance is in pixels, already converted from HarfBuzz's units.
struct Glyph {
    unsigned id;
    double advance;
};

// What the hb-shape tool prints.
std::vector<Glyph> shapeWithHarfBuzz(const std::string& text, const std::string& file, int size) {
    hb_blob_t* blob = hb_blob_create_from_file((kFonts + file).c_str());
    // Index 0 takes the first face, which matters for a collection such as the .ttc file.
    hb_face_t* face = hb_face_create(blob, 0);
    hb_font_t* font = hb_font_create(face);
    // HarfBuzz counts in whole numbers, so a pixel is made 64 units to keep fractions; an advance
    // of 1440 is 22.5 pixels.
    hb_font_set_scale(font, size * 64, size * 64);
    hb_buffer_t* buffer = hb_buffer_create();
    hb_buffer_add_utf8(buffer, text.c_str(), -1, 0, -1);
    // Script and direction are taken from the text itself, to match ShapeDirection::guess on the
    // other side.
    hb_buffer_guess_segment_properties(buffer);
    hb_shape(font, buffer, nullptr, 0);
    unsigned count;
    const auto* infos = hb_buffer_get_glyph_infos(buffer, &count);
    const auto* positions = hb_buffer_get_glyph_positions(buffer, nullptr);
    std::vector<Glyph> glyphs;
    for (unsigned i = 0; i < count; ++i) {
        // After shaping, codepoint holds the glyph's index in the font and no longer a character.
        glyphs.push_back({infos[i].codepoint, positions[i].x_advance / 64.0});
    }
    hb_buffer_destroy(buffer);
    hb_font_destroy(font);
    hb_face_destroy(face);
    hb_blob_destroy(blob);
    return glyphs;
}

// Clusters stand in visual order, so right-to-left words come out with their letters reversed.
std::string textOf(const ShapedParagraph& paragraph) {
    std::string text;
    for (const FontCluster& cluster : paragraph.clusters) text += cluster.text;
    return text;
}

// Asks the cluster's own font, which shows whether another font stepped in for the requested one.
std::string familyOf(const FontCluster& cluster) {
    SkString name;
    cluster.font.getTypeface()->getFamilyName(&name);
    return name.c_str();
}

}  // namespace

TEST(ShapingTest, GlyphsAndAdvancesAreThoseOfHarfBuzz) {
    const struct {
        const char* text;
        const char* file;
    } lines[] = {
        {"Ein Tag am Meer: AVATAR, office", "truetype/noto/NotoSans-Regular.ttf"},
        {"يوم على شاطئ البحر", "truetype/noto/NotoSansArabic-Regular.ttf"},
        {"יוֹם בַּיָּם", "truetype/noto/NotoSansHebrew-Regular.ttf"},
        {"समुद्र पर एक दिन", "truetype/noto/NotoSansDevanagari-Regular.ttf"},
        {"วันที่ทะเลน้ำ", "truetype/noto/NotoSansThai-Regular.ttf"},
        {"海边的一天，很好。", "opentype/noto/NotoSansCJK-Regular.ttc"},
        {"🏖👍🏽👩‍🚀❤️", "truetype/noto/NotoColorEmoji.ttf"},
    };
    for (const auto& [text, file] : lines) {
        const auto expected = shapeWithHarfBuzz(text, file, 40);
        std::vector<ShapedGlyph> glyphs;
        float width = 0;
        for (const ShapedCluster& cluster : shapeLine(text, font(file), ShapeDirection::guess)) {
            glyphs.insert(glyphs.end(), cluster.glyphs.begin(), cluster.glyphs.end());
            width += cluster.width;
        }
        // Stops here on a mismatch, since the loop below uses the same index for both lists.
        ASSERT_EQ(glyphs.size(), expected.size()) << text;
        for (size_t i = 0; i < glyphs.size(); ++i) {
            EXPECT_EQ(glyphs[i].id, expected[i].id) << text << " " << i;
            // Glyphs must be the same, while advances may differ by up to 0.6 of a pixel.
            EXPECT_NEAR(glyphs[i].advance, expected[i].advance, 0.6) << text << " " << i;
        }
    }
}

TEST(ShapingTest, ReadsBadBytesAndCutsLongTextsBetweenCharacters) {
    const SkFont latin = font("truetype/noto/NotoSans-Regular.ttf");
    const auto count = [&](const std::string& text) {
        return shapeLine(text, latin, ShapeDirection::leftToRight).size();
    };
    // The results are numbers of clusters. A stray byte makes one of its own and leaves its
    // neighbours alone, and a character that breaks off early counts once, not once per byte.
    EXPECT_EQ(count("a\x80z"), 3u);
    EXPECT_EQ(count("\xED\xA0\x80"), 1u);
    EXPECT_EQ(count("\xC0\xAF"), 2u);
    EXPECT_EQ(count("\xF0\x9F\x98"), 1u);
    EXPECT_EQ(count(std::string(9000, 'a')), 8192u);
    // The limit is 8192 bytes. The two bytes of the ä would be numbers 8192 and 8193, so the cut
    // falls before it and 8191 letters remain.
    EXPECT_EQ(count(std::string(8191, 'a') + "äb"), 8191u);

    // Sizes of 0.5 and NaN give no clusters at all.
    EXPECT_TRUE(
        shapeLine("a", font("truetype/noto/NotoSans-Regular.ttf", 0.5), ShapeDirection::guess)
            .empty());
    EXPECT_TRUE(
        shapeLine("a", font("truetype/noto/NotoSans-Regular.ttf", NAN), ShapeDirection::guess)
            .empty());
}

TEST(ShapingTest, MixesDirectionsScriptsAndFonts) {
    const SkFont latin = font("truetype/noto/NotoSans-Regular.ttf");
    const auto shape = [&](const char* text) { return ShapedParagraph(text, latin, latin); };

    const ShapedParagraph hebrew = shape("שלום abc 12");
    EXPECT_TRUE(hebrew.rightToLeft);
    // The paragraph runs from the right, so its first word stands last here.
    EXPECT_EQ(textOf(hebrew), "abc 12 םולש");
    const ShapedParagraph english = shape("abc שלום 12");
    EXPECT_FALSE(english.rightToLeft);
    // The paragraph runs from the left, but a number after Hebrew belongs to the right-to-left run
    // and stands to the left of that word. The result looks the same as above.
    EXPECT_EQ(textOf(english), "abc 12 םולש");

    const ShapedParagraph mixed = shape("a海🏖नb");
    ASSERT_EQ(mixed.clusters.size(), 5u);
    const char* families[] = {"Noto Sans", "Noto Sans CJK", "Noto Color Emoji", "Noto Sans",
                              "Noto Sans"};
    for (size_t i = 0; i < 5; ++i) {
        // Compares beginnings because the real names may go on, as with the script's name after
        // "Noto Sans".
        EXPECT_TRUE(familyOf(mixed.clusters[i]).starts_with(families[i])) << i;
        EXPECT_FALSE(mixed.clusters[i].isMissing()) << i;
    }
    // Offsets count bytes of UTF-8: 1 for the a, 3 for the Chinese sign, 4 for the emoji and 3 for
    // the Devanagari letter make 11.
    EXPECT_EQ(mixed.clusters[4].offset, 11u);

    // Each is one picture, although the Latin font has the sign at its end, or the digit.
    for (const char* text : {"a🏃‍♂️", "a1️⃣"}) {
        const ShapedParagraph picture = shape(text);
        std::vector<ShapedGlyph> glyphs;
        // Starts after the leading a, which may keep the Latin font.
        for (size_t i = 1; i < picture.clusters.size(); ++i) {
            EXPECT_EQ(familyOf(picture.clusters[i]), "Noto Color Emoji") << text;
            for (const ShapedGlyph& glyph : picture.clusters[i].glyphs) {
                // Glyphs without an advance take no place of their own, so they don't count as
                // pictures.
                if (glyph.advance > 0) glyphs.push_back(glyph);
            }
        }
        EXPECT_EQ(glyphs.size(), 1u) << text;
    }
}

// A line that begins with a word of the other direction isn't turned round.
TEST(ShapingTest, ReadsWrappedLinesFromTheSideOfTheWholeText) {
    const SkFont latin = font("truetype/noto/NotoSans-Regular.ttf");
    const struct {
        // Each case gives the first line, the second and how the second must look from left to
        // right. A text that begins in Hebrew runs from the right even if most of it is English,
        // as in the fifth case. In the fourth the first word is English but the rest is mainly
        // Hebrew, and it runs from the right as well.
        const char *first, *second, *seen;
    } kCases[] = {{"אבג דהו זחט יכל", "one אבג", "גבא one"},
                  {"one two three four", "אבג one", "גבא one"},
                  {"אבג דהו זחט יכל", "10 - 12", "12 - 10"},
                  {"one אבג דהו זחט", "יכל one", "one לכי"},  // only begins with a name
                  {"אבג one two three", "four אבג", "גבא four"},
                  {"one two three four", "five six", "five six"}};
    for (const auto& [first, second, seen] : kCases) {
        duzevuzuve::FontDrawer drawer;
        drawer.setAttribute({.fontSize = 40});
        const std::string text = std::string(first) + " " + second;
        // One pixel more than the first part needs: that part fits and the next word doesn't. The
        // space between them stays on the first line all the same.
        const auto lines = wrapLines(drawer, text, drawer.getTextWidths(first).back() + 1);
        ASSERT_EQ(lines.size(), 2U) << text;
        EXPECT_EQ(lines[0], std::string(first) + " ");
        std::string letters;
        // The paragraph sees just the line's text, so its direction has to come from there.
        // Clusters without width are left out, which allows for invisible marks.
        for (const FontCluster& cluster : ShapedParagraph(lines[1], latin, latin).clusters)
            if (cluster.width > 0) letters += cluster.text;
        EXPECT_EQ(letters, seen);
    }
}

TEST(ShapingTest, LeavesRoomBetweenLettersButNotWithinThem) {
    const auto widths = [](const std::string& text, float room) {
        duzevuzuve::FontDrawer drawer;
        drawer.setAttribute({.letterSpacing = room, .fontSize = 40});
        // The first is the width of the laid out text, the second the running width after its last
        // character.
        return std::pair(drawer.getTextLayout(text).width, drawer.getTextWidths(text).back());
    };
    for (const char* letter : {"n", "ที่", "שָׁ", "مَّ", "👍🏽", "\u200Fn"}) {
        const auto [one, oneRunning] = widths(letter, 0);
        const auto [wide, wideRunning] = widths(letter, 20);
        // A single letter has no neighbour, so its layout doesn't grow, while the running width
        // already includes the room after it. Marks on a letter, and a direction mark before it,
        // must not add more.
        EXPECT_FLOAT_EQ(wide, one) << letter;
        EXPECT_FLOAT_EQ(wideRunning, oneRunning + 20) << letter;
        const std::string two = letter + std::string(" ") + letter;
        // Letter, space and letter have two gaps of 20 between them.
        EXPECT_NEAR(widths(two, 20).first, widths(two, 0).first + 40, 0.01) << letter;
    }
    // Letters that would share a glyph get room, too.
    EXPECT_NEAR(widths("ffi", 20).first - widths("ffi", 0.001f).first, 40, 0.01);
}
