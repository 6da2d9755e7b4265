#include "kestrom/graphics/StandardPainter.h"
#include "kestrom/text/DynSubtitleSticker.h"
#include "tests/support/Fixtures.h"
#include "tests/text/StickerFrames.h"

using namespace duzevuzuve;

namespace {

constexpr char kFont[] = "/usr/share/fonts/truetype/noto/NotoSans-Regular.ttf";
constexpr int64_t kSecond = 1'000'000;

template <class Sticker = VideoSubtitleSticker>
std::unique_ptr<Sticker> caption(const char* text, double lineHeight = 0.2) {
    auto sticker = std::make_unique<Sticker>(std::weak_ptr<EffectHost>());
    sticker->setStringVal("text", text);
    sticker->setStringVal("fontpath", kFont);
    sticker->setFloatVal("lineHeight", lineHeight);
    sticker->setVec4Val("tcolor", {1, 1, 1, 1});
    return sticker;
}

// The box around everything that isn't black.
struct Box {
    explicit Box(const platform::Image& image) {
        for (int y = 0; y < image.height; ++y) {
            for (int x = 0; x < image.width; ++x) {
                if (image.rgba[(y * image.width + x) * 4] < 64) continue;
                left = std::min(left, x), right = std::max(right, x + 1);
                top = std::min(top, y), bottom = std::max(bottom, y + 1);
            }
        }
    }
    bool empty() const { return right == 0; }
    int width() const { return right - left; }
    int height() const { return bottom - top; }

    int left = 1 << 20, top = 1 << 20, right = 0, bottom = 0;
};

}  // namespace

class CaptionTest : public StickerFrames {
protected:
    // A template's text on a mesh of that size.
    platform::Image draw(TextPainter& painter, KGL::Extent2D size) {
        painter.updateEngine1TextTexture(&graphic, text_);
        auto target = gpu()->createRenderTarget(size);
        StandardPainter* copy = graphic.getStandardPainter();
        copy->resetUniforms();
        copy->texPremultied = true;
        copy->draw(graphic.getStandardVertexBuffer({}), text_.get(), target.get(), nullptr,
                   copy->getGsoIndex(PipelineBlendState::copy));
        return read(target.get());
    }
    using StickerFrames::draw;

    std::shared_ptr<KGLTexture> text_;
};

TEST_F(CaptionTest, KeepsItsPlaceAndShapeWhileItGrows) {
    auto sticker = caption("HIH", 0.1);
    for (int i = 0; i <= 8; ++i) sticker->setVec2Val("scale", {1 + i * 0.1f, 1 + i * 0.1f}, i);
    const Box first(draw(*sticker, {640, 360}, 0));
    EXPECT_NEAR(first.left + first.right, 640, 3);
    for (int i = 1; i <= 8; ++i) {
        const Box box(draw(*sticker, {640, 360}, i));
        EXPECT_NEAR(box.left + box.right, 640, 3) << i;
        EXPECT_NEAR(box.width(), first.width() * (1 + i * 0.1), 2) << i;
        EXPECT_NEAR(box.height(), first.height() * (1 + i * 0.1), 2) << i;
    }
}

// A small preview shows what a large export will.
TEST_F(CaptionTest, LooksTheSameInEverySize) {
    for (const char* property : {"strokewidth", "kern"}) {
        auto sticker = caption("HIH", 0.3);
        sticker->setFloatVal("fontsize", 100);
        sticker->setVec4Val("strokecolor", {1, 1, 1, 1});
        const auto added = [&](uint32_t zoom) {
            const KGL::Extent2D size{320 * zoom, 180 * zoom};
            sticker->setFloatVal(property, 0);
            const int plain = Box(draw(*sticker, size)).width();
            sticker->setFloatVal(property, 30);
            return Box(draw(*sticker, size)).width() - plain;
        };
        const int small = added(1);
        EXPECT_GT(small, 8) << property;
        EXPECT_NEAR(added(4), 4 * small, 5) << property;
    }
}

TEST_F(CaptionTest, IsMirroredInItsOwnPlace) {
    auto sticker = caption("Lg");
    const platform::Image plain = draw(*sticker, {320, 184});
    const auto difference = [&](bool upsideDown, bool leftToRight) {
        sticker->setIntVal("vmirror", upsideDown);
        sticker->setIntVal("hmirror", leftToRight);
        const platform::Image image = draw(*sticker, {320, 184});
        double sum = 0;
        for (int y = 0; y < 184; ++y) {
            for (int x = 0; x < 320; ++x) {
                const int from = (upsideDown ? 183 - y : y) * 320 + (leftToRight ? 319 - x : x);
                sum += std::abs(image.rgba[(y * 320 + x) * 4] - plain.rgba[from * 4]);
            }
        }
        return sum / (320 * 184);
    };
    EXPECT_LT(difference(true, false), 0.1);
    EXPECT_LT(difference(false, true), 0.1);
    EXPECT_LT(difference(true, true), 0.1);
}

