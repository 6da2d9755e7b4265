/*
 * Turns a window's events into the state that Input's queries read. OnProcessEvents must run
 * before a new batch of events, as it clears what the last one left but keeps held keys and the
 * pointer position.
 */
#include "kestrom/kgl/Input.h"

namespace KGL {

void Input::OnProcessEvents(Window&) {
    down_.reset();
    downRepeated_.reset();
    up_.reset();
    doubleClicked_.reset();
    wheelMotion_ = 0;
    globalMotion_ = {};
    characters_.clear();
}

void Input::OnKeyDown(Window&, uint32_t key) {
    key &= 0xFF;
    if (!pressed_[key]) {
        // Has to be tested before any bit is set: only the first key of several held together
        // counts as a press of kAnyKey.
        if (pressed_.none()) down_[kAnyKey] = true;
        pressed_[kAnyKey] = true;
        down_[key] = true;
    }
    pressed_[key] = true;
    downRepeated_[key] = true;
}

void Input::OnKeyUp(Window&, uint32_t key) {
    key &= 0xFF;
    up_[key] = true;
    up_[kAnyKey] = true;
    pressed_[key] = false;
    // One bit left can only be kAnyKey's own, once the last real key is gone.
    if (pressed_.count() == 1) pressed_[kAnyKey] = false;
}

void Input::OnDoubleClick(Window&, uint32_t key) {
    if (key == 0 || key == 1 || key == 3) doubleClicked_[key] = true;
}

void Input::OnGlobalMotion(Window&, Offset2D motion) {
    globalMotion_.x += motion.x;
    globalMotion_.y += motion.y;
}

}  // namespace KGL
