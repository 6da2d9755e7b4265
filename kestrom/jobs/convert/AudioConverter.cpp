#include "kestrom/jobs/convert/AudioConverter.h"

#include <algorithm>

#include "kestrom/core/StringUtils.h"
#include "kestrom/jobs/EncSettingFromMedia.h"
#include "kestrom/jobs/convert/AudioConverterEncoder.h"

namespace duzevuzuve {

void checkAudioEncSettingForConverter(AudioEncSetting& setting, JobInput& input,
                                      AudioFmtID format) {
    input.checkInput();
    checkAudioEncSettingFromMediaInfo(setting, input.info, false);
    setting.samplerate = check_audioconverter_samplerate(nullptr, format, setting.samplerate);
    setting.channels = check_audioconverter_channel(nullptr, format, setting.channels);
    if (setting.bitrate <= 0) setting.bitrate = 64000 * std::min(setting.channels, 2);
}

static std::string getFilters(int from, int to) {
    std::string filters = kSteadySoundFilter;
    if (const std::string mix = getDownmixFilter(from, to); !mix.empty())
        appendFilterString(filters, ",", mix);
    return filters;
}

AudioConverter::AudioConverter(const JobInput& input, AudioFmtID format,
                               const AudioEncSetting& setting, std::function<bool()> cancel,
                               int64_t silence)
    : AVConverter(input,
                  {get_audioconverter_samplefmt(format, setting.vbr, setting.bitdepth),
                   setting.samplerate, setting.channels},
                  std::move(cancel),
                  {.rebaseTimestamps = true,
                   .useFilter = true,
                   .filter = getFilters(input.info.channels, setting.channels)}),
      format_(format),
      setting_(setting),
      hasTrack_(mediaInfo_AudioValid(input.info)),
      silence_(av_rescale(silence, setting.samplerate, AV_TIME_BASE)) {}

bool AudioConverter::openInput() {
    silenceRead_ = 0;
    heard_ = false;
    return hasTrack_ ? AVConverter::openInput() : silence_ > 0;
}

bool AudioConverter::readFrame(std::shared_ptr<AVFrame>& frame) {
    if (hasTrack_ && silenceRead_ == 0) {
        if (!AVConverter::readFrame(frame)) return false;
        heard_ = heard_ || frame;  // not where it begins behind the range, or is over before it
        if (heard_) return true;
    }
    frame.reset();
    const int samples = int(std::min<int64_t>(silence_ - silenceRead_, setting_.samplerate / 10));
    if (samples <= 0) return true;
    frame = newAVFrame();
    const AVSampleAttributes format(
        get_audioconverter_samplefmt(format_, setting_.vbr, setting_.bitdepth), setting_.samplerate,
        setting_.channels);
    if (avframe_get_audio_buffer(frame.get(), format, samples) < 0) return false;
    av_samples_set_silence(frame->extended_data, 0, samples, frame->channels,
                           AVSampleFormat(format.format));
    frame->pts = av_rescale(silenceRead_, AV_TIME_BASE, setting_.samplerate);
    silenceRead_ += samples;
    return true;
}

std::unique_ptr<AVStreamEncoder> AudioConverter::openEncoder(const AVFrame*) {
    auto encoder = std::make_unique<AudioConverterEncoder>(format_);
    if (!encoder->open(setting_)) return nullptr;
    return encoder;
}

}  // namespace duzevuzuve
