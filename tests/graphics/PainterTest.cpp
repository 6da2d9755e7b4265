/*
 * Draws small textures with each painter into an 8 x 8 target and compares pixels read back from
 * it with colours worked out by hand. The fixture first brings up the graphic, then makes the
 * target that the tests draw into. Blended results depend on what the target holds, so the
 * blending tests fill it again before each draw. Tolerances allow for the rounding of 8-bit
 * colours.
 */
#include "kestrom/graphics/PIPBlendModePainter.h"
#include "kestrom/graphics/ReLayoutAlphaPainter.h"
#include "kestrom/graphics/StandardPainter.h"
#include "tests/graphics/OffScreen.h"

namespace duzevuzuve {
namespace {

class PainterTest : public OffScreen {
protected:
    // The graphic must have its surface before it can make a target, so the base goes first.
    void SetUp() override {
        OffScreen::SetUp();
        target_ = gpu()->createRenderTarget({8, 8});
    }

    std::shared_ptr<KGLTexture> plain(std::array<uint8_t, 4> color) {
        return texture({8, 8}, [=](uint32_t, uint32_t) { return color; });
    }
    // x and y are fractions of the target's size; the default reads its middle.
    Eigen::Vector4f shown(float x = 0.5f, float y = 0.5f) {
        const KGL::Color<float, 4> color = gpu()->captureColor(target_.get(), x, y);
        return {color.r, color.g, color.b, color.a};
    }

