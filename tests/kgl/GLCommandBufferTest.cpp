/*
 * Runs command buffers on a GLES device and reads back what they leave in a row of four pixels or
 * in a buffer. The fixture creates the device, the queue, the command buffer and the render
 * target; a test passes its commands to submit(), which puts them in a render pass and hands the
 * buffer to the queue. Only afterwards are pixels() or content() compared with the expected words.
 * GL errors are collected meanwhile, and one is enough to fail the test.
 */
#include <array>
#include <cstring>
#include <functional>

#include "kestrom/kgl/gles/GLBuffer.h"
#include "kestrom/kgl/gles/GLStateManager.h"
#include "tests/kgl/GLFixture.h"

using namespace KGL;

namespace {

using Words = std::vector<uint32_t>;

// In little-endian memory the lowest byte comes first and is red, as in RGBA8: 0xFF0000FF is
// stored as FF 00 00 FF.
constexpr uint32_t kRed = 0xFF0000FF, kGreen = 0xFF00FF00, kBlue = 0xFFFF0000, kWhite = 0xFFFFFFFF;
constexpr const char* kWhiteShader = "out vec4 colour; void main() { colour = vec4(1); }";

// Each test runs twice: its commands take effect at once, or are recorded and then submitted.
class GLCommands : public testing::TestWithParam<bool> {
protected:
    void TearDown() override { EXPECT_EQ(errors.lines(), std::vector<std::string>()); }

    // In a render pass on a row of four pixels.
    void submit(const std::function<void()>& record) {
        // The callback runs between beginning and end, before submit() returns, so it may refer to
        // the test's local variables. Nothing is cleared at the start: pixels that a test doesn't
        // touch keep their colour.
        commands.Begin();
        commands.BeginRenderPass(*row);
        commands.SetViewport({0, 0, 4, 1});
        record();
        commands.EndRenderPass();
        commands.End();
        // A recorded buffer takes effect only here, so results can't be looked at within the
        // callback.
        queue.Submit(commands);
    }

    Words pixels() const {
        Words result(4);
        // Four pixels of four bytes.
        std::memcpy(result.data(), device.pixels(*row).data(), 16);
        return result;
    }

    Buffer* buffer(const Words& words) {
        return system.CreateBuffer(ConstantBufferDesc(4 * words.size()), words.data());
    }

    template <class Word = uint32_t>
    static std::vector<Word> content(Buffer* buffer) {
        const auto& source = static_cast<const GLBuffer&>(*buffer);
        // Bound through the state manager, so that it knows of the change. The copy target leaves
        // the bindings for drawing alone.
        GLStateManager::Get()->BindBuffer(GLBufferTarget::CopyRead, source.GetID());
        const auto* words = static_cast<const Word*>(glMapBufferRange(
            GL_COPY_READ_BUFFER, 0, GLsizeiptr(source.GetSize()), GL_MAP_READ_BIT));
        // The mapped memory is gone after unmapping, so the words are copied first.
        std::vector<Word> result(words, words + source.GetSize() / sizeof(Word));
        glUnmapBuffer(GL_COPY_READ_BUFFER);
        return result;
    }

    ShaderProgram* whiteProgram(const char* vertex, const VertexFormat& inputs,
                                const VertexFormat& outputs = {}) const {
        // GLSL wants the version on the first line, and a fragment shader in ES needs a precision
        // for floats.
        const std::string fragment =
            std::string("#version 300 es\nprecision highp float;\n") + kWhiteShader;
        return device.program(vertex, fragment.c_str(), inputs, outputs);
    }

    // The order matters, since members are initialised as they are declared: the error log exists
    // before the device and outlives it, and the others are made from the device or from each
    // other.
    const ErrorLines errors;
    const GLDevice device;
    RenderSystem& system = *device.renderSystem;
    CommandQueue& queue = *system.GetCommandQueue();
    CommandBuffer& commands = GetParam()
                                  ? *system.CreateCommandBuffer({CommandBufferFlags::MultiSubmit})
                                  : *device.commands;
    // Red at first, which tells untouched pixels from drawn ones.
    Texture* const picture = device.texture(Format::RGBA8UNorm, 4, 1, Words(4, kRed).data());
    RenderTarget* const row = device.target(picture, 1, {{AttachmentType::DepthStencil}});
};

INSTANTIATE_TEST_SUITE_P(, GLCommands, testing::Bool(),
                         [](const auto& info) { return info.param ? "Recorded" : "AtOnce"; });

}  // namespace

