#pragma once

#include <list>
#include <vector>

#include "kestrom/core/AVPtr.h"

namespace duzevuzuve {

// Fades a stream of sound in at its beginning and out at its end. Because the end is announced only
// when it comes, the newest samples are held back. All frames of a run share one sample format.
class AudioInOutRamper {
public:
    void setRamSamples(int samples);  // length of a fade
    // Drops what is held and begins a new run.
    void reBeginRamper(bool fadeIn);

    // Takes the frame's contents; not after endRamper().
    void ramp(AVFrame* frame);
    void endRamper();

    // The oldest frame whose fading is done, or null. After the end all of them are.
    AVFramePtr getRampedFrame();
    std::vector<AVFramePtr> getRampedFrames();

private:
    void fadeIn(bool force);
    void fade(bool forward);

    std::list<AVFramePtr> audioList_;
    int ramSamples_ = 100;
    int bufferedSamples_ = 0;
    bool started_ = true;
    bool bEof_ = false;
};

}  // namespace duzevuzuve