    std::shared_ptr<KGLRenderTarget> target_;
};

TEST_F(PainterTest, StandardPainterMeetsWhatIsThere) {
    StandardPainter painter;
    // The colour is not multiplied by its alpha yet: copying it must give red 0.5, not 1.
    const auto half = plain({255, 0, 0, 128});
    // Over (0.2, 0.4, 0.4, 1), the source counts as (0.5, 0, 0, 0.5). Over gives red 0.5 + 0.2 *
    // 0.5 = 0.6. Add gives 0.5 + 0.2 = 0.7, and its alpha of 1.5 stops at 1. Multiply gives red
    // 0.5 * 0.2 + 0.2 * 0.5 = 0.2 and green 0 + 0.4 * 0.5 = 0.2.
    const struct {
        PipelineBlendState blend;
        Eigen::Vector4f expected;
    } cases[] = {{PipelineBlendState::copy, {0.5f, 0, 0, 0.5f}},
                 {PipelineBlendState::over, {0.6f, 0.2f, 0.2f, 1}},
                 {PipelineBlendState::add, {0.7f, 0.4f, 0.4f, 1}},
                 {PipelineBlendState::multiply, {0.2f, 0.2f, 0.2f, 1}}};
    for (const auto& c : cases) {
        gpu()->clearRenderTargetColor(target_.get(), {0.2f, 0.4f, 0.4f, 1});
        painter.draw(graphic.getStandardVertexBuffer(), half.get(), target_.get(), nullptr,
                     painter.getGsoIndex(c.blend));
        EXPECT_LT((shown() - c.expected).cwiseAbs().maxCoeff(), 0.01f)
            << int(c.blend) << ": " << shown().transpose();
    }
}

TEST_F(PainterTest, StandardPainterSmoothsEdges) {
    EXPECT_FLOAT_EQ(StandardPainter::calcEdge(Eigen::Matrix4f::Identity(), {100, 1000}), 0.01f);
    // One part of the shorter side would be 0.00033 here, so 0.002 shows a lower limit.
    EXPECT_FLOAT_EQ(StandardPainter::calcEdge(Eigen::Matrix4f::Identity(), {4000, 3000}), 0.002f);

    StandardPainter painter;
    // The texture's colour already contains its alpha. Multiplying it again would turn the
    // expected red of 0.25 into 0.125.
    painter.texPremultied = 1;
    painter.setEdge(true, 0.25f);
    painter.draw(graphic.getStandardVertexBuffer(), plain({64, 32, 0, 128}).get(), target_.get(),
                 nullptr, 0);
    EXPECT_LT((shown() - Eigen::Vector4f(0.25f, 0.125f, 0, 0.5f)).cwiseAbs().maxCoeff(), 0.01f);
    // The first pixel's centre lies at 0.0625 of the width. With an edge of 0.25 the alpha has
    // risen to a quarter there: 0.5 * 0.25 = 0.125.
    EXPECT_NEAR(shown(0, 0.5f).w(), 0.125f, 0.01f);  // a sixteenth of the width from the edge
}

TEST_F(PainterTest, BlendModesMatchTheirFormulas) {
    const float o = 0.8f, b = 0.3f;  // overlay and base, both opaque
    // The index is the blendType, so the order matters. With these inputs, entry 3 gives 0.48 and
    // entry 4 gives 0.72, which tells the two halves of an overlay-like formula apart.
    const float expected[] = {o,
                              o * b,
                              b * (b + 2 * o * (1 - b)),
                              2 * o * b,
                              1 - 2 * (1 - b) * (1 - o),
                              1 - (1 - o) * (1 - b),
                              b,
                              o,
                              1,
                              1 - (1 - b) / o,
                              o + b - 1};
    PIPBlendModePainter painter(gpu()->hasFramebufferFetch());
    const auto overlay = plain({204, 204, 204, 255});
    for (int mode = 0; mode < int(std::size(expected)); ++mode) {
        // The previous mode's result must not become the base of the next one.
        gpu()->clearRenderTargetColor(target_.get(), {b, b, b, 1});
        painter.blendType = mode;
        painter.draw(graphic.getStandardVertexBuffer(), overlay.get(), target_.get(), nullptr, 0);
        EXPECT_NEAR(shown().x(), expected[mode], 0.01f) << "mode " << mode;
    }
    // A faint overlay changes little, whatever its mode.
    gpu()->clearRenderTargetColor(target_.get(), {b, b, b, 1});
    // blendType is still 10 from the loop, whose full result is 0.1. A tenth of the way from 0.3
    // gives 0.28.
    painter.alpha = 0.1f;
    painter.draw(graphic.getStandardVertexBuffer(), overlay.get(), target_.get(), nullptr, 0);
    EXPECT_NEAR(shown().x(), b + 0.1f * (expected[10] - b), 0.01f);
}

TEST_F(PainterTest, BlendModesNeedNoFramebufferFetch) {
    // Every pair of colours, and an overlay and a picture that are transparent in parts.
    const auto overlay = texture({8, 8}, [](int x, int y) -> std::array<uint8_t, 4> {
        // Red grows with x here and with y in the picture, so the 64 texels pair the eight levels
        // of both. Alpha falls from 255 to 115.
        return {uint8_t(x * 36), uint8_t(y * 36), 80, uint8_t(255 - x * 20)};
    });
    const auto picture = texture({8, 8}, [](int x, int y) -> std::array<uint8_t, 4> {
        return {uint8_t(y * 36), 120, uint8_t(x * 36), uint8_t(255 - y * 30)};
    });
    Eigen::Matrix4f place = Eigen::Matrix4f::Identity();
    // The overlay covers the six middle columns; the outer two must keep the picture as it is.
    place(0, 0) = 0.75f;
    const auto draw = [&](bool fetch, int mode) {
        // Both ways have to start from the same picture, since the draw changes the target.
        graphic.drawUnchanged(picture.get(), target_.get());
        PIPBlendModePainter painter(fetch);
        painter.setMVP(&place);
        painter.blendType = mode;
        painter.draw(graphic.getStandardVertexBuffer(), overlay.get(), target_.get(), nullptr, 0);
        Eigen::Matrix4Xf colors(4, 64);
        // Samples pixel centres row by row: i = 9 is column 1, row 1, read at 0.1875 in both
        // directions.
        for (int i = 0; i < 64; ++i) colors.col(i) = shown((i % 8 + 0.5f) / 8, (i / 8 + 0.5f) / 8);
        return colors;
    };
    // Without framebuffer fetch there would be nothing to compare the other way with.
    ASSERT_TRUE(gpu()->hasFramebufferFetch());
    // One step of an 8-bit channel is allowed, with a little room for float error.
    for (int mode = 0; mode <= 10; ++mode)
        EXPECT_LT((draw(true, mode) - draw(false, mode)).cwiseAbs().maxCoeff(), 1.1 / 255) << mode;
}

TEST_F(PainterTest, JoinsColoursWithTheirAlpha) {
    using Rgba = std::array<uint8_t, 4>;
    // The grey half carries the alpha, 102 / 255 = 0.4; the other carries the colour (0.2, 0.4,
    // 0).
    const Rgba grey{102, 102, 102, 255}, color{51, 102, 0, 255};
    ReLayoutAlphaPainter painter;
    const auto draw = [&](MediaTexLayoutMode mode, bool premultiplied) {
        const bool besides = mode == MediaTexLayoutMode::sideBySide;
        const auto both = texture(
            {8, 8}, [&](uint32_t x, uint32_t y) { return (besides ? x : y) < 4 ? grey : color; });
        painter.setUniforms(mode, premultiplied);
        painter.draw(graphic.getStandardVertexBuffer(), both.get(), target_.get(), nullptr, 0);
    };
    for (const auto mode : {MediaTexLayoutMode::sideBySide, MediaTexLayoutMode::stacked}) {
        draw(mode, false);
        EXPECT_LT((shown() - Eigen::Vector4f(0.2f, 0.4f, 0, 0.4f)).cwiseAbs().maxCoeff(), 0.01f);
        // Premultiplied colour is divided by the alpha: 0.2 / 0.4 = 0.5 and 0.4 / 0.4 = 1.
        // Otherwise it passes unchanged.
        draw(mode, true);
        EXPECT_LT((shown() - Eigen::Vector4f(0.5f, 1, 0, 0.4f)).cwiseAbs().maxCoeff(), 0.01f);
    }
}

}  // namespace
}  // namespace duzevuzuve
