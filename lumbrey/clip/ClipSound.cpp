// What is heard of an item.
#include "kestrom/app/OrielClip.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/clip/JqPlayerClip.h"

using namespace lumbrey;

namespace {

constexpr int64_t kFade = 1'500'000;

}  // namespace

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