TEST_P(GLCommands, FillUpdateAndCopyBuffers) {
    Buffer *first = buffer({0, 0, 0, 0}), *second = buffer({1, 1, 1, 1, 1});
    submit([&] {
        // Without a size the whole buffer is filled, giving 7 7 7 7. The next fill changes only
        // the word at byte 4, and the update the one at byte 8, so 7 3 5 7 remains.
        commands.FillBuffer(*first, 0, 7);
        commands.FillBuffer(*first, 4, 3, 4);
        uint32_t word = 5;
        commands.UpdateBuffer(*first, 8, &word, sizeof word);
        word = 6;  // a recording has its own copy
        commands.UpdateBuffer(*second, 0, &word, sizeof word);
        // Copies the 3 and 5 from bytes 4 to 11 of the first buffer to byte 8 of the second. This
        // needs the earlier commands to have been carried out in their order.
        commands.CopyBuffer(*second, 8, *first, 4, 8);
    });
    EXPECT_EQ(content(first), (Words{7, 3, 5, 7}));
    EXPECT_EQ(content(second), (Words{6, 1, 3, 5, 1}));
}

TEST_P(GLCommands, CopyABufferIntoATexture) {
    Buffer* texels = buffer({0, 0, kGreen, kBlue});
    submit([&] {
        // Begins at byte 8, behind the two zeros, and fills the pixels 1 and 2.
        commands.CopyTextureFromBuffer(*picture, {.offset = {1, 0, 0}, .extent = {2, 1, 1}},
                                       *texels, 8);
    });
    EXPECT_EQ(pixels(), (Words{kRed, kGreen, kBlue, kRed}));
    // Later uploads come from memory again.
    const SrcImageDescriptor white{ImageFormat::RGBA, DataType::UInt8, &kWhite, sizeof kWhite};
    system.WriteTexture(*picture, {.extent = {1, 1, 1}}, white);
    EXPECT_EQ(pixels()[0], kWhite);
}

// One buffer has the corners of a pixel, another the column of each instance.
TEST_P(GLCommands, DrawInstancesFromABufferArray) {
    // A corner is read for each vertex, 8 bytes apart, and a column for each instance, 4 bytes
    // apart.
    const VertexAttribute corner("corner", Format::RG32Float, 0, 0, 8, 0, 0);
    const VertexAttribute column("column", Format::R32Float, 1, 0, 4, 1, 1);
    constexpr float corners[] = {0, 0, 0, -1, 1, -1, 0, 1, 1, 1};  // the first isn't used
    constexpr float columns[] = {3, 1, 0};
    Buffer* const buffers[] = {
        system.CreateBuffer(VertexBufferDesc(sizeof corners, {{corner}}), corners),
        system.CreateBuffer(VertexBufferDesc(sizeof columns, {{column}}), columns)};
    BufferArray* array = system.CreateBufferArray(2, buffers);
    constexpr uint16_t order[] = {0, 0, 0, 0, 0, 1, 2, 3, 4};
    Buffer* indices = system.CreateBuffer(IndexBufferDesc(sizeof order, Format::R16UInt), order);
    // A column is half a unit wide in clip space, which spans 2 units over four pixels. Column 3
    // goes from 3 / 2 - 1 = 0.5 to 1, the last pixel.
    PipelineState* pipeline = system.CreatePipelineState(GraphicsPipelineDescriptor{
        .shaderProgram = whiteProgram(
            "#version 300 es\nin vec2 corner; in float column;"
            "void main() { gl_Position = vec4((corner.x + column) / 2. - 1., corner.y, 0, 1); }",
            {{corner, column}}),
        .primitiveTopology = PrimitiveTopology::TriangleStrip});
    const auto prepare = [&] {
        const AttachmentClear blue{ClearFlags::Color, 0, {.color = {0, 0, 1, 1}}};
        commands.ClearAttachments(1, &blue);
        commands.SetPipelineState(*pipeline);
        commands.SetVertexBufferArray(*array);
    };

    submit([&] {
        prepare();
        // Four vertices from the second corner on, in three instances: the columns 3, 1 and 0 turn
        // white and pixel 2 stays blue.
        commands.DrawInstanced(4, 1, 3);
    });
    EXPECT_EQ(pixels(), (Words{kWhite, kWhite, kBlue, kWhite}));
    submit([&] {
        prepare();
        // The offset skips two indices and the draw three more, so it begins at the fifth from
        // zero and reads 1, 2, 3, 4. If either were lost, corner 0 would be used and the shape
        // would be wrong. Two instances reach the columns 3 and 1.
        commands.SetIndexBuffer(*indices, Format::R16UInt, 2 * sizeof(uint16_t));
        commands.DrawIndexedInstanced(4, 2, 3);
    });
    EXPECT_EQ(pixels(), (Words{kBlue, kWhite, kBlue, kWhite}));
}

