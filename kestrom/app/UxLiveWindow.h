#pragma once

#include <memory>

#include "kestrom/core/Export.h"
#include "platform/View.h"

namespace duzevuzuve {
class LiveWindowHolder;
}

// The view that shows the preview. The engine may draw into its layer exactly while the view is in
// a window and the app is active. Main thread only.
//
// A program without windows calls resize() and enterWindow() itself, and takes the pictures from
// layer()->presentedPicture().
class KESTROM_API UxLiveWindow : public platform::View {
public:
    static std::shared_ptr<UxLiveWindow> create() { return std::make_shared<UxLiveWindow>(); }
    UxLiveWindow();
    ~UxLiveWindow() override;

    // The end of what timelines connect to.
    duzevuzuve::LiveWindowHolder& getNdk() { return *holder_; }
    // Lets go of the live window; the view shows its last picture from then on.
    void manualRelease();

    int getDisplayWidth() const { return layer()->pixelWidth(); }
    int getDisplayHeight() const { return layer()->pixelHeight(); }
    void setScaleFactor(double pixelsPerPoint);

private:
    void didEnterWindow() override;
    void willLeaveWindow() override;
    void didResize() override;
    void applicationDidBecomeActive() override;
    void applicationWillResignActive() override;

    void updateLiveWindowSetting();

    const std::unique_ptr<duzevuzuve::LiveWindowHolder> holder_;
    bool moveToWindow_ = false;
    bool layerInUse_ = false;
};
