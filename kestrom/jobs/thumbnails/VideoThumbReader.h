#pragma once

#include <deque>
#include <list>
#include <memory>
#include <mutex>
#include <vector>

#include "kestrom/core/CustomThread.h"
#include "kestrom/jobs/JobDesc.h"
#include "kestrom/jobs/thumbnails/ExtractCountLimiter.h"
#include "kestrom/jobs/thumbnails/ThumbExtractor.h"
#include "kestrom/jobs/thumbnails/ThumbReader.h"
#include "kestrom/jobs/thumbnails/VideoThumbCacher.h"

namespace duzevuzuve {

// Thumbnails of a film or an animated picture. It makes those of one fragment at a time, as long as
// somebody waits for one of them; its thread ends when nobody has asked for 8 s.
class VideoThumbReader : public ThumbReader, private CustomThread {
public:
    VideoThumbReader(ExtractCountLimiter& limiter, const JobInput& source, SourceType type,
                     std::unique_ptr<VideoThumbCacher> cacher, int rate, KGL::Extent2D size);
    ~VideoThumbReader() override;

    // An empty list changes nothing.
    int64_t requestThumbs(const std::vector<int64_t>& times,
                          const std::shared_ptr<EventReporter>& client) override;
    void cancelPendingRequest(const std::shared_ptr<EventReporter>& client) override;

private:
    using Extracted = std::shared_ptr<VideoExtractFragRGBThumbReader>;

    void submit(const ThumbRequest& request) override;
    std::shared_ptr<AVFrame> findThumb(int64_t time) override;
    // With the lock held.
    Extracted findExtracted(const AVTimeRange& range) const;
    std::shared_ptr<VideoFragRGBThumbReader> findStored(const AVTimeRange& range);
    void remember(std::shared_ptr<VideoFragRGBThumbReader> fragment);
    void forget(const AVTimeRange& range);
    void wakeThread();
    bool leadsTo(const AVTimeRange& range) const;

    void threadLoopInternal() override;
    bool hasWork();
    bool isLeavingWork();
    void divideFilm();
    AVTimeRange findNext(const AVTimeRange& wanted) const;
    void extractNext(std::unique_ptr<ThumbExtractor>& extractor);
    std::unique_ptr<ThumbExtractor> makeExtractor() const;
    void waitForWork(std::unique_ptr<ThumbExtractor>& extractor);

    ExtractCountLimiter& limiter_;
    const JobInput source_;
    const SourceType type_;

    std::mutex mutex_;  // guards what follows; taken before a fragment's
    const std::unique_ptr<VideoThumbCacher> cacher_;
    ThumbRequests early_;         // they came before it was known where fragments begin
    std::list<Extracted> queue_;  // each has requests
    Extracted current_;           // the one that the thread works at
    int64_t unwantedSince_ = 0;   // us; 0 while somebody waits for what the thread does
    std::deque<std::shared_ptr<VideoFragRGBThumbReader>> recent_;  // the last used in front
    int64_t lastFlush_;                                            // us
    // The thread's own, of the last extracted fragment: where it ends, and whether its key frame
    // lies further back.
    int64_t reached_ = 0;
    bool farFromKey_ = false;

    bool workCame_ = false;  // since the thread last looked; under waitMutex_
};

}  // namespace duzevuzuve
