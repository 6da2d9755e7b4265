#pragma once

#include <cstdint>

#include "kestrom/core/FFmpeg.h"

// Logs how long a scope took.
class TimeCost {
public:
    explicit TimeCost(const char* name) : name_(name) {}
    ~TimeCost() {
        av_log(nullptr, AV_LOG_INFO, "%s cost %f", name_,
               double(av_gettime_relative() - start_) / 1e6);
    }
    TimeCost(const TimeCost&) = delete;
    TimeCost& operator=(const TimeCost&) = delete;

private:
    const int64_t start_ = av_gettime_relative();  // us
    const char* const name_;
};

// Adds the microseconds that a scope took to a counter, which may be null.
class TimeCostStatistic {
public:
    explicit TimeCostStatistic(int64_t* sum) : sum_(sum) {}
    ~TimeCostStatistic() {
        if (sum_) *sum_ += av_gettime_relative() - start_;
    }
    TimeCostStatistic(const TimeCostStatistic&) = delete;
    TimeCostStatistic& operator=(const TimeCostStatistic&) = delete;

private:
    const int64_t start_ = av_gettime_relative();
    int64_t* const sum_;
};
