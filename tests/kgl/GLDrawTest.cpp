/*
 * Draws random quads on the GPU and again with a small software rasteriser, and measures how far
 * the two pictures differ. Each drawAndCompare takes fresh quads from the scene's seeded
 * generator, draws them, reads the target back and computes the same picture on the processor. The
 * software half repeats the depth test, nearest lookup and blending of the pipeline, so a change
 * to one side needs the same change on the other. Frames run with the state cache on and off, and
 * on two threads at once.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <thread>

#include "tests/kgl/GLFixture.h"

using namespace KGL;

namespace {

constexpr int kSize = 48;

constexpr const char* kVertexShader = R"(#version 300 es
in vec3 position;
in vec2 uv;
out vec2 coordinate;
uniform mat4 projection;
void main() {
    coordinate = uv;
    gl_Position = projection * vec4(position, 1.0);
})";

constexpr const char* kFragmentShader = R"(#version 300 es
precision highp float;
in vec2 coordinate;
out vec4 colour;
uniform sampler2D picture;
uniform vec4 tint;
void main() { colour = texture(picture, coordinate) * tint; })";

struct Vertex {
    float x, y, z, u, v;
};

struct Quad {
    int left, bottom, right, top;
    float depth;  // -1 near, 1 far
    std::array<float, 4> tint;
};

// Sides are multiples of four pixels, so that no pixel lies on the edge between two texels.
std::vector<Quad> randomQuads(std::mt19937& random) {
    const auto number = [&](int end) { return int(random() % uint32_t(end)); };
    std::vector<Quad> quads(12);
    for (Quad& quad : quads) {
        // Left lies in 0 to 43. A left of 43 leaves 5 / 4 = 1 choice and so a right of 47, while a
        // left of 0 allows up to 4 + 4 * 11 = 48, so no quad leaves the target.
        quad.left = number(kSize - 4);
        quad.right = quad.left + 4 + 4 * number((kSize - quad.left) / 4);
        quad.bottom = number(kSize - 4);
        quad.top = quad.bottom + 4 + 4 * number((kSize - quad.bottom) / 4);
        // Sixteen depths from -1 to 0.875, all in front of the cleared depth of 1. Two quads can
        // share a depth, and then the earlier one wins.
        quad.depth = float(number(16)) / 8 - 1;
        for (float& channel : quad.tint) channel = float(number(256)) / 255;
    }
    return quads;
}

// Draws textured, blended quads over each other, nearer ones hiding those drawn later.
class Scene {
public:
    explicit Scene(uint32_t seed) : random_(seed) {
        // The texels and all later quads come from the one generator, so the seed alone fixes
        // every frame.
        for (uint8_t& texel : texels_) texel = uint8_t(random_());
        VertexFormat format;
        format.AppendAttribute({"position", Format::RGB32Float});
        format.AppendAttribute({"uv", Format::RG32Float});
        program_ = device_.program(kVertexShader, kFragmentShader, format);
        GraphicsPipelineDescriptor desc{.shaderProgram = program_};
        desc.depth = {.testEnabled = true, .writeEnabled = true};
        desc.blend.targets[0].blendEnabled = true;
        pipeline_ = device_.renderSystem->CreatePipelineState(desc);
        vertices_ =
            device_.renderSystem->CreateBuffer(VertexBufferDesc(4 * sizeof(Vertex), format));
        // The corners come as bottom left, bottom right, top left, top right; both triangles wind
        // counterclockwise and share the diagonal from 1 to 2.
        constexpr uint16_t indices[] = {0, 1, 2, 2, 1, 3};
        indices_ = device_.renderSystem->CreateBuffer(
            IndexBufferDesc(sizeof indices, Format::R16UInt), indices);
        picture_ = device_.texture(Format::RGBA8UNorm, 4, 4, texels_.data());

        TextureDescriptor depth =
            Texture2DDesc(Format::D16UNorm, kSize, kSize, BindFlags::DepthStencilAttachment);
        depth.mipLevels = 1;
        depth.miscFlags = MiscFlags::NoInitialData;
        target_ =
            device_.target(device_.texture(Format::RGBA8UNorm, kSize, kSize), 1,
                           {{AttachmentType::Depth, device_.renderSystem->CreateTexture(depth)}});
    }

    void useCache(bool use) { device_.context->disableRenderStateCache(!use); }

    // How far the GPU's picture is from the one computed here, at most, in any channel.
    int drawAndCompare() {
        const std::vector<Quad> quads = randomQuads(random_);
        draw(quads);
        const std::vector<uint8_t> drawn = device_.pixels(*target_);
        const std::vector<float> expected = compute(quads);
        // Counted in steps of 1/255. The computed picture is not rounded to 8 bits, and the result
        // is rounded up, so 4.1 counts as 5 and misses a tolerance of 4.
        double difference = 0;
        for (size_t i = 0; i < drawn.size(); ++i)
            difference = std::max(difference, std::abs(drawn[i] - 255.0 * expected[i]));
        return int(std::ceil(difference));
    }

private:
    void draw(const std::vector<Quad>& quads) {
        CommandBuffer& commands = *device_.commands;
        commands.Begin();
        commands.SetViewport({0, 0, kSize, kSize});
        commands.BeginRenderPass(*target_);
        commands.SetClearColor({0, 0, 0, 1});
        commands.Clear(ClearFlags::Color | ClearFlags::Depth);
        for (const Quad& quad : quads) {
            const auto [left, bottom, right, top, depth, tint] = quad;
            const Vertex corners[] = {{float(left), float(bottom), depth, 0, 0},
                                      {float(right), float(bottom), depth, 1, 0},
                                      {float(left), float(top), depth, 0, 1},
                                      {float(right), float(top), depth, 1, 1}};
            // One vertex buffer serves all quads, so each write must come after the draw of the
            // quad before it and ahead of its own draw.
            device_.renderSystem->WriteBuffer(*vertices_, 0, corners, sizeof corners);
            commands.SetPipelineState(*pipeline_);
            // Column by column, this maps pixels to clip space: x = 12 gives 12 * 2 / 48 - 1 =
            // -0.5, and 48 gives 1. The depth passes through unchanged.
            constexpr float scale = 2.f / kSize;
            constexpr float projection[] = {scale, 0, 0, 0, 0,  scale, 0, 0,
                                            0,     0, 1, 0, -1, -1,    0, 1};
            // The sampler uniform and SetResource must name the same slot.
            constexpr int slot = 2;
            setUniform("projection", UniformType::Float4x4, projection, sizeof projection);
            setUniform("tint", UniformType::Float4, tint.data(), sizeof tint);
            setUniform("picture", UniformType::Sampler, &slot, sizeof slot);
            commands.SetVertexBuffer(*vertices_);
            commands.SetIndexBuffer(*indices_);
            commands.SetResource(*picture_, slot, BindFlags::Sampled);
            commands.DrawIndexed(6, 0);
        }
        commands.EndRenderPass();
        commands.End();
        device_.renderSystem->GetCommandQueue()->Submit(commands);
    }

    void setUniform(const char* name, UniformType type, const void* data, uint32_t size) {
        device_.commands->SetUniform(program_->FindUniformLocation(name), type, data, size);
    }

    std::vector<float> compute(const std::vector<Quad>& quads) const {
        std::vector<float> picture(kSize * kSize * 4), depths(kSize * kSize, 1);
        for (size_t i = 3; i < picture.size(); i += 4) picture[i] = 1;
        for (const Quad& quad : quads) {
            for (int y = quad.bottom; y < quad.top; ++y) {
                for (int x = quad.left; x < quad.right; ++x) {
                    float& depth = depths[y * kSize + x];
                    // On equal depth the earlier quad stays, as with a less-than depth test.
                    if (quad.depth >= depth) continue;
                    depth = quad.depth;
                    // The centre of the pixel picks the texel. In a quad 8 wide, the fourth pixel
                    // gives 4 * 3.5 / 8 = 1.75 and column 1, the fifth 2.25 and column 2.
                    const int column = int(4 * (x + 0.5f - quad.left) / (quad.right - quad.left));
                    const int row = int(4 * (y + 0.5f - quad.bottom) / (quad.top - quad.bottom));
                    const uint8_t* texel = &texels_[(row * 4 + column) * 4];
                    float* pixel = &picture[(y * kSize + x) * 4];
                    // Source alpha weights all four channels, alpha included: with alpha 0.5 over
                    // the opaque background, the alpha becomes 0.5 * 0.5 + 1 * 0.5 = 0.75.
                    const float alpha = texel[3] / 255.f * quad.tint[3];
                    for (int i = 0; i < 4; ++i)
                        pixel[i] = texel[i] / 255.f * quad.tint[i] * alpha + pixel[i] * (1 - alpha);
                }
            }
        }
        return picture;
    }

    GLDevice device_;
    std::mt19937 random_;
    std::array<uint8_t, 64> texels_;
    ShaderProgram* program_;
    PipelineState* pipeline_;
    Buffer* vertices_;
    Buffer* indices_;
    Texture* picture_;
    RenderTarget* target_;
};

// Twelve layers of rounding to 8 bits.
constexpr int kTolerance = 4;

}  // namespace

TEST(GLDraw, EqualsThePictureComputedOnTheProcessor) {
    const ErrorLines errors;
    Scene scene(1);
    for (bool cache : {true, false}) {
        scene.useCache(cache);
        for (int frame = 0; frame < 20; ++frame) ASSERT_LE(scene.drawAndCompare(), kTolerance);
    }
    EXPECT_EQ(errors.lines(), std::vector<std::string>());
}

TEST(GLDraw, ContextsOnTwoThreadsLeaveEachOtherAlone) {
    const ErrorLines errors;
    std::array<int, 2> worst{};
    {
        // Leaving the block joins the threads, so worst and the error lines are read only after
        // both have finished. Each thread writes its own element.
        std::vector<std::jthread> threads;
        for (uint32_t i = 0; i < 2; ++i)
            threads.emplace_back([i, &worst] {
                for (uint32_t life = 0; life < 3; ++life) {
                    Scene scene(10 * life + i);
                    for (int frame = 0; frame < 20; ++frame)
                        worst[i] = std::max(worst[i], scene.drawAndCompare());
                }
            });
    }
    EXPECT_LE(worst[0], kTolerance);
    EXPECT_LE(worst[1], kTolerance);
    EXPECT_EQ(errors.lines(), std::vector<std::string>());
}
