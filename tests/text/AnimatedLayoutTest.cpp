/*
 * Lays out text templates and compares lines, cells and boxes with numbers worked out from the
 * widths of the letters. A template goes as JSON through load into a LaidOut, which breaks the
 * text into lines and may shrink its font; placeText then turns these lines, with the values of
 * calculateAnima if there are any, into cells on the canvas. Other tests call calculateAnima or
 * getTimedValueInOrderList directly, or look only at what was read. The expected pixels hold for
 * the two fonts named here and no others.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "kestrom/text/animated/EffectParameters.h"
#include "kestrom/text/animated/TextPlacement.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;

namespace {

// Every letter is 0.602 of the font size wide, rounded to pixels, and a line 1.164 high.
constexpr char kMono[] = "/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf";
// Its letters differ in width: at size 100 an alef takes 67 pixels and a bet 58.
constexpr char kSans[] = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";

// Writes the same file on each call, so a template has to be read before the next one is written.
// value() throws if the file cannot be read as a template, which fails the test.
TextData load(const std::string& json) {
    const std::string path = temporaryFile("text.json");
    std::ofstream(path) << json;
    return loadTextTemplate(path).value();
}

// Keeps the fonts together with the lines, because the layout sets the size in the font manager
// and the tests ask for it afterwards.
class LaidOut {
public:
    LaidOut(const TextData& data, const char* font, const UserParam& user = {}) {
        TextLook look = makeTextLook(*data.attr, std::nullopt, user);
        fonts.setFontPath(font);
        // Has to come before the frame is filled in: it may shrink the font, and fontSize below
        // must be the final size.
        text = adapteTextToCanvas(look.letters, data, fonts);
        frame = {.canvas = {data.compositeWidth, data.compositeHeight},
                 .cell = {200, 200},
                 .width = data.frameWidth,
                 .arrangement = look.arrangement,
                 .vertical = look.letters.vertical,
                 .boxes = 2,
                 .fontSize = getSize()};
    }

    float getSize() const { return fonts.getFont().getSize(); }
    // Joins the clusters as they are stored, from left to right on the canvas. Right-to-left words
    // therefore come out with their last letter first.
    std::string getLine(size_t i) const {
        std::string result;
        for (const ClusterToken& cluster : text.lines.at(i).clusters) result += cluster.text;
        return result;
    }

    SkTextFontManager fonts;
    ParaghToken text;
    TextFrame frame;
};

}  // namespace

TEST(AnimatedLayoutTest, ShrinksTheTextUntilAllLinesHaveRoom) {
    const TextData data = load(R"({"composite_width": 1000, "composite_height": 1000,
        "frame_width": 400, "frame_height": 200,
        "attrs": [{"text": "abcdefgh", "font_size": 100}]})");
    const LaidOut laidOut(data, kMono);
    // Two lines of 116.4 are 1.164 of the frame: 100 / sqrt(1.164) = 92.69; then 1.079: 89.23; then
    // 1.039: 89.23 / (1.039 + 0.075) = 80.13, with which all letters fit into one line.
    EXPECT_NEAR(laidOut.getSize(), 80.13, 0.02);
    ASSERT_EQ(laidOut.text.lines.size(), 1u);
    EXPECT_EQ(laidOut.text.lines[0].width, 8 * 48);

    const TextPlacement placement = placeText(laidOut.text, {}, laidOut.frame);
    // From (1000 - 384) / 2, less what the cell is wider than the letter on each side.
    EXPECT_EQ(placement.clusters[0].cell, SkRect::MakeXYWH(308 - 76, 400, 200, 200));
    EXPECT_EQ(placement.clusters[7].cell, SkRect::MakeXYWH(308 - 76 + 7 * 48, 400, 200, 200));
    EXPECT_EQ(placement.boxes, std::vector({SkRect::MakeLTRB(308, 452, 692, 548)}));
}

// All six Hebrew letters need 58 + 5 * 67 = 393 pixels, but the frame has 300. The full line is
// the second one; the two letters that are read first stand alone above it. The blank line in the
// text adds no line.
TEST(AnimatedLayoutTest, PutsTheStartOfRightToLeftTextFirst) {
    const TextData data = load(R"({"composite_width": 500, "composite_height": 500,
        "frame_width": 300, "frame_height": 500,
        "attrs": [{"text": "אאאאאב\n\nab", "font_size": 100, "justification": 3}]})");
    const LaidOut laidOut(data, kSans);
    ASSERT_EQ(laidOut.text.lines.size(), 3u);
    // 58 + 3 * 67 leave no room for another 67.
    EXPECT_EQ(laidOut.getLine(0), "אא");
    EXPECT_EQ(laidOut.getLine(1), "באאא");
    EXPECT_EQ(laidOut.text.lines[1].width, 58 + 3 * 67);
    EXPECT_TRUE(laidOut.text.lines[1].rightToLeft);
    EXPECT_EQ(laidOut.getLine(2), "ab");

    const TextPlacement placement = placeText(laidOut.text, {}, laidOut.frame);
    // Each line ends at 250 + 300 / 2; their middles are 116.4 apart.
    for (size_t i = 0; i < 3; ++i) EXPECT_EQ(placement.boxes[i].right(), 400) << i;
    // Clusters are numbered through all lines, which have 2, 4 and 2 of them, so 0, 2 and 6 each
    // begin a line. A cell reaches 100 above the middle of its line.
    EXPECT_EQ(placement.clusters[0].cell.top(), 250 - 116 - 100);
    EXPECT_EQ(placement.clusters[2].cell.top(), 250 - 100);
    EXPECT_EQ(placement.clusters[6].cell.top(), 250 + 116 - 100);
}

// A letter is 60 pixels wide, so six fit into 400 and seven do not. "one two" would need 420 and
// is broken at the space; the word of nine letters fits no line and is cut after six.
TEST(AnimatedLayoutTest, BreaksLinesBetweenWordsWhereTheyHaveRoom) {
    const TextData data = load(R"({"composite_width": 500, "composite_height": 900,
        "frame_width": 400, "frame_height": 900,
        "attrs": [{"text": "one two three abcdefghi\nאאא בבב", "font_size": 100}]})");
    const LaidOut laidOut(data, kMono);
    std::vector<std::string> lines;
    for (size_t i = 0; i < laidOut.text.lines.size(); ++i) lines.push_back(laidOut.getLine(i));
    EXPECT_EQ(lines,
              (std::vector<std::string>{"one ", "two ", "three ", "abcdef", "ghi", "אאא", "בבב "}));
    // The space at the end stays in the line but does not count for its width: three letters, not
    // four.
    EXPECT_EQ(laidOut.text.lines[0].width, 3 * 60);
}

// Ten letters of 60 pixels fill the 600 of the frame. The first strong letter sets the direction
// of the whole text. In the first case "one" is read after the Hebrew word and so stands to its
// left, and " two" would make 11 letters.
TEST(AnimatedLayoutTest, FillsLinesInTheOrderOfReading) {
    const struct {
        const char *text, *first, *second;
    } kCases[] = {{"אבג one two three", "one גבא", "two three"},
                  {"one two אבג four", "one two", "גבא four"},  // still read from the left
                  {"אבג דהו one זחט", "והד גבא", "טחז one"}};
    for (const auto& [text, first, second] : kCases) {
        const TextData data = load(R"({"composite_width": 800, "composite_height": 900,
            "frame_width": 600, "frame_height": 900,
            "attrs": [{"text": ")" +
                                   std::string(text) + R"(", "font_size": 100}]})");
        const LaidOut laidOut(data, kMono);
        ASSERT_EQ(laidOut.text.lines.size(), 2u) << text;
        EXPECT_EQ(laidOut.getLine(0), first);
        EXPECT_EQ(laidOut.getLine(1), second);
    }
}

// At 500, half way between the keys, the part ends at 37.5%. Of four letters that is 1.5, so they
// take the animation with weights 1, 0.5, 0 and 0.
TEST(AnimatedLayoutTest, MovesSomeOfTheLetters) {
    const TextData data = load(R"({"composite_width": 1000, "composite_height": 1000,
        "attrs": [{"text": "abcd", "font_size": 100}],
        "animation_utilities": [{
            "arrangement_selectors": [{"end_points": [{"time": 0, "value1": 0},
                                                      {"time": 1000, "value1": 75}]}],
            "position": [{"time": 0, "value1": 10, "value2": -20}], "zoom": [{"value1": 200}],
            "rotation": [{"value1": 90}], "opacity": [{"value1": 50}],
            "char_spacing_value": [{"value1": 8}]}]})");
    const LaidOut laidOut(data, kMono);
    const auto animation = calculateAnima(data.animation.units, 500, 4);
    const TextPlacement placement = placeText(laidOut.text, animation, laidOut.frame);
    // 37.5% of the text: all of the first letter and half of the second. The line has 240 + 8 + 4
    // pixels; its cells begin at 500 - 126 - 70.
    const struct {
        // The spacing of 8 widens the first letter to 68 and the second, by half, to 64. A zoom of
        // 200 at half weight is 150, so the second cell grows from 200 to 300 around its middle,
        // which moves its edges out by 50.
        SkRect cell;
        float rotation, alpha;
    } expected[] = {{SkRect::MakeXYWH(304 + 10 - 100, 400 - 20 - 100, 400, 400), 90, 0.5},
                    {SkRect::MakeXYWH(304 + 68 + 5 - 50, 400 - 10 - 50, 300, 300), 45, 0.75},
                    {SkRect::MakeXYWH(304 + 68 + 64, 400, 200, 200), 0, 1},
                    {SkRect::MakeXYWH(304 + 68 + 64 + 60, 400, 200, 200), 0, 1}};
    for (int i = 0; i < 4; ++i) {
        const PlacedCluster& placed = placement.clusters[i];
        EXPECT_EQ(placed.cell, expected[i].cell) << i;
        EXPECT_FLOAT_EQ(placed.rotation, expected[i].rotation) << i;
        EXPECT_FLOAT_EQ(placed.alpha, expected[i].alpha) << i;
    }
}

TEST(AnimatedLayoutTest, WeighsLettersAtTheEdgesOfAPart) {
    // A selected letter fades to 0, so each result is 1 less the letter's weight. Rounding to
    // thousandths allows an exact comparison.
    const auto opacities = [](float start, float end, int letters, float shift = 0) {
        AnimationUtilities unit;
        unit.startPoints = {{0, start}};
        unit.endPoints = {{0, end}};
        unit.offset = {{0, shift}};
        unit.opacity = {{0, 0}};
        std::vector<float> result;
        for (const AnimaValue& value : calculateAnima({unit}, 0, letters)) {
            result.push_back(std::round(value.opacity * 1000) / 1000);
        }
        return result;
    };
    using Values = std::vector<float>;
    EXPECT_EQ(opacities(0, 50, 4), (Values{0, 0, 1, 1}));
    // 30% of four letters is 1.2: the first fully and a fifth of the second, whose opacity is then
    // 0.8.
    EXPECT_EQ(opacities(0, 30, 4), (Values{0, 0.8f, 1, 1}));
    // Both edges fall into the first of two letters, at 0.2 and 0.4 of it. The opacity of 0.2
    // means a weight of 0.8, which is what lies behind the start, not the 0.2 between the edges.
    EXPECT_EQ(opacities(10, 20, 2), (Values{0.2f, 1}));
    // The edges may come in either order.
    EXPECT_EQ(opacities(80, 20, 4), opacities(20, 80, 4));
    // A shift of 100 moves the whole part past the last letter, so none is selected.
    EXPECT_EQ(opacities(0, 100, 3, 100), (Values{1, 1, 1}));
    EXPECT_TRUE(calculateAnima({}, 0, 3).empty());
}

TEST(AnimatedLayoutTest, LettersFollowInAFixedRandomOrder) {
    AnimationUtilities unit;
    unit.position = {{0, 5}};
    // The random order decides which letter is the first, so the tenth that is selected need not
    // be letter 0.
    unit.endPoints = {{0, 10}};  // only the first of ten
    const auto moved = [&](float seed) {
        unit.randomSeed = {{0, seed}};
        std::vector<int> letters;
        const auto values = calculateAnima({unit}, 0, 10);
        for (int i = 0; i < 10; ++i) {
            if (values[i].offsetX != 0) letters.push_back(i);
        }
        return letters;
    };
    // The order is 5, 27, 13, 17 ... 3, 7; it begins at half the seed.
    EXPECT_EQ(moved(1), std::vector({0}));
    EXPECT_EQ(moved(7), std::vector({2})) << "17 + 13 is the first of ten";
    // Half the seed is -2, counted from the end of the order, where the 3 stands. Sums of 30 and
    // 20 both give place 0, so two letters can share a place and move together.
    EXPECT_EQ(moved(-4), std::vector({1, 3})) << "3 + 27 and 3 + 17";
}

// Each key holds a time and three values. Between two keys the values run evenly: at 150, half way
// from 6 to 0, the second is 3. Before the first key and after the last one the nearest key holds.
// Without keys, the last argument is the result.
TEST(AnimatedLayoutTest, ValuesChangeBetweenTheirKeys) {
    const TimedValues keys = {{0, 0, 8, 1}, {100, 10, 6, 1}, {200, 10, 0, 1}};
    const struct {
        int time;
        float value1, value2;
    } moments[] = {{-10, 0, 8}, {0, 0, 8}, {50, 5, 7}, {100, 10, 6}, {150, 10, 3}, {900, 10, 0}};
    for (const auto& [time, value1, value2] : moments) {
        const TimedValue value = getTimedValueInOrderList(keys, time, 3);
        EXPECT_FLOAT_EQ(value.value1, value1) << time;
        EXPECT_FLOAT_EQ(value.value2, value2) << time;
    }
    EXPECT_EQ(getTimedValueInOrderList({}, 50, 3).value3, 3);
}

TEST(AnimatedLayoutTest, LeavesOutWhatIsOfTheWrongKind) {
    const TextData data = load(R"({"composite_width": "wide", "composite_height": 300.5,
        "attrs": [{"text": 5, "font_size": {}, "bold": 1, "fill_color": [300, -5, 51]}, {}],
        "animation_utilities": [{"zoom": 7}, {"zoom": [{"value2": 5}, null, {"value1": 5}]}],
        "effects": [{"name": "out", "frag": "../key"}, {"name": "in", "frag": "a/../b", "uniforms": [
            {"name": "x", "type": "sample2D", "link": "/etc/passwd"}]}, {"name": "TextArt",
            "uniforms": 5}]})");
    EXPECT_EQ(data.compositeWidth, 0);
    EXPECT_EQ(data.compositeHeight, 300);
    EXPECT_EQ(data.attr->text, "5");
    EXPECT_EQ(data.attr->fontSize, 0);
    EXPECT_TRUE(data.attr->bold);
    // Channels go from 0 to 255 and are cut to that range: 300 becomes 1, -5 becomes 0 and 51 /
    // 255 is 0.2. The missing alpha counts as 1.
    EXPECT_EQ(data.attr->fillColor, Eigen::Vector4f(1, 0, 0.2, 1));
    ASSERT_EQ(data.animation.units.size(), 1u);
    ASSERT_EQ(data.animation.units[0].zoom.size(), 1u);
    EXPECT_EQ(data.animation.units[0].zoom[0].value2, 0) << "counts only behind a first value";
    ASSERT_EQ(data.effects.effects.size(), 1u);
    // A path may go up as long as it stays in the template's folder: a/../b is b. The effect with
    // ../key leads out of it and is dropped.
    EXPECT_EQ(data.effects.effects[0].shaderPath, temporaryFile("b"));
    // The leading slash does not lead to the root of the file system; the path is taken from the
    // template's folder.
    EXPECT_EQ(data.effects.effects[0].uniforms[0].path, temporaryFile("etc/passwd"));
}
