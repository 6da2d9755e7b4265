/*
 * Owns the GL ES render system and, while a surface is attached, its context, command buffer and
 * samplers, and makes the GPU objects that the rest of the engine draws with. attachSurface has to
 * come first: it makes the graphic the thread's current one, which getThreadLocalGraphic then
 * hands to painters and fences. The create functions wrap what the render system returns, and most
 * log a failure and answer null. Clearing, copying and reading back go through drawInto, with
 * readFrom for the side that is read.
 */
#include "kestrom/graphics/KGLGraphic.h"

#include <algorithm>
#include <cstring>

#include "kestrom/core/EventReporter.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLFramebuffer.h"
#include "kestrom/kgl/gles/GLTexture.h"

namespace duzevuzuve {

namespace {

// Not owned. attachSurface sets it; detachSurface and the destructor clear it.
thread_local KGLGraphic* tlGraphic = nullptr;

// The GPU interface throws at what it can't make.
template <class Create>
auto orNull(const char* kind, Create&& create) -> decltype(create()) {
    try {
        return create();
    } catch (const std::exception& error) {
        // From here on a failure is a null pointer, so callers test the result instead of
        // catching.
        av_log(nullptr, AV_LOG_ERROR, "create %s error: %s\n", kind, error.what());
        return nullptr;
    }
}

}  // namespace

KGLGraphic::KGLGraphic() {
    const KGL::RendererConfigurationOpenGL config{2, 3, 0};  // OpenGL ES 3.0
    renderSystem_ = KGL::RenderSystem::Load({.moduleName = "OpenGLES3",
                                             .rendererConfig = &config,
                                             .rendererConfigSize = sizeof config});
}

// Another graphic may have been attached on this thread since, and its entry has to stay.
KGLGraphic::~KGLGraphic() {
    if (tlGraphic == this) tlGraphic = nullptr;
}

// Makes the context for the surface and then what depends on it. The result tells whether the
// context can be used.
bool KGLGraphic::attachSurface(std::shared_ptr<KGL::Surface> surface) {
    surfaceSize_ = surface->GetContentSize();
    renderContext_.reset(
        renderSystem_->CreateRenderContext({.videoMode = {.resolution = surfaceSize_}}, surface));
    if (renderContext_) {
        // The context may settle on another size than the surface reported, and its answer is the
        // one that counts.
        surfaceSize_ = renderContext_->GetResolution();
        // Other code on this thread, such as the text renderer, changes GL state on its own.
        renderContext_->disableRenderStateCache(true);
        commandQueue_ = renderSystem_->GetCommandQueue();
        commandBuffer_.reset(renderSystem_->CreateCommandBuffer());
    }
    tlGraphic = this;
    return renderContext_ && renderContext_->available();
}

// The framebuffer, the samplers and the command buffer go before the context, because GL objects
// can only be deleted while their context is there.
void KGLGraphic::detachSurface() {
    copySource_ = nullptr;
    samplers_.clear();
    commandBuffer_ = nullptr;
    commandQueue_ = nullptr;
    renderContext_ = nullptr;
    tlGraphic = nullptr;
}

// The size goes in as a wish and comes back as what the context really took. Without a context it
// is just remembered.
void KGLGraphic::updateSurfaceSize(KGL::Extent2D& size) {
    surfaceSize_ = size;
    if (!renderContext_) return;
    renderContext_->SetVideoMode({.resolution = size});
    size = surfaceSize_ = renderContext_->GetResolution();
}

void KGLGraphic::present() {
    renderContext_->Present();
}

// These are the names of Mesa's renderers that run on the CPU. Only the start is compared, because
// the driver adds details of its build after it.
bool KGLGraphic::isSoftware() const {
    const std::string& device = renderSystem_->GetRendererInfo().deviceName;
    return device.starts_with("llvmpipe") || device.starts_with("softpipe");
}

// Either of the two extensions will do. They differ in how a shader reads the old colour, so a
// program still has to ask which one it has.
bool KGLGraphic::hasFramebufferFetch() const {
    return renderSystem_->hasRenderExtension(KGL::RenderExtesion::ARMFramebufferFetch) ||
           renderSystem_->hasRenderExtension(KGL::RenderExtesion::EXTFramebufferFetch);
}

void KGLGraphic::takeContextBack() {
    renderContext_->restoreRenderState();
}

// Null on a thread where no graphic is attached.
KGLGraphic* KGLGraphic::getThreadLocalGraphic() {
    return tlGraphic;
}

// Compiles both shaders, links them and prepares the pipeline states. Errors in the source don't
// throw but are asked for after each step; the first one is logged with the compiler's report and
// ends in null, and what was built so far is released with the result.
std::shared_ptr<KGLShaderProgram> KGLGraphic::createShaderProgram(
    const ShaderProgramCreateInfo& info) {
    auto result = std::make_shared<KGLShaderProgram>();
    result->vertexFormat = info.vertexFormat;

    KGL::ShaderDescriptor shader{.type = KGL::ShaderType::Vertex,
                                 .source = info.vertexShader.c_str(),
                                 .sourceSize = info.vertexShader.size(),
                                 .sourceType = KGL::ShaderSourceType::CodeString};
    // The attributes are given along with the vertex shader so that its inputs match the layout of
    // the vertex buffers.
    shader.vertex.inputAttribs = info.vertexFormat.attributes;
    result->vertexShader.reset(renderSystem_->CreateShader(shader));
    if (result->vertexShader->HasErrors()) {
        av_log(nullptr, AV_LOG_ERROR, "create vertex shader error: %s\n",
               result->vertexShader->GetReport().c_str());
        return nullptr;
    }

    result->fragmentShader.reset(
        renderSystem_->CreateShader({.type = KGL::ShaderType::Fragment,
                                     .source = info.fragmentShader.c_str(),
                                     .sourceSize = info.fragmentShader.size(),
                                     .sourceType = KGL::ShaderSourceType::CodeString}));
    if (result->fragmentShader->HasErrors()) {
        av_log(nullptr, AV_LOG_ERROR, "create fragment shader error: %s\n",
               result->fragmentShader->GetReport().c_str());
        return nullptr;
    }

    result->program.reset(
        renderSystem_->CreateShaderProgram({.vertexShader = result->vertexShader.get(),
                                            .fragmentShader = result->fragmentShader.get()}));
    if (result->program->HasErrors()) {
        av_log(nullptr, AV_LOG_ERROR, "create shaderProgram shader error: %s\n",
               result->program->GetReport().c_str());
        return nullptr;
    }

    // The main state is made first and the extra ones follow in their given order.
    result->createPSO(info.renderState);
    for (const KGLRenderState& state : info.extraRenderStates) result->createPSO(state);
    // Reached only by a program that compiled and linked.
    resources_.cache(GraphicResourceType::shaderProgram, result);
    return result;
}

// Makes a colour texture and, if asked, a depth texture, and joins them in one target. The result
// owns all three, so the raw pointers in the description stay valid as long as the target does.
std::shared_ptr<KGLRenderTarget> KGLGraphic::createRenderTarget(KGL::Extent2D size,
                                                                KGL::Format format, bool depth) {
    auto result = std::make_shared<KGLRenderTarget>();
    result->size = size;
    result->colorTexture = createTexture(size, format);
    if (!result->colorTexture) return nullptr;
    // Painters write colours that are already multiplied by alpha.
    result->colorTexture->premultiplied = true;

    return orNull("render target", [&]() -> std::shared_ptr<KGLRenderTarget> {
        KGL::RenderTargetDescriptor desc{.resolution = size};
        if (depth) {
            KGL::TextureDescriptor depthDesc =
                KGL::Texture2DDesc(KGL::Format::D16UNorm, size.width, size.height,
                                   KGL::BindFlags::DepthStencilAttachment);
            depthDesc.mipLevels = 1;
            // The depth values are undefined at first, so clear them before the first draw that
            // tests depth.
            depthDesc.miscFlags = KGL::MiscFlags::NoInitialData;
            result->depthTexture.reset(renderSystem_->CreateTexture(depthDesc));
            desc.attachments.push_back({KGL::AttachmentType::Depth, result->depthTexture.get()});
        }
        desc.attachments.push_back(
            {KGL::AttachmentType::Color, result->colorTexture->texture.get()});
        result->renderTarget.reset(renderSystem_->CreateRenderTarget(desc));
        // A target can be made without an exception and still be incomplete, so this is asked
        // separately.
        if (!result->renderTarget->available()) return nullptr;
        resources_.cache(GraphicResourceType::renderTarget, result);
        return result;
    });
}

std::shared_ptr<KGLVertexBuffer> KGLGraphic::createVertexBuffer(
    const VertexBufferCreateInfo& info) {
    return orNull("vertex buffer", [&] {
        auto result = std::make_shared<KGLVertexBuffer>();
        // Copies the whole description into the buffer, where uploadMesh later compares the byte
        // sizes to see whether it still fits.
        static_cast<VertexBufferCreateInfo&>(*result) = info;

        // The buffer gets its size here but no content; that comes with updateVertexBuffer and
        // updateIndexBuffer.
        KGL::BufferDescriptor vertices = KGL::VertexBufferDesc(info.vertexBytes, info.vertexFormat);
        vertices.miscFlags = KGL::MiscFlags::DynamicUsage;
        result->vertexBuffer.reset(renderSystem_->CreateBuffer(vertices));
        // Without indices indexBuffer stays null, which makes KGLBasicDrawer draw the vertices in
        // plain order.
        if (info.indexBytes > 0) {
            KGL::BufferDescriptor indices = KGL::IndexBufferDesc(info.indexBytes, info.indexFormat);
            indices.miscFlags = KGL::MiscFlags::DynamicUsage;
            result->indexBuffer.reset(renderSystem_->CreateBuffer(indices));
        }
        resources_.cache(GraphicResourceType::vertexBuffer, result);
        return result;
    });
}

// Makes a texture with one mip level and the same filter for shrinking and enlarging. Without data
// its content is undefined until something is uploaded or drawn.
std::shared_ptr<KGLTexture> KGLGraphic::createTexture(KGL::Extent2D size, KGL::Format format,
                                                      KGL::SamplerFilter filter,
                                                      KGL::SamplerAddressMode addressMode,
                                                      const uint8_t* data, int bytes) {
    // Each texture can also be attached to a framebuffer. createRenderTarget needs that for its
    // colours, and readFrom for reading pixels back.
    KGL::TextureDescriptor desc = KGL::Texture2DDesc(
        format, size.width, size.height, KGL::BindFlags::Sampled | KGL::BindFlags::ColorAttachment);
    desc.mipLevels = 1;
    desc.miscFlags = KGL::MiscFlags::NoInitialData;
    desc.hasSampleDesc = true;
    desc.sampleDesc = {.addressModeU = addressMode,
                       .addressModeV = addressMode,
                       .addressModeW = addressMode,
                       .minFilter = filter,
                       .magFilter = filter,
                       .mipMapping = false};
    const KGL::FormatAttributes& attributes = KGL::GetFormatAttribs(format);
    const KGL::SrcImageDescriptor image{attributes.format, attributes.dataType, data,
                                        size_t(bytes)};
    const bool filled = data && bytes > 0;

    auto result = std::make_shared<KGLTexture>();
    result->texture.reset(orNull(
        "texture", [&] { return renderSystem_->CreateTexture(desc, filled ? &image : nullptr); }));
    if (!result->texture) return nullptr;
    // Kept on our side so that later code needn't ask the driver: setSampling reads the address
    // mode, copyTexture the size and the format.
    result->size = size;
    result->format = format;
    result->filter = filter;
    result->addressMode = addressMode;
    resources_.cache(GraphicResourceType::texture, result);
    return result;
}

// Fills 2 x 2 equal pixels. Normally the colour is 0xAARRGGBB, so 0x80FF4000 becomes the bytes
// 255, 64, 0, 128. With inMemoryOrder its four bytes are taken as they lie in memory.
std::shared_ptr<KGLTexture> KGLGraphic::createSolidColorTexture(int color, bool inMemoryOrder) {
    const auto argb = uint32_t(color);
    uint8_t pixels[4][4];
    for (auto& pixel : pixels) {
        if (inMemoryOrder) {
            std::memcpy(pixel, &argb, 4);
        } else {
            pixel[0] = uint8_t(argb >> 16);
            pixel[1] = uint8_t(argb >> 8);
            pixel[2] = uint8_t(argb);
            pixel[3] = uint8_t(argb >> 24);
        }
    }
    return createTexture({2, 2}, KGL::Format::RGBA8UNorm, KGL::SamplerFilter::Linear,
                         KGL::SamplerAddressMode::Clamp, pixels[0], sizeof pixels);
}

// Packs red into the lowest byte, which comes first in memory on a little-endian machine. Values
// are clamped and then cut, not rounded: (1, 0.5, 0, 1) becomes 255, 127, 0, 255, packed as
// 0xFF007FFF.
std::shared_ptr<KGLTexture> KGLGraphic::createSolidColorTexture(const Eigen::Vector4f& rgba) {
    uint32_t packed = 0;
    for (int i = 0; i < 4; ++i) {
        packed |= uint32_t(std::clamp(rgba[i], 0.f, 1.f) * 255) << (8 * i);
    }
    return createSolidColorTexture(int(packed), true);
}

// Expects packed rows of width * 4 bytes. Whether the colours are multiplied by alpha is for the
// caller to mark.
std::shared_ptr<KGLTexture> KGLGraphic::createTextTexture(const void* rgba, int width, int height) {
    return createTexture({uint32_t(width), uint32_t(height)}, KGL::Format::RGBA8UNorm,
                         KGL::SamplerFilter::Linear, KGL::SamplerAddressMode::Clamp,
                         static_cast<const uint8_t*>(rgba), width * height * 4);
}

std::shared_ptr<KGLFence> KGLGraphic::createFence() {
    auto result = std::make_shared<KGLFence>();
    result->fence.reset(renderSystem_->CreateFence());
    resources_.cache(GraphicResourceType::fence, result);
    return result;
}

void KGLGraphic::clearRenderTargetColor(KGLRenderTarget* target, KGL::Color<float, 4> color,
                                        bool wait) {
    drawInto(target, [&](KGL::CommandBuffer& commands) {
        commands.SetClearColor(color);
        commands.Clear(KGL::ClearFlags::Color);
    });
    // Blocks the calling thread until the GPU has finished all its work, not just this clear.
    if (wait) commandQueue_->WaitIdle();
}

void KGLGraphic::clearRenderTargetDepth(KGLRenderTarget* target, float depth) {
    drawInto(target, [&](KGL::CommandBuffer& commands) {
        commands.SetClearDepth(depth);
        commands.Clear(KGL::ClearFlags::Depth);
    });
}

// Copies without scaling, with the source's corner at x, y of the target. A copy that covers a
// whole texture of the same size and format can share the source's pending upload and then draws
// nothing.
void KGLGraphic::copyTexture(KGLTexture& source, KGLRenderTarget* target, int x, int y) {
    KGLTexture* copy = target ? target->colorTexture.get() : nullptr;
    // A null target is the surface, which has no texture to share with, so it is never whole.
    const bool whole =
        copy && x == 0 && y == 0 && copy->size == source.size && copy->format == source.format;
    if (whole && source.getUpload()) {
        copy->showPicture(source.getPicture(), source.getUpload());
        return;
    }
    source.needPixels();
    const auto width = GLint(source.size.width), height = GLint(source.size.height);
    drawInto(target, [&](KGL::CommandBuffer&) {
        // The blit needs both sides at once: drawInto has the target bound for drawing, and
        // readFrom adds the source for reading.
        readFrom(source, [&] {
            KGL_CHECK(glBlitFramebuffer(0, 0, width, height, x, y, x + width, y + height,
                                        GL_COLOR_BUFFER_BIT, GL_NEAREST));
        });
    });
    // The pixels are now in the copy itself, so it gets the picture but no upload.
    if (whole) copy->showPicture(source.getPicture(), nullptr);
}

// Writes size.width * rows * 4 bytes to rgba, which the caller has to provide. Rows come in the
// texture's order, beginning with firstRow.
void KGLGraphic::readPixels(KGLTexture& picture, int firstRow, int rows, uint8_t* rgba) {
    picture.needPixels();
    readFrom(picture, [&] {
        KGL_CHECK(
            glReadPixels(0, firstRow, picture.size.width, rows, GL_RGBA, GL_UNSIGNED_BYTE, rgba));
    });
}

// Runs read() with the picture attached to the read framebuffer, and leaves the draw side alone.
void KGLGraphic::readFrom(const KGLTexture& picture, const std::function<void()>& read) {
    const auto keep =
        KGL::GLStateManager::Get()->KeepFramebuffer(KGL::GLFramebufferTarget::ReadFramebuffer);
    // One framebuffer, made at first use, serves all reads; each call attaches its picture in
    // place of the last one.
    if (!copySource_) copySource_ = std::make_unique<KGL::GLFramebuffer>();
    copySource_->Bind(KGL::GLFramebufferTarget::ReadFramebuffer);
    KGL::AttachTexture(static_cast<const KGL::GLTexture&>(*picture.texture), GL_COLOR_ATTACHMENT0,
                       0, 0, GL_READ_FRAMEBUFFER);
    read();
}

// The event is reported while the target is bound, so a handler that runs within the call can read
// the pixels with captureFrameToUIImage. That function takes its default size from the viewport,
// hence the line that sets it. The target can't be null here.
void KGLGraphic::captureFrame(KGLRenderTarget* target, EventReporter* reporter, int id) {
    drawInto(target, [&](KGL::CommandBuffer& commands) {
        commands.SetViewport({0, 0, float(target->size.width), float(target->size.height)});
        reporter->reportEvent("captureFrame", std::to_string(id));
    });
}

KGL::Color<float, 4> KGLGraphic::captureColor(KGLRenderTarget* target, float x, float y) {
    KGL::Color<float, 4> color;
    drawInto(target, [&](KGL::CommandBuffer&) {
        color = captureColorFromFrameBuffer(target->size.width, target->size.height, x, y);
    });
    return color;
}

// Replaces the sampling of one slot without touching the texture. There is one sampler for each
// pair of filter and address mode, made when first needed and kept until detachSurface.
void KGLGraphic::setSampling(const KGLTexture& texture, int slot, KGL::SamplerFilter filter) {
    const KGL::SamplerAddressMode mode = texture.addressMode;
    KGLOwned<KGL::Sampler>& sampler = samplers_[{filter, mode}];
    if (!sampler) {
        sampler.reset(renderSystem_->CreateSampler({.addressModeU = mode,
                                                    .addressModeV = mode,
                                                    .addressModeW = mode,
                                                    .minFilter = filter,
                                                    .magFilter = filter,
                                                    .mipMapping = false}));
    }
    commandBuffer_->SetResource(*sampler, slot, KGL::BindFlags::Sampled);
}

// The context is itself a render target, the one that shows on the surface.
KGL::RenderTarget& KGLGraphic::renderTargetOf(KGLRenderTarget* target) const {
    if (target) return *target->renderTarget;
    return *renderContext_;
}

// Reads one pixel of the bound framebuffer at x and y, given as fractions of its sides. Sides are
// first cut to multiples of 4, as in captureFrameToUIImage; below 4 there is no pixel to read and
// the default colour comes back.
KGL::Color<float, 4> captureColorFromFrameBuffer(int width, int height, float x, float y) {
    if (width < 4 || height < 4) return {};
    width &= ~3;
    height &= ~3;
    // For a width of 1082, cut to 1080, an x of 0.5 gives pixel 540. An x of 1 would give 1080,
    // one past the end, so it is held at 1079.
    const int pixelX = std::min(int(std::clamp(x, 0.f, 1.f) * width), width - 1);
    const int pixelY = std::min(int(std::clamp(y, 0.f, 1.f) * height), height - 1);

    uint8_t rgba[4] = {};
    KGL_CHECK(glReadPixels(pixelX, pixelY, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, rgba));
    return {rgba[0] / 255.f, rgba[1] / 255.f, rgba[2] / 255.f, rgba[3] / 255.f};
}

}  // namespace duzevuzuve
