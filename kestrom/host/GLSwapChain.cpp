#include "kestrom/host/GLSwapChain.h"

#include <utility>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/kgl/gles/GLError.h"
#include "platform/Device.h"

namespace duzevuzuve {

std::shared_ptr<GLSwapChain> createDefaultSwapChainOnGLThread() {
    return std::make_shared<GLSwapChain>(platform::GLContext::adoptCurrent());
}

std::shared_ptr<GLSwapChain> createEmptySwapChain() {
    return std::make_shared<GLSwapChain>();
}

GLSwapChain::GLSwapChain(std::unique_ptr<platform::GLContext> context)
    : context_(std::move(context)) {}

GLSwapChain::~GLSwapChain() {
    destroy();
}

bool GLSwapChain::create(std::shared_ptr<platform::Layer> layer) {
    if (context_) return true;
    context_ = platform::GLContext::create();
    if (!context_ || !layer) return isValid();
    layer_ = std::move(layer);
    layer_->setScale(platform::Device::current().scale);
    return context_->makeCurrent();
}

void GLSwapChain::destroy() {
    if (framebuffer_ != 0) {
        const auto previous = platform::GLContext::adoptCurrent();
        context_->makeCurrent();
        deleteFrame();
        if (previous) previous->makeCurrent();
    }
    context_ = nullptr;
    layer_ = nullptr;
    size_ = {};
}

bool GLSwapChain::makeCurrent() {
    if (!context_ || !context_->makeCurrent()) return false;
    if (!layer_) return true;
    if (!resize(uint32_t(layer_->pixelWidth()), uint32_t(layer_->pixelHeight()))) return false;
    KGL_CHECK(glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_));
    return framebuffer_ != 0;
}

bool GLSwapChain::swap() {
    if (framebuffer_ == 0) return true;
    auto picture = layer_->nextPicture(int(size_.width), int(size_.height));
    KGL_CHECK(glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_));
    KGL_CHECK(glReadPixels(0, 0, size_.width, size_.height, GL_RGBA, GL_UNSIGNED_BYTE,
                           picture->rgba.data()));
    layer_->present(std::move(picture));
    return true;
}

void GLSwapChain::detach() {
    if (context_ && context_->isCurrent()) platform::GLContext::releaseCurrent();
}

bool GLSwapChain::resize(uint32_t width, uint32_t height) {
    const KGL::Extent2D size{width, height};
    if (!layer_ || size == size_) return true;
    if (!context_->makeCurrent()) return false;
    deleteFrame();
    return createFrame(size);
}

std::unique_ptr<GLSwapChain> GLSwapChain::createShareSwapChain() const {
    if (!context_) return nullptr;
    return std::make_unique<GLSwapChain>(platform::GLContext::create(context_.get()));
}

bool GLSwapChain::createFrame(KGL::Extent2D size) {
    size_ = size;
    if (size.width == 0 || size.height == 0) return true;

    av_log(nullptr, AV_LOG_INFO, "Screen size: %u x %u\n", size.width, size.height);
    KGL_CHECK(glGenFramebuffers(1, &framebuffer_));
    KGL_CHECK(glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_));
    KGL_CHECK(glGenRenderbuffers(2, buffers_));
    const std::pair<GLenum, GLenum> uses[] = {{GL_RGBA8, GL_COLOR_ATTACHMENT0},
                                              {GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL_ATTACHMENT}};
    for (int i = 0; i < 2; ++i) {
        const auto [format, attachment] = uses[i];
        KGL_CHECK(glBindRenderbuffer(GL_RENDERBUFFER, buffers_[i]));
        KGL_CHECK(glRenderbufferStorage(GL_RENDERBUFFER, format, size.width, size.height));
        KGL_CHECK(
            glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, buffers_[i]));
    }

    const GLenum status = glCheckFramebufferStatus(GL_FRAMEBUFFER);
    if (status != GL_FRAMEBUFFER_COMPLETE) {
        av_log(nullptr, AV_LOG_ERROR, "glCheckFramebufferStatus failed 0x%08x: %s\n", status,
               KGL::kglGLEnumName(status));
        deleteFrame();
        size_ = {};
        return false;
    }
    KGL_CHECK(glClearColor(0, 0, 0, 0));
    KGL_CHECK(glClear(GL_COLOR_BUFFER_BIT));
    return swap();
}

void GLSwapChain::deleteFrame() {
    if (framebuffer_ == 0) return;
    KGL_CHECK(glDeleteFramebuffers(1, &framebuffer_));
    KGL_CHECK(glDeleteRenderbuffers(2, buffers_));
    framebuffer_ = 0;
}

}  // namespace duzevuzuve
