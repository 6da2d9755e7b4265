/*
 * Draws small textures into off-screen targets and reads single pixels back, to check what
 * painters, shader programs and texture factories promise their callers. Most tests make a target,
 * draw with the standard painter or one of their own, and compare a color with a value worked out
 * by hand. The standard painter is shared and keeps its settings between draws, so tests that
 * change them reset it first. Others hand textures and GL state to and from a foreign renderer, or
 * ask for things that have to be refused.
 */
#include "kestrom/graphics/FullFramePainter.h"
#include "kestrom/graphics/PosUvVertex.h"
#include "kestrom/graphics/RawGL.h"
#include "kestrom/graphics/SkiaOpenGLTexture.h"
#include "kestrom/graphics/StandardPainter.h"
#include "tests/graphics/OffScreen.h"

using namespace duzevuzuve;

namespace {

// Shows the sum of two textures times a factor.
class SumPainter : public FullFramePainter {
public:
    SumPainter()
        : FullFramePainter(R"(
precision highp float;
uniform sampler2D first;
uniform sampler2D second;
uniform float factor;
varying vec2 uv;
void main() { gl_FragColor = (texture2D(first, uv) + texture2D(second, uv)) * factor; }
)") {
        uniforms_.addUniformValue("first", &first_);
        uniforms_.addUniformValue("second", &second_);
        uniforms_.addUniformValue("factor", &factor);
        // The shader has no such uniform. The draws must come out right all the same.
        uniforms_.addUniformValue("unknown", &factor);
    }

    UniformFloat factor = 1.f;

private:
    // A sampler's value is the slot of its texture. The draw data fills slot 0, and
    // TextureCallback fills the one behind it.
    UniformSampler first_ = 0;
    UniformSampler second_ = 1;
};

class TextureCallback : public KGLDrawCallback {
public:
    explicit TextureCallback(KGLTexture* texture) : texture_(texture) {}

    void bindTextures(KGL::CommandBuffer* commands, KGLShaderProgram*, int firstSlot,
                      bool bind) override {
        if (bind) commands->SetResource(*texture_->texture, firstSlot, KGL::BindFlags::Sampled);
    }
    // Sets a factor of 0.5 against the painter's own 1, so that the result shows whose value came
    // last.
    void setUniforms(KGL::CommandBuffer* commands, KGLShaderProgram* program) override {
        const float half = 0.5f;
        commands->SetUniform(program->FindUniformLocation("factor"), KGL::UniformType::Float1,
                             &half, sizeof half);
    }

private:
    KGLTexture* texture_;
};

}  // namespace

class DrawerTest : public OffScreen {
protected:
    // The red of the middle pixel, from 0 to 255. Rounding undoes the division by 255.
    int redOf(KGLRenderTarget* target) {
        return int(std::lround(gpu()->captureColor(target, 0.5f, 0.5f).r * 255));
    }
};

TEST_F(DrawerTest, CallbackFollowsTheTexturesAndYieldsToExtraUniforms) {
    auto first = gpu()->createSolidColorTexture(int(0xFF280000), false);
    auto second = gpu()->createSolidColorTexture(int(0xFF500000), false);
    auto target = gpu()->createRenderTarget({8, 8});
    SumPainter painter;
    TextureCallback callback(second.get());
    KGLDrawData data{.vertexBuffer = graphic.getStandardVertexBuffer(),
                     .textures = {first.get()},
                     .callback = &callback};

    // The callback's 0.5 wins over the painter's 1: (40 + 80) / 2 = 60, not 120.
    painter.draw(data, target.get(), nullptr, 0);
    EXPECT_EQ(redOf(target.get()), (0x28 + 0x50) / 2);

    UniformVariableArray uniforms;
    UniformFloat twice = 2.f;
    uniforms.addUniformValue("factor", &twice);
    data.uniforms = &uniforms;
    // The uniforms in the draw data win over the callback: (40 + 80) * 2 = 240, which still fits
    // below 255, so nothing is clamped.
    painter.draw(data, target.get(), nullptr, 0);
    EXPECT_EQ(redOf(target.get()), (0x28 + 0x50) * 2);
}

