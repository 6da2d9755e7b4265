#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

#include "kestrom/core/DataBufferCache.h"
#include "kestrom/core/EventReporter.h"
#include "kestrom/jobs/record/TimeStampNormalizer.h"

// The first and the latest time of a stream; one thread sets them, any reads.
struct StreamTimeStampInfo {
    std::atomic<int64_t> first = INT64_MIN;  // unset
    std::atomic<int64_t> latest = INT64_MIN;

    int64_t getDuration() const;
    void setLastestTime(int64_t time);
    void print(const char* name) const;
};

// What the threads of one recording share. Times are microseconds of the monotonic clock, without
// the pauses.
class AVRecordStates {
public:
    AVRecordStates(std::shared_ptr<duzevuzuve::EventReporter> reporter, bool hasVideo)
        : reporter_(std::move(reporter)), hasVideo_(hasVideo) {}
    ~AVRecordStates();

    // Something was captured. The film begins with the first picture, or, where there are none, the
    // first sound.
    void setAVTimeInfo(bool isAudio, int64_t time);
    int64_t getAVDuration(bool isAudio) const { return timeInfo(isAudio).getDuration(); }
    int64_t getAVLastestTime(bool isAudio) const { return timeInfo(isAudio).latest; }

    // What was encoded reaches so far.
    void setOutTimeInfo(int64_t time);
    bool canOutput(int64_t time) const;  // whether the film has begun by then

    void reportError(const duzevuzuve::EngineError& error) const;

    StreamTimeStampInfo outTimeInfo;
    TimeStampNormalizer normalizer;

    // Set by whoever controls the recording.
    std::atomic<bool> paused = false;
    std::atomic<int64_t> totalPauseDur = 0;

    // Memory of what is on its way.
    DataBufferCache encodedAudioPool{3};
    DataBufferCache videoPacketPool{3};
    DataBufferCache inputPool{3};

private:
    const StreamTimeStampInfo& timeInfo(bool isAudio) const {
        return isAudio ? audioTimeInfo_ : videoTimeInfo_;
    }

    const std::shared_ptr<duzevuzuve::EventReporter> reporter_;
    const bool hasVideo_;
    StreamTimeStampInfo videoTimeInfo_;
    StreamTimeStampInfo audioTimeInfo_;
};