TEST_F(CaptionTest, CrossesTheFrame) {
    const KGL::Extent2D size{320, 180};
    const auto centerAt = [&](VideoEffect& sticker, double seconds) {
        const Box box(draw(sticker, size, int64_t(seconds * kSecond)));
        return box.empty() ? std::pair(-1, -1)
                           : std::pair((box.left + box.right) / 2, (box.top + box.bottom) / 2);
    };
    for (int direction = 0; direction < 4; ++direction) {
        auto sticker = caption<DynSubtitleSticker>("HIH");
        sticker->setIntVal("movedir", direction);
        EXPECT_EQ(centerAt(*sticker, 0).first, -1);
        // Half a frame a second, and half of the caption besides.
        const bool across = direction < 2;
        const double size =
            sticker->getCurrCacheNormSize()[across ? 0 : 1] / (across ? 16. / 9 : 1);
        const double middle = 1 + size;
        EXPECT_NEAR(centerAt(*sticker, middle).first, 160, 3);
        EXPECT_NEAR(centerAt(*sticker, middle).second, 90, 6);
        const auto [x, y] = centerAt(*sticker, middle + 0.4);
        const int expected[][2] = {{96, 90}, {224, 90}, {160, 54}, {160, 126}};
        EXPECT_NEAR(x, expected[direction][0], 3) << direction;
        EXPECT_NEAR(y, expected[direction][1], 6) << direction;
        EXPECT_EQ(centerAt(*sticker, 2 * middle + 0.1).first, -1);
        EXPECT_EQ(centerAt(*sticker, 3 * middle).first, -1);
        sticker->setIntVal("moveloop", 1);
        EXPECT_NEAR(centerAt(*sticker, 3 * middle + 0.5).first, 160, 3);
        sticker->setIntVal("duradaptmv", 1);
        EXPECT_NEAR(centerAt(*sticker, 5).second, 90, 6);
        EXPECT_EQ(centerAt(*sticker, 9.99).first, -1);
    }
}

// A paused preview shows it where the user can take hold of it.
TEST_F(CaptionTest, StandsStillInTheEditMode) {
    const auto crossing = caption<DynSubtitleSticker>("HIH");
    const auto entering = caption("HIH");
    constexpr int kEnterFromLeft = 4;
    StickerAnimationInfo animation;
    animation.slots[0] = {kEnterFromLeft, 2 * kSecond, 1};
    entering->setAnimation(animation);
    states.setStatus(kStreamingPreview);
    states.setSubtitleEditMode(true);
    for (VideoEffect* sticker : std::array<VideoEffect*, 2>{crossing.get(), entering.get()}) {
        const auto isInTheMiddle = [&](bool playing) {
            states.setPlaying(playing);
            const Box box(draw(*sticker, {320, 180}, kSecond / 2));
            return std::abs(box.left + box.right - 320) < 4;
        };
        EXPECT_TRUE(isInTheMiddle(false));
        EXPECT_FALSE(isInTheMiddle(true));
    }
}

// A paused preview asks for this.
TEST_F(CaptionTest, IsOutOfDateOnlyAfterAChange) {
    auto sticker = caption("text");
    draw(*sticker, {320, 184});
    EXPECT_FALSE(sticker->propertiesChanged());
    sticker->as<TextAttributeConfiger>("textconfiger")->setGradientColor(false, {{{}, {}}, {}});
    EXPECT_TRUE(sticker->propertiesChanged());
    draw(*sticker, {320, 184});
    EXPECT_FALSE(sticker->propertiesChanged());
}

