#include "kestrom/kgl/Display.h"

namespace KGL {

namespace {

// The host keeps the real screens to itself; what is drawn goes through its layers.
class HostDisplay : public Display {
public:
    bool IsPrimary() const override { return true; }
    Offset2D GetOffset() const override { return {}; }
    DisplayModeDescriptor GetDisplayMode() const override { return {{1920, 1080}, 60}; }
    std::vector<DisplayModeDescriptor> GetSupportedDisplayModes() const override {
        return {GetDisplayMode()};
    }
    bool SetDisplayMode(const DisplayModeDescriptor&) override { return false; }
    bool ResetDisplayMode() override { return false; }
};

}  // namespace

std::unique_ptr<Display> Display::InstantiatePrimary() {
    return std::make_unique<HostDisplay>();
}

}  // namespace KGL
