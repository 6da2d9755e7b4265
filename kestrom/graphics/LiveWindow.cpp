#include "kestrom/graphics/LiveWindow.h"

#include <atomic>

namespace duzevuzuve {

namespace {

uint32_t nextBindId() {
    static std::atomic<uint32_t> last{0};
    uint32_t id = ++last;
    return id != 0 ? id : ++last;
}

}  // namespace

LiveWindow::LiveWindow() : bindId_(nextBindId()) {}

LiveWindow::~LiveWindow() {
    bindSurface(nullptr);
}

void LiveWindow::bindSurface(std::shared_ptr<CustomSurface> surface) {
    std::lock_guard lock(mutex_);
    if (surface != surface_) resetWindowToSurfaceLocked();
    surface_ = std::move(surface);
    if (!surface_) return;
    // It may be the old one, and yet have served another live window or none meanwhile.
    surface_->changeBindId(bindId_);
    surface_->setPlatformWindow(bindId_, window_);
    surface_->changePlatformSize(bindId_, size_);
}

void LiveWindow::setWindow(std::shared_ptr<platform::Layer> layer) {
    std::lock_guard lock(mutex_);
    if (layer == window_) return;
    if (window_) resetWindowToSurfaceLocked();
    window_ = std::move(layer);
    if (surface_ && !surface_->setPlatformWindow(bindId_, window_)) surface_ = nullptr;
}

void LiveWindow::changeSize(KGL::Extent2D pixels) {
    std::lock_guard lock(mutex_);
    size_ = pixels;
    if (surface_ && !surface_->changePlatformSize(bindId_, size_)) surface_ = nullptr;
}

// A surface that serves another live window by now refuses, and is forgotten.
void LiveWindow::resetWindowToSurfaceLocked() {
    if (surface_ && !surface_->resetWindowIfFit(bindId_, window_)) surface_ = nullptr;
}

}  // namespace duzevuzuve