TEST_F(DrawerTest, RenderStateInTheDrawDataPicksThePipeline) {
    auto color = gpu()->createSolidColorTexture(Eigen::Vector4f(1, 1, 1, 1));
    auto target = gpu()->createRenderTarget({8, 8});
    // Channels that are masked out keep what was there before, so the target needs a known color.
    // White then changes only green, and even alpha stays 0.
    gpu()->clearRenderTargetColor(target.get(), {0, 0, 0, 0});

    KGLRenderState greenOnly;
    greenOnly.blend.colorMask = {false, true, false, false};
    KGLDrawData data{.vertexBuffer = graphic.getStandardVertexBuffer(),
                     .textures = {color.get()},
                     .renderState = &greenOnly};
    graphic.getStandardPainter()->draw(data, target.get(), nullptr, 0);
    EXPECT_EQ(gpu()->captureColor(target.get(), 0, 0), (KGL::Color<float, 4>{0, 1, 0, 0}));
}

TEST_F(DrawerTest, BrokenShaderSkipsTheDraw) {
    // The name in the shader is not declared, so it can't compile. The red of the target has to
    // survive the draw.
    FullFramePainter broken("void main() { gl_FragColor = nothing; }");
    auto target = gpu()->createRenderTarget({8, 8});
    gpu()->clearRenderTargetColor(target.get(), {1, 0, 0, 1});
    broken.draw(graphic.getStandardVertexBuffer(), nullptr, target.get(), nullptr, 0);
    EXPECT_EQ(redOf(target.get()), 255);
}

TEST_F(DrawerTest, ProgramsRemember) {
    auto program =
        gpu()->createShaderProgram({.vertexShader = bypass_vertex_shader,
                                    .fragmentShader = "void main() { gl_FragColor = vec4(1.0); }",
                                    .vertexFormat = PosUvVertex::getVertexFormat()});
    ASSERT_TRUE(program);
    EXPECT_EQ(program->FindUniformLocation("missing"), -1);
    EXPECT_EQ(program->getPSO(-1), nullptr);
    EXPECT_EQ(program->getPSO(1), nullptr);
    // The default state is there from the start, at index 0.
    EXPECT_EQ(program->getPSO(KGLRenderState{}), program->getPSO(0));

    KGLRenderState other;
    other.blend.blendEnabled = true;
    // A new state gets the next index, 1, which gave null above. Asking for it again must find the
    // same pipeline, not add another.
    KGLPipeLineState* added = program->getPSO(other);
    EXPECT_EQ(program->getPSO(other), added);
    EXPECT_EQ(program->getPSO(1), added);
}

TEST_F(DrawerTest, SolidColorsComeInEitherOrder) {
    auto target = gpu()->createRenderTarget({8, 8});
    auto shown = [&](const std::shared_ptr<KGLTexture>& texture) {
        graphic.getStandardPainter()->resetUniforms();
        graphic.getStandardPainter()->texPremultied = 1;  // shows the bytes as they are
        graphic.getStandardPainter()->draw(graphic.getStandardVertexBuffer(), texture.get(),
                                           target.get(), nullptr, 0);
        // The position lies outside the picture, where the range is 0 to 1, and must still give a
        // color.
        const auto c = gpu()->captureColor(target.get(), 1.5f, -0.2f);
        return Eigen::Vector4i(
            (Eigen::Vector4f(c.r, c.g, c.b, c.a) * 255).array().round().matrix().cast<int>());
    };
    // As ARGB this is alpha 128, red 255, green 16 and blue 0. With true as the second argument,
    // red and blue change places.
    const int argb = int(0x80FF1000);
    EXPECT_EQ(shown(gpu()->createSolidColorTexture(argb, false)), Eigen::Vector4i(255, 16, 0, 128));
    EXPECT_EQ(shown(gpu()->createSolidColorTexture(argb, true)), Eigen::Vector4i(0, 16, 255, 128));
    // A component above 1 is clamped to 255, and 0.5 * 255 = 127.5 is cut to 127.
    EXPECT_EQ(shown(gpu()->createSolidColorTexture(Eigen::Vector4f(2, 0.5f, 0, 1))),
              Eigen::Vector4i(255, 127, 0, 255));
}

