/*
 * Wraps C++ sound processors in plain C functions that take them as untyped handles. Three kinds
 * of object stand behind the handles: Touch for voicechanger_ and sndtouch_,
 * VariantSpeedCalculator for varSpeedCalc_, and CurveProcessor for varSpeed_. Sound goes through a
 * handle in the same order for both processors: set the format, put samples, receive what is
 * ready, signal the end, receive the rest, release. registerSpeedFilters() passes a table of these
 * functions to FFmpeg, whose filters then call back into this code.
 */
#include "kestrom/host/SpeedInterface.h"

extern "C" {
#include <libavfilter/speed_functions.h>
#include <libavutil/mem.h>
}

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "kestrom/media/speed/SoundStretcher.h"
#include "kestrom/media/speed/VariantSpeedContext.h"

namespace duzevuzuve {
namespace {

// Knows which format it was given.
class Touch : public SoundStretcher {
public:
    void setFormat(int rate, int channels) {
        rate_ = rate;
        channels_ = channels;
        SoundStretcher::setFormat(rate, channels);
    }
    int rate() const { return rate_; }

    // Lends the callback the samples inside the pipe without copying them, so its pointer is good
    // only during the call. Afterwards just the frames it reports as taken are removed, held
    // between 0 and what was offered: with 1000 ready, an answer of 1200 removes 1000 and one of
    // -1 removes none. The callback isn't called when nothing is ready.
    int receiveWith(void* user, int (*callback)(void*, int, int, uint8_t*, int)) {
        const int count = int(ready().numSamples());
        if (count == 0) return 0;
        const int taken =
            callback(user, rate_, channels_, reinterpret_cast<uint8_t*>(ready().ptrBegin()), count);
        return int(ready().receiveSamples(unsigned(std::clamp(taken, 0, count))));
    }

private:
    int rate_ = 0;  // 0 until it is set
    int channels_ = 0;
};

// A curve over bare samples.
class CurveProcessor : public VariantSpeedContext {
public:
    using VariantSpeedContext::VariantSpeedContext;

    // The first format wins; later calls have no effect, whatever they pass.
    void setFormatOnce(int rate, int channels) {
        if (!formatSet_) setAudioParameters(rate, channels);
        formatSet_ = true;
    }
    void setOffset(int64_t us) { offset_ = us; }
    // Moves to a raw time, counted from the offset and never below 0: with an offset of 2000000, a
    // seek to 5000000 goes to 3000000 on the curve, and one to 1000000 goes to 0. It also notes
    // the played time of that place and restarts the count of received frames, which
    // receivedRealPtsUs() builds on.
    void seek(int64_t rawUs) {
        const int64_t raw = std::max<int64_t>(rawUs - offset_, 0);
        seekToRawPtsUs(raw);
        realStart_ = getRealPtsUs(raw);
        received_ = 0;
    }
    int ready() const { return int(stretch_.numSamples()); }
    // Each received frame must be counted here, or receivedRealPtsUs() falls behind. A negative
    // max counts as 0, as it would become a huge number when made unsigned.
    int receive(short* out, int max) {
        const int count = int(stretch_.receiveSamples(out, unsigned(std::max(max, 0))));
        received_ += count;
        return count;
    }
    // The played time of the last seek plus the length of what was received since: from 1000000
    // us, 24000 frames at 48000 Hz lead to 1500000.
    int64_t receivedRealPtsUs() const { return realStart_ + received_ * 1000000 / sampleRate_; }
    void end() { onEOF(); }

private:
    bool formatSet_ = false;
    int64_t offset_ = 0;
    int64_t realStart_ = 0;
    int64_t received_ = 0;
};

// These casts check nothing. A handle must come back as the very type it was created with, so one
// from varSpeed_create() must not go to a varSpeedCalc_ function, nor the other way round.
Touch* touch(void* handle) {
    return static_cast<Touch*>(handle);
}
VariantSpeedCalculator* curve(void* handle) {
    return static_cast<VariantSpeedCalculator*>(handle);
}
CurveProcessor* processor(void* handle) {
    return static_cast<CurveProcessor*>(handle);
}

// Only reinterprets the bytes, so the data must be aligned for 16-bit samples and be in the
// machine's byte order.
const short* samples(const uint8_t* data) {
    return reinterpret_cast<const short*>(data);
}
short* samples(uint8_t* data) {
    return reinterpret_cast<short*>(data);
}

}  // namespace

void registerSpeedFilters() {
    // Static, so the table outlives every filter graph that reads it through the pointer. C++
    // wants designated initializers in the order in which SpeedFunctions declares its members; a
    // new entry has to keep to it.
    static const SpeedFunctions functions{
        .sndtouch_create_set_properties = sndtouch_create_set_properties,
        .sndtouch_put = sndtouch_put,
        .sndtouch_receive = sndtouch_receive,
        .sndtouch_unprocessed = sndtouch_unprocessed,
        .sndtouch_eof = sndtouch_eof,
        .sndtouch_destroy = sndtouch_destroy,
        .varSpeed_createWithPointsStr = varSpeed_createWithPointsStr,
        .varSpeed_setAudioParameters = varSpeed_setAudioParameters,
        .varSpeed_seek = varSpeed_seek,
        .varSpeed_put = varSpeed_put,
        .varSpeed_getOutputSize = varSpeed_getOutputSize,
        .varSpeed_receive = varSpeed_receive,
        .varSpeed_eof = varSpeed_eof,
        .varSpeed_release = varSpeed_release,
        .varSpeedCalc_create = varSpeedCalc_create,
        .varSpeedCalc_setPointsStr = varSpeedCalc_setPointsStr,
        .varSpeedCalc_getRealPtsUs = varSpeedCalc_getRealPtsUs,
        .varSpeedCalc_release = varSpeedCalc_release,
    };
    avfilter_set_speed_functions(&functions);
}

}  // namespace duzevuzuve