TEST_P(GLCommands, SetStencilReferenceAndBlendFactor) {
    GraphicsPipelineDescriptor desc;
    desc.stencil.testEnabled = desc.stencil.referenceDynamic = true;
    // Both faces are set, so the winding of the triangle doesn't matter.
    desc.stencil.front.compareOp = desc.stencil.back.compareOp = CompareOp::Equal;
    desc.blend.blendFactorDynamic = true;
    // The result is white times the blend factor, added to what is there.
    desc.blend.targets[0] = {
        .blendEnabled = true, .srcColor = BlendOp::BlendFactor, .dstColor = BlendOp::One};
    PipelineState* pipeline = device.pass(kWhiteShader, desc);
    submit([&] {
        commands.SetClearColor({0, 0, 0, 1});
        commands.SetClearStencil(3);
        commands.Clear(ClearFlags::All);
        commands.SetPipelineState(*pipeline);
        // The stencil was cleared to 3, so this draw is rejected. If it weren't, its red would be
        // added and the row would end up yellow. The second draw passes and adds green to black.
        commands.SetStencilReference(2);
        commands.SetBlendFactor({1, 0, 0, 1});
        commands.Draw(3, 0);
        commands.SetStencilReference(3);
        commands.SetBlendFactor({0, 1, 0, 1});
        commands.Draw(3, 0);
    });
    EXPECT_EQ(pixels(), Words(4, kGreen));
}

TEST_P(GLCommands, StreamVerticesIntoABuffer) {
    PipelineState* pipeline = system.CreatePipelineState(GraphicsPipelineDescriptor{
        .shaderProgram = whiteProgram("#version 300 es\nout float twice; void main() {"
                                      "twice = float(2 * gl_VertexID); gl_PointSize = 1.; }",
                                      {}, {{{"twice", Format::R32Float}}}),
        .primitiveTopology = PrimitiveTopology::PointList});
    // Room for three floats.
    Buffer* output = system.CreateBuffer({.size = 12, .bindFlags = BindFlags::StreamOutputBuffer});
    submit([&] {
        commands.SetPipelineState(*pipeline);
        commands.BeginStreamOutput(1, &output);
        // Starts at vertex 1, so gl_VertexID is 1, 2 and 3 and the doubled values are 2, 4 and 6.
        commands.Draw(3, 1);
        commands.EndStreamOutput();
    });
    EXPECT_EQ(content<float>(output), (std::vector<float>{2, 4, 6}));
}

