/*
 * Keeps the tracks of an edit and turns them into frames and blocks of sound. The track lists are
 * changed under one mutex, and a removal then recomputes the duration, which also moves the music
 * of effects. The video render thread works on its own copy of the list and draws base tracks,
 * video effects, picture-in-picture clips sorted in with stickers, and post effects, in that
 * order; the audio thread has two copies of its own. A track taken out of a list lives on in these
 * copies, so a thread that finds itself the last holder stops the decoders.
 */
#include "kestrom/timeline/Timeline.h"

#include <algorithm>

#include "kestrom/core/ExportDefaults.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/timeline/AudioTrackRenderEnvGuard.h"
#include "kestrom/timeline/VideoPIPTrack.h"

namespace duzevuzuve {

// Built in two steps, since the effect managers are given a shared pointer to the timeline, and
// sharedFrom can't make one before a shared_ptr owns the object. The constructor is private, so
// make_shared can't be used.
std::shared_ptr<Timeline> Timeline::CreateTimeline(std::shared_ptr<EventReporter> reporter) {
    std::shared_ptr<Timeline> timeline(new Timeline(std::move(reporter)));
    timeline->createEffectMgr();
    return timeline;
}

Timeline::Timeline(std::shared_ptr<EventReporter> reporter) : reporter_(std::move(reporter)) {
    states_->mediaErrors().setReporter(reporter_);
    // Written straight into the sizes and not through changeTlVideoSize, so sizeChosen_ stays
    // false and an export with a given size may still replace the 720 x 1280 shape.
    sizes_.update([](auto& sizes) {
        sizes.updateVideoSizeRatio({720, 1280});
        sizes.updateCanvasSize({720, 1280});
        sizes.updateRenderRate(60);
    });
}

Timeline::~Timeline() {
    av_log(nullptr, AV_LOG_INFO, "%s\n", "~Timeline");
}

void Timeline::createEffectMgr() {
    auto self = sharedFrom(this);
    audioEffects_ = std::make_shared<AudioEffectManager>(self);
    videoEffects_ = std::make_shared<VideoEffectManager>(self);
    stickers_ = std::make_shared<StickerManager>(self);
    postEffects_ = std::make_shared<VideoEffectManager>(self);
}

// --- Music of effects

class Timeline::Music : public EffectMusic {
public:
    Music(std::shared_ptr<AudioTrack> track, std::shared_ptr<Clip> clip,
          std::weak_ptr<const EffectManager> holder)
        : track_(std::move(track)), clip_(std::move(clip)), holder_(std::move(holder)) {}
    // Often on the render thread, which is the last to let go of an effect, while the app may be
    // moving tracks.
    ~Music() override {
        // The clip has to go first, or the count below would still include it. A track that has
        // got another clip meanwhile stays, and the track is looked up by identity because its
        // index may have changed.
        clip_->removeFromParent();
        const auto timeline = track_->getTimeline();
        if (timeline && !track_->getClipCount())
            timeline->removeTrack(timeline->audioTracks_,
                                  [&](auto& track) { return track == track_; });
    }
    void setRange(const AVTimeRange& range) override {
        range_.set(range);
        clip_->disableCustomTrackRange();
        const AVTimeRange place = getPlace();
        clip_->setTrackInPoint(place.getStartUs(), true);
        // Without an end a loop plays to that of the film.
        if (place.getEndUs() != kUnboundedEnd) clip_->setTrackOutPoint(place.getEndUs(), true);
    }
    void setMuted(bool muted) override { clip_->setVolume(muted ? 0 : 1, true); }
    // After any edit: the effect's clip may have moved.
    void follow() {
        const AVTimeRange place = getPlace();
        if (place.getEndUs() != kUnboundedEnd && place != clip_->getTrackRange())
            clip_->setTrackRange(place.getStartUs(), place.getEndUs(), true);
    }

private:
    // Moves the range from the holder's time into that of the film and cuts it at the holder's
    // end. A range of 1 s to 4 s in a holder at 10 s to 12 s becomes 11 s to 14 s, and is cut to
    // 11 s to 12 s.
    AVTimeRange getPlace() const {
        const auto holder = holder_.lock();
        const AVTimeRange around = holder ? holder->getPlace() : AVTimeRange();
        AVTimeRange range = range_.get();
        range.shiftRange(around.getStartUs());
        return {range.getStartUs(), std::min(range.getEndUs(), around.getEndUs())};
    }

