#pragma once

#include <cstdint>

class AudioRecorder;

// Where a recording's sound comes from. Called on the recorder's thread.
class ScreenCapture {
public:
    static constexpr int32_t kNothingNew = 25000;

    virtual ~ScreenCapture() = default;

    virtual bool startAudio() = 0;
    virtual void stopAudio() = 0;  // what was captured until now can still be read
    // Hands the recorder what was captured since the last call, and tells after how many
    // microseconds it is worth while to ask again.
    virtual int32_t readAudio(AudioRecorder* recorder, bool isApp) = 0;

    bool started() const { return started_; }

protected:
    bool started_ = false;
};
