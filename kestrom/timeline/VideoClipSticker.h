#pragma once

#include "kestrom/effects/AudioEffectManager.h"
#include "kestrom/effects/PreNormVideoEffectMgr.h"
#include "kestrom/effects/VideoSticker.h"
#include "kestrom/graphics/MediaTextureManager.h"
#include "kestrom/source/ChangeableMediaSource.h"

namespace duzevuzuve {

// "vclipsticker": a film, a picture or an animated one over the frame, with its sound. It begins
// to play where the sticker starts:
//
//     timeline        0 . . . . . in |=== sticker =====| out
//     media                          0 . . . . . . .
class VideoClipSticker : public VideoSticker {
public:
    explicit VideoClipSticker(std::weak_ptr<EffectHost> host);

    // Any thread.
    void setFilePath(const std::string& path) { setMedia(path, kSourceNone); }
    void setStickerResName(const std::string& name) { setMedia(name, kSourceResImage); }
    void changeSettings(const std::function<void(SourceSettingAttribute&)>& change);
    ChangeableMediaSource& getMediaSource() { return media_; }
    // What the render thread shows of the media; for an exchange with a clip.
    const std::shared_ptr<SourceVideoRenderTarget>& getVideoTarget() const { return target_; }
    // After the media was exchanged.
    void refreshMediaInfo();

    std::shared_ptr<AudioEffectManager> obtainAudioEffectMgr() const { return audioEffects_; }
    // "vadjust" or, switched off at first, "venhance"; else null.
    std::shared_ptr<VideoEffect> getBindEffect(const std::string& name) const {
        return boundEffects_->getBindEffect(name);
    }

    void seek(const PlayPeriod& period, bool preview) override;
    void stopDec() override { media_.deactive(); }
    // Audio thread. The record's time is that of the timeline.
    void renderAudio(AudioCommRenderEnv& env, const AudioCustomRenderInfo& info);

    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    void onSettingChanged(int flags) override;
    // Without a picture, as of a missing file, the effects on it are never taken over.
    bool somethingDirty() override {
        return textures_.getTexture() && boundEffects_->propertiesChanged();
    }
    bool doTickSource(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) override;
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

private:
    void setMedia(const std::string& path, SourceType type);
    bool reportBrokenMedia(VideoCommRenderEnv& env) const;
    PlayPoint toSourcePoint(const PlayPoint& point, int64_t t) const;

    ChangeableMediaSource media_;
    const std::shared_ptr<PreNormVideoEffectMgr> boundEffects_;
    const std::shared_ptr<AudioEffectManager> audioEffects_;

    // The video render thread's.
    const std::shared_ptr<SourceVideoRenderTarget> target_ =
        std::make_shared<SourceVideoRenderTarget>();
    MediaTextureManager textures_;
    StickerAffineTransformer transformer_{0.1f, true};
};

}  // namespace duzevuzuve
