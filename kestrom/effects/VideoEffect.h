#pragma once

#include "kestrom/effects/AVCommonEffect.h"
#include "kestrom/effects/VideoRenderInfo.h"

namespace duzevuzuve {

// An effect that draws into the frame. Its manager ticks and renders it once per frame on the video
// render thread. Times are microseconds in the time of whatever holds the effect, and parentDur is
// the length of that.
class VideoEffect : public AVCommonEffect {
public:
    using AVCommonEffect::AVCommonEffect;
    ~VideoEffect() override;

    // Null for an unknown type name.
    static std::shared_ptr<VideoEffect> CreateVideoEffect(std::weak_ptr<EffectHost> host,
                                                          const std::string& type);

    // Prepares or releases resources; answers whether the effect draws at t.
    bool tickSource(VideoCommRenderEnv& env, int64_t t, int64_t parentDur);
    MediaRenderState render(VideoCommRenderEnv& env, VideoCustomRenderInfo& info);

    // Whether a paused preview is out of date: because of any change, or of one that shows at t.
    bool propertiesChanged();
    bool needRenderWhenPause(VideoCommRenderEnv& env, int64_t t, int64_t parentDur);

    // The stacking order among stickers and picture-in-picture clips.
    void setZValue(int z);
    int getZValue() const { return zValue_; }

    // Made by the sticker manager.
    void setSticker(bool sticker) { sticker_ = sticker; }
    bool isSticker() const { return sticker_; }
    // Made by another effect as a part of it.
    void setNested(bool nested) { nested_ = nested; }
    bool isNested() const { return nested_; }

    // Whether the effect reads the frame below it.
    virtual bool needInputImage() { return false; }

    // For effects with media of their own.
    virtual void seek(const PlayPeriod& period, bool preview) {}
    virtual void stopDec() {}

    // Overriders drop their GPU objects, then call this one.
    virtual void deleteGpuResource(Graphic* graphic);

    void* QueryInterface(std::string_view id) override;

protected:
    virtual MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) = 0;
    virtual bool doTickSource(VideoCommRenderEnv& env, int64_t t, int64_t parentDur);
    // Asked after a tick within the effect's range.
    virtual bool doesEffectWork(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) {
        return true;
    }
    // Effect times at which the effect first needs a further GPU program. Building one takes longer
    // than a frame, so each is drawn small and unseen while the effect's range is still ahead.
    virtual std::vector<int64_t> getNewProgramTimes() const { return {}; }
    // State beside the properties that a paused preview should show.
    virtual bool somethingDirty() { return false; }

    bool onCheckProp(const std::string& name, const PropValue& value) override;

    // "ignoreem": key frames play on while captions are being edited.
    bool ignoresEditMode() const { return ignoreEditMode_; }

private:
    void update(int64_t parentDur);
    void buildNextProgram(VideoCommRenderEnv& env, int64_t parentDur);

    std::atomic<int> zValue_ = 0;
    bool sticker_ = false;
    bool nested_ = false;
    bool gpuReleased_ = true;
    size_t programsBuilt_ = 0;  // of getNewProgramTimes(), since the properties last changed
    std::atomic<bool> ignoreEditMode_ = false;
};

}  // namespace duzevuzuve
