#include "tests/text/AnimatedTexts.h"

#include <json/writer.h>

#include <random>

#include "kestrom/core/JsonFile.h"
#include "kestrom/text/animated/SkTextPainter.h"
#include "tests/text/SampleTemplate.h"
#include "tests/text/SkiaOnGpu.h"

using namespace duzevuzuve;

namespace {

struct Color {
    int r, g, b;
};
constexpr Color kWhite{255, 255, 255}, kRed{255, 0, 0}, kGreen{0, 255, 0}, kBlue{0, 0, 255};
const Eigen::Vector4f red(1, 0, 0, 1), blue(0, 0, 1, 1);

// Calls back for each pixel that isn't nearly transparent, with its colour as it is without alpha.
template <class See>
void forInk(const platform::Image& image, See&& see) {
    for (int i = 0; i < image.width * image.height; ++i) {
        const uint8_t* pixel = &image.rgba[size_t(i) * 4];
        const int alpha = pixel[3];
        const auto full = [&](int component) { return component * 255 / alpha; };
        if (alpha < 50) continue;
        see(i % image.width, i / image.width,
            Color{full(pixel[0]), full(pixel[1]), full(pixel[2])});
    }
}

int count(const platform::Image& image, const Color& color) {
    int found = 0;
    forInk(image, [&](int, int, const Color& pixel) {
        const int difference =
            std::abs(pixel.r - color.r) + std::abs(pixel.g - color.g) + std::abs(pixel.b - color.b);
        found += difference < 30;
    });
    return found;
}

SkIRect getBounds(const platform::Image& image) {
    SkIRect bounds = SkIRect::MakeEmpty();
    forInk(image, [&](int x, int y, const Color&) { bounds.join(SkIRect::MakeXYWH(x, y, 1, 1)); });
    return bounds;
}

}  // namespace

class AnimatedTextTest : public AnimatedTexts {
protected:
    template <class Context>
    platform::Image draw(SkTextPainter& painter, int time) {
        auto* skia = static_cast<SkiaContext*>(graphic.getExtension<Context>());
        return read(painter.drawTemplate(skia->shared_from_this(), time));
    }
    using AnimatedTexts::draw;
};

TEST_F(AnimatedTextTest, ShowsTheSameWhateverWasDrawnBefore) {
    const std::string path = writeSampleTemplate();
    const int moving = texts->createTextByConfig(path, 0);
    std::map<int, std::vector<uint8_t>> frames;
    for (int time = 0; time <= 1800; time += 200) frames[time] = draw(moving, time).rgba;
    EXPECT_NE(frames[0], frames[200]);
    EXPECT_NE(frames[1200], frames[1400]) << "its colours go on";
    EXPECT_EQ(frames[1600], frames[1800]);
    for (int time : {1400, 200, 1800, 600, 0, 1000}) {
        EXPECT_EQ(draw(moving, time).rgba, frames[time]) << time;
    }
    const int another = texts->createTextByConfig(path, 0);
    EXPECT_EQ(draw(another, 600).rgba, frames[600]);
}

TEST_F(AnimatedTextTest, LooksTheSameOnTheGpu) {
    SkTextPainter inMemory(writeSampleTemplate()), onGpu(writeSampleTemplate());
    const UserParam full{
        .glow = {true, 1, 1, red}, .shadow = {1, {1, 1}, blue}, .background = {{2}}};
    for (SkTextPainter* painter : {&inMemory, &onGpu}) painter->setUserParam(full);
    for (int time : {600, 900}) {
        const platform::Image expected = draw<SkiaContext>(inMemory, time);
        const platform::Image image = draw<SkiaOnGpu>(onGpu, time);
        ASSERT_EQ(image.rgba.size(), expected.rgba.size());
        double difference = 0;
        for (size_t i = 0; i < image.rgba.size(); ++i) {
            difference += std::abs(image.rgba[i] - expected.rgba[i]);
        }
        EXPECT_LT(difference / image.rgba.size(), 4) << time;  // of 255: soft edges
    }
}

