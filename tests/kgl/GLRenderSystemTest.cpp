/*
 * Exercises the render system through its interface and judges it by pixels read back, by the
 * exact text of exceptions and by the errors logged meanwhile. Each test builds its own render
 * system, and those that draw use pictures of a few pixels whose colours can be worked out by
 * hand. They cover presenting on a layer, refused calls, lookup and release of objects, clears,
 * the resolving of samples and recorded commands.
 */
#include <functional>
#include <stdexcept>

#include "tests/kgl/GLFixture.h"

using namespace KGL;

namespace {

using Pixel = std::array<int, 4>;

// The index counts pixels row by row, so it is y * width + x. Channels become int, which makes
// failures print as numbers.
Pixel pixelAt(const std::vector<uint8_t>& pixels, size_t index) {
    const uint8_t* pixel = &pixels[index * 4];
    return {pixel[0], pixel[1], pixel[2], pixel[3]};
}

// Pixel centres 0.5, 1.5, 2.5 and 3.5 give the coordinates 0.25, 0.75, 1.25 and 1.75, so from the
// third pixel on the address mode decides which texel is read.
constexpr const char* kPicture =
    "uniform sampler2D picture; out vec4 colour;"
    "void main() { colour = texture(picture, gl_FragCoord.xy / 2.0); }";

}  // namespace

// A frame drawn into the context is what its layer shows, in the size that the layer has by then.
TEST(GLRenderContext, PresentsOnItsLayer) {
    struct LayerSurface : Surface {
        // Mutable because GetNativeHandle is const and yet hands out a pointer through which the
        // layer can be changed.
        mutable platform::Layer layer;
        platform::Layer* GetNativeHandle() const override { return &layer; }
        Extent2D GetContentSize() const override {
            return {uint32_t(layer.pixelWidth()), uint32_t(layer.pixelHeight())};
        }
        // Accepts any mode and leaves the layer as it is, so the test has to resize the layer
        // itself.
        bool AdaptForVideoMode(VideoModeDescriptor&) override { return true; }
    };
    const ErrorLines errors;
    const auto surface = std::make_shared<LayerSurface>();
    surface->layer.setScale(2);
    surface->layer.setSize({3, 2});
    const auto system = RenderSystem::Load({.moduleName = "OpenGLES3"});
    RenderContext* context = system->CreateRenderContext({}, surface);
    CommandBuffer* commands = system->CreateCommandBuffer();
    const auto present = [&](const Color<float, 4>& color) {
        commands->BeginRenderPass(*context);
        commands->SetClearColor(color);
        commands->Clear(ClearFlags::Color);
        context->Present();
        return surface->layer.presentedPicture();
    };
    const auto first = present({1, 0, 0, 1});
    EXPECT_EQ(context->GetResolution(), (Extent2D{6, 4}));
    EXPECT_EQ(std::pair(first->width, first->height), std::pair(6, 4));
    // Index 23 is the last of the 6 * 4 pixels, so the clear has to have reached the far corner.
    EXPECT_EQ(pixelAt(first->rgba, 23), (Pixel{255, 0, 0, 255}));

    surface->layer.setSize({5, 5});
    // The layer changes first, since GetContentSize reads its size from there; 5 by 5 at scale 2
    // matches the 10 by 10 asked for.
    EXPECT_TRUE(context->SetVideoMode({.resolution = {10, 10}}));
    const auto second = present({0, 1, 0, 1});
    EXPECT_EQ(context->GetResolution(), (Extent2D{10, 10}));
    EXPECT_EQ(pixelAt(second->rgba, 99), (Pixel{0, 255, 0, 255}));
    EXPECT_EQ(pixelAt(first->rgba, 23), (Pixel{255, 0, 0, 255}));  // still held here
    EXPECT_EQ(errors.lines(), std::vector<std::string>());
}

