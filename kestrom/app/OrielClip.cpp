/*
 * Carries the app's calls on a clip over to the engine's Clip. Setters limit or refuse unusable
 * numbers first and then run a lambda through tell(); getters read through ask(), which supplies
 * the answer for a clip that is gone. Picture-related calls also have to cope with clips that have
 * no VideoClip and with cameras, which have no stored source to describe. Effects and their
 * managers are handed out as handles of their own, made on the first request by keep() and reused
 * after that.
 */
#include "kestrom/app/OrielClip.h"

#include <algorithm>

#include "kestrom/app/Numbers.h"
#include "kestrom/timeline/VideoClip.h"
#include "kestrom/timeline/VideoClipSticker.h"

using duzevuzuve::AudioFadeAttribute;
using duzevuzuve::Clip;
using duzevuzuve::kCameraDuration;
using duzevuzuve::SourceVideoRawAttribute;
using duzevuzuve::VideoClip;
using duzevuzuve::VideoClipSticker;
using duzevuzuve::VoiceChangerParameter;
using duzevuzuve::VoiceToneParameter;

namespace {

bool isCamera(const Clip& clip) {
    return clip.getType() == duzevuzuve::kClipTypeCamera;
}

int64_t sourceDuration(const Clip& clip) {
    return clip.getMediaSource().getRawAttribute().duration;
}

// The stored picture of a clip; nothing of a clip without one.
SourceVideoRawAttribute picture(Clip& clip) {
    // Cameras are turned away before their source is asked. The callers get a value-initialised
    // record and need no check of their own.
    if (!clip.QueryVideoClip() || isCamera(clip)) return {};
    return clip.getMediaSource().getRawAttribute().video;
}

// Makes the lookup that keep() runs while the clip is locked. The lambda holds just the pointer to
// the name, which has to outlive it, as the literals passed below do. A clip without a picture
// yields null; the handle made from that is kept too, so later requests don't look again.
auto boundEffect(const char* name) {
    return [=](Clip& clip) {
        VideoClip* video = clip.QueryVideoClip();
        return video ? video->getBindEffect(name) : nullptr;
    };
}

auto effectManager(bool beforeNormalise) {
    return [=](Clip& clip) {
        VideoClip* video = clip.QueryVideoClip();
        return video ? video->getVideoEffectMgr(beforeNormalise) : nullptr;
    };
}

}  // namespace

int64_t OrielClip::getUUID() const {
    return ask([](Clip& clip) { return clip.GetID(); });
}

int OrielClip::getIndex() const {
    return ask([](Clip& clip) { return clip.getIndex(); });
}

void OrielClip::removeFromParent() {
    tell([](Clip& clip) { clip.removeFromParent(); });
}

void OrielClip::setFilePath(const std::string& path) {
    // Capturing by reference is enough, since tell() runs the lambda before it returns.
    tell([&](Clip& clip) { clip.setFilePath(path); });
}

std::string OrielClip::getFilePath() const {
    return ask([](Clip& clip) { return clip.getMediaSource().getSrcPath(); });
}

void OrielClip::setTrimIn(int64_t in) {
    tell([=](Clip& clip) { clip.setTrimInPoint(usableTime(in)); });
}

void OrielClip::setTrimOut(int64_t out) {
    // There is no open end here, unlike in setTrackOut(): INT64_MAX is cut to kFarthestUs like any
    // other time that is too late.
    tell([=](Clip& clip) { clip.setTrimOutPoint(usableTime(out)); });
}

void OrielClip::setTrimRange(int64_t in, int64_t out) {
    tell([=](Clip& clip) { clip.setTrimPoint(usableTime(in), usableTime(out)); });
}

int64_t OrielClip::getTrimIn() const {
    return ask([](Clip& clip) {
        const auto trim = clip.getMediaSource().getSettingAttr().trimRange;
        return std::min(trim.getStartUs(), sourceDuration(clip));
    });
}

int64_t OrielClip::getTrimOut() const {
    return ask([](Clip& clip) {
        const auto trim = clip.getMediaSource().getSettingAttr().trimRange;
        // The stored trim may reach beyond the source. With an end of 9,000,000 and a source of
        // 5,000,000 microseconds, the answer is 5,000,000.
        return std::min(trim.getEndUs(), sourceDuration(clip));
    });
}

int64_t OrielClip::getSourceDur() const {
    // A camera's source isn't asked for a length; the fixed kCameraDuration stands in for it.
    return ask([](Clip& clip) { return isCamera(clip) ? kCameraDuration : sourceDuration(clip); });
}

int64_t OrielClip::getRealDur() const {
    return ask([](Clip& clip) {
        return isCamera(clip) ? kCameraDuration : clip.getMediaSource().getRealDuration();
    });
}

