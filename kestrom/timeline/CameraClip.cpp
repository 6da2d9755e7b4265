/*
 * Gives the source context a picture size set from outside, and has it render live pictures in the
 * clip's own time, with no trimming or end check.
 */
#include "kestrom/timeline/CameraClip.h"

#include "kestrom/core/SizeUtils.h"

namespace duzevuzuve {

void CameraClip::setCameraSize(int width, int height) {
    SourceVideoRawAttribute attribute;
    attribute.size = {uint32_t(width), uint32_t(height)};
    attribute.ratio = getSizeRatio(attribute.size, kOrientation0);
    context_->setVideoAttribute(attribute);
}

MediaRenderState CameraClip::renderImage(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) {
    AVTimeRange range = getTrackRange();
    // For a clip that starts at 2000000 us, a time of 2500000 on the track becomes 500000.
    VideoCustomRenderInfo local(info.opaque, info.pts - range.getStartUs(), range.getDuration(),
                                info.target, info.keep);
    return context_->renderImage(env, local);
}

}  // namespace duzevuzuve
