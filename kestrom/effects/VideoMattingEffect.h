#pragma once

#include <memory>
#include <string>

#include "kestrom/core/Snapshot.h"
#include "kestrom/effects/AutoVideoFrameGpuLoader.h"
#include "kestrom/effects/VideoEffect.h"

namespace duzevuzuve {

// A film whose brightness says what of a clip's picture stays. Times are microseconds.
struct VideoMattingConfig {
    std::string path;
    AVTimeRange sourceRange;  // of the clip's media, in which it applies; the matte starts with it
    AVTimeRange trimRange;    // of the matte
    bool softDecode = true;
    int decoderThreads = 2;
};

// "matting": cuts a clip out of its background. Every clip of an editing session has one, mostly
// without a matte.
class VideoMattingEffect : public VideoEffect {
public:
    explicit VideoMattingEffect(std::weak_ptr<EffectHost> host);

    // Any thread.
    void setMattingConfig(const VideoMattingConfig& config);

    void stopDec() override;
    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool doTickSource(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) override;
    bool doesEffectWork(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) override;
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

private:
    struct Setting {
        AVTimeRange sourceRange;
        std::shared_ptr<AutoVideoFrameGpuLoader> loader;  // plays the matte; null without one
    };

    void updateMattingConfig(Graphic* graphic);
    int64_t matteTime(int64_t t) const;

    Snapshot<Setting> setting_;
    Setting applied_;  // the render thread's
};

}  // namespace duzevuzuve