TEST_F(DrawerTest, CopiesAPictureAsItIs) {
    // Alpha is 0 while the colors are not, so a copy that blended or multiplied by alpha would
    // lose them.
    auto picture = texture({8, 8}, [](int x, int y) {
        return std::array<uint8_t, 4>{uint8_t(x * 30), uint8_t(y * 30), 7, 0};
    });
    auto target = gpu()->createRenderTarget({8, 8});
    gpu()->copyTexture(*picture, target.get());
    for (float at : {0.f, 0.5f, 1.f}) {
        const auto color = gpu()->captureColor(target.get(), at, 0.5f);
        // Position 0.5 is column 4, so 120. Position 1 would be column 8 and has to give the last
        // one, 7, so 210.
        EXPECT_EQ(std::lround(color.r * 255), std::min(int(at * 8), 7) * 30);
        EXPECT_EQ(std::lround(color.g * 255), 120);
        EXPECT_EQ(color.a, 0);
    }
}

TEST_F(DrawerTest, UnsmoothedDrawsLeaveTheTextureSmooth) {
    auto stripes = texture({8, 8}, [](int x, int) {
        return std::array<uint8_t, 4>{uint8_t(x % 2 * 200), 0, 0, 255};
    });
    StandardPainter* painter = graphic.getStandardPainter();
    painter->resetUniforms();
    painter->smooth = false;
    const auto same = gpu()->createRenderTarget({8, 8});
    painter->draw(graphic.getStandardVertexBuffer(), stripes.get(), same.get(), nullptr, 0);
    // Column 4 is a dark stripe, and at equal size nothing of its neighbors may mix in.
    EXPECT_EQ(redOf(same.get()), 0);

    // Half the size: each pixel lies between two stripes.
    const auto half = gpu()->createRenderTarget({4, 4});
    painter->draw(graphic.getStandardVertexBuffer(), stripes.get(), half.get(), nullptr, 0);
    // The middle pixel has its center on the border of columns 4 and 5, so a smooth texture gives
    // (0 + 200) / 2 = 100. The painter's smooth is still false here.
    EXPECT_NEAR(redOf(half.get()), 100, 1);
}

TEST_F(DrawerTest, TakesOverWhatAnotherRendererDrew) {
    GLTexture foreign;
    ASSERT_TRUE(foreign.init(GL_RGBA, 2, 2));
    const uint8_t corner[16] = {255, 0, 0, 255};  // red at the bottom left, else nothing
    ASSERT_TRUE(foreign.update(corner, GL_RGBA, 2, 2));

    std::shared_ptr<KGLRenderTarget> target;
    // Holds target by reference, since each round of the loop replaces it.
    const auto red = [&](float x, float y) { return gpu()->captureColor(target.get(), x, y).r; };
    for (const bool mirror : {false, true}) {
        for (const bool flip : {false, true}) {
            SkiaOpenGLTexture texture(foreign.getName(), mirror, flip);
            const auto drawn = texture.renderToKGL(&graphic, target, 8, 4);
            // The first round passes null and gets a new target. From then on, the one passed in
            // must be used again.
            if (target) {
                EXPECT_EQ(drawn, target);
            }
            target = drawn;
            // The flags serve as coordinates: the red corner is at 0, 0, mirror moves it to x = 1
            // and flip to y = 1.
            EXPECT_EQ(red(mirror, flip), 1);
            EXPECT_EQ(red(!mirror, flip), 0);
            EXPECT_EQ(red(mirror, !flip), 0);
        }
    }
    EXPECT_EQ(target->size, (KGL::Extent2D{8, 4}));
    target =
        SkiaOpenGLTexture(foreign.getName(), false, false).renderToKGL(&graphic, nullptr, 0, 0);
    // Without a size, the target gets this one.
    EXPECT_EQ(target->size, (KGL::Extent2D{1920, 1080}));
}

