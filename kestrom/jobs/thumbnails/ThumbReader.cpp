/*
 * Turns requests, which a subclass takes in submit() and answers by events, into a blocking
 * getThumb(). The blocked caller sleeps on a reporter of its own until an event wakes it, then
 * fetches the picture with findThumb().
 */
#include "kestrom/jobs/thumbnails/ThumbReader.h"

#include <chrono>

#include "kestrom/core/TimeCost.h"
#include "kestrom/jobs/thumbnails/ThumbColors.h"

namespace duzevuzuve {

void InternalExtractReporter::reportTwoArgEvent(int type, int64_t, int64_t) {
    if (type != kThumbReady && type != kThumbFailed) return;
    std::lock_guard lock(mutex_);
    answer_ = type;
    answered_.notify_all();
}

bool InternalExtractReporter::waitMs(int64_t ms) {
    std::unique_lock lock(mutex_);
    // The predicate is tested before sleeping, so an answer that came first isn't missed, and a
    // time of zero or less just looks once.
    answered_.wait_for(lock, std::chrono::milliseconds(ms), [this] { return answer_ != 0; });
    return answer_ == kThumbReady;
}

int64_t ThumbReader::requestThumb(int64_t time, const std::shared_ptr<EventReporter>& client) {
    const int64_t id = nextId_++;
    submit({id, time, client});
    return id;
}

int64_t ThumbReader::requestThumbs(const std::vector<int64_t>& times,
                                   const std::shared_ptr<EventReporter>& client) {
    cancelPendingRequest(client);
    const int64_t id = nextId_++;
    // The whole list shares one id; the time in an event tells its thumbnails apart.
    for (const int64_t time : times) submit({id, time, client});
    return id;
}

std::shared_ptr<AVFrame> ThumbReader::getThumb(int64_t time, int timeoutMs, AVPixelFormat format) {
    const TimeCost cost("getThumb");
    const auto thumb = getThumbInternal(time, timeoutMs);
    const bool wantsRgb = format == AV_PIX_FMT_RGB24 || format == AV_PIX_FMT_RGBA;
    if (!thumb || !wantsRgb || thumb->format == AV_PIX_FMT_RGBA) return thumb;
    return convertToRgb(*thumb, format);
}

std::shared_ptr<AVFrame> ThumbReader::getThumbInternal(int64_t time, int timeoutMs) {
    // One deadline for both attempts: of 500 ms, a first wait of 300 leaves 200 for the second.
    const int64_t end = av_gettime_relative() + int64_t{timeoutMs} * 1000;
    // A stored thumbnail may prove to be damaged: the second request has it made again.
    for (int attempt = 0; attempt < 2; ++attempt) {
        const auto waiter = std::make_shared<InternalExtractReporter>();
        // Clients' ids start at 1, so 0 is nobody's.
        submit({0, time, waiter});
        if (!waiter->waitMs((end - av_gettime_relative()) / 1000)) return nullptr;
        if (auto thumb = findThumb(time)) return thumb;
    }
    return nullptr;
}

}  // namespace duzevuzuve
