/*
 * Passes each call on to the engine's Timeline and wraps the tracks and managers that come back in
 * handles of the app's own types. Calls that need an answer go through ask, those without one
 * through tell, and the effect and sticker managers through keep, which works on a member of this
 * object. The lambdas given to tell copy their arguments, as no result shows the caller when they
 * have run.
 */
#include "kestrom/app/OrielTimeline.h"

#include "kestrom/timeline/Timeline.h"

using duzevuzuve::Timeline;

namespace {

// The three kinds of video track differ only in the type passed here. The closure must copy both
// parameters, since it runs after this function has returned.
auto newVideoTrack(int index, duzevuzuve::VideoTrackType type) {
    return [=](Timeline& timeline) {
        return std::make_shared<OrielVideoTrack>(timeline.insertVideoTrack(index, type));
    };
}

}  // namespace

int64_t OrielTimeline::getDuration() const {
    return ask([](Timeline& timeline) { return timeline.getDuration(); });
}

std::shared_ptr<OrielVideoTrack> OrielTimeline::insertVideoTrack(int index) {
    return ask(newVideoTrack(index, duzevuzuve::kVideoTrackMain));
}

std::shared_ptr<OrielVideoTrack> OrielTimeline::insertAuxVideoTrack(int index) {
    return ask(newVideoTrack(index, duzevuzuve::kVideoTrackPIP));
}

std::shared_ptr<OrielVideoTrack> OrielTimeline::appendVideoCollageTrack() {
    // The -1 appends; unlike the other two kinds, a collage track can't be given a place on
    // insertion.
    return ask(newVideoTrack(-1, duzevuzuve::kVideoTrackCollage));
}

bool OrielTimeline::moveVideoTrack(int from, int to) {
    return ask([=](Timeline& timeline) { return timeline.moveVideoTrack(from, to); });
}

void OrielTimeline::removeVideoTrack(int index) {
    tell([=](Timeline& timeline) { timeline.removeVideoTrack(index); });
}

int OrielTimeline::getVideoTrackCount() const {
    return ask([](Timeline& timeline) { return timeline.videoTrackCount(); });
}

std::shared_ptr<OrielVideoTrack> OrielTimeline::getVideoTrackByIndex(int index) const {
    return ask([=](Timeline& timeline) {
        // Each call makes a new handle, so two handles on one track are different objects, and
        // comparing their pointers doesn't tell whether the track is the same.
        return std::make_shared<OrielVideoTrack>(timeline.getVideoTrackByIndex(index));
    });
}

std::shared_ptr<OrielAudioTrack> OrielTimeline::insertAudioTrack(int index) {
    return ask([=](Timeline& timeline) {
        return std::make_shared<OrielAudioTrack>(timeline.insertAudioTrack(index));
    });
}

void OrielTimeline::removeAudioTrack(int index) {
    tell([=](Timeline& timeline) { timeline.removeAudioTrack(index); });
}

int OrielTimeline::getAudioTrackCount() const {
    return ask([](Timeline& timeline) { return timeline.audioTrackCount(); });
}

std::shared_ptr<OrielAudioTrack> OrielTimeline::getAudioTrackByIndex(int index) const {
    return ask([=](Timeline& timeline) {
        return std::make_shared<OrielAudioTrack>(timeline.getAudioTrackByIndex(index));
    });
}

void OrielTimeline::clear(bool audio, bool video) {
    tell([=](Timeline& timeline) { timeline.clear(audio, video); });
}

void OrielTimeline::changeVideoSize(int width, int height) {
    tell([=](Timeline& timeline) { timeline.changeTlVideoSize(width, height); });
}

float OrielTimeline::getVideoAspect() const {
    // The aspect is 1 when there is no timeline to ask.
    return ask(1.0f, [](Timeline& timeline) { return timeline.getTlVideoAspect(); });
}

void OrielTimeline::setShowFPS(bool show) {
    tell([=](Timeline& timeline) { timeline.setShowFPS(show); });
}

std::shared_ptr<UxAudioEffectManager> OrielTimeline::getAudioEffectMgr() {
    // The handle belongs to this object's member, which is why this getter and the three below
    // aren't const like the others.
    return keep(audioEffects_, [](Timeline& timeline) { return timeline.getAudioEffectMgr(); });
}

std::shared_ptr<UxVideoEffectManager> OrielTimeline::getVideoEffectMgr() {
    return keep(videoEffects_, [](Timeline& timeline) { return timeline.getVideoEffectMgr(); });
}

std::shared_ptr<UxVideoStickerManager> OrielTimeline::getVideoStickerMgr() {
    return keep(stickers_, [](Timeline& timeline) { return timeline.getStickerMgr(); });
}

std::shared_ptr<UxVideoEffectManager> OrielTimeline::getPostVideoEffectMgr() {
    return keep(postEffects_, [](Timeline& timeline) { return timeline.getPostVideoEffectMgr(); });
}
