#pragma once

#include <cstdint>
#include <optional>

namespace duzevuzuve {

// Tells damage inside a stream from a torn beginning or end, which every player passes over: a film
// that was cut between two key frames, a song with a lyric sheet behind it.
class DamageWatch {
public:
    void onDecoded() {
        damaged_ |= failedSince_.has_value();
        began_ = true;
    }
    // Something at this time can't be decoded, or was patched up.
    void onFailed(int64_t us) {
        failed_ = true;
        if (!began_) return;
        constexpr int64_t kLongestTear = 1000000;
        if (!failedSince_) failedSince_ = us;
        damaged_ |= us - *failedSince_ > kLongestTear;
    }
    void onRead(bool damaged, int64_t us) {
        if (damaged)
            onFailed(us);
        else
            onDecoded();
    }
    // Nothing of the stream could be decoded.
    void onEnd() { damaged_ |= failed_ && !began_; }

    bool damaged() const { return damaged_; }

private:
    bool began_ = false;
    bool failed_ = false;
    bool damaged_ = false;
    std::optional<int64_t> failedSince_;
};

}  // namespace duzevuzuve
