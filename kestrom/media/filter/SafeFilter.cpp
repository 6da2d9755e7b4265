/*
 * Feeds pictures to a video filter one by one and passes back a frame that it owns. Both ways in
 * end in filter(); they differ in what input_ may hold, a reference to the caller's picture or a
 * memory copy of a VideoToolbox one.
 */
#include "kestrom/media/filter/SafeFilter.h"

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/media/filter/FilterDescriptions.h"
#include "kestrom/media/filter/VTBFrame.h"

namespace duzevuzuve {

SafeFilter::SafeFilter(const std::string& description) : filter_(createVideoFilter(description)) {}

AVFrame* SafeFilter::sendRecvFrame(const AVFrame* frame) {
    if (av_frame_ref_safe(input_.get(), frame) < 0) return nullptr;
    return filter(input_.get());
}

AVFrame* SafeFilter::sendRecvFrameWithoutKeepInput(AVFrame* frame) {
    if (frame->format != AV_PIX_FMT_VIDEOTOOLBOX) return filter(frame);
    if (copyDataFromVTBFrame(input_.get(), frame) < 0) {
        av_log(nullptr, AV_LOG_ERROR, "Error transferring the data to system memory\n");
        return nullptr;
    }
    return filter(input_.get());
}

AVFrame* SafeFilter::filter(AVFrame* frame) {
    filter_->push(frame);
    // Ends the life of the picture returned last, even if nothing new comes.
    av_frame_unref(output_.get());
    return filter_->recv(output_.get()) >= 0 ? output_.get() : nullptr;
}

void SafeFilter::flush() {
    filter_->flush();
}

}  // namespace duzevuzuve