TEST_F(CaptionTest, LooksAsItDidWhenItWasLookedAt) {
    const auto gradient = [](VideoSubtitleSticker& sticker, bool stroke, auto... colors) {
        auto* configer = sticker.as<TextAttributeConfiger>("textconfiger");
        configer->setGradientColor(stroke, {{colors...}, {}});
    };
    const Eigen::Vector4f red(1, 0, 0, 1), yellow(1, 1, 0, 1), blue(0, 0.5f, 1, 1);
    auto plain = caption("Ágj 海 שלום");
    auto outline = caption("Outline");
    outline->setFloatVal("strokewidth", 8);
    outline->setVec4Val("strokecolor", red);
    auto shadow = caption("Shadow");
    shadow->setFloatVal("shadowraduis", 6);
    shadow->setVec2Val("shadowoffset", {6, 6});
    auto slanted = caption("Slanted");
    slanted->setIntVal("italic", 1);
    slanted->setFloatVal("strokewidth", 8);
    gradient(*slanted, false, red, yellow, blue);
    gradient(*slanted, true, blue, red);

    platform::Image sheet{480, 0, {}};
    for (auto* sticker : {&plain, &outline, &shadow, &slanted}) {
        (*sticker)->setFloatVal("fontsize", 72);
        (*sticker)->setFloatVal("lineHeight", 0.75);
        const platform::Image image = draw(**sticker, {480, 96}, 0, {0.5f, 0.6f, 0.7f, 1});
        sheet.rgba.insert(sheet.rgba.end(), image.rgba.begin(), image.rgba.end());
        sheet.height += image.height;
    }
    const auto expected = platform::readImage(reference("captions.png"));
    std::array<double, 4> differences{
        255};  // of each caption: three good ones would hide a bad one
    if (expected && expected->rgba.size() == sheet.rgba.size()) {
        differences = {};
        const size_t each = sheet.rgba.size() / differences.size();
        for (size_t i = 0; i < sheet.rgba.size(); ++i) {
            differences[i / each] += std::abs(sheet.rgba[i] - expected->rgba[i]) / double(each);
        }
    }
    EXPECT_LT(std::ranges::max(differences), 1) << testing::PrintToString(differences);
    if (HasFailure()) platform::writePng("captions.png", sheet);  // to be looked at
}

TEST_F(CaptionTest, HasAHaloFromAShadowWithoutOffset) {
    auto sticker = caption("H", 0.5);
    sticker->setFloatVal("fontsize", 90);
    const Box letter(draw(*sticker, {320, 180}));
    sticker->setFloatVal("shadowraduis", 16);
    sticker->setVec4Val("shadowcolor", {0, 1, 0, 1});
    const platform::Image image = draw(*sticker, {320, 180});
    const auto green = [&](int x) { return image.rgba[(90 * 320 + x) * 4 + 1]; };
    EXPECT_GT(green(letter.left - 8), 10);
    EXPECT_GT(green(letter.left - 3), green(letter.left - 8) + 10);
    EXPECT_NEAR(green(letter.right + 2), green(letter.left - 3), 10) << "on both sides alike";
    EXPECT_EQ(green(letter.left - 30), 0);
}

TEST_F(CaptionTest, LetsTheFilmThroughItsOutline) {
    auto sticker = caption("l", 0.9);         // a bar in the middle of the frame
    sticker->setFloatVal("strokewidth", 12);  // wider than the bar
    sticker->setVec4Val("strokecolor", {1, 0, 0, 1});
    for (const float alpha : {1.f, 0.5f, 0.f}) {
        sticker->setVec4Val("tcolor", {0, 1, 0, alpha});
        const platform::Image image = draw(*sticker, {320, 180}, 0, {0, 0, 1, 1});
        const Box outline(image);
        ASSERT_FALSE(outline.empty());
        const uint8_t* inside = &image.rgba[(90 * 320 + (outline.left + outline.right) / 2) * 4];
        EXPECT_EQ(inside[0], 0) << alpha;
        EXPECT_NEAR(inside[1], 255 * alpha, 2);
        EXPECT_NEAR(inside[2], 255 * (1 - alpha), 2);
    }
}

TEST_F(CaptionTest, JoinsLongTextsWithoutASeam) {
    std::string line;
    for (int i = 0; i < 60; ++i) line += "_";
    auto sticker = caption(line.c_str(), 0.5);
    sticker->setVec2Val("scale", {0.13f, 1});
    const platform::Image image = draw(*sticker, {1280, 720});
    const Box box(image);
    EXPECT_GT(box.width(), 800);
    const int middle = (box.top + box.bottom) / 2;
    for (int x = box.left + 2; x < box.right - 2; ++x) {
        ASSERT_GT(image.rgba[(middle * image.width + x) * 4], 250) << x;
    }
}

