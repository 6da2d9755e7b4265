#pragma once

#include <Eigen/Core>
#include <functional>
#include <map>
#include <memory>
#include <utility>

#include "kestrom/graphics/KGLFence.h"
#include "kestrom/graphics/KGLGraphicResources.h"
#include "kestrom/graphics/KGLRenderTarget.h"
#include "kestrom/graphics/KGLShaderProgram.h"
#include "kestrom/graphics/KGLTexture.h"
#include "kestrom/graphics/KGLVertexBuffer.h"
#include "kestrom/kgl/RenderContext.h"
#include "kestrom/kgl/Surface.h"

namespace KGL {
class GLFramebuffer;
}

namespace duzevuzuve {

class EventReporter;

// One GPU context. Drawers don't get it passed: they take the calling thread's current one.
// Everything it makes is used and let go of on that thread, before detachSurface().
class KGLGraphic {
public:
    KGLGraphic();
    ~KGLGraphic();
    KGLGraphic(const KGLGraphic&) = delete;
    KGLGraphic& operator=(const KGLGraphic&) = delete;

    // Becomes the calling thread's graphic, even when no context can be made (false). A surface
    // without a native handle gives an off-screen context.
    bool attachSurface(std::shared_ptr<KGL::Surface> surface);
    void detachSurface();
    // Corrects the size to what the context really has.
    void updateSurfaceSize(KGL::Extent2D& size);
    KGL::Extent2D getSurfaceSize() const { return surfaceSize_; }
    void present();

    // The driver draws with the CPU: what the CPU can do without drawing is then many times faster.
    bool isSoftware() const;
    // Shaders can read what the target holds where they draw.
    bool hasFramebufferFetch() const;

    static KGLGraphic* getThreadLocalGraphic();

    // To be called after other code, such as a text renderer, has drawn in this context: nothing
    // that it leaves behind changes what is drawn next.
    void takeContextBack();

    // All of these answer null for what the driver refuses, with the reason in the log: a shader
    // that doesn't compile, a size or a format that it can't store or draw into, too few bytes.
    std::shared_ptr<KGLShaderProgram> createShaderProgram(const ShaderProgramCreateInfo& info);
    std::shared_ptr<KGLRenderTarget> createRenderTarget(
        KGL::Extent2D size, KGL::Format format = KGL::Format::RGBA8UNorm, bool depth = false);
    std::shared_ptr<KGLVertexBuffer> createVertexBuffer(const VertexBufferCreateInfo& info);
    std::shared_ptr<KGLTexture> createTexture(
        KGL::Extent2D size, KGL::Format format = KGL::Format::RGBA8UNorm,
        KGL::SamplerFilter filter = KGL::SamplerFilter::Linear,
        KGL::SamplerAddressMode addressMode = KGL::SamplerAddressMode::Clamp,
        const uint8_t* data = nullptr, int bytes = 0);
    // 0xAARRGGBB, or four bytes that already lie as R, G, B, A in memory.
    std::shared_ptr<KGLTexture> createSolidColorTexture(int color, bool inMemoryOrder);
    std::shared_ptr<KGLTexture> createSolidColorTexture(const Eigen::Vector4f& rgba);
    // Packed RGBA.
    std::shared_ptr<KGLTexture> createTextTexture(const void* rgba, int width, int height);
    std::shared_ptr<KGLFence> createFence();

    // Runs record(commandBuffer) inside a render pass on the target and submits it. A null target
    // is the surface, also for clearing and copying.
    template <class Record>
    void drawInto(KGLRenderTarget* target, Record&& record) {
        if (target) target->colorTexture->prepareForDrawing();
        commandBuffer_->Begin();
        commandBuffer_->BeginRenderPass(renderTargetOf(target));
        record(*commandBuffer_);
        commandBuffer_->EndRenderPass();
        commandBuffer_->End();
        commandQueue_->Submit(*commandBuffer_);
    }
    // How the texture bound to that slot is read from now on.
    void setSampling(const KGLTexture& texture, int slot, KGL::SamplerFilter filter);

    void clearRenderTargetColor(KGLRenderTarget* target, KGL::Color<float, 4> color,
                                bool wait = false);
    void clearRenderTargetDepth(KGLRenderTarget* target, float depth);
    // Puts a picture unscaled into the target, x and y from the bottom left corner: many times
    // faster than drawing it.
    void copyTexture(KGLTexture& source, KGLRenderTarget* target, int x = 0, int y = 0);
    // Some rows of a picture as packed RGBA, the lowest first. Waits only for what is drawn into
    // it.
    void readPixels(KGLTexture& picture, int firstRow, int rows, uint8_t* rgba);

    // Reports ("captureFrame", id) while the target is bound, so that the listener can read it.
    void captureFrame(KGLRenderTarget* target, EventReporter* reporter, int id);
    // x and y from 0 to 1, from the first row in memory.
    KGL::Color<float, 4> captureColor(KGLRenderTarget* target, float x, float y);

    KGL::RenderSystem* getRenderSystem() const { return renderSystem_.get(); }
    KGL::RenderContext* getRenderContext() const { return renderContext_.get(); }
    KGL::CommandBuffer* getCommandBuffer() const { return commandBuffer_.get(); }
    KGL::CommandQueue* getCommandQueue() const { return commandQueue_; }
    KGLGraphicResources& getResources() { return resources_; }

private:
    // Runs read() while OpenGL copies and reads from that picture.
    void readFrom(const KGLTexture& picture, const std::function<void()>& read);
    KGL::RenderTarget& renderTargetOf(KGLRenderTarget* target) const;

    std::unique_ptr<KGL::RenderSystem> renderSystem_;
    KGLOwned<KGL::RenderContext> renderContext_;
    KGLOwned<KGL::CommandBuffer> commandBuffer_;
    KGL::CommandQueue* commandQueue_ = nullptr;
    std::map<std::pair<KGL::SamplerFilter, KGL::SamplerAddressMode>, KGLOwned<KGL::Sampler>>
        samplers_;
    KGL::Extent2D surfaceSize_;
    std::unique_ptr<KGL::GLFramebuffer> copySource_;  // read from, never drawn into
    KGLGraphicResources resources_;
};

// One pixel of the framebuffer that is bound, x and y from 0 to 1.
KGL::Color<float, 4> captureColorFromFrameBuffer(int width, int height, float x, float y);

}  // namespace duzevuzuve