TEST_F(AnimatedTextTest, KeepsAStillTextAsItIs) {
    // Three lines, which shrink to fit.
    SkTextPainter painter(writeTemplate("one\\ntwo\\nthree"));
    UserParam user{.fontName = "Noto Serif", .bold = true, .outlineWidth = 6, .outlineColor = red};
    painter.setUserParam(user);
    const auto first = draw<SkiaContext>(painter, 0).rgba;
    EXPECT_EQ(painter.countDrawnLetters(), 7u);

    user.shadow = {1, {1, 1}, blue};
    painter.setUserParam(user);
    EXPECT_NE(draw<SkiaContext>(painter, 40).rgba, first);
    user.shadow = {};
    painter.setUserParam(user);
    EXPECT_EQ(draw<SkiaContext>(painter, 80).rgba, first);
    EXPECT_EQ(painter.countDrawnLetters(), 7u);
}

TEST_F(AnimatedTextTest, UsersDecideOverTheTemplate) {
    const std::string path = writeTemplate("llll");
    const platform::Image plain = draw(path);
    const SkIRect bounds = getBounds(plain);

    const std::string effects = write("effects.json", R"({"solid": {"value3": 255, "value4": 255},
        "effects": []})");
    const struct {
        const char* name;
        UserParam user;
        Color color;  // that there is only then
    } wishes[] = {
        {"colour", {.textColor = red}, kRed},
        {"gradient", {.textGradient = TextGradient{red, {1, 0, 0.01, 1}}}, kRed},
        {"outline", {.outlineWidth = 9, .outlineColor = red}, kRed},
        {"shadow", {.shadow = {1, {1, 1}, red}}, kRed},
        {"glow", {.glow = {true, 0.2, 1, red}}, kRed},
        {"box", {.background = {{2, 0, 1, red}}}, kRed},
        {"box with a gradient", {.background = {{2, 0, 1, blue, TextGradient{blue, red}}}}, kRed},
        {"effects", {.effectPath = effects}, kBlue},
        {"colour over effects", {.textColor = red, .effectPath = effects}, kRed},
    };
    for (const auto& [name, user, color] : wishes) {
        EXPECT_GT(count(draw(path, user), color), 50) << name;
        EXPECT_EQ(draw(path).rgba, plain.rgba) << name;
    }

    const auto boundsWith = [&](const UserParam& user) { return getBounds(draw(path, user)); };
    const char* mono = "/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf";
    const int width = bounds.width();
    EXPECT_LT(boundsWith({.text = "ll"}).width(), width / 2);
    EXPECT_NEAR(boundsWith({.textSize = 70}).width(), width * 0.7, 3);
    EXPECT_GT(boundsWith({.fontPath = mono}).width(), width * 1.5);
    EXPECT_GT(boundsWith({.fontName = "DejaVu Sans Mono"}).width(), width * 1.5);
    EXPECT_GT(boundsWith({.bold = true}).width(), width);
    EXPECT_GT(boundsWith({.lean = true}).width(), width);
    EXPECT_NEAR(boundsWith({.charSpacing = 0.2}).width(), width + 3 * 20, 2);
    EXPECT_EQ(boundsWith({.orientation = 1}).height(), width);
    EXPECT_LT(boundsWith({.arrangement = 1}).left(), 20);
    EXPECT_GT(boundsWith({.arrangement = 3}).right(), 380);
    const auto heightOfTwoLines = [&](float spacing) {
        return boundsWith({.text = "l\nl", .textSize = 70, .lineSpacing = spacing}).height();
    };
    EXPECT_NEAR(heightOfTwoLines(0.8) - heightOfTwoLines(0.5), 0.3 * 70 * 1.36, 2);

    const std::string emoji = writeTemplate("👍🇩🇪");
    EXPECT_EQ(draw(emoji, {.textGradient = TextGradient{red, blue}}).rgba, draw(emoji).rgba);

    const std::string boxed = writeTemplate("l", withEffects(R"(
        {"name": "TextCanvas", "uniforms": [
            {"name": "effectScope", "value": [{"value1": 3}]},
            {"name": "bgColor", "value": [{"value1": 0, "value2": 255, "value3": 0}]}]})"));
    EXPECT_GT(count(draw(boxed), kGreen), 50);
    EXPECT_GT(count(draw(boxed, {.background = {{.transparency = 0}}}), kGreen), 50);
    EXPECT_EQ(count(draw(boxed, {.background = {{.mode = 0}}}), kGreen), 0);
}

