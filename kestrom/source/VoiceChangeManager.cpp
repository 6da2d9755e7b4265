#include "kestrom/source/VoiceChangeManager.h"

#include "kestrom/media/FFmpegVoiceChanger.h"

namespace duzevuzuve {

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
    tone_ = {};
    changePitch_ = false;
}

bool VoiceChangeManager::needChangePitch() const {
    const double speed = tone_.tempo() * tone_.rate();
    return changePitch_ || speed > 5 || speed < 0.25;
}

void VoiceChangeManager::createFilter() {
    filter_ = createFFmpegVoiceChanger(tone_, needChangePitch(), format_, format_);
}

}  // namespace duzevuzuve