int64_t OrielClip::getRawPtsFromRealPts(int64_t time) const {
    // Goes from clip time to source time first and from there to the raw timestamp;
    // getRealPtsFromRawPts() takes the same steps backwards, so a change to one order needs the
    // other changed as well. If the clip is gone, the time comes back as it was given, not even
    // limited.
    return ask(time, [=](Clip& clip) {
        return clip.getMediaSource().getRawPts(clip.clipTimeToSourceTime(usableTime(time)));
    });
}

int64_t OrielClip::getRealPtsFromRawPts(int64_t time) const {
    return ask(time, [=](Clip& clip) {
        return clip.sourceTimeToClipTime(clip.getMediaSource().getRealPts(usableTime(time)));
    });
}

void OrielClip::setTrackIn(int64_t in) {
    tell([=](Clip& clip) { clip.setTrackInPoint(usableTime(in), true); });
}

void OrielClip::setTrackOut(int64_t out) {
    // usableEnd() lets INT64_MAX through as an open end, where usableTime() would turn it into a
    // fixed one.
    tell([=](Clip& clip) { clip.setTrackOutPoint(usableEnd(out), true); });
}

void OrielClip::setTrackDuration(int64_t duration) {
    tell([=](Clip& clip) { clip.setTrackDuration(usableTime(duration), true); });
}

void OrielClip::setTrackRange(int64_t in, int64_t out) {
    tell([=](Clip& clip) { clip.setTrackRange(usableTime(in), usableEnd(out), true); });
}

void OrielClip::disableCustomTrackRange() {
    tell([](Clip& clip) { clip.disableCustomTrackRange(); });
}

bool OrielClip::hasCustomTrackPoint(bool start) const {
    return ask(
        [=](Clip& clip) { return start ? clip.hasCustomInPoint() : clip.hasCustomOutPoint(); });
}

void OrielClip::setMinDuration(int64_t duration) {
    tell([=](Clip& clip) { clip.setMinDuration(usableTime(duration)); });
}

int64_t OrielClip::getTrackIn() const {
    return ask([](Clip& clip) { return clip.getTrackRange(true).getStartUs(); });
}

int64_t OrielClip::getTrackOut() const {
    return ask([](Clip& clip) { return clip.getTrackRange(true).getEndUs(); });
}

int64_t OrielClip::getTrackClipInExcludeTransition() const {
    return ask([](Clip& clip) { return clip.getTrackClipRange().getStartUs(); });
}

int64_t OrielClip::getTrackClipOutExcludeTransition() const {
    return ask([](Clip& clip) { return clip.getTrackClipRange().getEndUs(); });
}

int64_t OrielClip::getPlayPointOnTrack(bool start, bool limitInTrackDur) const {
    return ask([=](Clip& clip) {
        const auto range = clip.getPlayingRange(limitInTrackDur);
        return start ? range.getStartUs() : range.getEndUs();
    });
}

void OrielClip::setSpeed(double speed) {
    if (areNumbers(speed)) tell([=](Clip& clip) { clip.setSpeed(speed); });
}

double OrielClip::getSpeed() const {
    return ask(1.0, [](Clip& clip) {
        const VoiceChangerParameter tone = clip.getMediaSource().getSettingAttr().tone;
        // Tempo and rate both change how fast the clip plays, so the speed is their product: a
        // tempo of 1.5 with a rate of 2 gives 3. A clip that is gone reports 1, not 0.
        return tone.tempo() * tone.rate();
    });
}

void OrielClip::setVaraintSpeed(const std::string& curve) {
    tell([&](Clip& clip) { clip.setVariableSpeed(curve); });
}

std::string OrielClip::getVariantSpeed() const {
    return ask([](Clip& clip) { return clip.getMediaSource().getSettingAttr().variableSpeed; });
}

void OrielClip::setTone(double semitones, double tempoChange, double rateChange) {
    // One unusable value rejects the whole call, so a tone is never set in part.
    if (!areNumbers(semitones, tempoChange, rateChange)) return;
    const VoiceChangerParameter tone(VoiceToneParameter::pitchConvert(semitones),
                                     VoiceToneParameter::tempoConvert(tempoChange),
                                     VoiceToneParameter::rateConvert(rateChange));
    tell([&](Clip& clip) { clip.setTone(tone); });
}

void OrielClip::setChangePitch(bool change) {
    tell([=](Clip& clip) { clip.setChangePitch(change); });
}

bool OrielClip::isChangePitch() const {
    return ask([](Clip& clip) { return clip.getMediaSource().getSettingAttr().changePitch; });
}

void OrielClip::setLoop(bool loop) {
    tell([=](Clip& clip) { clip.setLoop(loop); });
}

bool OrielClip::isLoop() const {
    return ask([](Clip& clip) { return clip.getMediaSource().getSettingAttr().loop; });
}

