#pragma once

#include <atomic>
#include <deque>
#include <memory>
#include <set>

#include "kestrom/core/AVPtr.h"
#include "kestrom/jobs/AVRecordSetting.h"
#include "kestrom/jobs/record/AVRecordStates.h"
#include "kestrom/media/filter/VolumeAdjuster.h"

// A piece of captured sound: interleaved 16-bit samples.
struct AudioRecInputBuffer {
    bool isApp = false;
    int64_t ts = 0;  // of the first sample, without the pauses
    std::shared_ptr<DataBuffer> data;
    int sampleRate = 0;
    int channels = 0;
    int tolerance = 0;  // us that it may come earlier than expected
};

// One of the two sounds of a recording, the microphone's or the app's own. Pieces come in, each
// with the time of its capture; samples without gaps come out, with the time that they have
// reached. Its source has a clock of its own, drops pieces and stalls:
//
//     in     | 1 | 2 |      | 3 |4 |        each lasts until the next one begins
//     out    |.1.|.2.|silence|.3.|.4.
//
// Times are microseconds, unset when INT64_MIN. Recorder's thread, except where noted.
class AudioRecStream {
public:
    AudioRecStream(std::shared_ptr<AVRecordSetting> setting, std::shared_ptr<AVRecordStates> states,
                   bool isApp);

    void resample(const AudioRecInputBuffer& in);

    // Whether so many samples can be taken out whose times are known. A source that delivers
    // nothing holds nobody up: its samples are silence.
    bool hasEnoughData(int samples);
    bool hasRest() const { return !queue_.empty(); }

    // Both return the time behind the last sample. They fill `out`, or add to what is there.
    int64_t mix(AVFrame* out, bool add, int samples);
    // A whole frame, with a cut in its middle that leaves out `drop` samples.
    int64_t dropMix(AVFrame* out, bool add, int drop);

    void release();

    // Any thread.
    bool isAvail() const { return avail_; }  // the source delivers
    float level() const { return level_; }   // of the latest piece, from 0 to 1
    void setVolume(float volume) { volume_ = volume; }

private:
    struct Buffer {
        int64_t time = 0;
        int samples = 0;
        AVFramePtr frame;  // null: silence
        int readOffset = 0;

        double readPart() const { return samples ? double(readOffset) / samples : 1; }
    };

    bool needResample(const AudioRecInputBuffer& in) const;
    void fillHole(int64_t end, int64_t latestBefore);
    void addBufferToQueue(Buffer buffer);
    bool currentAvail();
    int64_t getSysTime(const Buffer& buffer, double part) const;
    int64_t duration(int64_t samples) const { return samples * 1000000 / mixFormat_.sampleRate; }
    int64_t getGapSamples(int64_t end, int64_t begin) const;
    // Null stands for silence.
    void write(const Buffer* from, AVFrame* out, int at, int samples, bool add) const;
    const char* name() const { return isApp_ ? "app" : "mic"; }

    const std::shared_ptr<AVRecordSetting> setting_;
    const std::shared_ptr<AVRecordStates> states_;
    const bool isApp_;
    const AVSampleAttributes mixFormat_;
    std::atomic<float> volume_;
    std::atomic<float> level_ = 0;
    std::atomic<bool> avail_ = true;

    AVSampleAttributes inFormat_;
    std::unique_ptr<duzevuzuve::VolumeAdjuster> converter_;
    std::deque<Buffer> queue_;       // oldest first
    std::set<int64_t> bufferTimes_;  // of the latest 100

    int64_t firstInputTs_ = INT64_MIN;
    int64_t latestInputTs_ = INT64_MIN;
    int64_t nextIdealTs_ = INT64_MIN;  // when the next piece is due
    int64_t lastMixTime_ = INT64_MIN;  // of the next sample that goes out

    // The silence that goes out while nothing is there.
    int64_t emptyStartTime_ = INT64_MIN;
    int64_t emptySamples_ = 0;
};
