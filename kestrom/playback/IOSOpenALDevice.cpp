/*
 * Plays 16-bit sound by queueing each write as one OpenAL buffer on a single source. The first
 * write opens the device if nobody has. Ten buffers circulate: they are generated one by one as
 * writes arrive, and after that a write waits until the source has played one and refills it.
 */
#include "kestrom/playback/IOSOpenALDevice.h"

#include <AL/al.h>
#include <AL/alc.h>

#include <algorithm>

extern "C" {
#include <libavutil/time.h>
}

namespace duzevuzuve {
namespace {

constexpr int kBufferCount = 10;

int get(ALuint source, ALenum what) {
    ALint value = 0;
    alGetSourcei(source, what, &value);
    return value;
}

}  // namespace

bool IOSOpenALDevice::open() {
    if (device_) return alcMakeContextCurrent(context_);
    device_ = alcOpenDevice(nullptr);
    if (!device_) return false;
    context_ = alcCreateContext(device_, nullptr);
    if (!context_ || !alcMakeContextCurrent(context_)) {
        close();
        return false;
    }
    alGenSources(1, &source_);
    return true;
}

void IOSOpenALDevice::pause() {
    if (context_ && get(source_, AL_SOURCE_STATE) == AL_PLAYING) alSourcePause(source_);
    largestWrite_ = 0;
}

void IOSOpenALDevice::close() {
    // The calls on the source need their context to be current. The source goes before its
    // buffers, because OpenAL refuses to delete a buffer that is still attached to one.
    if (context_) {
        alcMakeContextCurrent(context_);
        alSourceStop(source_);
        alDeleteSources(1, &source_);
        alDeleteBuffers(int(buffers_.size()), buffers_.data());
        alcMakeContextCurrent(nullptr);
        alcDestroyContext(context_);
    }
    if (device_) alcCloseDevice(device_);
    context_ = nullptr;
    device_ = nullptr;
    buffers_.clear();
    largestWrite_ = 0;
}

// A buffer that was played, once all of them are in use.
unsigned IOSOpenALDevice::takeBuffer() {
    ALuint buffer = 0;
    if (buffers_.size() < kBufferCount) {
        alGenBuffers(1, &buffer);
        buffers_.push_back(buffer);
        return buffer;
    }
    while (get(source_, AL_BUFFERS_PROCESSED) == 0) av_usleep(5000);
    alSourceUnqueueBuffers(source_, 1, &buffer);
    return buffer;
}

bool IOSOpenALDevice::write(const uint8_t* data, int size) {
    // With no device to play on, the write sleeps for as long as its sound would last, so the
    // caller keeps its pace in silence.
    if (!context_ && !open()) {
        av_usleep(unsigned(durationUs(size)));
        return true;
    }
    // After a pause: only a playing source gives buffers back.
    if (get(source_, AL_SOURCE_STATE) == AL_PAUSED) alSourcePlay(source_);
    const ALuint buffer = takeBuffer();
    alBufferData(buffer, format_.channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, data, size,
                 format_.sampleRate);
    alSourceQueueBuffers(source_, 1, &buffer);
    // A source stops by itself when its queue runs dry, and a new one has never been started.
    if (get(source_, AL_SOURCE_STATE) != AL_PLAYING) alSourcePlay(source_);
    largestWrite_ = std::max(largestWrite_, size);
    return true;
}

int64_t IOSOpenALDevice::getLatencyUs() const {
    // Counts each queued buffer as the largest write: 4 queued and a largest of 4096 bytes give
    // the duration of 16384 bytes.
    return context_ ? durationUs(int64_t(get(source_, AL_BUFFERS_QUEUED)) * largestWrite_) : 0;
}

}  // namespace duzevuzuve
