// What is heard of an item.
#include <algorithm>

#include "kestrom/app/OrielClip.h"
#include "kestrom/app/OrielVariantSpeed.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/clip/JqPlayerClip.h"
#include "lumbrey/records/Times.h"

using namespace lumbrey;

namespace {

constexpr int64_t kFade = 1'500'000;

std::string shiftedCurve(const std::string& curve, int64_t shift) {
    if (curve.empty() || shift == 0) return curve;
    const auto points = OrielVariantSpeed::create();
    points->setPointsStr(curve);
    std::vector<int64_t> times;
    std::vector<float> speeds;
    for (int i = 0; i < points->getPointNum(); ++i) {
        times.push_back(std::max<int64_t>(points->getPointPtsMs(i) + shift, 0) / 1000);
        speeds.push_back(points->getPointSpeed(i));
    }
    points->setPoints(times, speeds);
    return points->getPointStr();
}

}  // namespace

void JqPlayerClip::setChangedVoice(std::shared_ptr<OrielAudioClip> voice) {
    audioClip = std::move(voice);
    bindVolume();
    applyMovement();
}

void JqPlayerClip::bindVolume() {
    UxAudioEffectManager& effects = orNone(sound().getAudioEffectMgr());
    effects.removeAllEffect(0);
    volumeEffect_ = effects.addVolumeEffect(0);
}

void JqPlayerClip::setVoiceShift(std::optional<double> shift) {
    voiceShift = shift;
    followPictures();
}

// The same part of the media. Speech is spoken forwards whatever the pictures do.
//   pictures, backwards  |------[dcba]--|   trims 8 to 10 s of 12 s
//   voice                |--[abcd]------|         2 to 4 s
//   cut in the middle    |------[dc]----|         8 to 9 s
//   its voice            |--[ab]--------|         2 to 3 s
double JqPlayerClip::currentVoiceShift() const {
    if (reverseStatus != 1) return 0;
    const double in = clipTrimin(), rest = sourceDuration() - clipTrimout();
    return voiceShift() ? std::clamp(*voiceShift(), -in, std::max(rest, -in)) : rest - in;
}

// As long and as fast.
void JqPlayerClip::followPictures() {
    if (!isOnMainTrack() || !isAlive(audioClip)) return;
    OrielAudioClip& voice = *audioClip;
    OrielVideoClip& pictures = orNone(videoClip());
    const int64_t in = pictures.getTrimIn(), out = pictures.getTrimOut();
    const int64_t shift = microseconds(currentVoiceShift());
    voice.setTrimRange(in + shift, out + shift);
    voice.setTrackRange(pictures.getTrackIn(), pictures.getTrackOut());
    voice.setSpeed(pictures.getSpeed());
    voice.setVaraintSpeed(shiftedCurve(pictures.getVariantSpeed(), shift));
}

void JqPlayerClip::setVolume(double factor) {
    volume = factor;
    for (const auto& parameter : paramAdjustArray)
        if (parameter->isVolume) parameter->adjustValue = factor;
    if (!isSeperationToMusic()) sound().setVolume(factor);
}

void JqPlayerClip::setAudioSwtich(bool on) {
    audioSwtich = on;
    sound().setVolume(on && !isSeperationToMusic() ? volume() : 0);
}

void JqPlayerClip::setIsSeperationToMusic(bool separated) {
    isSeperationToMusic = separated;
    setAudioSwtich(audioSwtich());
}

void JqPlayerClip::applyFades() {
    const bool on = audioFadeInOutFlag();
    orNone(musicClip).setFadeDur(on && audioFadein() ? kFade : 0, true);
    orNone(musicClip).setFadeDur(on && audioFadeout() ? kFade : 0, false);
}

void JqPlayerClip::setAudioFadein(bool on) {
    audioFadein = on;
    if (on && !isCopy) audioFadeInOutFlag = true;
    applyFades();
}

void JqPlayerClip::setAudioFadeout(bool on) {
    audioFadeout = on;
    if (on && !isCopy) audioFadeInOutFlag = true;
    applyFades();
}

void JqPlayerClip::setAudioFadeInOutFlag(bool on) {
    audioFadeInOutFlag = on;
    applyFades();
}

void JqPlayerClip::setAudioLoop(bool on) {
    audioLoop = on;
    orNone(musicClip).setLoop(on);
}

bool JqPlayerClip::hasMusicData() const {
    return isSound() && sourceDuration() != 0;
}

void JqPlayerClip::setPitch(double semitones) {
    pitch = semitones;
    applySpeed();
}

void JqPlayerClip::setTempo(int change) {
    tempo = change;
    applySpeed();
}

void JqPlayerClip::setRate(int change) {
    rate = change;
    applySpeed();
}
