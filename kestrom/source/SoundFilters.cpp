#include "kestrom/source/SoundFilters.h"

#include "kestrom/media/filter/VolumeAdjuster.h"

namespace duzevuzuve {

void SoundFilters::update(const AVSampleAttributes& decoded, const AVSampleAttributes& target,
                          const SourceSettingAttribute& settings) {
    const bool converts = decoded.type == AVMEDIA_TYPE_AUDIO && !decoded.equal(target);
    if (!converts) {
        resampler_.reset();
    } else if (!resampler_ || !resampler_->outputFormat().equal(target)) {
        resampler_ = std::make_shared<AudioFFmpegStreamFilter>(decoded, target);
    }

    updateCurveSpeed(target, settings);

    voiceChange_.updateFormat(target);
    if (settings.tone == VoiceChangerParameter() || curveSpeed_) {
        voiceChange_.reset();
    } else {
        voiceChange_.updateParameter(settings.tone, settings.changePitch);
    }

    filters_ = {resampler_, curveSpeed_, voiceChange_.getVoiceChangeFilter()};
    std::erase(filters_, nullptr);
}

void SoundFilters::updateCurveSpeed(const AVSampleAttributes& target,
                                    const SourceSettingAttribute& settings) {
    if (settings.variableSpeed.empty()) {
        curveSpeed_.reset();
        return;
    }
    if (curveSpeed_ && settings.variableSpeed == curveText_ &&
        settings.changePitch == curveChangesPitch_ && curveSpeed_->outputFormat().equal(target)) {
        return;
    }
    curveText_ = settings.variableSpeed;
    curveChangesPitch_ = settings.changePitch;
    curveSpeed_ = std::make_shared<SndVariantSpeed>(curveText_, curveChangesPitch_);
    curveSpeed_->setAudioParameter(target, target);
}

void SoundFilters::beginAt(int64_t raw) {
    if (curveSpeed_) curveSpeed_->seekToRawPtsUs(raw);
}

void SoundFilters::filter(AVFrame* frame, AVStreamFilterDataReceiver& receiver) {
    if (filters_.empty() && frame) receiver.onAVStreamFilterReceived(nullptr, frame);
    // What a resampler still has ends with some samples in reverse, which a stretcher would repeat.
    const bool skipsFirst = !frame && resampler_ && filters_.size() > 1;
    for (size_t i = skipsFirst; i < filters_.size(); ++i) {
        AVStreamFilterDataReceiver* next = &receiver;
        if (i + 1 < filters_.size()) next = filters_[i + 1].get();
        if (i == 0 || !frame) {
            filters_[i]->filterPushRecv(frame, next);
        } else {
            filters_[i]->filterRecv(next);
        }
    }
}

void SoundFilters::flush() {
    for (const auto& filter : filters_) filter->flush();
}

void SoundFilters::clear() {
    resampler_.reset();
    curveSpeed_.reset();
    voiceChange_.reset();
    filters_.clear();
}

}  // namespace duzevuzuve
