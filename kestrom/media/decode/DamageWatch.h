#pragma once

#include <cstdint>
#include <cstdlib>
#include <optional>

namespace duzevuzuve {

// Tells damage inside a stream from a torn beginning or end, which every player passes over: a film
// that was cut between two key frames, a song with a lyric sheet behind it. Behind the place where
// a recording was cut there may still be whole pictures, as they aren't stored in order.
class DamageWatch {
public:
    // What is shown or heard at this time came whole; or it can't be decoded, or was patched up.
    // Programme streams don't tell all times.
    void onRead(bool damaged, int64_t us) {
        if (us != INT64_MIN && us != INT64_MAX) time_ = us;
        if (damaged && !failed_) failed_ = time_;
        began_ |= !damaged;
        if (began_ && damaged && !torn_) torn_ = time_;
        damaged_ |= torn_ && std::abs(time_ - *torn_) > kLongestTear;
    }
    // The packet with this time comes next in the file. Its reader may have `lost` what was before
    // it, maybe nearly all that was left.
    void onPacket(bool lost, int64_t us) {
        if (lost) {
            onRead(true, packetTime_);
            onRead(true, us);
        }
        packetTime_ = us;
    }
    // Another recording follows, which was joined to this one. Both may be torn where they meet;
    // who jumped to the end of this one may have read nothing else of it.
    void onBegin() {
        if (failed_ && std::abs(time_ - *failed_) > kLongestTear) onEnd();
        const bool damaged = damaged_;
        *this = {};
        damaged_ = damaged;
    }
    // What was asked for ends here, but not the stream.
    void onRangeEnd() { goesOn_ = true; }
    // Nothing of the stream could be decoded.
    void onEnd() { damaged_ |= failed_ && !began_; }

    bool damaged() const { return damaged_ || (goesOn_ && torn_); }

private:
    static constexpr int64_t kLongestTear = 500000;

    bool began_ = false;
    bool damaged_ = false;
    bool goesOn_ = false;
    int64_t time_ = 0;
    int64_t packetTime_ = INT64_MIN;  // of the last one
    std::optional<int64_t> failed_;   // when it did first
    std::optional<int64_t> torn_;     // the same, behind something whole
};

}  // namespace duzevuzuve
