/*
 * Declares the listener that gathers a window's key, character and pointer events for later
 * queries.
 */
#pragma once

#include <bitset>

#include "kestrom/kgl/Window.h"

namespace KGL {

// Tells what the keys and the pointer of a window did since its events were last processed.
class Input : public Identified<kInput, WindowEventListener> {
public:
    // Shares the bitsets with real keys, so code 152 can't be told apart from it.
    static constexpr uint32_t kAnyKey = 152;

    // Codes count by their low 8 bits.
    bool KeyPressed(uint32_t key) const { return pressed_[key & 0xFF]; }  // is held
    // True only for a new press, while KeyDownRepeated is also true for the repeats of a held key.
    bool KeyDown(uint32_t key) const { return down_[key & 0xFF]; }
    bool KeyDownRepeated(uint32_t key) const { return downRepeated_[key & 0xFF]; }
    bool KeyUp(uint32_t key) const { return up_[key & 0xFF]; }
    bool KeyDoubleClick(uint32_t key) const { return key < 4 && doubleClicked_[key]; }

    int32_t GetWheelMotion() const { return wheelMotion_; }
    // The last position reported, not a difference; it stays until the next report.
    Offset2D GetLocalMotion() const { return localPosition_; }
    Offset2D GetGlobalMotion() const { return globalMotion_; }
    const std::wstring& GetEnteredChars() const { return characters_; }

private:
    void OnProcessEvents(Window& sender) override;
    void OnKeyDown(Window& sender, uint32_t key) override;
    void OnKeyUp(Window& sender, uint32_t key) override;
    void OnDoubleClick(Window& sender, uint32_t key) override;
    void OnChar(Window&, wchar_t character) override { characters_ += character; }
    void OnWheelMotion(Window&, int32_t motion) override { wheelMotion_ += motion; }
    void OnLocalMotion(Window&, Offset2D position) override { localPosition_ = position; }
    void OnGlobalMotion(Window& sender, Offset2D motion) override;
    // Key ups may go elsewhere once focus is lost, which would leave keys held forever. No release
    // is recorded in up_, and a key still down afterwards counts as newly pressed.
    void OnLostFocus(Window&) override { pressed_.reset(); }

    std::bitset<256> pressed_;
    std::bitset<256> down_;
    std::bitset<256> downRepeated_;
    std::bitset<256> up_;
    // Indexed directly by key code; OnDoubleClick ignores code 2 and those above 3.
    std::bitset<4> doubleClicked_;
    int32_t wheelMotion_ = 0;
    Offset2D localPosition_;
    Offset2D globalMotion_;
    std::wstring characters_;
};

}  // namespace KGL
