#pragma once

#include <list>
#include <vector>

#include "kestrom/core/AVPtr.h"

namespace duzevuzuve {

// Fades a stream of sound in at its beginning and out at its end. Because the end is announced only
// when it comes, the newest samples are held back. All frames of a run share one sample format.
class AudioInOutRamper {
public:
    void setRamSamples(int samples);  // length of a fade, unless another one is given

    // Drops what is held and begins a new run.
    void reBeginRamper(bool fadeIn) { reBeginRamper(fadeIn ? ramSamples_ : 0); }
    void reBeginRamper(int fadeInSamples);

    // Takes the frame's contents; not after endRamper().
    void ramp(AVFrame* frame);
    void endRamper() { endRamper(ramSamples_); }
    void endRamper(int fadeOutSamples);  // not longer than the length that was set

    // The oldest frame whose fading is done, or null. After the end all of them are.
    AVFramePtr getRampedFrame();
    std::vector<AVFramePtr> getRampedFrames();

private:
    enum class Side { kIn, kOut };
    void fadeIn(bool force);
    void fade(Side side, int samples);

    std::list<AVFramePtr> audioList_;
    int ramSamples_ = 100;
    int fadeInSamples_ = 0;  // still to be faded in; 0 = done
    int bufferedSamples_ = 0;
    bool bEof_ = false;
};

}  // namespace duzevuzuve