// The two descriptor sets differ in the range of their constant buffer and in their sampler. The
// layout names the textures out of the order of their slots.
TEST_P(GLCommands, BindEachSetOfAResourceHeap) {
    PipelineLayout* layout = system.CreatePipelineLayout(
        PipelineLayoutDesc("cbuffer(Tint@2), texture(pair@5, single@1), sampler(5)"));
    // The first tint is white and begins the buffer. The other is at index 16, and 16 * 16 bytes
    // is 256.
    std::array<float, 4> tints[17] = {{1, 1, 1, 1}};
    tints[16] = {0, 1, 1, 1};  // at 256 bytes, where every driver lets a range begin
    Buffer* constants = system.CreateBuffer(ConstantBufferDesc(sizeof tints), tints);
    Texture* single = device.texture(Format::RGBA8UNorm, 1, 1, &kRed);
    Texture* pair = device.texture(Format::RGBA8UNorm, 2, 1, Words{kGreen, kBlue}.data());
    const auto sampler = [&](SamplerAddressMode mode) {
        return system.CreateSampler({.addressModeU = mode,
                                     .minFilter = SamplerFilter::Nearest,
                                     .magFilter = SamplerFilter::Nearest,
                                     .mipMapping = false});
    };
    const ResourceViewDescriptor lastTint{constants, {}, {Format::Undefined, 256, 16}};
    // The views follow the order of the layout: constants, pair, single, sampler. Eight views for
    // four bindings make two sets.
    ResourceHeap* heap = system.CreateResourceHeap({layout,
                                                    {{constants},
                                                     {pair},
                                                     {single},
                                                     {sampler(SamplerAddressMode::Repeat)},
                                                     lastTint,
                                                     {pair},
                                                     {single},
                                                     {sampler(SamplerAddressMode::Clamp)}}});
    ASSERT_EQ(heap->GetNumDescriptorSets(), 2u);
    // At 1.25, repeating leads to 0.25, the green texel, and clamping to the edge, the blue one.
    // Set 0 adds red and green under a white tint. Set 1 adds red and blue, and its tint takes the
    // red away.
    PipelineState* pipeline = device.pass(
        "uniform Tint { vec4 tint; }; uniform sampler2D single, pair; out vec4 colour;"
        "void main() { colour = tint * (texture(single, vec2(.5)) + texture(pair, vec2(1.25))); }",
        {.pipelineLayout = layout});
    for (const auto& [set, expected] : {std::pair(0u, kRed | kGreen), {1u, kBlue}}) {
        submit([&] {
            commands.SetPipelineState(*pipeline);
            commands.SetResourceHeap(*heap, set);
            commands.Draw(3, 0);
        });
        EXPECT_EQ(pixels(), Words(4, expected)) << "set " << set;
    }
}

TEST_P(GLCommands, AnswerQueriesOnceAFenceHasPassed) {
    QueryHeap* queries = system.CreateQueryHeap({QueryType::AnySamplesPassed, 3});
    PipelineState* pipeline = device.pass(kWhiteShader);
    submit([&] {
        commands.SetPipelineState(*pipeline);
        for (uint32_t query = 0; query < 3; ++query) {
            commands.BeginQuery(*queries, query);
            // Only the middle query sees samples, so a result in the wrong place would be noticed.
            if (query == 1) commands.Draw(3, 0);
            commands.EndQuery(*queries, query);
        }
    });
    Fence* fence = system.CreateFence();
    queue.Submit(*fence);
    // The results may be asked for only once the GPU is done. The limit is in nanoseconds, 60 s.
    ASSERT_TRUE(queue.WaitFence(*fence, 60'000'000'000));

    // Filled with values that no query of this type gives, so that a result that isn't written
    // shows.
    Words all(3, 9);
    EXPECT_TRUE(queue.QueryResult(*queries, 0, 3, all.data(), 12));
    EXPECT_EQ(all, (Words{0, 1, 0}));
    std::vector<uint64_t> lastTwo(2, ~uint64_t{0});
    // The size of a result follows from the space: 16 bytes for two are 64 bits each, and 12 for
    // three were 32. Twelve for two would be 6 bytes each, which is refused.
    EXPECT_TRUE(queue.QueryResult(*queries, 1, 2, lastTwo.data(), 16));
    EXPECT_EQ(lastTwo, (std::vector<uint64_t>{1, 0}));
    EXPECT_FALSE(queue.QueryResult(*queries, 1, 2, all.data(), 12));  // neither 32 nor 64 bits
    system.Release(*queries);
    system.Release(*fence);
}