// Each case makes one call that must throw with exactly the text given. The cases share one
// device, so a refused call must also leave it usable for the next.
TEST(GLRenderSystem, RefusesWithAMessage) {
    const GLDevice device;
    RenderSystem& system = *device.renderSystem;
    Texture* colour = device.texture(Format::RGBA8UNorm, 4, 4);
    Buffer* indices = system.CreateBuffer(IndexBufferDesc(4, Format::R16UInt));
    VertexFormat integers;
    integers.AppendAttribute({"index", Format::R32UInt});
    GraphicsPipelineDescriptor pipeline{
        .shaderProgram =
            device.program("#version 300 es\nvoid main() {}", "#version 300 es\nvoid main() {}")};
    // This pipeline has a program, unlike the empty one in the case before it, so what is left to
    // refuse is the number of viewports.
    pipeline.viewports.resize(17);
    const uint32_t texel = 0;
    const SrcImageDescriptor small{ImageFormat::RGBA, DataType::UInt8, &texel, 4};
    TextureDescriptor flat = Texture2DDesc(Format::RGBA8UNorm, 4, 4, BindFlags::Sampled);
    const auto target = [&](std::vector<AttachmentDescriptor> attachments) {
        system.CreateRenderTarget({.resolution = {4, 4}, .attachments = std::move(attachments)});
    };

    // The heap case pairs this layout with a single resource, which must be refused as a wrong
    // count.
    PipelineLayout* layout = system.CreatePipelineLayout(PipelineLayoutDesc("texture(0, 1)"));

    const struct {
        std::function<void()> call;
        const char* message;
    } cases[] = {
        {[&] { system.MapBuffer(*indices, CPUAccess::ReadOnly); },
         "failed to map <KGL::CPUAccess> to OpenGL parameter"},
        {[&] { system.CreateTexture({.type = TextureType(9)}); },
         "failed to create texture with invalid texture type"},
        {[&] { system.CreateTexture({.type = TextureType::Texture1D}); },
         "failed to map <KGL::TextureType> to OpenGL parameter"},
        {[&] { system.CreateTexture(flat, &small); },
         "image data size is too small for texture (64 byte(s) are required, but only 4 is "
         "specified)"},
        {[&] { system.ReadTexture(*colour, {}, {}); },
         "in 'ReadTexture': parameter 'imageDesc.data' must not be a null pointer"},
        {[&] { system.CreateBuffer(VertexBufferDesc(4, integers)); },
         "in 'BuildVertexAttribute': integral vertex attributes not supported"},
        {[&] {
             // The first buffer is a proper vertex buffer, so the refusal has to come from looking
             // at the second one. The temporary array lasts until the call returns.
             system.CreateBufferArray(
                 2, std::array{device.renderSystem->CreateBuffer(VertexBufferDesc(4, {})), indices}
                        .data());
         },
         "cannot build vertex array with buffer that was not created with the "
         "'KGL::BindFlags::VertexBuffer' flag"},
        {[&] {
             target({{AttachmentType::Color, nullptr}});
         },
         "cannot have color attachment in render target without a valid texture"},
        {[&] {
             target({{AttachmentType::Depth}, {AttachmentType::Stencil}});
         },
         "attachment to render target failed, because render target already has a depth-stencil "
         "buffer"},
        {[&] { system.CreatePipelineState(GraphicsPipelineDescriptor{}); },
         "failed to create pipeline state due to missing shader program"},
        {[&] { system.CreatePipelineState(pipeline); },
         "too many viewports in graphics pipeline state (17 specified, but limit is 16)"},
        {[&] { system.CreateResourceHeap({}); },
         "failed to create resource heap due to missing pipeline layout"},
        {[&] {
             system.CreateResourceHeap({layout, {{colour}}});
         },
         "failed to create resource heap because due to mismatch between number of resources and "
         "bindings"},
        {[&] { device.commands->SetResource(*colour, 0, BindFlags::Storage); },
         "renderer does not support storage images"},
        {[&] { system.CreateCommandBuffer({CommandBufferFlags::MultiSubmit})->Dispatch(1, 1, 1); },
         "illegal use of unsupported OpenGLES procedure: glDispatchCompute"},
        {[&] { RenderSystem::Load({.moduleName = "OpenGLES3"})->CreateCommandBuffer(); },
         "cannot create OpenGL command buffer without active render context"},
    };
    for (const auto& [call, message] : cases) {
        try {
            call();
            // Reached only when the call returns. It records a failure without leaving the loop,
            // so the remaining cases still run.
            ADD_FAILURE() << "accepted instead of: " << message;
        } catch (const std::exception& error) {
            EXPECT_STREQ(error.what(), message);
        }
    }
}

