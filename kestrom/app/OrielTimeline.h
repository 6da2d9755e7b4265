#pragma once

#include <cstdint>
#include <memory>

#include "kestrom/app/OrielTrack.h"

namespace duzevuzuve {
class Timeline;
}

// The edit: tracks of clips, and effects over all of them. Times are microseconds.
//
// A track is inserted before the one at the index; a negative index, or one past the end, appends.
class KESTROM_API OrielTimeline : public Handle<duzevuzuve::Timeline> {
public:
    using Handle::Handle;

    // The end of the longest video track; only without any does sound count.
    int64_t getDuration() const;

    // The main sequence of the film.
    std::shared_ptr<OrielVideoTrack> appendVideoTrack() { return insertVideoTrack(-1); }
    std::shared_ptr<OrielVideoTrack> insertVideoTrack(int index);
    // Pictures that float over it, one after the other. Single ones are easier as clip stickers,
    // which may enter and leave with an animation.
    std::shared_ptr<OrielVideoTrack> appendAuxVideoTrack() { return insertAuxVideoTrack(-1); }
    std::shared_ptr<OrielVideoTrack> insertAuxVideoTrack(int index);
    // Pictures side by side.
    std::shared_ptr<OrielVideoTrack> appendVideoCollageTrack();
    bool moveVideoTrack(int from, int to);
    void removeVideoTrack(int index);
    int getVideoTrackCount() const;
    // Without such a track, a handle on nothing.
    std::shared_ptr<OrielVideoTrack> getVideoTrackByIndex(int index) const;

    std::shared_ptr<OrielAudioTrack> appendAudioTrack() { return insertAudioTrack(-1); }
    std::shared_ptr<OrielAudioTrack> insertAudioTrack(int index);
    void removeAudioTrack(int index);
    int getAudioTrackCount() const;
    std::shared_ptr<OrielAudioTrack> getAudioTrackByIndex(int index) const;

    void clear(bool audio, bool video);

    // The film's shape, as any size of it. Until it is set, the preview is upright, 9:16, and an
    // export takes the shape of its own size.
    void changeVideoSize(int width, int height);
    float getVideoAspect() const;
    void setShowFPS(bool show);  // over the preview

    // These reach only the sound of stickers; clips and tracks have their own.
    std::shared_ptr<UxAudioEffectManager> getAudioEffectMgr();
    std::shared_ptr<UxVideoEffectManager> getVideoEffectMgr();
    std::shared_ptr<UxVideoStickerManager> getVideoStickerMgr();
    std::shared_ptr<UxVideoEffectManager> getPostVideoEffectMgr();  // over the stickers

private:
    std::shared_ptr<UxAudioEffectManager> audioEffects_;
    std::shared_ptr<UxVideoEffectManager> videoEffects_;
    std::shared_ptr<UxVideoStickerManager> stickers_;
    std::shared_ptr<UxVideoEffectManager> postEffects_;
};