TEST_F(AnimatedTextTest, CastsAHardShadow) {
    const auto layer = [&](const std::string& offset) {
        return draw(writeTemplate("ll", withEffects(R"({"name": "TextArt", "uniforms": [
            {"name": "outlineCol", "value": [{"value1": 255}]},
            {"name": "outlineLen", "value": [{"value1": 0}]},
            {"name": "offsetX", "value": [{"value1": )" +
                                                    offset + "}]}]}")));
    };
    const int letters = count(layer("0"), kWhite);
    EXPECT_EQ(count(layer("0"), kRed), 0);
    EXPECT_NEAR(count(layer("0.3"), kRed), letters, letters / 5) << "as wide as the letters";
}

// So that the letters match their outline, whose colours follow the canvas, too.
TEST_F(AnimatedTextTest, SpreadsGradientsOverTheCanvas) {
    for (const int offset : {0, 30}) {
        for (const int vertical : {0, 1}) {
            const std::string side = vertical ? "vertical" : "horizon";
            const std::string path =
                writeTemplate("ll", ", \"offset_" + side + "\": " + std::to_string(offset));
            const auto image =
                draw(path, {.orientation = vertical, .textGradient = TextGradient{red, blue}});
            forInk(image, [&](int x, int y, const Color& pixel) {
                const int along = vertical ? y + 100 : x;
                EXPECT_NEAR(pixel.b, 255 * along / 400, 8) << offset << ' ' << side;
            });
        }
    }
}

TEST_F(AnimatedTextTest, CutsNoLetterThatIsLargerThanItsCell) {
    const auto drawIn = [this](const std::string& cell) {
        return draw(writeTemplate("Wgj", ", \"effect_width\": " + cell +
                                             ", \"effect_height\": " + cell +
                                             withEffects(R"({"name": "a", "frag": "a.sksl"})")));
    };
    write("a.sksl",
          "uniform float2 cell; uniform shader letter;"
          "half4 main(float2 p) { return letter.eval(p).a * half4(0, 1, 0, 1); }");
    const platform::Image whole = drawIn("200");
    EXPECT_GT(count(whole, kGreen), 2000);
    EXPECT_EQ(drawIn("60").rgba, whole.rgba);
}

TEST_F(AnimatedTextTest, DrawsLettersWithPrograms) {
    write("by_index.sksl", R"(uniform float2 cell; uniform float index; uniform float4 color;
        uniform shader letter;
        half4 main(float2 p) { return letter.eval(p).a * (index == 1 ? half4(1, 0, 0, 1) : color); })");
    const std::string path =
        writeTemplate("lll", withEffects(R"({"name": "a", "frag": "by_index.sksl",
        "uniforms": [{"name": "charIndex", "type": "float"}, {"name": "color", "type": "vec4",
        "value": [{"time": 0, "value1": 0}, {"time": 300, "value3": 0, "value1": 0, "value2": 0},
        {"time": 600, "value1": 0, "value2": 0, "value3": 255}]}]})"));
    const int text = texts->createTextByConfig(path, 0);
    const int one = count(draw(text), kRed);
    EXPECT_GT(one, 100);
    EXPECT_EQ(count(draw(text), kBlue), 0);
    EXPECT_EQ(count(draw(text, 600), kBlue), 2 * one);

    texts->setHighLightRange({{2, 5}});
    EXPECT_EQ(count(draw(text, 630), kBlue), one);
    EXPECT_EQ(count(draw(text, 630), kWhite), 2 * one);
}

TEST_F(AnimatedTextTest, TakesTheMovementOfAnotherTemplate) {
    const std::string movement = R"(, "animation_utilities": [{"position": [{"value1": 50}],
        "zoom": [{"value1": 100}], "opacity": [{"value1": 100}]}])";
    write("movement.json", R"({"composite_width": 1)" + movement + "}");
    SkTextPainter moving(writeTemplate("ll", movement)), still(writeTemplate("ll"));
    const auto expected = draw<SkiaContext>(moving, 0).rgba;
    EXPECT_NE(draw<SkiaContext>(still, 0).rgba, expected);
    still.setAnimaPath(temporaryFile("movement.json"));
    EXPECT_EQ(draw<SkiaContext>(still, 0).rgba, expected);
    still.setAnimaPath(temporaryFile("missing"));
    EXPECT_NE(draw<SkiaContext>(still, 0).rgba, expected);
}

