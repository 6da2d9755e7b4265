/*
 * Declares a clip that draws pictures from its own media source, reached through overrides of the
 * base class.
 */
#pragma once

#include "kestrom/timeline/VideoClip.h"

namespace duzevuzuve {

// Plays a video, a still or an animated picture.
class StandardVideoClip : public VideoClip {
public:
    StandardVideoClip(std::weak_ptr<Timeline> timeline, std::weak_ptr<Track> track)
        : VideoClip(std::move(timeline), std::move(track), kClipTypeStandardVideo) {}
    // A plain member copy; dupClip calls createEffectMgr on it before it hands the copy out.
    StandardVideoClip(const StandardVideoClip& other) = default;

    bool isStillImage() const override;
    float getMediaAspect() const override;
    MediaRenderState renderImage(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

protected:
    void onSetFilePath() override;
    std::shared_ptr<Clip> dupClip() const override;
};

}  // namespace duzevuzuve
