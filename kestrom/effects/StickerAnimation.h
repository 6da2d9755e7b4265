#pragma once

#include <Eigen/Core>
#include <array>
#include <cstdint>

namespace duzevuzuve {

// The moment of an animation that a sticker shows.
struct StickerAnimation {
    uint8_t kind = 0;  // 0 = none; the table in the .cpp file names the others
    double progress = 0;
    float repeat = 1;

    // Moves the sticker on the canvas, whose coordinates go from -1 to 1 with y upwards. Multiply
    // it from the left with the matrix that places the sticker.
    Eigen::Matrix4f getAniMatrix(float canvasAspect) const;
    float getAniAlpha() const;

private:
    float cycle() const;  // from 0 to 1, again and again
};

// How a sticker enters, moves and leaves.
struct StickerAnimationInfo {
    struct Slot {
        uint8_t kind = 0;
        int64_t duration = 0;  // us; the middle one takes what the others leave
        float repeat = 1;      // cycles
    };
    enum { kEntrance, kMiddle, kExit };
    std::array<Slot, 3> slots;

    int64_t getBeginEndDuration() const {
        return slots[kEntrance].duration + slots[kExit].duration;
    }
    // None when entrance and exit don't fit into the duration.
    StickerAnimation getAnimation(int64_t time, int64_t duration) const;
};

}  // namespace duzevuzuve
