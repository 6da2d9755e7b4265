#pragma once

#include <cstdint>
#include <limits>

// A stretch of continuous playback. Every seek begins the next one, and everything decoded is
// tagged with its period, so that work of an older one is recognised and dropped.
//
// A period without a serial equals nothing, not even another one, and is older than everything.
struct PlayPeriod {
    static constexpr int32_t kNone = std::numeric_limits<int32_t>::min();

    int32_t serial = kNone;
    int64_t start = 0;  // us

    bool valid() const { return serial != kNone; }
    bool equal(const PlayPeriod& o) const { return valid() && serial == o.serial; }
    bool equalThan(const PlayPeriod& o) const { return valid() && serial >= o.serial; }
    bool largeThan(const PlayPeriod& o) const { return valid() && serial > o.serial; }
    bool equalLess(const PlayPeriod& o) const { return !valid() || serial <= o.serial; }
    bool LessThan(const PlayPeriod& o) const { return !valid() || serial < o.serial; }

    void resetPeriod() { *this = {}; }
    void startNewPeriod(int64_t newStart) { *this = {valid() ? serial + 1 : 0, newStart}; }
    void clonePeriod(const PlayPeriod& o) { *this = o; }
};

// A moment within a period.
struct PlayPoint {
    PlayPeriod period;
    int64_t samplePos = 0;  // samples rendered since the period began; kept by the audio side
    int64_t offset = 0;     // us since the period began

    int64_t getPtsUs() const { return period.start + offset; }

    // Goes to the beginning of a newer period; an older or equal one changes nothing.
    void startNewPlayPoint(const PlayPeriod& newer) {
        if (newer.largeThan(period)) *this = {newer};
    }
};

inline PlayPoint PlayPeriod2PlayPoint(const PlayPeriod& period) {
    return {period};
}
inline PlayPoint PlayPeriod2PlayPoint(const PlayPeriod& period, int64_t start) {
    return {{period.serial, start}};
}

// The period that a queue or a stage works in, and the one in which its stream ended.
struct PlayPeriodPair {
    PlayPeriod current;
    PlayPeriod eof;

    bool isEOF() const { return eof.equal(current); }
    void signalEOF() { eof = current; }
};
