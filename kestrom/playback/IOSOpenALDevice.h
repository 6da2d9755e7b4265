#pragma once

#include <memory>
#include <vector>

#include "kestrom/playback/AudioOutputDevice.h"

struct ALCcontext_struct;
struct ALCdevice_struct;

namespace duzevuzuve {

// The sound of the preview through OpenAL. An alternative to the output queue, which no preview has
// chosen yet; its latency is what waits, not an estimate.
class IOSOpenALDevice : public AudioOutputDevice {
public:
    using AudioOutputDevice::AudioOutputDevice;
    ~IOSOpenALDevice() override { close(); }

    bool open() override;
    void pause() override;
    void flush() override { close(); }  // the next write opens it again
    void close() override;
    bool write(const uint8_t* data, int size) override;
    int64_t getLatencyUs() const override;

private:
    unsigned takeBuffer();

    ALCdevice_struct* device_ = nullptr;
    ALCcontext_struct* context_ = nullptr;
    unsigned source_ = 0;
    std::vector<unsigned> buffers_;
    int largestWrite_ = 0;  // bytes, since it was opened or paused
};

}  // namespace duzevuzuve
