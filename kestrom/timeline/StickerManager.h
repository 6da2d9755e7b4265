#pragma once

#include "kestrom/effects/AudioRenderInfo.h"
#include "kestrom/effects/VideoEffectManagerBase.h"
#include "kestrom/graphics/TargetStores.h"

namespace duzevuzuve {

class VideoClip;
class VideoClipSticker;
class VideoPIPTrack;

// What is stacked over the frame: a sticker, or a clip of a picture-in-picture track.
struct SortableStickerElement {
    VideoEffect* sticker = nullptr;
    VideoPIPTrack* track = nullptr;
    VideoClip* clip = nullptr;

    // Drawn in ascending order of these three. Clips have negative keys: of the same z they lie
    // below stickers.
    int z = 0;
    int key = 0;
    int position = 0;

    MediaRenderState renderImage(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) const;
};

// The stickers and captions of the timeline.
class StickerManager : public VideoEffectManagerBase {
public:
    using VideoEffectManagerBase::VideoEffectManagerBase;

    // Video render thread: draws the stickers alone, or stacked with the given clips, over the
    // record's target.
    MediaRenderState renderImage(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;
    MediaRenderState renderImageWithPIP(VideoCommRenderEnv& env, VideoCustomRenderInfo& info,
                                        std::vector<SortableStickerElement> elements);
    void deleteGpuResource(Graphic* graphic) override;

    // Audio thread.
    void renderAudio(AudioCommRenderEnv& env, const AudioCustomRenderInfo& info);
    void releaseAudioEffects() { releaseQueue(soundQueue_); }

protected:
    std::shared_ptr<AVCommonEffect> createEffect(const std::string& type) override;

private:
    std::vector<SortableStickerElement> getWorkingStickers(VideoCommRenderEnv& env,
                                                           const VideoCustomRenderInfo& info);
    MediaRenderState renderElements(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                                    const std::vector<SortableStickerElement>& elements);

    BackupTargetStore scratchStore_;
    EffectQueue<VideoClipSticker> soundQueue_;
};

}  // namespace duzevuzuve