    const std::shared_ptr<AudioTrack> track_;
    const std::shared_ptr<Clip> clip_;
    const std::weak_ptr<const EffectManager> holder_;
    Snapshot<AVTimeRange> range_;  // in the holder's time
};

std::shared_ptr<EffectMusic> Timeline::addMusic(const std::string& path, const AVTimeRange& trim,
                                                bool loop,
                                                std::weak_ptr<const EffectManager> holder) {
    const auto track = insertAudioTrack(-1);
    const auto clip = track->insertClip(path, -1, trim.getStartUs(), trim.getEndUs());
    clip->setLoop(loop);
    // Made before the file is checked: on the null return below its destructor takes the clip and
    // the new track out again.
    auto music = std::make_shared<Music>(track, clip, std::move(holder));
    // The film can do without it; the listener has heard of the file.
    if (!clip->getMediaSource().getRawAttribute().error.empty()) return nullptr;
    // Taken only now, because inserting a track and destroying music both lock the same mutex,
    // which isn't recursive.
    std::unique_lock lock(mutex_);
    std::erase_if(music_, [](auto& other) { return other.expired(); });
    music_.push_back(music);
    return music;
}

// --- Tracks

template <class T>
void Timeline::addTrack(SharedList<T>& tracks, const std::shared_ptr<T>& track, int index) {
    std::unique_lock lock(mutex_);
    // Signed, so that a negative index compares as negative. With three tracks, indexes of -1, 3
    // and 7 all append.
    int count = tracks.items.size();
    if (index < 0 || index > count) index = count;
    tracks.items.insert(tracks.items.begin() + index, track);
    // Removal by index compares with getIndex of the track, so the numbers are renewed before the
    // lock is released.
    tracks.renumber();
}

std::shared_ptr<VideoTrack> Timeline::insertVideoTrack(int index, VideoTrackType type) {
    auto track = VideoTrack::CreateVideoTrack(sharedFrom(this), type);
    addTrack(videoTracks_, track, index);
    return track;
}

std::shared_ptr<AudioTrack> Timeline::insertAudioTrack(int index) {
    auto track = AudioTrack::CreateAudioTrack(sharedFrom(this));
    addTrack(audioTracks_, track, index);
    return track;
}

// The predicate runs with the mutex held and mustn't call anything that locks it again.
template <class T, class Is>
bool Timeline::removeTrack(SharedList<T>& tracks, Is is) {
    std::shared_ptr<T> removed;  // let go of after the lock
    {
        std::unique_lock lock(mutex_);
        const auto found = std::ranges::find_if(tracks.items, is);
        if (found == tracks.items.end()) return false;
        removed = std::move(*found);
        tracks.items.erase(found);
        tracks.renumber();
    }
    onTrackDurationChanged();
    return true;
}

bool Timeline::removeVideoTrack(int index) {
    return removeTrack(videoTracks_, [=](auto& track) { return track->getIndex() == index; });
}
bool Timeline::removeAudioTrack(int index) {
    return removeTrack(audioTracks_, [=](auto& track) { return track->getIndex() == index; });
}

bool Timeline::moveVideoTrack(int from, int to) {
    std::unique_lock lock(mutex_);
    auto& tracks = videoTracks_.items;
    int count = tracks.size();
    if (to < 0 || to >= count) to = std::max(count, 1) - 1;
    if (from == to || from < 0 || from >= count) return false;
    auto track = std::move(tracks[from]);
    tracks.erase(tracks.begin() + from);
    // The target is a position in the list without the moved track: from 0 to 2, A B C D becomes B
    // C D and then B C A D.
    tracks.insert(tracks.begin() + to, std::move(track));
    videoTracks_.renumber();
    return true;
}

void Timeline::clear(bool audio, bool video) {
    // Collects the tracks so that they are destroyed, and their decoders stopped, with the mutex
    // released.
    std::vector<std::shared_ptr<Track>> removed;
    auto take = [&](auto& tracks) {
        std::ranges::move(tracks.items, std::back_inserter(removed));
        tracks.items.clear();
        tracks.renumber();
    };
    {
        std::unique_lock lock(mutex_);
        if (audio) take(audioTracks_);
        if (video) take(videoTracks_);
    }
    if (video) {
        videoEffects_->removeAllEffectQueues();
        postEffects_->removeAllEffectQueues();
        stickers_->removeAllEffectQueues();
    }
    for (auto& track : removed) {
        // A count of 1 means that nobody else, such as a render thread's copy, has the track.
        // Otherwise it is left running, and the render threads make the same test when they drop
        // it.
        if (track.use_count() == 1) track->stopAllDec();
    }
    onTrackDurationChanged();
}

int Timeline::videoTrackCount() const {
    std::shared_lock lock(mutex_);
    return videoTracks_.items.size();
}

int Timeline::audioTrackCount() const {
    std::shared_lock lock(mutex_);
    return audioTracks_.items.size();
}

template <class T>
std::shared_ptr<T> Timeline::getTrack(const SharedList<T>& tracks, int index) const {
    std::shared_lock lock(mutex_);
    bool exists = index >= 0 && index < int(tracks.items.size());
    return exists ? tracks.items[index] : nullptr;
}

std::shared_ptr<VideoTrack> Timeline::getVideoTrackByIndex(int index) const {
    return getTrack(videoTracks_, index);
}

std::shared_ptr<AudioTrack> Timeline::getAudioTrackByIndex(int index) const {
    return getTrack(audioTracks_, index);
}

void Timeline::onTrackDurationChanged() {
    int64_t before, duration;
    std::vector<std::weak_ptr<Music>> music;
    {
        std::unique_lock lock(mutex_);
        int64_t base = 0, overlay = 0;
        for (auto& track : videoTracks_.items) {
            auto& end = track->getVideoTrackType() == kVideoTrackPIP ? overlay : base;
            end = std::max(end, track->getTimelineEnd());
        }
        // The presence of a video track is what counts: even one that ends at 0 keeps the audio
        // tracks out.
        if (videoTracks_.items.empty()) {
            for (auto& track : audioTracks_.items) base = std::max(base, track->getTimelineEnd());
        }
        // Base tracks ending at 8 s and an overlay at 12 s give 8 s; the overlay alone gives 12 s.
        duration = base > 0 ? base : overlay;
        before = duration_.exchange(duration);
        frameChanged_ = true;
        av_log(nullptr, AV_LOG_INFO, "updateTimelineDur dur =%f\n", duration / 1e6);
        // A copy, because the entries are followed with the mutex released: if the reference taken
        // there turns out to be the last, the music's destructor removes its track and locks the
        // mutex.
        music = music_;
    }
    for (auto& entry : music)
        if (const auto playing = entry.lock()) playing->follow();
    states_->countSoundEdit();
    if (duration != before && reporter_) {
        reporter_->reportEvent("chgTlDur", std::to_string(duration));
    }
}

std::string Timeline::findMediaError() const {
    std::shared_lock lock(mutex_);
    std::string error;
    for (auto& track : videoTracks_.items)
        if (error.empty()) error = track->findMediaError(duration_);
    for (auto& track : audioTracks_.items)
        if (error.empty()) error = track->findMediaError(duration_);
    return error;
}

// --- Size and rate

template <class Change>
void Timeline::changeVideoSize(const char* caller, Change change) {
    bool changed = false;
    KGL::Extent2D size;
    // The size is read inside the update, so that it belongs to this change and not to one that
    // another thread makes right after.
    sizes_.update([&](auto& sizes) {
        changed = change(sizes);
        size = sizes.getVideoSize();
    });
    if (!changed) return;
    av_log(nullptr, AV_LOG_INFO, "%s vSize = %d-%d\n", caller, size.width, size.height);
    sources_->changeCanvasSize(size);
    frameChanged_ = true;
}

void Timeline::changeTlVideoSize(int width, int height) {
    // Set even if the size turns out to be the one already there: a film given 720 x 1280 on
    // purpose must keep that shape in an export.
    sizeChosen_ = true;
    changeVideoSize("changeTlVideoSize", [=](auto& sizes) {
        return sizes.updateVideoSizeRatio({uint32_t(width), uint32_t(height)});
    });
}

void Timeline::changeWindowSize(int width, int height) {
    changeVideoSize("changeWindowSize", [=](auto& sizes) {
        return sizes.updateCanvasSize({uint32_t(width), uint32_t(height)});
    });
}

KGL::Extent2D Timeline::chooseExportSize(KGL::Extent2D asked) {
    const KGL::Extent2D film = sizes_.get().getVideoSizeRatio();
    // One side of 0 is enough to get the film's own size. A film of 1920 x 1080 is returned as it
    // is; one of 16 x 9 has a shorter side of 9, below 64, and gets its size from the aspect and
    // the 720 resolution.
    if (asked.width == 0 || asked.height == 0) {
        constexpr uint32_t smallestSize = 64;  // below, the numbers stand for a shape alone: 16 x 9
        if (std::min(film.width, film.height) >= smallestSize) return film;
        return getExportSize(float(getTlVideoAspect()), kResolution720, false);
    }
    if (!sizeChosen_) {
        changeVideoSize("chooseExportSize",
                        [=](auto& sizes) { return sizes.updateVideoSizeRatio(asked); });
        return asked;
    }
    VideoSizeMgr fit;
    fit.updateVideoSizeRatio(film);
    fit.updateCanvasSize(asked);
    const KGL::Extent2D size = fit.getVideoSize();
    constexpr uint32_t rounding = 8;  // sides of films are no more exact than that
    // A film of 1280 x 718 asked for 1280 x 720 fits as about 1280 x 718; 726 exceeds 720, so the
    // asked size is used. A 4 x 3 film in 1920 x 1080 fits as 1440 x 1080; 1448 doesn't reach
    // 1920, so the fitted size is used.
    const bool sameShape =
        size.width + rounding > asked.width && size.height + rounding > asked.height;
    return sameShape ? asked : size;
}

void Timeline::changeRenderRate(int fps) {
    bool changed = false;
    sizes_.update([&](auto& sizes) { changed = sizes.updateRenderRate(fps); });
    if (changed) sources_->changeRenderRate(fps);
}

double Timeline::getTlVideoAspect() const {
    auto ratio = sizes_.get().getVideoSizeRatio();
    return double(ratio.width) / std::max(ratio.height, 1u);
}

KGL::Extent2D Timeline::getVideoSize() const {
    return sizes_.get().getVideoSize();
}

std::shared_ptr<Vlm::VlmFilter> Timeline::loadVlmEffect(const std::string& path) {
    return vlmCache_ && !path.empty() ? vlmCache_->createFilter(path) : nullptr;
}

// --- Control thread

void Timeline::seek(const PlayPeriod& period, bool preview) {
    std::shared_lock lock(mutex_);
    for (auto& track : videoTracks_.items) track->seek(period, preview);
    for (auto& track : audioTracks_.items) track->seek(period, preview);
    videoEffects_->seek(period, preview);
    postEffects_->seek(period, preview);
    stickers_->seek(period, preview);
}

void Timeline::stopAllDec() {
    sources_->closeSounds();
    std::shared_lock lock(mutex_);
    for (auto& track : videoTracks_.items) track->stopAllDec();
    for (auto& track : audioTracks_.items) track->stopAllDec();
    videoEffects_->stopAllDec();
    postEffects_->stopAllDec();
    stickers_->stopAllDec();
}

// --- Video render thread

void Timeline::refreshVideoTracks(Graphic* graphic) {
    // What refresh returns are the tracks that left the list. Their GPU resources are deleted here
    // because this thread has the graphic, even if the audio thread still has the track.
    for (auto& track : renderTracks_.refresh(videoTracks_, mutex_)) {
        track->deleteGpuResource(graphic);
        if (track.use_count() == 1) track->stopAllDec();
    }
}

int64_t Timeline::frameTime(const VideoCommRenderEnv& env) const {
    // With a duration of 10000000 a play point of 12000000 gives 9999999. An empty timeline gives
    // -1 from the inner minimum, raised to 0.
    return std::max<int64_t>(std::min(env.playPoint.getPtsUs(), duration_ - 1), 0);
}

MediaRenderState Timeline::renderImage(VideoCommRenderEnv env) {
    env.graphic->setCanvasSize(getVideoSize());
    // Cleared before the track list is read: an edit during the drawing sets it again and so leads
    // to another frame. Cleared afterwards, that edit would be lost.
    frameChanged_ = false;
    refreshVideoTracks(env.graphic);
    updateFPSCaption(env);

    int64_t duration = duration_;
    int64_t pts = frameTime(env);
    bool atEnd = env.playPoint.getPtsUs() >= duration;
    // Clips tell by the play point whether they have moved.
    env.playPoint.offset = pts - env.playPoint.period.start;

    // base -> video effects -> stickers over it -> post effects. Without effects there is no
    // picture in between: a copy costs as much as decoding does.
    auto videoEffects = videoEffects_->getRenderContext(env, pts, duration);
    auto postEffects = postEffects_->getRenderContext(env, pts, duration);
    // With both kinds of effects base, middle and output are three targets. With post effects
    // alone base and middle share the scratch one; with none, all three are the output and nothing
    // is copied between them.
    auto* output = env.graphic->getCurrentTarget();
    auto scratch = postEffects.empty() ? nullptr : env.graphic->getCacheTarget();
    auto* middle = scratch ? scratch.get() : output;
    auto separateBase = videoEffects.empty() ? nullptr : env.graphic->getCacheTarget();
    auto* base = separateBase ? separateBase.get() : middle;

    VideoCustomRenderInfo baseInfo(true, pts, duration, base, false);
    auto state = renderBaseTracks(env, baseInfo);
    if (!state.rendered) return state;

    // Only collected here. They are drawn with the stickers, because either may lie above the
    // other depending on z.
    std::vector<SortableStickerElement> pips;
    for (auto& track : renderTracks_) {
        auto* pip = dynamic_cast<VideoPIPTrack*>(track.get());
        if (pip && pip->tickImage(env, pts, duration)) pip->getWorkingPIP(env, baseInfo, pips);
    }

    auto merge = [&](MediaRenderState layer) {
        // A layer with an available status but nothing drawn mustn't hold up the frame.
        layer.rendered = layer.rendered || availMediaRenderStatus(layer.status);
        state.updateStateIfNeed(layer);
        return state.rendered;
    };
    auto* picture = base->colorTexture.get();
    VideoCustomRenderInfo effectInfo(true, pts, duration, picture, middle, false);
    // The last argument is keep: stickers go over the picture that is already in middle, while
    // effects write theirs from the picture given to them.
    VideoCustomRenderInfo stickerInfo(true, pts, duration, picture, middle, true);
    // Stops at the first layer that isn't ready, and the post effects are then skipped.
    bool complete = (!separateBase ||
                     merge(videoEffects_->renderImageWithContext(env, effectInfo, videoEffects))) &&
                    merge(stickers_->renderImageWithPIP(env, stickerInfo, std::move(pips)));
    if (complete && scratch) {
        VideoCustomRenderInfo postInfo(true, pts, duration, middle->colorTexture.get(), output,
                                       false);
        merge(postEffects_->renderImageWithContext(env, postInfo, postEffects));
    }

    // The end is told by the timeline's clock alone: a clip whose file ran out early must not pass
    // for the end of the film.
    if (availMediaRenderStatus(state.status)) {
        state.status = atEnd ? MediaRenderStatus::kEndOfStream : MediaRenderStatus::kRendered;
    }
    return state;
}

MediaRenderState Timeline::renderBaseTracks(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) {
    MediaRenderState state;
    for (auto& track : renderTracks_) {
        if (track->getVideoTrackType() == kVideoTrackPIP) continue;
        if (!track->tickImage(env, info.pts, info.duration)) continue;
        auto result = track->renderImage(env, info);
        if (!env.merge(result, state)) return state;
        // Once a track has drawn, later ones must leave its picture in place. The caller's record
        // is changed, not a copy.
        info.keep = info.keep || result.rendered;
    }
    // No track drew, so the target still holds whatever was there before and has to be cleared for
    // the effects and stickers to come.
    if (!info.keep) {
        env.graphic->getKGLGraphic()->clearRenderTargetColor(info.target, clearColor(true));
    }
    return state;
}

bool Timeline::needRenderWhenPause(VideoCommRenderEnv& env) {
    int64_t duration = duration_;
    int64_t pts = frameTime(env);
    // The first yes ends the chain. setCanvasSize isn't a mere question: it gives the graphic the
    // current size as well. frameChanged_ is only read here and is cleared by the next
    // renderImage.
    return frameChanged_ || renderTracks_.isStale(videoTracks_) ||
           env.graphic->setCanvasSize(getVideoSize()) ||
           std::ranges::any_of(
               renderTracks_,
               [&](auto& track) { return track->needRenderWhenPause(env, pts, duration); }) ||
           videoEffects_->needRenderWhenPause(env, pts, duration) ||
           stickers_->needRenderWhenPause(env, pts, duration) ||
           postEffects_->needRenderWhenPause(env, pts, duration);
}

void Timeline::delGpuResource(Graphic* graphic) {
    for (auto& track : renderTracks_) track->deleteGpuResource(graphic);
    videoEffects_->deleteGpuResource(graphic);
    postEffects_->deleteGpuResource(graphic);
    stickers_->deleteGpuResource(graphic);
}

void Timeline::stopVideoRender() {
    for (auto& track : renderTracks_.release()) {
        if (track.use_count() == 1) track->stopAllDec();
        track->stopVideoRender();
    }
    videoEffects_->releaseRenderEffects();
    postEffects_->releaseRenderEffects();
    stickers_->releaseRenderEffects();
    av_log(nullptr, AV_LOG_INFO, "stopVideoRender\n");
}

void Timeline::setCurFPS(int fps) {
    if (fps > 0) curFPS_ = fps;
}

void Timeline::updateFPSCaption(const VideoCommRenderEnv& env) {
    if (!showFPS_ || !env.states->preview()) {
        if (fpsCaption_) std::exchange(fpsCaption_, nullptr)->removeFromOwner();
        return;
    }
    // A count of 1 means the sticker manager has let go of the caption, as after clear; it is then
    // made anew.
    if (!fpsCaption_ || fpsCaption_.use_count() == 1) {
        constexpr int kGroup = 100;
        fpsCaption_ = stickers_->appendEffect(kGroup, "subtitle");
        if (!fpsCaption_) return;
        fpsCaption_->setVec3Val("position", {0, 0.8f, 1});
        fpsCaption_->setFloatVal("fontsize", 22);
        fpsCaption_->setStringVal("fontname", "-1");
        fpsCaption_->setStringVal("fontpath", "-1");
        fpsCaption_->setIntVal("align", 2);
        fpsCaption_->setVec2Val("scale", {0.5f, 0.5f});
        // Zero is never a current rate, since setCurFPS refuses it, so the text of a new caption
        // is set at once.
        shownFPS_ = 0;
    }
    int fps = curFPS_;
    if (std::exchange(shownFPS_, fps) == fps) return;

    // These outlast the caption: hiding the rate and showing it again doesn't reset them. They
    // start at 0 and 1000, so a first rate between those becomes both.
    highestFPS_ = std::max(highestFPS_, fps);
    lowestFPS_ = std::min(lowestFPS_, fps);
    fpsCaption_->setStringVal("text", "FPS:" + std::to_string(fps) +
                                          "\nmin:" + std::to_string(lowestFPS_) +
                                          " max:" + std::to_string(highestFPS_));
    // From red at 15 frames a second over yellow to green at 40.
    float slow = static_cast<float>(1 + (fps - 15) / -25.0);
    // At 15 slow is 1: red 1, green 0. At 20 it is 0.8: red 1.6 is held to 1, green is 0.4. At 60
    // it is -0.8: red is held to 0 and green to 1.
    fpsCaption_->setVec4Val(
        "tcolor", {std::clamp(2 * slow, 0.0f, 1.0f), std::clamp(2 * (1 - slow), 0.0f, 1.0f), 0, 1});
}

// --- Audio thread

void Timeline::renderAudio(AudioCommRenderEnv& env) {
    auto refresh = [&](auto& snapshot, auto& tracks) {
        for (auto& track : snapshot.refresh(tracks, mutex_)) {
            if (track.use_count() == 1) track->stopAllDec();
        }
    };
    refresh(soundOfVideoTracks_, videoTracks_);
    refresh(soundTracks_, audioTracks_);

    AudioCustomRenderInfo info{env.playPoint.getPtsUs(), duration_};
    // From the end on the mixer is told that the input is over, and the tracks aren't asked.
    // Before it, they are skipped as well when reopenInput says no.
    if (info.pts >= info.duration) {
        env.mixer->setEofInput();
    } else if (env.mixer->reopenInput()) {
        for (auto& track : soundOfVideoTracks_) track->renderAudio(env, info);
        for (auto& track : soundTracks_) track->renderAudio(env, info);
    }

    // The sound of the timeline itself comes after the tracks have had their turn, under an id of
    // its own. It isn't bound to the end of the film: this part is also reached once the input was
    // ended above.
    AudioTrackRenderEnvGuard guard(env, id_.GetID());
    if (!guard.wantsInput()) return;
    stickers_->renderAudio(env, info);
    guard.processAudio(info, *audioEffects_);
}

void Timeline::stopAudioRender() {
    // Takes the released list by value, so the tracks live until their audio side has been
    // stopped, even if this was the last reference.
    auto stop = [](auto tracks) {
        for (auto& track : tracks) {
            if (track.use_count() == 1) track->stopAllDec();
            track->stopAudioRender();
        }
    };
    stop(soundOfVideoTracks_.release());
    stop(soundTracks_.release());
    stickers_->releaseAudioEffects();
    av_log(nullptr, AV_LOG_INFO, "stopAudioRender\n");
}

}  // namespace duzevuzuve
