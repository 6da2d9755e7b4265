#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "platform/Export.h"
#include "platform/Layer.h"

namespace platform {

// A place in the app's interface that shows a layer. The host tells it where it is; a kind of view
// overrides the hooks to act on that. Main thread only.
class PLATFORM_API View {
public:
    View();
    virtual ~View();
    View(const View&) = delete;
    View& operator=(const View&) = delete;

    const std::shared_ptr<Layer>& layer() const { return layer_; }

    void enterWindow();
    void leaveWindow();
    void resize(Size points);
    Size size() const { return layer_->size(); }
    std::function<void()> onResize;  // for the view's owner

    // Puts a view into this one, out of the one that it was in. It is in a window when this one is,
    // and as large.
    void addSubview(const std::shared_ptr<View>& view);
    void removeFromSuperview();

    // Reaches every view. The app starts out active.
    static void setApplicationActive(bool active);
    static bool isApplicationActive();

protected:
    virtual void didEnterWindow() {}
    virtual void willLeaveWindow() {}
    virtual void didResize() {}
    virtual void applicationDidBecomeActive() {}
    virtual void applicationWillResignActive() {}

private:
    std::shared_ptr<Layer> layer_ = std::make_shared<Layer>();
    bool inWindow_ = false;
    View* superview_ = nullptr;
    std::vector<std::shared_ptr<View>> subviews_;
};

}  // namespace platform
