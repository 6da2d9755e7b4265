/*
 * Lets the app set and read the media of a sticker that lives in the engine. Each method wraps a
 * small function in onSticker, onMedia or changeSettings, and tell or ask carries it out, the
 * latter with an answer. Trim, loop, speed and tone are changed through the sticker's settings,
 * while the volume goes straight to its media source. Values that aren't numbers are dropped
 * before they get that far.
 */
#include "kestrom/app/UxVideoClipSticker.h"

#include "kestrom/app/EffectInterface.h"
#include "kestrom/app/Numbers.h"
#include "kestrom/app/UxEffectManagers.h"
#include "kestrom/timeline/VideoClipSticker.h"

using duzevuzuve::AVTimeRange;
using duzevuzuve::ChangeableMediaSource;
using duzevuzuve::VideoClipSticker;
using duzevuzuve::VoiceChangerParameter;
using duzevuzuve::VoiceToneParameter;

namespace {

// The way to the engine's sticker for all methods here, under the interface name "vclipsticker".
template <class F>
auto onSticker(F f) {
    return onInterface<VideoClipSticker>("vclipsticker", f);
}

// Goes one step further, to the sticker's media source. The function is copied into the wrapper,
// so it outlives this call.
template <class F>
auto onMedia(F f) {
    return onSticker([=](VideoClipSticker& sticker) { return f(sticker.getMediaSource()); });
}

// The change is applied to the settings inside the sticker's own changeSettings, so a method
// touches just its own part and leaves the rest as it was.
template <class Change>
auto changeSettings(Change change) {
    return onSticker([=](VideoClipSticker& sticker) { sticker.changeSettings(change); });
}

// Works out the trim against the length of the media, so the getters answer with the range for
// this file and not simply with what was set.
AVTimeRange trimRange(const ChangeableMediaSource& media) {
    return media.getSettingAttr().getTrimRange(media.getRawAttribute().duration);
}

}  // namespace

void UxVideoClipSticker::setFilePath(const std::string& path) {
    tell(onSticker([&](auto& sticker) { sticker.setFilePath(path); }));
}

void UxVideoClipSticker::setResourceImage(const std::string& name) {
    tell(onSticker([&](auto& sticker) { sticker.setStickerResName(name); }));
}

std::string UxVideoClipSticker::getFilePath() const {
    return ask(onMedia([](auto& media) { return media.getSrcPath(); }));
}

void UxVideoClipSticker::setTrimIn(int64_t in) {
    tell(changeSettings([=](auto& settings) {
        // The other end is passed on as it stands in the settings, not as getTrimOut would report
        // it, so an end that was left open isn't fixed to the length of the present file.
        settings.setTrimPoint(usableTime(in), settings.trimRange.getEndUs());
    }));
}

void UxVideoClipSticker::setTrimOut(int64_t out) {
    tell(changeSettings([=](auto& settings) {
        settings.setTrimPoint(settings.trimRange.getStartUs(), usableTime(out));
    }));
}

void UxVideoClipSticker::setTrimRange(int64_t in, int64_t out) {
    // Sets both ends in one change, so there is no moment with a new beginning and an old end.
    tell(changeSettings(
        [=](auto& settings) { settings.setTrimPoint(usableTime(in), usableTime(out)); }));
}

int64_t UxVideoClipSticker::getTrimIn() const {
    return ask(onMedia([](auto& media) { return trimRange(media).getStartUs(); }));
}

int64_t UxVideoClipSticker::getTrimOut() const {
    return ask(onMedia([](auto& media) { return trimRange(media).getEndUs(); }));
}

void UxVideoClipSticker::setLoop(bool loop) {
    tell(changeSettings([=](auto& settings) { settings.loop = loop; }));
}

void UxVideoClipSticker::setSpeed(float speed) {
    if (!areNumbers(speed)) return;
    // Changes the speed within the present tone and keeps that object.
    tell(changeSettings([=](auto& settings) { settings.tone.setSpeed(speed); }));
}

void UxVideoClipSticker::setTone(double semitones, double tempoChange, double rateChange) {
    // One bad value refuses all three, and the tone stays as it was.
    if (!areNumbers(semitones, tempoChange, rateChange)) return;
    const VoiceChangerParameter tone(VoiceToneParameter::pitchConvert(semitones),
                                     VoiceToneParameter::tempoConvert(tempoChange),
                                     VoiceToneParameter::rateConvert(rateChange));
    // Replaces the whole tone, including what setSpeed stored in it. To have both, call setTone
    // first and setSpeed after it.
    tell(changeSettings([=](auto& settings) { settings.tone = tone; }));
}

void UxVideoClipSticker::setVolume(double volume) {
    if (!areNumbers(volume)) return;
    tell(onMedia([=](auto& media) { media.setVolume(float(volume)); }));
}

double UxVideoClipSticker::getVolume() const {
    return ask(1.0, onMedia([](auto& media) { return media.getVolume(); }));
}

int UxVideoClipSticker::getRawWidth() const {
    return ask(onMedia([](auto& media) { return int(media.getRawAttribute().video.size.width); }));
}

int UxVideoClipSticker::getRawHeight() const {
    return ask(onMedia([](auto& media) { return int(media.getRawAttribute().video.size.height); }));
}

int UxVideoClipSticker::getRawRotation() const {
    // The orientation counts quarter turns: 1 gives 90 degrees, 3 gives 270.
    return ask(onMedia([](auto& media) { return media.getRawAttribute().video.orientation * 90; }));
}

float UxVideoClipSticker::getVideoAspect() const {
    return ask(1.0f, onMedia([](auto& media) { return media.getRawAttribute().video.ratio; }));
}

int64_t UxVideoClipSticker::getRealDuration() const {
    return ask(onMedia([](auto& media) { return media.getRealDuration(); }));
}

std::shared_ptr<UxAudioEffectManager> UxVideoClipSticker::getAudioEffectMgr() {
    // The object is kept in a member, as are the two effects below, which are found by their names
    // in the engine.
    return keep(audioEffects_,
                onSticker([](auto& sticker) { return sticker.obtainAudioEffectMgr(); }));
}

std::shared_ptr<UxVideoAdjustEffect> UxVideoClipSticker::getAdjustEffect() {
    return keep(adjust_, onSticker([](auto& sticker) { return sticker.getBindEffect("vadjust"); }));
}

std::shared_ptr<UxVideoEnhanceEffect> UxVideoClipSticker::getEnhanceEffect() {
    return keep(enhance_,
                onSticker([](auto& sticker) { return sticker.getBindEffect("venhance"); }));
}