TEST_F(AnimatedTextTest, DrawsPlainTextWhereItIsWanted) {
    SkTextPainter painter;
    const auto boundsAt = [&](int x) {
        const auto skia = graphic.getExtension<SkiaContext>()->shared_from_this();
        return getBounds(read(painter.drawNormalText(skia, 800, 400, x, 0)));
    };
    painter.setUserParam({.text = "HHH\nH", .textSize = 100, .textColor = red});
    const SkISize size = painter.updateTextLayout();
    const SkIRect bounds = boundsAt(100);
    EXPECT_NEAR((bounds.left() + bounds.right()) / 2, 100 + size.width() / 2, 2);
    EXPECT_NEAR((bounds.top() + bounds.bottom()) / 2, 200, 5);
    EXPECT_GT(size.width(), bounds.width() + 100) << "half a letter's height on either side";
    EXPECT_EQ(boundsAt(140), bounds.makeOffset(40, 0));

    painter.setCurvePath({.amplitude = 30});
    EXPECT_GT(boundsAt(100).height(), bounds.height() + 15);
}

TEST_F(AnimatedTextTest, TellsWhatTextsThereAre) {
    const std::string path = writeTemplate("a");
    EXPECT_EQ(texts->createTextByConfig(path, 80003), 0);
    EXPECT_EQ(texts->createTextByConfig(path, 80004), 1);
    texts->setUserParam(3, {.textColor = red});
    EXPECT_TRUE(texts->isDirty());
    texts->clean();
    texts->setUserParam(3, {.textColor = red});
    EXPECT_FALSE(texts->isDirty());
    EXPECT_GT(count(draw(0), kRed), 50);
    EXPECT_EQ(count(draw(1), kRed), 0);
    EXPECT_FALSE(texts->DrawText(&graphic, 2, 0));

    texts->clear();
    EXPECT_FALSE(texts->DrawText(&graphic, 0, 0));
    EXPECT_EQ(texts->createTextByConfig(temporaryFile("missing"), 80003), 0);
    EXPECT_FALSE(texts->DrawText(&graphic, 0, 0));
}

TEST_F(AnimatedTextTest, DrawsTheTextWithoutEffectsThatDontWork) {
    const platform::Image plain = draw(writeTemplate("ll"));
    write("broken.sksl", "half4 main(float2 p) { return letter; }");
    write("other.sksl", "half4 main(float2 p) { return half4(1); }");
    for (const char* program :
         {"broken.sksl", "other.sksl", "missing", "../key", "/etc/passwd", ""}) {
        const std::string path = writeTemplate(
            "ll", withEffects("{\"name\": \"a\", \"frag\": \"" + std::string(program) + "\"}"));
        EXPECT_EQ(draw(path).rgba, plain.rgba) << program;
    }
    for (const char* size : {"0", "-5", "1e300", "99999999"}) {
        const std::string path = write(
            "text.json", "{\"composite_height\": 200, \"composite_width\": " + std::string(size) +
                             ", \"attrs\": [{\"text\": \"a\"}]}");
        EXPECT_TRUE(draw(path).rgba.empty()) << size;
    }
}

// Calls back for every value of a tree, which may change it.
template <class See>
void forEachValue(Json::Value& tree, See&& see) {
    for (Json::Value& value : tree) {
        see(value);
        forEachValue(value, see);
    }
}

TEST_F(AnimatedTextTest, StandsAnyValueInAnyPlace) {
    const std::string path = writeSampleTemplate();
    Json::Value sample = loadJsonFile(path);
    std::vector<Json::Value> hostile = {0,
                                        -1,
                                        1e300,
                                        INT_MIN,
                                        "",
                                        "../../../etc/passwd",
                                        true,
                                        Json::arrayValue,
                                        Json::objectValue};
    hostile.emplace_back().append(hostile[7]);

    texts->setUserParam(0, {.text = "ab"});
    std::mt19937 random(1);
    forEachValue(sample, [&](Json::Value& value) {
        const Json::Value right = value;
        for (int i = 0; i < 3; ++i) {
            value = hostile[random() % hostile.size()];
            std::ofstream(path) << sample;
            texts->DrawText(&graphic, texts->createTextByConfig(path, 80000), 300);
            texts->clear();
        }
        value = right;
    });
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}
