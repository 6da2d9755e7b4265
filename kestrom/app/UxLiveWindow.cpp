/*
 * Lends the view's layer to the live window holder and takes it back. Entering or leaving a window
 * and changes of the app's state all lead to updateLiveWindowSetting(), which remembers in
 * layerInUse_ what the holder was last told.
 */
#include "kestrom/app/UxLiveWindow.h"

#include "kestrom/core/FFmpeg.h"
#include "kestrom/graphics/LiveWindow.h"
#include "platform/Device.h"

UxLiveWindow::UxLiveWindow() : holder_(std::make_unique<duzevuzuve::LiveWindowHolder>()) {
    layer()->setScale(platform::Device::current().scale);
    av_log(nullptr, AV_LOG_INFO, "screen scale %f\n", layer()->scale());
}

UxLiveWindow::~UxLiveWindow() {
    // Takes the layer back while holder_ still exists; members are destroyed only after this body.
    willLeaveWindow();
}

void UxLiveWindow::manualRelease() {
    holder_->release();
}

void UxLiveWindow::setScaleFactor(double pixelsPerPoint) {
    layer()->setScale(pixelsPerPoint);
    didResize();
}

void UxLiveWindow::didEnterWindow() {
    moveToWindow_ = true;
    updateLiveWindowSetting();
}

void UxLiveWindow::willLeaveWindow() {
    moveToWindow_ = false;
    updateLiveWindowSetting();
}

void UxLiveWindow::didResize() {
    holder_->surfaceSizeChanged(getDisplayWidth(), getDisplayHeight());
}

void UxLiveWindow::applicationDidBecomeActive() {
    updateLiveWindowSetting();
}

void UxLiveWindow::applicationWillResignActive() {
    updateLiveWindowSetting();
}

void UxLiveWindow::updateLiveWindowSetting() {
    const bool usable = moveToWindow_ && isApplicationActive();
    // Without this, a second event with the same outcome would create or destroy the surface twice
    // in a row.
    if (usable == layerInUse_) return;
    layerInUse_ = usable;
    if (usable) {
        holder_->surfaceCreated(layer());
    } else {
        holder_->surfaceDestroyed();
    }
}