TEST_F(CaptionTest, WrapsWhereTheCalculatorSaysAndStaysInTheFrame) {
    const char* text = "Ein langer Tag am Meer, mit Sand in den Schuhen und Salz auf der Haut";
    for (const KGL::Extent2D size : {KGL::Extent2D{320, 180}, {184, 320}}) {
        auto sticker = caption(text, 0.1);
        sticker->setIntVal("autowrap", 1);
        const Box box(draw(*sticker, size));
        EXPECT_GT(box.left, 0);
        EXPECT_LT(box.right, int(size.width));

        TextAttributeConfiger calculator;
        calculator.copyFrom(*sticker);
        std::string wrapped;
        const Eigen::Vector2f calculated = calculator.getPainter().getNormalAutoWrapTextSize(
            {float(size.width) / size.height, 1, 0.1f}, wrapped);
        EXPECT_GT(std::count(wrapped.begin(), wrapped.end(), '\n'), 0);
        EXPECT_NEAR(calculated.x(), sticker->getCurrCacheNormSize().x(), 0.01);
        EXPECT_NEAR(calculated.y(), sticker->getCurrCacheNormSize().y(), 0.001);
    }
}

TEST_F(CaptionTest, DrawsWithWhateverFontThereIs) {
    auto sticker = caption("HIH");
    const int width = Box(draw(*sticker, {320, 180})).width();
    for (const char* missing : {"/no/such/font.ttf", "/etc/hostname", "/tmp"}) {
        sticker->setStringVal("fontpath", missing);
        EXPECT_NEAR(Box(draw(*sticker, {320, 180})).width(), width, width / 2) << missing;
    }
    sticker->setStringVal("fontname", "DejaVu Sans Mono");
    const platform::Image named = draw(*sticker, {320, 180});
    sticker->setStringVal("fontpath", "");
    EXPECT_EQ(draw(*sticker, {320, 180}).rgba, named.rgba) << "a name that is known counts";
    sticker->setStringVal("fontname", "No Such Font");
    EXPECT_FALSE(Box(draw(*sticker, {320, 180})).empty());
    for (const char* blank : {"", " ", "\n\n", "\t"}) {
        sticker->setStringVal("text", blank);
        EXPECT_TRUE(Box(draw(*sticker, {320, 180})).empty());
    }
}

TEST_F(CaptionTest, HasNoHolesInThickOutlines) {
    auto sticker = caption(".", 0.9);
    sticker->setFloatVal("strokewidth", 30);
    sticker->setVec4Val("strokecolor", {1, 1, 1, 1});
    const platform::Image image = draw(*sticker, {640, 360});
    const Box dot(image);
    EXPECT_GT(dot.width(), 80);
    for (int x = dot.left + 2; x < dot.right - 2; ++x) {
        const int y = (dot.top + dot.bottom) / 2;
        ASSERT_GT(image.rgba[(y * image.width + x) * 4], 250) << x - dot.left;
    }
}

TEST_F(CaptionTest, GivesTemplatesAllOfTheText) {
    TextPainter painter;
    painter.setText("Jolly day, fj");
    painter.setAttribute(&TextPainterAttribute::fontName, std::string("DejaVu Serif"));
    painter.setAttribute(&TextPainterAttribute::fontSize, 90.f);
    painter.setAttribute(&TextPainterAttribute::italic, true);
    painter.setAttribute(&TextPainterAttribute::strokeWidth, 20.f);
    painter.setAttribute(&TextPainterAttribute::strokeColor, Eigen::Vector4f(1, 1, 1, 1));
    painter.setAttribute(&TextPainterAttribute::shadowOffset, Eigen::Vector2f(15, 15));
    painter.setAttribute(&TextPainterAttribute::shadowBlurRadius, 10.f);
    painter.setAttribute(&TextPainterAttribute::shadowColor, Eigen::Vector4f(1, 1, 1, 1));
    const platform::Image image = draw(painter, {1024, 256});
    const Box text(image);
    EXPECT_GT(text.left, 0);
    EXPECT_GT(text.top, 0);
    EXPECT_LT(text.right, image.width);
    EXPECT_LT(text.bottom, image.height);

    // A long one becomes smaller rather than larger than any texture.
    std::string tale;
    for (int i = 0; i < 30; ++i) tale += "Jolly day, fj ";
    painter.setText(tale + "\u00A0");  // room that stays free if nothing is cut off
    const Box whole(draw(painter, {4096, 64}));
    EXPECT_LE(text_->size.width, 8192u);
    EXPECT_GT(whole.width(), 4000);
    EXPECT_LT(whole.right, 4096);
}

