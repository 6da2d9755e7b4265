#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <shared_mutex>
#include <string>

#include "kestrom/core/CustomTaskThread.h"
#include "kestrom/core/EventReporter.h"
#include "kestrom/core/Snapshot.h"
#include "kestrom/core/StreamingStates.h"
#include "kestrom/core/VideoSizeMgr.h"
#include "kestrom/effects/EffectHost.h"
#include "kestrom/effects/VideoEffectManager.h"
#include "kestrom/effects/VlmFilterCache.h"
#include "kestrom/source/SourceManager.h"
#include "kestrom/timeline/AudioTrack.h"
#include "kestrom/timeline/StickerManager.h"
#include "kestrom/timeline/VideoTrack.h"

namespace duzevuzuve {

// The root of the editing model: tracks of clips, and effects over all of them.
//
// Any thread may edit. One video render thread draws frames and one audio thread mixes blocks, each
// on copies of the track lists that it refreshes when an edit changed them. Times are microseconds.
class Timeline : public EffectHost {
public:
    static std::shared_ptr<Timeline> CreateTimeline(std::shared_ptr<EventReporter> reporter);
    ~Timeline();

    // A negative position, or one past the end, appends.
    std::shared_ptr<VideoTrack> insertVideoTrack(int index, VideoTrackType type);
    std::shared_ptr<AudioTrack> insertAudioTrack(int index);
    // False when there is no such track.
    bool removeVideoTrack(int index);
    bool removeAudioTrack(int index);
    // A negative target, or one past the end, is the last position.
    bool moveVideoTrack(int from, int to);
    // Clearing video also removes the video effects and stickers of the timeline.
    void clear(bool audio, bool video);

    int videoTrackCount() const;
    int audioTrackCount() const;
    std::shared_ptr<VideoTrack> getVideoTrackByIndex(int index) const;
    std::shared_ptr<AudioTrack> getAudioTrackByIndex(int index) const;

    // The end of the main and collage tracks, else of the picture-in-picture tracks; of the audio
    // tracks only without any video track. A change is reported as ("chgTlDur", us).
    int64_t getDuration() const { return duration_; }
    // Of the first clip whose file can't be played: "film.mp4: there is no such file". Else empty.
    std::string findMediaError() const;
    // A track became longer or shorter; called without its lock.
    void onTrackDurationChanged();

    // The project's aspect, as any size of it, and the canvas it is shown or exported on. Frames
    // have the largest size of that aspect that fits.
    void changeTlVideoSize(int width, int height);
    void changeWindowSize(int width, int height);
    // Lets a paused preview draw anew, after an edit that no track and no effect notices by itself.
    void redraw() { frameChanged_ = true; }
    // The size of an export for which that one was asked: the largest of the film's shape in it. A
    // film that was never given a size takes that of the export. 0 x 0 asks for the film's own.
    KGL::Extent2D chooseExportSize(KGL::Extent2D asked);
    double getTlVideoAspect() const override;
    KGL::Extent2D getVideoSize() const;
    void changeRenderRate(int fps);
    void setAudioFormat(const AVSampleAttributes& format) { sources_->setAudioFormat(format); }

    // Shows the measured frame rate over the preview.
    void setShowFPS(bool show) { showFPS_ = show; }
    void setCurFPS(int fps);

    // The effects over the whole timeline, in drawing order.
    std::shared_ptr<VideoEffectManager> getVideoEffectMgr() const { return videoEffects_; }
    std::shared_ptr<StickerManager> getStickerMgr() const { return stickers_; }
    std::shared_ptr<VideoEffectManager> getPostVideoEffectMgr() const { return postEffects_; }
    std::shared_ptr<AudioEffectManager> getAudioEffectMgr() const { return audioEffects_; }