TEST(GLRenderSystem, FindsTexturesAndTargetsUntilTheirRelease) {
    const GLDevice device;
    Texture* texture = device.texture(Format::RGBA8UNorm, 4, 4);
    RenderTarget* target = device.target(texture);
    // Read while the objects exist, since they must not be touched after Release.
    const uint32_t textureId = texture->GetUniqueID(), targetId = target->GetUniqueID();
    EXPECT_EQ(device.renderSystem->FindTexture(textureId), texture);
    EXPECT_EQ(device.renderSystem->FindRenderTarget(targetId), target);
    device.renderSystem->Release(*target);
    device.renderSystem->Release(*texture);
    EXPECT_EQ(device.renderSystem->FindTexture(textureId), nullptr);
    EXPECT_EQ(device.renderSystem->FindRenderTarget(targetId), nullptr);
}

// OpenGL gives out the names of deleted objects again, and the heap their addresses.
TEST(GLRenderSystem, NewObjectsAreNotTakenForReleasedOnes) {
    const ErrorLines errors;
    const GLDevice device;
    RenderTarget* target = device.target(device.texture(Format::RGBA8UNorm, 4, 1));
    PipelineState* pipeline = device.pass(kPicture);
    // Read as bytes on a little-endian machine, 0xFF0000FF is red, 0xFF00FF00 green and 0xFFFF0000
    // blue.
    const uint32_t texels[] = {0xFF0000FF, 0xFF00FF00};
    const uint32_t others[] = {0xFFFF0000, 0xFFFFFFFF};
    // Each call makes its own texture and sampler and releases them before it returns, so the next
    // call may get the same names and addresses for different contents. State remembered by name
    // or address alone would then skip a needed bind.
    const auto draw = [&](const uint32_t* picture, SamplerAddressMode mode) {
        Texture* texture = device.texture(Format::RGBA8UNorm, 2, 1, picture);
        Sampler* sampler = device.renderSystem->CreateSampler({.addressModeU = mode,
                                                               .minFilter = SamplerFilter::Nearest,
                                                               .magFilter = SamplerFilter::Nearest,
                                                               .mipMapping = false});
        device.commands->BeginRenderPass(*target);
        device.commands->SetViewport({0, 0, 4, 1});
        device.commands->SetPipelineState(*pipeline);
        device.commands->SetResource(*texture, 0, BindFlags::Sampled);
        device.commands->SetResource(*sampler, 0, 0);
        device.commands->Draw(3, 0);
        device.renderSystem->Release(*sampler);
        device.renderSystem->Release(*texture);
        return pixelAt(device.pixels(*target), 2);  // beyond the picture's two texels
    };
    // The third pixel samples at 1.25. Repeat wraps this to 0.25 and the first texel, Clamp stays
    // at the edge and the second, so the four results tell both the picture and the mode apart.
    EXPECT_EQ(draw(texels, SamplerAddressMode::Repeat), (Pixel{255, 0, 0, 255}));
    EXPECT_EQ(draw(others, SamplerAddressMode::Repeat), (Pixel{0, 0, 255, 255}));
    EXPECT_EQ(draw(texels, SamplerAddressMode::Clamp), (Pixel{0, 255, 0, 255}));
    EXPECT_EQ(draw(others, SamplerAddressMode::Clamp), (Pixel{255, 255, 255, 255}));
    EXPECT_EQ(errors.lines(), std::vector<std::string>());
}