TEST_F(CaptionTest, LeavesTheLettersOfATemplateWhereTheyAreWhenTheyGetAShadow) {
    for (const char* text : {"A day at sea", "A long day at the sea, with sand"}) {
        TextPainter painter;
        painter.setText(text);
        painter.setAttribute(&TextPainterAttribute::fontPath, std::string(kFont));
        painter.setAttribute(&TextPainterAttribute::fontSize, 50.f);
        painter.setAttribute(&TextPainterAttribute::fixAspect, 5.f);
        painter.setAttribute(&TextPainterAttribute::textColor, Eigen::Vector4f(1, 0, 0, 1));
        painter.setAttribute(&TextPainterAttribute::shadowColor, Eigen::Vector4f(0, 0, 1, 1));
        const auto channel = [&](int index) {
            const platform::Image image = draw(painter, {1000, 200});
            std::vector<uint8_t> values;
            for (size_t i = index; i < image.rgba.size(); i += 4) values.push_back(image.rgba[i]);
            return values;
        };
        const std::vector<uint8_t> letters = channel(0);
        painter.setAttribute(&TextPainterAttribute::shadowOffset, Eigen::Vector2f(10, 10));
        painter.setAttribute(&TextPainterAttribute::shadowBlurRadius, 10.f);
        EXPECT_EQ(channel(0), letters) << text;
        const std::vector<uint8_t> shadow = channel(2);
        EXPECT_GT(std::ranges::max(shadow), 100) << text;
        EXPECT_LT(*std::max_element(shadow.end() - 1000, shadow.end()), 30) << "not cut: " << text;
    }
}

// From a hard shadow beside the letters, which takes room from them, to a soft one that takes none.
TEST_F(CaptionTest, ChangesATemplatesTextLittleByLittleWhileItsShadowGetsSofter) {
    TextPainter painter;
    painter.setText("sea");
    painter.setAttribute(&TextPainterAttribute::fontPath, std::string(kFont));
    painter.setAttribute(&TextPainterAttribute::fontSize, 200.f);
    painter.setAttribute(&TextPainterAttribute::textColor, Eigen::Vector4f(1, 0, 0, 1));
    painter.setAttribute(&TextPainterAttribute::shadowColor, Eigen::Vector4f(0, 0, 1, 1));
    painter.setAttribute(&TextPainterAttribute::shadowOffset, Eigen::Vector2f(40, 40));
    double widthBefore = 0, shadowBefore = 0;
    for (int blur = 0; blur <= 44; blur += 4) {
        painter.setAttribute(&TextPainterAttribute::shadowBlurRadius, float(blur));
        const platform::Image image = draw(painter, {1000, 800});
        double letters = 0, shadow = 0;
        for (size_t i = 0; i < image.rgba.size(); i += 4) {
            letters += image.rgba[i];
            shadow += image.rgba[i + 2];
        }
        const double width = Box(image).width();
        if (blur > 0) {
            EXPECT_NEAR(width, widthBefore, 20) << blur;
            EXPECT_NEAR(shadow / letters, shadowBefore, 0.05) << blur;
        }
        widthBefore = width;
        shadowBefore = shadow / letters;
    }
}

TEST_F(CaptionTest, GivesTemplatesTheTextOrItsLetters) {
    TextPainter painter;
    painter.setText("a b\na\xFF");
    painter.setAttribute(&TextPainterAttribute::fontPath, std::string(kFont));
    painter.setAttribute(&TextPainterAttribute::fontSize, 40.f);
    painter.setAttribute(&TextPainterAttribute::fixAspect, 2.f);
    std::shared_ptr<KGLTexture> texture;
    EXPECT_TRUE(painter.updateEngine1TextTexture(&graphic, texture));
    EXPECT_NEAR(double(texture->size.width) / texture->size.height, 2, 0.1);
    EXPECT_FALSE(painter.updateEngine1TextTexture(&graphic, texture));

    Engine2FontCharTextureCollection letters;
    EXPECT_TRUE(painter.updateEngine2TextTexture(&graphic, letters));
    EXPECT_EQ(letters.text, (std::vector<char32_t>{'a', 'b', 'a', 0xFFFD}));
    ASSERT_EQ(letters.characters.size(), 3u);
    const GlyphPicture& b = letters.characters['b'];
    EXPECT_EQ(b.texture->size.width, std::lround(b.width * 40));
    EXPECT_GT(b.height, letters.characters['a'].height);
    EXPECT_GT(b.advance, b.width);
    EXPECT_FALSE(painter.updateEngine2TextTexture(&graphic, letters));
    painter.setText("");
    EXPECT_TRUE(painter.updateEngine2TextTexture(&graphic, letters));
    EXPECT_TRUE(letters.text.empty());
    texture = nullptr;
    EXPECT_TRUE(painter.updateEngine1TextTexture(&graphic, texture));
    EXPECT_NE(texture, nullptr);
}
