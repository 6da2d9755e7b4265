#include "kestrom/source/VoiceChangeManager.h"

#include <atomic>

#include "kestrom/media/FFmpegVoiceChanger.h"
#include "kestrom/media/SndVoiceChanger.h"

namespace duzevuzuve {

static std::atomic<bool> g_useFFSound{false};

void enableFFSoundChanger(bool enable) {
    g_useFFSound = enable;
}

VoiceChangeManager::VoiceChangeManager() : useFFmpeg_(g_useFFSound) {}

void VoiceChangeManager::updateFormat(const AVSampleAttributes& format) {
    if (format.equal(format_)) return;
    format_ = format;
    if (filter_) createFilter();
}

void VoiceChangeManager::updateParameter(const VoiceChangerParameter& tone, bool changePitch) {
    if (filter_ && tone == tone_ && changePitch == changePitch_) return;
    tone_ = tone;
    changePitch_ = changePitch;
    createFilter();
}

void VoiceChangeManager::reset() {
    filter_.reset();
}

// Beyond these speeds nobody would recognise the voice anyway.
bool VoiceChangeManager::needChangePitch() const {
    const double speed = tone_.tempo() * tone_.rate();
    return changePitch_ || speed > 5 || speed < 0.25;
}

void VoiceChangeManager::createFilter() {
    if (useFFmpeg_ || needChangePitch()) {
        filter_ = createFFmpegVoiceChanger(tone_, needChangePitch(), format_, format_);
        return;
    }
    const auto changer = std::make_shared<SndVoiceChanger>();
    changer->setAudioParameter(format_, format_);
    changer->setPitchTempoRate(tone_.pitch(), tone_.tempo(), tone_.rate());
    filter_ = changer;
}

}  // namespace duzevuzuve