void OrielClip::setVolume(double volume) {
    if (areNumbers(volume)) tell([=](Clip& clip) { clip.setVolume(float(volume), true); });
}

double OrielClip::getVolume() const {
    return ask(1.0, [](Clip& clip) { return clip.getMediaSource().getVolume(); });
}

void OrielClip::setFadeDur(int64_t duration, bool fadeIn) {
    tell([=](Clip& clip) {
        // The engine takes both fades at once. Reading the present pair first keeps the other one
        // from being reset.
        AudioFadeAttribute fade = clip.getMediaSource().getFadeDur();
        (fadeIn ? fade.fadeIn : fade.fadeOut) = usableTime(duration);
        clip.setFadeDuration(fade, true);
    });
}

int64_t OrielClip::getFadeDur(bool fadeIn) const {
    return ask([=](Clip& clip) {
        const AudioFadeAttribute fade = clip.getMediaSource().getFadeDur();
        return fadeIn ? fade.fadeIn : fade.fadeOut;
    });
}

std::shared_ptr<UxAudioEffectManager> OrielClip::getAudioEffectMgr() {
    // Null if the clip was already gone at the first request. A handle made before that is still
    // returned afterwards.
    return keep(audioEffects_, [](Clip& clip) { return clip.getAudioEffectMgr(); });
}

int OrielVideoClip::getVideoType() const {
    // 2 for a camera, 1 for a still image, 0 for everything else, including a clip that is gone.
    return ask([](Clip& clip) { return isCamera(clip) ? 2 : int(clip.isStillImage()); });
}

int OrielVideoClip::getRawWidth() const {
    return ask([](Clip& clip) { return picture(clip).size.width; });
}

int OrielVideoClip::getRawHeight() const {
    return ask([](Clip& clip) { return picture(clip).size.height; });
}

int OrielVideoClip::getRawRotation() const {
    // The orientation counts quarter turns: 3 gives 270 degrees.
    return ask([](Clip& clip) { return picture(clip).orientation * 90; });
}

float OrielVideoClip::getVideoAspect() const {
    return ask(1.0f, [](Clip& clip) {
        const SourceVideoRawAttribute video = picture(clip);
        // Without a size there is nothing to divide; 1 is also the answer for a clip that is gone.
        if (video.size.width == 0 || video.size.height == 0) return 1.0f;
        const float aspect = float(video.size.width) / float(video.size.height);
        // An odd number of quarter turns swaps the sides: 1920 by 1080 gives about 1.78 upright,
        // but 0.5625 with an orientation of 1.
        return video.orientation % 2 ? 1 / aspect : aspect;
    });
}

void OrielVideoClip::setSoftDecode(bool soft) {
    tell([=](Clip& clip) {
        if (clip.QueryVideoClip() && !isCamera(clip)) clip.getMediaSource().setDecMode(soft);
    });
}

bool OrielVideoClip::isSoftDecode() const {
    return ask(true, [](Clip& clip) {
        // A clip without a picture counts as software-decoded, as does one that is gone.
        return !clip.QueryVideoClip() || clip.getMediaSource().isSoftDecode();
    });
}

void OrielVideoClip::setOutApsect(float aspect) {
    if (!areNumbers(aspect)) return;
    tell([=](Clip& clip) {
        if (VideoClip* video = clip.QueryVideoClip()) video->setOutAspect(aspect);
    });
}

void OrielVideoClip::swapMediaInfo(const UxEffect& sticker) {
    // Held until the end of the call, because `other` is a plain pointer into this effect and
    // would dangle without it. An effect of another kind gives null, and nothing is swapped.
    const auto effect = sticker.getNdk().lock();
    auto* other = effect ? effect->as<VideoClipSticker>("vclipsticker") : nullptr;
    if (!other) return;
    tell([&](Clip& clip) {
        if (VideoClip* video = clip.QueryVideoClip()) video->swapMediaSource(*other);
    });
}

std::shared_ptr<UxVideoNormEffect> OrielVideoClip::getNormEffect() {
    return keep(norm_, boundEffect("vnorm"));
}

std::shared_ptr<UxVideoAdjustEffect> OrielVideoClip::getAdjustEffect() {
    return keep(adjust_, boundEffect("vadjust"));
}

std::shared_ptr<UxVideoEnhanceEffect> OrielVideoClip::getEnhanceEffect() {
    return keep(enhance_, boundEffect("venhance"));
}

std::shared_ptr<UxVideoEffectManager> OrielVideoClip::getVideoEffectMgr() {
    return keep(effects_, effectManager(false));
}

std::shared_ptr<UxVideoEffectManager> OrielVideoClip::getVideoPreNormEffectMgr() {
    // Kept apart from the handle of getVideoEffectMgr(): with one shared member, keep() would
    // return whichever manager was asked for first.
    return keep(preNormEffects_, effectManager(true));
}
