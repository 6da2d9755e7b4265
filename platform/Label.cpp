/*
 * Forwards labels to whichever drawing function was registered last, and returns nothing while
 * there is none.
 */
#include "platform/Label.h"

#include <atomic>

namespace platform {
namespace {

std::atomic<LabelDrawer> labelDrawer;

}  // namespace

std::optional<Image> drawLabel(const Label& label) {
    // Read once, so that the test and the call use the same function.
    const LabelDrawer draw = labelDrawer;
    return draw && label.width > 0 && label.height > 0 ? draw(label) : std::nullopt;
}

void setLabelDrawer(LabelDrawer drawer) {
    labelDrawer = drawer;
}

}  // namespace platform