// Clears reach every pixel whatever the last draw had masked off, and the masks are back after it.
TEST(GLRenderPass, ClearsWhatItNames) {
    const ErrorLines errors;
    const GLDevice device;
    std::vector<Texture*> colours;
    RenderTargetDescriptor desc{.resolution = {2, 2}};
    RenderPassDescriptor passDesc;
    for (int i = 0; i < 3; ++i) {
        colours.push_back(device.texture(Format::RGBA8UNorm, 2, 2));
        desc.attachments.push_back({AttachmentType::Color, colours.back()});
        passDesc.colorAttachments.push_back({Format::RGBA8UNorm, AttachmentLoadOp::Clear});
    }
    desc.attachments.push_back({AttachmentType::DepthStencil});
    passDesc.depthAttachment.loadOp = passDesc.stencilAttachment.loadOp = AttachmentLoadOp::Clear;
    RenderTarget* target = device.renderSystem->CreateRenderTarget(desc);
    RenderPass* renderPass = device.renderSystem->CreateRenderPass(passDesc);

    // Passes where the depth is 0.5 and the stencil 0, and writes nothing but green.
    GraphicsPipelineDescriptor pipeline;
    // The triangle lies at z = 0, which is a window depth of 0.5, so the draw gets through only if
    // the depth has been cleared to that.
    pipeline.depth = {.testEnabled = true, .compareOp = CompareOp::Equal};
    pipeline.stencil.testEnabled = true;
    pipeline.stencil.front.compareOp = pipeline.stencil.back.compareOp = CompareOp::Equal;
    pipeline.stencil.front.writeMask = pipeline.stencil.back.writeMask = 0;
    pipeline.blend.targets[0].colorMask = {false, true, false, false};
    PipelineState* green =
        device.pass("out vec4 colour; void main() { colour = vec4(1); }", pipeline);

    device.commands->SetViewport({0, 0, 2, 2});
    device.commands->SetClearColor({0, 0, 1, 1});
    device.commands->SetClearDepth(0.5f);
    device.commands->SetClearStencil(0);
    // Only the first attachment gets a value of its own; the third is expected to show the clear
    // colour set above.
    const ClearValue first{.color = {1, 0, 0, 1}};
    for (int frame = 0; frame < 2; ++frame) {
        // In the second round the pipeline's masks are already set when the pass begins. If the
        // clear left the colour mask open, the draw would write the shader's white instead of
        // adding green to the red.
        device.commands->BeginRenderPass(*target, renderPass, 1, &first);
        device.commands->SetPipelineState(*green);
        device.commands->Draw(3, 0);
        // Red from the clear with green drawn on top gives yellow. The texture is wrapped in a
        // target of its own, since glReadPixels reads a single colour attachment.
        EXPECT_EQ(pixelAt(device.pixels(*device.target(colours[0])), 0), (Pixel{255, 255, 0, 255}));
        EXPECT_EQ(pixelAt(device.pixels(*device.target(colours[2])), 0), (Pixel{0, 0, 255, 255}));
    }
    EXPECT_EQ(errors.lines(), std::vector<std::string>());
}

// The samples of a target reach its texture when the next target is bound, all of them.
TEST(GLRenderTarget, ResolvesItsSamples) {
    const ErrorLines errors;
    const GLDevice device;
    Texture* texture = device.texture(Format::RGBA8UNorm, 4, 4);
    RenderTarget* target = device.target(texture, 4, {{AttachmentType::Depth}});
    ASSERT_EQ(target->GetSamples(), 4u);
    GraphicsPipelineDescriptor desc;
    desc.rasterizer.scissorTestEnabled = true;
    desc.scissors = {{0, 0, 3, 4}};
    // A border from corner to corner halves the pixels that it crosses.
    PipelineState* pipeline = device.renderSystem->CreatePipelineState([&] {
        desc.shaderProgram = device.program(
            "#version 300 es\nvoid main() { gl_Position = vec4(gl_VertexID == 1 ? 1 "
            ": -1, gl_VertexID == 2 ? 1 : -1, 0, 1); }",
            "#version 300 es\nprecision highp float; out vec4 colour;"
            "void main() { colour = vec4(1); }");
        return desc;
    }());
    device.commands->SetViewport({0, 0, 4, 4});
    device.commands->BeginRenderPass(*target);
    device.commands->SetClearColor({0, 0, 0, 1});
    // Cleared before the pipeline brings in its scissor, so that the fourth column turns black as
    // well.
    device.commands->Clear(ClearFlags::Color | ClearFlags::Depth);
    device.commands->SetPipelineState(*pipeline);
    device.commands->Draw(3, 0);

    // This begins a pass on a second target over the same texture, which is what makes the first
    // one resolve.
    const std::vector<uint8_t> pixels = device.pixels(*device.target(texture));
    EXPECT_EQ(pixelAt(pixels, 0), (Pixel{255, 255, 255, 255}));
    // Index 6 is row 1, column 2, with its centre on the border. One to three covered samples out
    // of four give 64 to 191, all within the tolerance; a pixel that was not averaged would be 0
    // or 255.
    EXPECT_NEAR(pixelAt(pixels, 6)[0], 128, 64);           // third pixel of the second row
    EXPECT_EQ(pixelAt(pixels, 3), (Pixel{0, 0, 0, 255}));  // outside the scissor of the draw
    EXPECT_EQ(errors.lines(), std::vector<std::string>());
}