    std::shared_ptr<StreamingStates> getStreamingStates() const { return states_; }
    std::shared_ptr<SourceManager> getSourceManager() const override { return sources_; }
    // A scene file, loaded once however many effects use it; null when there is none.
    std::shared_ptr<Vlm::VlmFilter> loadVlmEffect(const std::string& path) override;
    // On an audio track of its own, which goes with the music.
    std::shared_ptr<EffectMusic> addMusic(const std::string& path, const AVTimeRange& trim,
                                          bool loop,
                                          std::weak_ptr<const EffectManager> holder) override;
    // Numbers the captures of frames, tracks and clips.
    int nextCaptureId() { return ++captureId_; }

    // Control thread.
    void seek(const PlayPeriod& period, bool preview);
    // When nothing renders any more: closes what all files were read with.
    void stopAllDec();

    // Video render thread: draws the frame at the play point into the graphic's current target. The
    // status is kEndOfStream from the timeline's end on. While exporting, a frame that isn't ready
    // comes back as not rendered: ask again.
    MediaRenderState renderImage(VideoCommRenderEnv env);
    bool needRenderWhenPause(VideoCommRenderEnv& env);
    void delGpuResource(Graphic* graphic);
    void stopVideoRender();

    // Audio thread: submits the sound of one block to the mixer.
    void renderAudio(AudioCommRenderEnv& env);
    void stopAudioRender();

private:
    class Music;

    explicit Timeline(std::shared_ptr<EventReporter> reporter);
    void createEffectMgr();

    template <class T>
    void addTrack(SharedList<T>& tracks, const std::shared_ptr<T>& track, int index);
    template <class T, class Is>
    bool removeTrack(SharedList<T>& tracks, Is is);
    template <class T>
    std::shared_ptr<T> getTrack(const SharedList<T>& tracks, int index) const;
    template <class Change>
    void changeVideoSize(const char* caller, Change change);

    void refreshVideoTracks(Graphic* graphic);
    // The time of the frame to draw: the last one from the end on.
    int64_t frameTime(const VideoCommRenderEnv& env) const;
    MediaRenderState renderBaseTracks(VideoCommRenderEnv& env, VideoCustomRenderInfo& info);
    void updateFPSCaption(const VideoCommRenderEnv& env);

    KGL::UniqueIdHelper<Track> id_;  // for the mixer of the timeline's own sound
    const std::shared_ptr<EventReporter> reporter_;
    const std::shared_ptr<CustomTaskThread> tasks_ = std::make_shared<CustomTaskThread>(false);
    const std::shared_ptr<StreamingStates> states_ = std::make_shared<StreamingStates>();
    const std::shared_ptr<SourceManager> sources_ =
        std::make_shared<SourceManager>(states_, tasks_);
    const std::shared_ptr<Vlm::VlmFilterCache> vlmCache_ = Vlm::VlmFilterCache::createFilterCache();

    mutable std::shared_mutex mutex_;  // guards the lists of tracks and music
    SharedList<VideoTrack> videoTracks_;
    SharedList<AudioTrack> audioTracks_;
    std::vector<std::weak_ptr<Music>> music_;  // of effects
    Snapshot<VideoSizeMgr> sizes_;
    std::atomic<bool> sizeChosen_ = false;  // the film's size was set
    std::atomic<int64_t> duration_ = 0;
    std::atomic<bool> frameChanged_ = false;  // a paused preview is out of date
    std::atomic<int> captureId_ = 0;

    std::shared_ptr<AudioEffectManager> audioEffects_;
    std::shared_ptr<VideoEffectManager> videoEffects_;
    std::shared_ptr<StickerManager> stickers_;
    std::shared_ptr<VideoEffectManager> postEffects_;

    // The video render thread's.
    RenderSnapshot<VideoTrack> renderTracks_;
    std::shared_ptr<AVCommonEffect> fpsCaption_;
    int shownFPS_ = 0;
    int lowestFPS_ = 1000;
    int highestFPS_ = 0;
    std::atomic<bool> showFPS_ = false;
    std::atomic<int> curFPS_ = 60;

    // The audio thread's.
    RenderSnapshot<VideoTrack> soundOfVideoTracks_;
    RenderSnapshot<AudioTrack> soundTracks_;
};

}  // namespace duzevuzuve
