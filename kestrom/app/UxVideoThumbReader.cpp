/*
 * Gives out thumbnails through a client of a reader that is shared between users of the same file,
 * and brings its news to the main queue. Requests return ids, the highest of which is kept in
 * lastReqId_. Cancelling copies that id to discardReqId_, and a thumbnail that becomes ready is
 * announced only if its id is above this mark. Without a client, requests give 0.
 */
#include "kestrom/app/UxVideoThumbReader.h"

#include <algorithm>

#include "kestrom/app/IOSEventReporter.h"
#include "kestrom/app/Numbers.h"
#include "kestrom/graphics/ImageIO.h"
#include "kestrom/jobs/thumbnails/VideoThumbnailManager.h"

using duzevuzuve::VideoThumbClient;
using duzevuzuve::VideoThumbnailManager;

std::shared_ptr<UxVideoThumbReader> UxVideoThumbReader::create(const std::string& path,
                                                               const std::string& cacheDir,
                                                               int refFps, const UxVec2& refSize,
                                                               const std::string& cachePath) {
    // Caps each side at 4096: a side of 5000 is asked for as 4096.
    const auto side = [](float length) { return std::min(usableSide(length), 4096U); };
    const auto reader = endOnMainThread(new UxVideoThumbReader);
    // When the manager has no reader for the file, client_ stays null, which is why the methods
    // below test it.
    if (auto shared = VideoThumbnailManager::getInstance().getThumbReader(
            path, cacheDir, refFps, {side(refSize.x), side(refSize.y)}, cachePath))
        reader->client_ = std::make_unique<VideoThumbClient>(
            std::move(shared), std::make_shared<IOSEventReporter>(reader));
    return reader;
}

UxVideoThumbReader::~UxVideoThumbReader() = default;

void UxVideoThumbReader::setMaxConcurrentCount(int count) {
    VideoThumbnailManager::getInstance().setExtractMaxcount(count);
}

std::shared_ptr<platform::Image> UxVideoThumbReader::getThumb(int64_t time, int timeoutMs) {
    const auto thumb =
        client_ ? client_->getThumb(usableTime(time), timeoutMs, AV_PIX_FMT_RGBA) : nullptr;
    auto image = duzevuzuve::wrapFrameToUIImage(thumb.get());
    return image ? std::make_shared<platform::Image>(std::move(*image)) : nullptr;
}

int64_t UxVideoThumbReader::requestThumb(int64_t time) {
    return client_ ? remember(client_->requestThumb(usableTime(time))) : 0;
}

int64_t UxVideoThumbReader::requestThumbs(const std::vector<int64_t>& times) {
    std::vector<int64_t> usable;
    for (const int64_t time : times) usable.push_back(usableTime(time));
    return client_ ? remember(client_->requestThumbs(usable)) : 0;
}

int64_t UxVideoThumbReader::remember(int64_t request) {
    // Taking the maximum keeps a 0, for nothing to come, from lowering the mark: after request 7
    // it stays 7.
    lastReqId_ = std::max(lastReqId_.load(), request);
    return request;
}

void UxVideoThumbReader::cancelPengingReqs() {
    if (client_) client_->cancelPendingRequest();
    // The client can't take back what is already posted to the main queue, so the mark holds it
    // off there. If 7 was the last id, news of 5 and 7 is dropped, and 8 gets through.
    discardReqId_ = lastReqId_.load();
}

void UxVideoThumbReader::onUxEvent(const std::string& event, const std::string& value) {
    if (event != "error") return;
    // The text is copied into the task, as the reference may no longer be valid when the task
    // runs.
    platform::MainQueue::post([self = weak_from_this(), value] {
        const auto reader = self.lock();
        if (!reader) return;
        av_log(nullptr, AV_LOG_WARNING, "onUxRequestThumbError %s\n", value.c_str());
        if (const auto callback = reader->thumbCallback.lock())
            callback->onThumbError(reader, value);
    });
}

void UxVideoThumbReader::onUxTwoArgEvent(int type, int64_t request, int64_t time) {
    if (type != duzevuzuve::kThumbReady) return;
    // What waits to be told must not keep the reader's threads and decoders alive.
    platform::MainQueue::post([self = weak_from_this(), request, time] {
        const auto reader = self.lock();
        if (!reader) return;
        av_log(nullptr, AV_LOG_WARNING, "onUxRequestThumbComplete %d, position = %f\n",
               int(request), double(time) / 1e6);
        const auto callback = reader->thumbCallback.lock();
        // Compared here and not before posting, so that a cancel made in between still counts.
        if (callback && reader->discardReqId_ < request)
            callback->onThumbReady(reader, request, time);
    });
}
