#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <vector>

namespace duzevuzuve {

// Turns a series of values into points of how loud it is: each the mean of the absolute values in
// its stretch.
class WFSampleConverter {
public:
    // In values and points per second.
    WFSampleConverter(int inputRate, double outputRate)
        : inputRate_(inputRate), outputRate_(outputRate) {}

    void convert(const int16_t* values, int64_t count) {
        while (count > 0) {
            const int64_t end = getNextPointInSamples();
            const int64_t part = std::clamp<int64_t>(end - consumed_, 0, count);
            for (const int16_t* value = values; value < values + part; ++value)
                sum_ += std::abs(int{*value});
            values += part;
            count -= part;
            inPoint_ += part;
            consumed_ += part;
            if (consumed_ >= end) outputSample();
        }
    }
    void addSilence(int64_t count) {
        constexpr int16_t kSilence[1024]{};
        for (; count > 0; count -= std::size(kSilence))
            convert(kSilence, std::min<int64_t>(count, std::size(kSilence)));
    }
    // Ends a point that isn't complete.
    void flush() {
        if (inPoint_ > 0) outputSample();
    }

    // Where the current point ends.
    int64_t getNextPointInSamples() const {
        return int64_t(double(int64_t(points_.size()) + 1) * inputRate_ / outputRate_);
    }
    int64_t consumed() const { return consumed_; }
    const std::vector<uint16_t>& points() const { return points_; }
    int max() const { return max_; }

private:
    void outputSample() {
        const auto point = int(std::min<int64_t>(sum_ / std::max<int64_t>(inPoint_, 1), INT16_MAX));
        max_ = std::max(max_, point);
        points_.push_back(uint16_t(point));
        sum_ = inPoint_ = 0;
    }

    const int inputRate_;
    const double outputRate_;
    std::vector<uint16_t> points_;
    int max_ = 0;
    int64_t consumed_ = 0;
    int64_t inPoint_ = 0;  // values in the current point,
    int64_t sum_ = 0;      // and their sum
};

}  // namespace duzevuzuve
