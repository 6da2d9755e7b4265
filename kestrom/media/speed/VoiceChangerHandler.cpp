#include "kestrom/media/speed/VoiceChangerHandler.h"

#include "kestrom/media/speed/FFmpegVoiceChanger.h"
#include "kestrom/media/speed/SndVoiceChanger.h"

namespace duzevuzuve {

void VoiceChangerHandler::setTone(double pitch, double tempo, double rate) {
    if (tone_.setParameter(pitch, tempo, rate)) filter_.reset();
}

void VoiceChangerHandler::setAudioParameters(const AVSampleAttributes& in,
                                             const AVSampleAttributes& out) {
    const bool inChanged = in_.update(in);
    if (out_.update(out) || inChanged) filter_.reset();
}

std::shared_ptr<AVStreamFilter> VoiceChangerHandler::createFilter() const {
    if (!useSoundTouch_) return createFFmpegVoiceChanger(tone_, false, in_, out_);
    auto changer = std::make_shared<SndVoiceChanger>();
    changer->setAudioParameter(in_, out_);
    changer->setPitchTempoRate(tone_.pitch(), tone_.tempo(), tone_.rate());
    changer->setSampleFormat(in_);
    return changer;
}

void VoiceChangerHandler::put(uint8_t* data, int bytes) {
    if (!filter_) filter_ = createFilter();
    filter_->pushAudioPackedData(data, bytes);
}

int VoiceChangerHandler::receive(uint8_t* buffer, int bytes) {
    return filter_ ? filter_->recvAudioPackedData(buffer, bytes) : 0;
}

void VoiceChangerHandler::flush() {
    if (filter_) filter_->flush();
}

}  // namespace duzevuzuve
