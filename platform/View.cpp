#include "platform/View.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace platform {

namespace {

bool applicationActive = true;

std::vector<View*>& allViews() {
    static auto* const views = new std::vector<View*>;  // a view may outlive all statics
    return *views;
}

}  // namespace

View::View() {
    allViews().push_back(this);
}

View::~View() {
    while (!subviews_.empty()) subviews_.back()->removeFromSuperview();
    std::erase(allViews(), this);
}

void View::enterWindow() {
    if (!std::exchange(inWindow_, true)) didEnterWindow();
    for (const auto& view : std::vector(subviews_)) view->enterWindow();
}

void View::leaveWindow() {
    for (const auto& view : std::vector(subviews_)) view->leaveWindow();
    if (std::exchange(inWindow_, false)) willLeaveWindow();
}

void View::resize(Size points) {
    layer_->setSize(points);
    didResize();
    for (const auto& view : std::vector(subviews_)) view->resize(points);
    if (const auto hear = onResize) hear();  // it may take itself away
}

void View::addSubview(const std::shared_ptr<View>& view) {
    view->removeFromSuperview();
    view->superview_ = this;
    subviews_.push_back(view);
    view->resize(size());
    if (inWindow_) view->enterWindow();
}

void View::removeFromSuperview() {
    if (!superview_) return;
    leaveWindow();
    auto& siblings = std::exchange(superview_, nullptr)->subviews_;
    const auto self = std::ranges::find(siblings, this, &std::shared_ptr<View>::get);
    const auto keepAlive = *self;
    siblings.erase(self);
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
