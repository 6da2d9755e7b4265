/*
 * Tells a decoding thread when a render's attributes have changed, and passes frames through the
 * rate limiter and the scaler to a receiver.
 */
#include "kestrom/source/SourceVideoPostProcessor.h"

#include <utility>

namespace duzevuzuve {

bool SourceVideoPostProcessor::checkPostProcessAttrFromRender(const SourceVideoRender& render) {
    // The number is read before the attributes. If a change falls in between, the copy already has
    // it, and the next look finds a new number but equal attributes.
    const int generation = render.getAttributeGeneration();
    if (generation == std::exchange(generation_, generation)) return false;
    const SourceVideoRenderAttribute attribute = render.getRenderAttribute();
    return attribute != std::exchange(attribute_, attribute);
}

void SourceVideoPostProcessor::updateResolution() {
    scaler_.checkResolution(static_cast<int>(attribute_.outSize.width),
                            static_cast<int>(attribute_.outSize.height));
}

void SourceVideoPostProcessor::limitAndScale(AVFrame* frame, AVStreamFilterDataReceiver* receiver) {
    if (limiter_.pass(frame)) scale(frame, receiver);
}

void SourceVideoPostProcessor::scale(AVFrame* frame, AVStreamFilterDataReceiver* receiver) {
    // The pixels of these frames aren't in memory that the scaler could read, so they go on in the
    // size they have.
    const bool hardware =
        frame->format == AV_PIX_FMT_VIDEOTOOLBOX || frame->format == AV_PIX_FMT_MEDIACODEC;
    AVFrame* scaled = hardware ? frame : scaler_.scale(frame);
    if (scaled && scaled->width > 0) receiver->onAVStreamFilterReceived(nullptr, scaled);
}

void SourceVideoPostProcessor::flush(int64_t target) {
    limiter_.reset(target);
    scaler_.close();
}

}  // namespace duzevuzuve
