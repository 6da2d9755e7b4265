/*
 * Walks through the images of an animation and stores those in the fragment's range, at most one
 * for each slot of 1/rate s. One filter, built from the first image that is decoded, serves all
 * the others of the call.
 */
#include "kestrom/jobs/thumbnails/StickerThumbExtractor.h"

#include <algorithm>

#include "kestrom/jobs/thumbnails/ThumbGeometry.h"
#include "kestrom/media/filter/SafeFilter.h"

namespace duzevuzuve {

bool StickerThumbExtractor::extract(VideoExtractFragRGBThumbReader& fragment,
                                    const AVTimeRange& /*group*/,
                                    const std::function<bool()>& cancel) {
    const int rate = std::max(int(std::min(decoder_.getFps(), double(rate_))), 1);
    std::unique_ptr<SafeFilter> filter;
    std::shared_ptr<AVFrame> image;
    int64_t nextSlot = INT64_MIN;  // of 1/rate s, each of which gets one thumbnail
    for (int i = 0; i < decoder_.getFrameCount(); ++i) {
        const int64_t time = decoder_.getFrameTimeStamp(i);
        // At a rate of 10, images at 0, 40, 80 and 120 ms fall into slots 0, 0, 0 and 1: the first
        // and the last are kept. A slot is used up only by a stored thumbnail, so after a damaged
        // image the next one in the slot is tried.
        const int64_t slot = time * rate / 1000000;
        if (!fragment.range().isInRange(time) || slot < nextSlot) continue;
        const int status = decoder_.decodeAnimaImage(image, i, cancel);
        if (status == AVERROR_EXTERNAL) continue;  // damaged, and so is all before it
        if (status < 0) return false;
        // Shares the pixels but has its own time, so `image`, which goes back to the decoder on
        // the next turn, keeps what the decoder set.
        const AVFramePtr frame(av_frame_clone(image.get()));
        if (!frame) return false;
        frame->pts = time;
        if (!filter)
            filter = std::make_unique<SafeFilter>(
                getThumbFilterString(frame.get(), kOrientation0, size_, false));
        const AVFrame* thumb = filter->sendRecvFrame(frame.get());
        if (!thumb || !fragment.storeThumb(*thumb, rate)) return false;
        nextSlot = slot + 1;
    }
    return true;
}

}  // namespace duzevuzuve
