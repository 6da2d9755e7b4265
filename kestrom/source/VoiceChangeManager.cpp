/*
 * Chooses between an FFmpeg filter, built anew for each change, and a SndVoiceChanger that is kept
 * and given new values. While changer_ is set, filter_ is the same object; clearing it makes the
 * next update build another.
 */
#include "kestrom/source/VoiceChangeManager.h"

#include <atomic>

#include "kestrom/media/speed/FFmpegVoiceChanger.h"

namespace duzevuzuve {

static std::atomic<bool> g_useFFSound{false};

void enableFFSoundChanger(bool enable) {
    g_useFFSound = enable;
}

VoiceChangeManager::VoiceChangeManager() : useFFmpeg_(g_useFFSound) {}

void VoiceChangeManager::updateFormat(const AVSampleAttributes& format) {
    if (format.equal(format_)) return;
    format_ = format;
    changer_.reset();
    // Without a filter the format is only noted, until updateParameter() builds one.
    if (filter_) updateFilter();
}

void VoiceChangeManager::updateParameter(const VoiceChangerParameter& tone, bool changePitch) {
    // filter_ is tested too, because after reset() even an unchanged tone must build a filter.
    if (filter_ && tone == tone_ && changePitch == changePitch_) return;
    tone_ = tone;
    changePitch_ = changePitch;
    updateFilter();
}

void VoiceChangeManager::reset() {
    filter_.reset();
    changer_.reset();
}

// Beyond these speeds nobody would recognise the voice anyway.
bool VoiceChangeManager::needChangePitch() const {
    // A tempo of 2 and a rate of 3 give 6, which is above 5, so the FFmpeg filter is taken.
    const double speed = tone_.tempo() * tone_.rate();
    return changePitch_ || speed > 5 || speed < 0.25;
}

void VoiceChangeManager::updateFilter() {
    if (useFFmpeg_ || needChangePitch()) {
        changer_.reset();
        filter_ = createFFmpegVoiceChanger(tone_, needChangePitch(), format_, format_);
        return;
    }
    if (!changer_) {
        filter_ = changer_ = std::make_shared<SndVoiceChanger>();
        changer_->setAudioParameter(format_, format_);
    }
    changer_->setPitchTempoRate(tone_.pitch(), tone_.tempo(), tone_.rate());
}

}  // namespace duzevuzuve
