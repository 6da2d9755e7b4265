/*
 * Puts one exclusive lock around the stream's controller, so that a seek and a render call can't
 * interleave. Both end in the controller's checkStatus(), which takes over the period and may seek
 * or switch the stream. The calls differ in whether the stream is followed at once and in which
 * thread they report.
 */
#include "kestrom/source/SourceStreamCommonRender.h"

#include <mutex>

namespace duzevuzuve {

void SourceStreamCommonRender::setParentRange(const AVLossyTimeRange& range) {
    std::lock_guard lock(lock_);
    controller_.setRange(range);
    // Overrides run with lock_ held and mustn't take it again, as it isn't recursive.
    onUpdateAttributeLocked(AttributeName::kParentRange);
}

void SourceStreamCommonRender::seek(const PlayPeriod& period, bool deferred) {
    using Check = SourceStreamAutoController::Check;
    std::lock_guard lock(lock_);
    // The status is dropped: the call is made for its effect on the period and the stream.
    controller_.checkStatus(deferred ? Check::kOnlyTakePeriod : Check::kFollow, false,
                            PlayPeriod2PlayPoint(period), 0, nullptr);
}

void SourceStreamCommonRender::restart() {
    std::lock_guard lock(lock_);
    controller_.beginNewPeriod();
}

void SourceStreamCommonRender::activeStream(bool active, bool onRenderThread) {
    std::lock_guard lock(lock_);
    // What was decoded ahead is lost with the decoder.
    if (!active && controller_.isActive()) controller_.beginNewPeriod();
    controller_.active(active, onRenderThread);
}

MediaRenderStatus SourceStreamCommonRender::checkStreamStatusOnRenderThread(
    const PlayPoint& point, int64_t duration, PlayPoint* sourcePoint) {
    std::lock_guard lock(lock_);
    return controller_.checkStatus(SourceStreamAutoController::Check::kFollow, true, point,
                                   duration, sourcePoint);
}

void SourceStreamCommonRender::prepareOnRenderThread(const PlayPoint& point,
                                                     const StreamingStates& states) {
    std::lock_guard lock(lock_);
    controller_.giveWay(states.hurries());
    controller_.checkStatus(SourceStreamAutoController::Check::kFollow, true, point, 0, nullptr);
}

}  // namespace duzevuzuve
