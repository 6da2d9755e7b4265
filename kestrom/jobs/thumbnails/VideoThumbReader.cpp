#include "kestrom/jobs/thumbnails/VideoThumbReader.h"

#include <algorithm>

#include "kestrom/jobs/thumbnails/StickerThumbExtractor.h"
#include "kestrom/jobs/thumbnails/VideoCachedFragRGBThumbReader.h"
#include "kestrom/jobs/thumbnails/VideoThumbExtractor.h"

namespace duzevuzuve {
namespace {

constexpr size_t kMostRecent = 2;
constexpr int64_t kFlushInterval = 10000000;  // us

}  // namespace

VideoThumbReader::VideoThumbReader(ExtractCountLimiter& limiter, const JobInput& source,
                                   SourceType type, std::unique_ptr<VideoThumbCacher> cacher,
                                   int rate, KGL::Extent2D size)
    : ThumbReader(rate, size),
      CustomThread(true),
      limiter_(limiter),
      source_(source),
      type_(type),
      cacher_(std::move(cacher)),
      lastFlush_(av_gettime_relative()) {
    threadName_ = "thumbreader";
}

VideoThumbReader::~VideoThumbReader() {
    stopThread();
    limiter_.wake();
    releaseHandleThread();
    av_log(nullptr, AV_LOG_INFO, "%s for %s\n", "~VideoThumbReader", source_.path.c_str());
}

int64_t VideoThumbReader::requestThumbs(const std::vector<int64_t>& times,
                                        const std::shared_ptr<EventReporter>& client) {
    return times.empty() ? 0 : ThumbReader::requestThumbs(times, client);
}

void VideoThumbReader::cancelPendingRequest(const std::shared_ptr<EventReporter>& client) {
    std::lock_guard lock(mutex_);
    std::erase_if(early_, [&](const ThumbRequest& each) { return each.isFrom(client); });
    for (const Extracted& each : queue_) each->clearThumbReq(client);
    std::erase_if(queue_, [](const Extracted& each) { return !each->hasThumbReq(); });
    if (current_) current_->clearThumbReq(client);
    const bool wanted = !early_.empty() || (current_ && current_->hasThumbReq()) ||
                        std::any_of(queue_.begin(), queue_.end(), [this](const Extracted& each) {
                            return leadsTo(each->range());
                        });
    if (!wanted && unwantedSince_ == 0) unwantedSince_ = av_gettime_relative();
}

void VideoThumbReader::submit(const ThumbRequest& request) {
    {
        std::lock_guard lock(mutex_);
        if (!cacher_->isDivided()) {
            early_.push_back(request);
            unwantedSince_ = 0;
            return wakeThread();
        }
        const AVTimeRange range = cacher_->findRange(request.time);
        if (leadsTo(range)) unwantedSince_ = 0;
        Extracted fragment = findExtracted(range);
        const bool stored = std::any_of(recent_.begin(), recent_.end(),
                                        [&](const auto& each) { return each->range() == range; });
        if (!fragment && !stored && !cacher_->hasCachedRange(range)) {
            fragment = std::make_shared<VideoExtractFragRGBThumbReader>(range);
            queue_.push_back(fragment);
            wakeThread();
        }
        if (fragment && fragment->requestThumb(request)) return;
    }
    request.report(kThumbReady);
}

std::shared_ptr<AVFrame> VideoThumbReader::findThumb(int64_t time) {
    AVTimeRange range;
    std::shared_ptr<VideoFragRGBThumbReader> stored;
    {
        std::lock_guard lock(mutex_);
        if (!cacher_->isDivided()) return nullptr;
        range = cacher_->findRange(time);
        if (const Extracted fragment = findExtracted(range)) return fragment->getThumb(time);
        stored = findStored(range);
    }
    const auto thumb = stored ? stored->getThumb(time) : nullptr;
    std::lock_guard lock(mutex_);
    if (stored && !thumb) forget(range);  // damaged
    return thumb;
}

VideoThumbReader::Extracted VideoThumbReader::findExtracted(const AVTimeRange& range) const {
    if (current_ && current_->range() == range) return current_;
    const auto found = std::find_if(queue_.begin(), queue_.end(),
                                    [&](const Extracted& each) { return each->range() == range; });
    return found == queue_.end() ? nullptr : *found;
}

std::shared_ptr<VideoFragRGBThumbReader> VideoThumbReader::findStored(const AVTimeRange& range) {
    std::shared_ptr<VideoFragRGBThumbReader> fragment;
    for (const auto& each : recent_)
        if (each->range() == range) fragment = each;
    if (!fragment)
        if (const auto data = cacher_->getPacketThumb(range))
            fragment = std::make_shared<VideoCachedFragRGBThumbReader>(data);
    if (fragment) remember(fragment);
    return fragment;
}

void VideoThumbReader::remember(std::shared_ptr<VideoFragRGBThumbReader> fragment) {
    std::erase(recent_, fragment);
    recent_.push_front(std::move(fragment));
    if (recent_.size() > kMostRecent) recent_.pop_back();
}

void VideoThumbReader::forget(const AVTimeRange& range) {
    std::erase_if(recent_, [&](const auto& each) { return each->range() == range; });
    cacher_->forget(range);
}

void VideoThumbReader::wakeThread() {
    if (isQuit()) startThread();
    std::lock_guard wait(waitMutex_);
    workCame_ = true;
    notify();
}

// Whether the thread works at a fragment, or at one on the way to it.
bool VideoThumbReader::leadsTo(const AVTimeRange& range) const {
    return current_ && current_->range().getStartUs() <= range.getStartUs() &&
           cacher_->findGroup(current_->range()).isInRange(range.getStartUs());
}

void VideoThumbReader::threadLoopInternal() {
    std::unique_ptr<ThumbExtractor> extractor;
    while (!isQuit()) {
        ++loopCount_;
        if (hasWork())
            extractNext(extractor);
        else
            waitForWork(extractor);
    }
    std::lock_guard lock(mutex_);
    cacher_->flushWriteThumbs();
}

bool VideoThumbReader::hasWork() {
    std::lock_guard lock(mutex_);
    return !queue_.empty() || !early_.empty();
}

// What nobody waits for any more is still finished for the next time, but only when that is soon
// done: others may wait for the thread's right to work.
bool VideoThumbReader::isLeavingWork() {
    constexpr int64_t kPatience = 500000;  // us
    std::lock_guard lock(mutex_);
    const bool unwanted = unwantedSince_ != 0 && av_gettime_relative() - unwantedSince_ > kPatience;
    if (unwanted || isQuit()) current_.reset();
    return unwanted || isQuit();
}

// A film without an index is read to its end for that.
void VideoThumbReader::divideFilm() {
    std::vector<int64_t> keyFrames;
    bool left = false;
    const auto demuxer = AVDemuxer::createDemuxer(source_.path);
    if (demuxer->prepare(kDemuxVideo) >= 0)
        demuxer->findKeyFrameTimes({0, kUnboundedEnd}, keyFrames,
                                   [&] { return left = isLeavingWork(); });
    if (left) return;
    ThumbRequests waiting;
    {
        std::lock_guard lock(mutex_);
        cacher_->divide(keyFrames);
        waiting.swap(early_);
    }
    for (const ThumbRequest& each : waiting) submit(each);
}

// What has to be decoded on the way to a fragment is worth keeping: the next missing one comes
// first.
AVTimeRange VideoThumbReader::findNext(const AVTimeRange& wanted) const {
    const AVTimeRange group = cacher_->findGroup(wanted);
    const bool onTheWay = group.isInRange(reached_) && reached_ <= wanted.getStartUs();
    AVTimeRange next = cacher_->findRange(onTheWay ? reached_ : group.getStartUs());
    while (next != wanted && cacher_->hasCachedRange(next))
        next = cacher_->findRange(next.getEndUs());
    return next;
}

void VideoThumbReader::extractNext(std::unique_ptr<ThumbExtractor>& extractor) {
    const auto right = limiter_.requestExtractRight([this] { return isQuit(); });
    if (!right || !hasWork()) return;
    if (!cacher_->isDivided()) return divideFilm();
    Extracted fragment;
    {
        std::lock_guard lock(mutex_);
        if (queue_.empty()) return;
        const AVTimeRange next = findNext(queue_.front()->range());
        fragment = findExtracted(next);
        if (!fragment) fragment = std::make_shared<VideoExtractFragRGBThumbReader>(next);
        queue_.remove(fragment);
        current_ = fragment;
        unwantedSince_ = 0;
    }
    const AVTimeRange group = cacher_->findGroup(fragment->range());
    farFromKey_ = group.getStartUs() < fragment->range().getStartUs();
    if (!extractor) extractor = makeExtractor();
    const bool complete = extractor->extract(*fragment, group, [this] { return isLeavingWork(); });

    ThumbRequests waiting;
    {
        std::lock_guard lock(mutex_);
        if (!current_) {
            farFromKey_ = false;  // the extractor has lost its place
            return;
        }
        waiting = fragment->finish();
        current_.reset();
        reached_ = fragment->range().getEndUs();
        if (fragment->data()) remember(fragment);
        if (complete) cacher_->cachePacketThumb(fragment->data());
        if (av_gettime_relative() - lastFlush_ > kFlushInterval) {
            cacher_->flushWriteThumbs();
            lastFlush_ = av_gettime_relative();
        }
    }
    // Of a damaged fragment there may be a part.
    for (const ThumbRequest& each : waiting)
        each.report(fragment->data() ? kThumbReady : kThumbFailed);
}

std::unique_ptr<ThumbExtractor> VideoThumbReader::makeExtractor() const {
    if (isStickerSourceType(type_))
        return std::make_unique<StickerThumbExtractor>(source_.path, type_, rate_, size_);
    return std::make_unique<VideoThumbExtractor>(source_, rate_, size_);
}

// A decoder of large pictures takes 100 MB: who scrolls through many films mustn't leave one behind
// in each.
void VideoThumbReader::waitForWork(std::unique_ptr<ThumbExtractor>& extractor) {
    constexpr std::chrono::milliseconds kDecoderPatience{200};
    constexpr std::chrono::seconds kPatience{8};
    const auto came = [this] { return workCame_ || isQuit(); };
    std::unique_lock wait(waitMutex_);
    if (!farFromKey_ && !wake_.wait_for(wait, kDecoderPatience, came)) {
        wait.unlock();
        extractor.reset();
        wait.lock();
    }
    if (!wake_.wait_for(wait, kPatience, came)) {
        wait.unlock();
        std::lock_guard lock(mutex_);  // nobody asks meanwhile
        if (queue_.empty() && early_.empty()) tryStopThread();
        return;
    }
    workCame_ = false;
}

}  // namespace duzevuzuve
