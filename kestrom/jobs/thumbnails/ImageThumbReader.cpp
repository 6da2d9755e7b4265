/*
 * Decodes a still picture once on a task thread and serves every request with the result. Requests
 * gather under the mutex until runTask() has made its attempt, which counts as done even if it
 * fails; later ones are answered at once by submit().
 */
#include "kestrom/jobs/thumbnails/ImageThumbReader.h"

#include <algorithm>
#include <utility>

#include "kestrom/core/StringUtils.h"
#include "kestrom/graphics/ImageIO.h"
#include "kestrom/jobs/thumbnails/ThumbGeometry.h"
#include "kestrom/media/filter/SafeFilter.h"

namespace duzevuzuve {

void ImageThumbReader::cancelPendingRequest(const std::shared_ptr<EventReporter>& client) {
    std::lock_guard lock(mutex_);
    std::erase_if(requests_, [&](const ThumbRequest& each) { return each.isFrom(client); });
}

void ImageThumbReader::submit(const ThumbRequest& request) {
    {
        std::lock_guard lock(mutex_);
        if (!done_) {
            requests_.push_back(request);
            // Later requests share the task of the first. If all are cancelled, the next one
            // queues it again, so runTask() may find nothing left to do.
            if (requests_.size() == 1) thread_.queueTask(weak_from_this());
            return;
        }
    }
    // Reported without the lock, since a client may ask for the thumbnail right away and
    // findThumb() takes the same mutex.
    request.report(kThumbReady);
}

std::shared_ptr<AVFrame> ImageThumbReader::findThumb(int64_t) {
    std::lock_guard lock(mutex_);
    return thumb_;
}

void ImageThumbReader::runTask() {
    {
        std::lock_guard lock(mutex_);
        if (done_ || requests_.empty()) return;
    }
    const auto thumb = extract();
    ThumbRequests waiting;
    {
        std::lock_guard lock(mutex_);
        // Changed under one lock with the list, so a request is either in `waiting` or sees done_;
        // none is lost in between.
        done_ = true;
        thumb_ = thumb;
        waiting = std::exchange(requests_, {});
    }
    // Also of a photo that can't be decoded: who waits asks for the thumbnail, and gets none.
    for (const ThumbRequest& each : waiting) each.report(kThumbReady);
}

std::shared_ptr<AVFrame> ImageThumbReader::extract() const {
    SourceVideoRawAttribute picture;
    if (!FoundImageExifInfo(path_, picture)) return nullptr;
    // Decoded smaller where that is cheaper, but not below the thumbnail's size.
    constexpr uint32_t kStrongestReduction = 6;
    const Extent2D cover = getThumbAdjustSize(picture.size, picture.orientation, size_);
    // A picture 4000 wide gives 4 for a cover of 900, and 10 for one of 400, which is then limited
    // to 6. The lower bound of the divisor also keeps it from being zero.
    const uint32_t reduction = picture.size.width / (cover.width < 5 ? 4 : cover.width);
    const AVFramePtr image = newAVFrame();
    if (!decodeImage(image.get(), path_, int(std::clamp(reduction, 1U, kStrongestReduction))))
        return nullptr;

    std::string filters = getThumbFilterString(image.get(), picture.orientation, size_, true);
    if (picture.mirrorX) appendFilterString(filters, ",", "hflip");
    if (picture.mirrorY) appendFilterString(filters, ",", "vflip");
    SafeFilter filter(filters);
    const AVFrame* thumb = filter.sendRecvFrame(image.get());
    // The clone holds its own reference to the pixels and so outlasts the filter, which ends with
    // this function.
    return thumb ? std::shared_ptr<AVFrame>(av_frame_clone(thumb), AVFrameDeleter()) : nullptr;
}

}  // namespace duzevuzuve