using namespace duzevuzuve;

extern "C" {

void* voicechanger_create() {
    return new Touch;
}
void voicechanger_destroy(void* handle) {
    delete touch(handle);
}

void voicechanger_set_audio_parameter(void* handle, int rate, int channels) {
    if (handle) touch(handle)->setFormat(rate, channels);
}

void voicechanger_set_voicechanger_parameter(void* handle, double pitch, double tempo,
                                             double rate) {
    if (handle) touch(handle)->setPitchTempoRate(pitch, tempo, rate);
}

// Returns 0 in every case, so the result says nothing about how much was accepted. A negative
// count puts in nothing.
int voicechanger_put(void* handle, const uint8_t* data, int frames) {
    if (handle) touch(handle)->put(samples(data), std::max(frames, 0));
    return 0;
}

int voicechanger_numsamples(void* handle) {
    return handle ? int(touch(handle)->ready().numSamples()) : 0;
}

int voicechanger_receive(void* handle, uint8_t* out, int max) {
    // Has to come before the conversion to unsigned, where -1 would ask for about four billion
    // frames and overrun the buffer.
    if (!handle || max <= 0) return 0;
    return int(touch(handle)->ready().receiveSamples(samples(out), unsigned(max)));
}

int voicechange_receive_with_cb(void* handle, void* user,
                                int (*callback)(void*, int, int, uint8_t*, int)) {
    return handle ? touch(handle)->receiveWith(user, callback) : 0;
}

int voicechanger_unprocessed(void* handle) {
    return handle ? touch(handle)->unprocessed() : 0;
}

void voicechanger_eof(void* handle) {
    if (handle) touch(handle)->finish();
}

void voicechanger_clear(void* handle) {
    if (handle) touch(handle)->clear();
}

void* sndtouch_create() {
    return voicechanger_create();
}
int sndtouch_put(void* handle, const uint8_t* data, int frames) {
    return voicechanger_put(handle, data, frames);
}
int sndtouch_receive(void* handle, uint8_t* out, int max) {
    return voicechanger_receive(handle, out, max);
}
int sndtouch_unprocessed(void* handle) {
    return voicechanger_unprocessed(handle);
}
void sndtouch_eof(void* handle) {
    voicechanger_eof(handle);
}
void sndtouch_clear(void* handle) {
    voicechanger_clear(handle);
}
void sndtouch_destroy(void* handle) {
    voicechanger_destroy(handle);
}

void* sndtouch_create_set_properties(int rate, int channels, double speed) {
    void* const handle = sndtouch_create();
    sndtouch_set_properties(handle, rate, channels, speed);
    return handle;
}

void sndtouch_set_properties(void* handle, int rate, int channels, double speed) {
    if (!handle) return;
    // A rate of 0 marks a handle without a format. Once one is set, this branch is skipped and
    // only the speed changes.
    if (touch(handle)->rate() == 0) touch(handle)->setFormat(rate, channels);
    // The rate changes speed and pitch together, and the reciprocal pitch undoes the second part:
    // for speed 2, a rate of 2 raises the pitch twofold and a pitch of 0.5 brings it back. The
    // speed must therefore not be 0.
    voicechanger_set_voicechanger_parameter(handle, 1 / speed, 1, speed);
}

int sndtouch_translate(void* handle, uint8_t* data, int bytes, int rate, int channels,
                       double speed) {
    if (!handle || channels <= 0) return 0;
    sndtouch_set_properties(handle, rate, channels, speed);
    const int frameBytes = channels * int(sizeof(short));
    // Whole frames only: 4099 bytes of stereo are 1024 frames of 4 bytes, and the last 3 bytes
    // stay out.
    const int room = bytes / frameBytes;
    // All the input goes in before the first result is written over it in the same buffer.
    sndtouch_put(handle, data, room);
    int made = 0;
    // Ends when nothing more is ready or the buffer is full, since receiving with no room left
    // returns 0. What didn't fit stays in the handle and comes out first in the next call.
    while (const int count = sndtouch_receive(handle, data + made * frameBytes, room - made))
        made += count;
    return made * frameBytes;
}

void* varSpeedCalc_create() {
    return new VariantSpeedCalculator;
}
void varSpeedCalc_release(void* handle) {
    delete curve(handle);
}

void varSpeedCalc_setPoints(void* handle, const int64_t* rawUs, const float* speeds, int count) {
    if (handle && rawUs && speeds && count > 0)
        curve(handle)->setAdjustPoints({rawUs, rawUs + count}, {speeds, speeds + count});
}

void varSpeedCalc_setPointsStr(void* handle, const char* text) {
    if (handle) curve(handle)->setAdjustPoints(std::string(text ? text : ""));
}

char* varSpeedCalc_getPointsStr(const int64_t* rawUs, const float* speeds, int count) {
    if (!rawUs || !speeds || count < 2) return nullptr;
    // The text lives in a temporary string that is gone after this statement, so the caller gets a
    // copy of its own, allocated by FFmpeg.
    return av_strdup(
        VariantSpeedCalculator::vectorToPointsStr({rawUs, rawUs + count}, {speeds, speeds + count})
            .c_str());
}

int64_t varSpeedCalc_getRealPtsUs(void* handle, int64_t raw) {
    return handle ? curve(handle)->getRealPtsUs(raw) : 0;
}

int64_t varSpeedCalc_getRawPtsUs(void* handle, int64_t real) {
    return handle ? curve(handle)->getRawPtsUs(real) : 0;
}

int varSpeedCalc_getPointNum(void* handle) {
    return handle ? curve(handle)->getPointCount() : 0;
}

int64_t varSpeedCalc_getPointPtsUs(void* handle, int index) {
    return handle ? curve(handle)->getPointPtsUs(index) : 0;
}

float varSpeedCalc_getPointSpeed(void* handle, int index) {
    return handle ? curve(handle)->getPointSpeed(index) : 0;
}

void* varSpeed_create(const int64_t* rawUs, const float* speeds, int count) {
    // A curve needs two points here. The null returned otherwise can be passed on to the other
    // varSpeed_ functions, which then do nothing.
    if (!rawUs || !speeds || count < 2) return nullptr;
    auto* const made = new CurveProcessor("");
    made->setAdjustPoints({rawUs, rawUs + count}, {speeds, speeds + count});
    return made;
}

void* varSpeed_createWithPointsStr(const char* text) {
    return text && *text ? new CurveProcessor(text) : nullptr;
}

void varSpeed_release(void* handle) {
    delete processor(handle);
}

void varSpeed_setAudioParameters(void* handle, int rate, int channels) {
    if (handle) processor(handle)->setFormatOnce(rate, channels);
}

// Affects later seeks only; one already made keeps its place.
void varSpeed_setOffset(void* handle, int64_t us) {
    if (handle) processor(handle)->setOffset(us);
}

int varSpeed_seek(void* handle, int64_t rawUs) {
    if (handle) processor(handle)->seek(rawUs);
    return 0;
}

// Returns 0 in every case, like voicechanger_put(); varSpeed_getOutputSize() tells how many frames
// can be received.
int varSpeed_put(void* handle, const short* data, int frames) {
    if (handle) processor(handle)->putSamples(reinterpret_cast<const uint8_t*>(data), frames);
    return 0;
}

int varSpeed_getOutputSize(void* handle) {
    return handle ? processor(handle)->ready() : 0;
}

int varSpeed_receive(void* handle, short* out, int max) {
    return handle ? processor(handle)->receive(out, max) : 0;
}

int64_t varSpeed_receivedRealPtsUs(void* handle) {
    return handle ? processor(handle)->receivedRealPtsUs() : 0;
}

// Works in the curve's own times: the offset is applied by varSpeed_seek() alone, so a caller that
// uses one has to subtract it here itself. The same holds for the times varSpeed_getRawPtsUs()
// returns.
int64_t varSpeed_getRealPtsUs(void* handle, int64_t raw) {
    return handle ? processor(handle)->getRealPtsUs(raw) : 0;
}

int64_t varSpeed_getRawPtsUs(void* handle, int64_t real) {
    return handle ? processor(handle)->getRawPtsUs(real) : 0;
}

void varSpeed_eof(void* handle) {
    if (handle) processor(handle)->end();
}

void varSpeed_clear(void* handle) {
    if (handle) processor(handle)->clear();
}

// Works in place up to the terminating zero, so the text must be writable. Replacing ';' by 'F'
// makes "a;b" into "aFb"; the reverse call restores it only if the text had no 'F' before.
void varstr_replace(char* text, char from, char to) {
    if (text) std::replace(text, text + std::strlen(text), from, to);
}
}
