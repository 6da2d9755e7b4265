#pragma once

#include "kestrom/app/UxEffect.h"

// The transition between a clip and the next one. Both are seen, and heard, while it lasts: where
// it changes, the clips of the track move.
class KESTROM_API UxVideoTransition : public UxEffect {
public:
    using UxEffect::UxEffect;

    void setTransitionDuration(int64_t duration);  // microseconds
    int64_t getTransitionDuration() const;

    // Where the time for it comes from: 0 both clips play on by half of it, 1 the next clip does,
    // 2 the previous one does, 3 both do by all of it, 4 only photos do, so that films overlap and
    // the whole gets shorter.
    void setTransitionMode(int mode);
    int getTransitionMode() const;

    int getBindClipIndex() const;  // of the clip before it; -1 when that is gone
};
