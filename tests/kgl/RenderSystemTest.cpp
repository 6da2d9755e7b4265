/*
 * Checks the parts of the render system that need no GL context: module loading, the validation of
 * descriptors, the copying of pixels to the caller and two small descriptor helpers. Checks makes
 * the protected functions callable, and errorOf turns a refusal into its message, so that accepted
 * and refused descriptors can be compared alike.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <functional>
#include <stdexcept>

#include "kestrom/kgl/Log.h"
#include "kestrom/kgl/gles/GLRenderSystem.h"

using namespace KGL;

namespace {

// Lets tests ask for the checks without creating anything.
class Checks : public GLRenderSystem {
public:
    Checks() : GLRenderSystem({}) {}
    using RenderSystem::AssertCreateBuffer;
    using RenderSystem::AssertCreateBufferArray;
    using RenderSystem::AssertCreateRenderPass;
    using RenderSystem::AssertCreateRenderTarget;
    using RenderSystem::AssertCreateShaderProgram;
    using RenderSystem::AssertImageDataSize;
    using RenderSystem::CopyTextureImageData;
};

// The validation looks at the type alone, so no source is needed.
class FakeShader : public Shader {
public:
    explicit FakeShader(ShaderType type) : Shader(nullptr, type) {}
    bool HasErrors() const override { return false; }
    std::string GetReport() const override { return {}; }
};

// Empty means accepted. A std::runtime_error is no std::logic_error and passes through, so the
// buffer size check below is tested with EXPECT_THROW.
std::string errorOf(const std::function<void()>& check) {
    try {
        check();
    } catch (const std::logic_error& error) {
        return error.what();
    }
    return {};
}

}  // namespace

TEST(RenderSystem, LoadsTheOnlyModuleThereIs) {
    EXPECT_EQ(RenderSystem::FindModules(), std::vector<std::string>{"OpenGLES3"});
    // An unknown module gives null instead of an exception.
    EXPECT_EQ(RenderSystem::Load({"Vulkan"}), nullptr);

    int reports = 0;
    Log::SetReportCallback([&](auto, const std::string& message, const std::string&, void*) {
        ++reports;
        EXPECT_EQ(message, "KGL was not compiled with debug layer support");
    });
    // Only its address is used, as a profiler that is not null. This build has no debug layer, so
    // asking for one leads to a single report and the system is loaded all the same.
    int profiler;
    const auto system =
        RenderSystem::Load({"OpenGLES3"}, reinterpret_cast<RenderingProfiler*>(&profiler));
    // The callback refers to a local counter and must not outlive the test.
    Log::SetReportCallback(nullptr);
    EXPECT_EQ(reports, 1);
    ASSERT_TRUE(system);
    EXPECT_EQ(system->GetName(), "OpenGL ES 3");
    EXPECT_EQ(system->GetRendererID(), 4);
}

TEST(RenderSystem, ChecksWhichShadersGoTogether) {
    FakeShader vertex(ShaderType::Vertex), control(ShaderType::TessControl),
        evaluation(ShaderType::TessEvaluation), fragment(ShaderType::Fragment),
        compute(ShaderType::Compute);
    // An empty error marks a valid combination. Tessellation shaders come as a pair or not at all,
    // a compute shader stands alone, and each shader must have the type its field asks for.
    const struct {
        ShaderProgramDescriptor desc;
        const char* error;
    } cases[] = {
        {{.vertexShader = &vertex, .fragmentShader = &fragment}, ""},
        {{.vertexShader = &vertex,
          .tessControlShader = &control,
          .tessEvaluationShader = &evaluation},
         ""},
        {{.computeShader = &compute}, ""},
        {{.fragmentShader = &fragment}, "cannot create shader program without vertex shader"},
        {{.vertexShader = &fragment},
         "cannot create shader program with 'vertexShader' not being of type "
         "<KGL::ShaderType::Vertex>"},
        {{.vertexShader = &vertex, .tessControlShader = &control},
         "cannot create shader program with 'tessControlShader' and 'tessEvaluationShader' being "
         "partially specified"},
        {{.fragmentShader = &fragment, .computeShader = &compute},
         "cannot create shader program with 'computeShader' in conjunction with any other shader"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(errorOf([&] { Checks::AssertCreateShaderProgram(c.desc); }), c.error);
}

TEST(RenderSystem, ChecksBuffersAndAttachments) {
    BufferDescriptor buffer;
    // These bits are all accepted; 0x1000 below lies outside them.
    buffer.bindFlags = 0xC7F;
    EXPECT_EQ(errorOf([&] { Checks::AssertCreateBuffer(buffer, 0); }), "");
    buffer.bindFlags = 0x1000;
    EXPECT_EQ(errorOf([&] { Checks::AssertCreateBuffer(buffer, 0); }),
              "cannot create buffer with invalid binding flags: 0x00001000");
    buffer.size = 1;
    // The limit passed is 0, so a single byte is too much. The flags are still invalid here, so
    // the exception type also shows that the size is checked first.
    EXPECT_THROW(Checks::AssertCreateBuffer(buffer, 0), std::runtime_error);

    // With a count of 0 the array is not the complaint; with 1 its null entry is.
    Buffer* const missing[] = {nullptr};
    EXPECT_EQ(errorOf([&] { Checks::AssertCreateBufferArray(0, missing); }),
              "cannot create buffer array with zero buffers");
    EXPECT_EQ(errorOf([&] { Checks::AssertCreateBufferArray(1, missing); }),
              "cannot create buffer array with invalid pointer in array");

    RenderTargetDescriptor target;
    // New attachments count as colour, so this makes the full eight, and the depth attachment does
    // not use up a place. Turned into colour, it becomes the ninth.
    target.attachments.resize(8);
    target.attachments.push_back({AttachmentType::Depth});
    EXPECT_EQ(errorOf([&] { Checks::AssertCreateRenderTarget(target); }), "");
    target.attachments.back().type = AttachmentType::Color;
    EXPECT_EQ(errorOf([&] { Checks::AssertCreateRenderTarget(target); }),
              "too many color attachments for render target (exceeded limits of 8)");

    // The pass takes over all nine colour attachments, as deriving it does not check the target.
    RenderPassDescriptor pass = RenderPassDesc(target);
    EXPECT_EQ(errorOf([&] { Checks::AssertCreateRenderPass(pass); }),
              "too many color attachments for render pass (exceeded limits of 8)");
}

TEST(RenderSystem, HandsOutPixelsAsTheCallerWantsThem) {
    // Two rows of one RGBA pixel, each padded with zeros to 8 bytes. The copies must come out
    // without the padding.
    const uint8_t padded[] = {1, 2, 3, 255, 0, 0, 0, 0, 4, 5, 6, 255, 0, 0, 0, 0};
    const Checks system;
    const auto copy = [&](ImageFormat format, std::size_t size) {
        std::vector<uint8_t> pixels(size);
        system.CopyTextureImageData({format, DataType::UInt8, pixels.data(), size}, {1, 2, 1},
                                    Format::RGBA8UNorm, padded, 8);
        return pixels;
    };
    EXPECT_EQ(copy(ImageFormat::RGBA, 8), (std::vector<uint8_t>{1, 2, 3, 255, 4, 5, 6, 255}));
    // Another format takes the conversion path, which has to drop the padding as well as alpha.
    EXPECT_EQ(copy(ImageFormat::BGR, 6), (std::vector<uint8_t>{3, 2, 1, 6, 5, 4}));
    // Two pixels of 4 bytes need 8, so 7 is refused.
    EXPECT_EQ(errorOf([&] { copy(ImageFormat::RGBA, 7); }),
              "image data size is too small (8 byte(s) are required, but only 7 is specified)");
}

TEST(RenderPass, ListsTheAttachmentsItClears) {
    RenderPassDescriptor desc;
    desc.colorAttachments = {{Format::RGBA8UNorm, AttachmentLoadOp::Load},
                             {Format::RGBA8UNorm, AttachmentLoadOp::Clear},
                             {Format::RGBA8UNorm, AttachmentLoadOp::Clear}};
    // One place more than there are attachments, to show that unused places are filled with 0xFF.
    // The first attachment is loaded, not cleared, so the list starts with index 1.
    uint8_t indices[4];
    EXPECT_EQ(FillClearColorAttachmentIndices(4, indices, desc), 2u);
    EXPECT_EQ(std::vector(indices, indices + 4), (std::vector<uint8_t>{1, 2, 0xFF, 0xFF}));
}

TEST(BlendDescriptor, FixesTheFactorOnlyWhereItIsUsed) {
    BlendDescriptor desc;
    desc.targets[1].blendEnabled = true;
    desc.targets[1].dstAlpha = BlendOp::InvBlendFactor;
    // Without independent blending only the first target counts, and its blending is off.
    EXPECT_FALSE(IsStaticBlendFactorEnabled(desc));
    desc.independentBlendEnabled = true;
    EXPECT_TRUE(IsStaticBlendFactorEnabled(desc));
    desc.blendFactorDynamic = true;
    // A dynamic factor is set while drawing, so it is no longer fixed in the pipeline.
    EXPECT_FALSE(IsStaticBlendFactorEnabled(desc));
}
