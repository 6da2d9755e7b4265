/*
 * Hands layers and sizes from the thread that owns the window to the render thread, all under one
 * mutex. Posts only fill the pending fields; applyChangeEvent() moves them into those in use.
 * Calls that take a layer away block until the render thread has applied the change or called
 * resetUsingSurface(), so that thread must keep coming round.
 */
#include "kestrom/graphics/CustomSurface.h"

#include "kestrom/core/CustomThread.h"

namespace duzevuzuve {

void CustomSurface::setRenderThread(CustomThread* thread) {
    // waitUsingWindowFreeLocked() notifies under the same lock, so once null is set here the old
    // thread is no longer touched.
    std::lock_guard lock(mutex_);
    renderThread_ = thread;
}

void CustomSurface::changeBindId(uint32_t id) {
    std::unique_lock lock(mutex_);
    if (bindId_ != id) {
        pendingWindow_ = nullptr;
        pendingSize_ = {};
        sizeChanged_ = windowChanged_ = true;
        waitUsingWindowFreeLocked(lock, usingWindow_);
    }
    bindId_ = id;
}

bool CustomSurface::setPlatformWindow(uint32_t id, std::shared_ptr<platform::Layer> window) {
    std::lock_guard lock(mutex_);
    if (id != bindId_) return false;
    pendingWindow_ = std::move(window);
    windowChanged_ = true;
    return true;
}

bool CustomSurface::resetWindowIfFit(uint32_t id, const std::shared_ptr<platform::Layer>& window) {
    std::unique_lock lock(mutex_);
    const bool fits = id == bindId_;
    // Even with an outdated id, a layer that is about to go must not stay pending.
    if (fits || (window && pendingWindow_ == window)) {
        pendingWindow_ = nullptr;
        windowChanged_ = true;
    }
    waitUsingWindowFreeLocked(lock, fits ? usingWindow_ : window);
    return fits;
}

bool CustomSurface::changePlatformSize(uint32_t id, KGL::Extent2D size) {
    std::lock_guard lock(mutex_);
    if (id != bindId_) return false;
    pendingSize_ = size;
    sizeChanged_ = true;
    return true;
}

void CustomSurface::waitUsingWindowFreeLocked(std::unique_lock<std::mutex>& lock,
                                              const std::shared_ptr<platform::Layer>& window) {
    if (renderThread_) renderThread_->notify();
    // The copy matters: the argument may be usingWindow_ itself, which changes during the wait. A
    // null layer ends the wait at once.
    released_.wait(lock, [this, held = window] { return !usingWindow_ || usingWindow_ != held; });
}

CustomSurface::Change CustomSurface::applyChangeEvent(const std::function<void()>& letGo) {
    std::unique_lock lock(mutex_);
    const bool window = pendingWindow_ != usingWindow_;
    const Change change{window, window || windowChanged_ || sizeChanged_};
    if (window) {
        // letGo() may call the getters here, which lock the same mutex, and other threads can go
        // on posting.
        lock.unlock();
        letGo();
        lock.lock();
        usingWindow_ = pendingWindow_;  // perhaps yet another one by now
    }
    if (change.any) contentSize_ = usingWindow_ ? pendingSize_ : KGL::Extent2D{};
    // Posts made during letGo() are covered as well, as their values have just been taken.
    sizeChanged_ = windowChanged_ = false;
    released_.notify_all();
    return change;
}

void CustomSurface::resetUsingSurface() {
    std::lock_guard lock(mutex_);
    // The pending layer stays, so a later applyChangeEvent() finds it different and takes it over
    // again.
    usingWindow_ = nullptr;
    contentSize_ = {};
    released_.notify_all();
}

bool CustomSurface::hasWindow() const {
    // Takes no lock here, because GetNativeHandle() does and the mutex isn't recursive.
    return GetNativeHandle() != nullptr;
}

void CustomSurface::setContentSize(KGL::Extent2D size) {
    std::lock_guard lock(mutex_);
    contentSize_ = size;
}

platform::Layer* CustomSurface::GetNativeHandle() const {
    std::lock_guard lock(mutex_);
    return usingWindow_.get();
}

KGL::Extent2D CustomSurface::GetContentSize() const {
    std::lock_guard lock(mutex_);
    return contentSize_;
}

}  // namespace duzevuzuve
