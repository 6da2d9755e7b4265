#include "platform/View.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace platform {

namespace {

bool applicationActive = true;

std::vector<View*>& allViews() {
    static std::vector<View*> views;
    return views;
}

}  // namespace

View::View() {
    allViews().push_back(this);
}

View::~View() {
    std::erase(allViews(), this);
}

void View::enterWindow() {
    if (!std::exchange(inWindow_, true)) didEnterWindow();
}

void View::leaveWindow() {
    if (std::exchange(inWindow_, false)) willLeaveWindow();
}

void View::resize(Size points) {
    layer_->setSize(points);
    didResize();
}

void View::setApplicationActive(bool active) {
    if (std::exchange(applicationActive, active) == active) return;
    // A hook may add or remove views.
    for (View* view : std::vector(allViews())) {
        if (std::ranges::find(allViews(), view) == allViews().end()) continue;
        active ? view->applicationDidBecomeActive() : view->applicationWillResignActive();
    }
}

bool View::isApplicationActive() {
    return applicationActive;
}

}  // namespace platform