// Recorded once, carried out often, nested: it leaves what the same commands leave at once.
TEST(GLDeferredCommandBuffer, RepeatsWhatItRecorded) {
    const ErrorLines errors;
    const GLDevice device;
    const uint32_t texels[] = {0xFF0000FF, 0xFF00FF00};
    Texture* picture = device.texture(Format::RGBA8UNorm, 2, 1, texels);
    GraphicsPipelineDescriptor desc;
    // Source and destination are added, so the colour shows how often the draw was carried out.
    desc.blend.targets[0] = {
        .blendEnabled = true, .srcColor = BlendOp::One, .dstColor = BlendOp::One};
    PipelineState* pipeline = device.pass(
        "uniform vec4 tint; uniform sampler2D picture; out vec4 colour;"
        "void main() { colour = tint * texture(picture, gl_FragCoord.xy / 2.0); }",
        desc);
    const auto record = [&](CommandBuffer& commands) {
        // Both locals are gone when record returns, so a replay works only if the buffer has kept
        // their contents and not their addresses.
        const std::array<float, 4> tint{0.2f, 0.4f, 0.6f, 1};
        const Viewport viewport{0, 0, 2, 1};
        commands.SetViewports(1, &viewport);
        commands.SetPipelineState(*pipeline);
        commands.SetUniform(0, UniformType::Float4, tint.data(), sizeof tint);
        // The sampler uniform is never set; OpenGL starts it at 0, which is the slot used here.
        commands.SetResource(*picture, 0, BindFlags::Sampled);
        commands.Draw(3, 0);
    };
    CommandBuffer* secondary =
        device.renderSystem->CreateCommandBuffer({CommandBufferFlags::Secondary});
    record(*secondary);
    CommandBuffer* primary =
        device.renderSystem->CreateCommandBuffer({CommandBufferFlags::MultiSubmit});
    RenderTarget* replayed = device.target(device.texture(Format::RGBA8UNorm, 2, 1));
    primary->Begin();
    primary->BeginRenderPass(*replayed);
    primary->Execute(*secondary);
    primary->End();

    RenderTarget* direct = device.target(device.texture(Format::RGBA8UNorm, 2, 1));
    // The clears stay outside what is recorded, or every replay would wipe the sum of the draws
    // before it.
    for (RenderTarget* target : {replayed, direct}) {
        device.commands->BeginRenderPass(*target);
        device.commands->Clear(ClearFlags::Color);
    }
    for (int i = 0; i < 3; ++i) {
        // The two targets take turns, so each replay has to bind its own target again after the
        // direct draw has bound another.
        device.renderSystem->GetCommandQueue()->Submit(*primary);
        device.commands->BeginRenderPass(*direct);
        record(*device.commands);
    }
    const std::vector<uint8_t> expected = device.pixels(*direct);
    // Red is 0.2 * 255 = 51 per draw and 153 after three. The first texel has no green or blue,
    // and alpha saturates at 255.
    EXPECT_EQ(pixelAt(expected, 0), (Pixel{153, 0, 0, 255}));
    EXPECT_EQ(device.pixels(*replayed), expected);
    EXPECT_EQ(errors.lines(), std::vector<std::string>());
}
