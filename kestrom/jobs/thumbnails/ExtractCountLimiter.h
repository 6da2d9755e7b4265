#pragma once

#include <condition_variable>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <thread>

namespace duzevuzuve {

class ExtractCountLimiter;

// The right to extract a fragment; given back with its end.
class ExtractRightOwer {
public:
    explicit ExtractRightOwer(ExtractCountLimiter& limiter) : limiter_(limiter) {}
    ~ExtractRightOwer();
    ExtractRightOwer(const ExtractRightOwer&) = delete;
    ExtractRightOwer& operator=(const ExtractRightOwer&) = delete;

private:
    ExtractCountLimiter& limiter_;
};

// Lets only a few films be decoded at a time, whoever asks first goes first.
class ExtractCountLimiter {
public:
    // Waits for a turn. Null once cancel() says true, which is asked whenever something changes:
    // whoever changes its answer calls wake().
    std::unique_ptr<ExtractRightOwer> requestExtractRight(const std::function<bool()>& cancel);
    void wake();
    void setMaxCount(int count);  // at least 1; 3 from the start

private:
    friend class ExtractRightOwer;
    void releaseExtractRight();

    std::mutex mutex_;
    std::condition_variable changed_;
    int maxCount_ = 3;
    int given_ = 0;
    std::list<std::thread::id> waiting_;  // the first in front
};

}  // namespace duzevuzuve