TEST_F(DrawerTest, AnotherRenderersStateChangesNothing) {
    const auto target = gpu()->createRenderTarget({8, 8});
    const uint32_t name = target->colorTexture->getOpenGLTextureId();
    EXPECT_TRUE(glIsTexture(name));

    GLuint sampler = 0, buffer = 0, array = 0;
    glGenSamplers(1, &sampler);
    glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    // A sampler object overrides the filter of any texture in its unit, so this one would make
    // drawing from slot 0 unsmoothed.
    glBindSampler(0, sampler);
    glBindTexture(GL_TEXTURE_2D, name);
    glGenBuffers(1, &buffer);
    // While a buffer is bound here, GL takes the pointers of uploads and readbacks as offsets into
    // it.
    glBindBuffer(GL_PIXEL_UNPACK_BUFFER, buffer);
    glBindBuffer(GL_PIXEL_PACK_BUFFER, buffer);
    glGenVertexArrays(1, &array);
    glBindVertexArray(array);
    for (GLenum state : {GL_SCISSOR_TEST, GL_STENCIL_TEST, GL_BLEND, GL_CULL_FACE, GL_DEPTH_TEST})
        glEnable(state);
    // Would confine clearing and drawing to one pixel. The checks below therefore look at the
    // opposite corner.
    glScissor(0, 0, 1, 1);
    glStencilFunc(GL_NEVER, 0, 0);
    glColorMask(0, 0, 0, 0);
    // Would make uploads read rows of 5 pixels and start one row late.
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 5);
    glPixelStorei(GL_UNPACK_SKIP_ROWS, 1);
    glPixelStorei(GL_PACK_SKIP_PIXELS, 1);
    // From here on, none of the state set above may show in a result.
    gpu()->takeContextBack();

    gpu()->clearRenderTargetColor(target.get(), {0, 1, 0, 1});
    EXPECT_EQ(gpu()->captureColor(target.get(), 1, 1).g, 1);
    const auto stripes = texture({2, 2}, [](int x, int) {
        return std::array<uint8_t, 4>{uint8_t(x * 255), 0, 0, 255};
    });
    // As large as the texture, so pixel 7, 7 shows the right column unmixed.
    const KGL::Viewport corner{6, 6, 2, 2};
    stripes->opaque = true;
    graphic.drawUnchanged(stripes.get(), target.get(), &corner);
    EXPECT_EQ(gpu()->captureColor(target.get(), 1, 1).r, 1);
    graphic.drawUnchanged(stripes.get(), target.get());
    // Pixel 4 of 8 has its center at 4.5 / 8 * 2 = 1.125 texels, which is 0.625 of the way from
    // the first column's center to the second's: 0.625 * 255 = 159. Unsmoothed it would be 255.
    EXPECT_NEAR(redOf(target.get()), 159, 1);  // between the stripes, so it was smoothed
    glDeleteSamplers(1, &sampler);
    glDeleteBuffers(1, &buffer);
    glDeleteVertexArrays(1, &array);
}

TEST_F(DrawerTest, FactoriesAnswerNullForWhatTheDriverRefuses) {
    // Exactly 4 * 4 pixels of 4 bytes. A height of 5 would need 80 bytes and must be refused.
    const uint8_t bytes[64] = {};
    const auto filled = [&](KGL::Extent2D size, KGL::Format format) {
        return gpu()->createTexture(size, format, KGL::SamplerFilter::Linear,
                                    KGL::SamplerAddressMode::Clamp, bytes, sizeof bytes);
    };
    EXPECT_TRUE(filled({4, 4}, KGL::Format::RGBA8UNorm));
    EXPECT_FALSE(filled({4, 5}, KGL::Format::RGBA8UNorm));
    EXPECT_FALSE(filled({4, 4}, KGL::Format::Undefined));
    EXPECT_FALSE(gpu()->createTexture({0, 0}));
    // Over a million pixels wide, which is more than drivers allow.
    EXPECT_FALSE(gpu()->createTexture({1u << 20, 4}));
    EXPECT_FALSE(gpu()->createRenderTarget({1u << 20, 4}));
    EXPECT_FALSE(gpu()->createRenderTarget({8, 8}, KGL::Format::RGB8SNorm));
    EXPECT_TRUE(gpu()->createRenderTarget({8, 8}, KGL::Format::RGBA16Float, true));
    // The bytes are too few for 8 * 8 pixels, so the update has to fail, not read past their end.
    EXPECT_FALSE(gpu()->createTexture({8, 8})->updateTexture(bytes, sizeof bytes));
}
