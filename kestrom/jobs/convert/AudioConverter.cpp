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

static std::string getFilters(const AVTimeRange& trim, int from, int to) {
    std::string filters = kSteadySoundFilter;
    if (trim.getEndUs() < kFarthestUs)  // within a frame
        filters += vformat2string(",atrim=end=%.6f", double(trim.getDuration()) / 1e6);
    if (const std::string mix = getDownmixFilter(from, to); !mix.empty())
        appendFilterString(filters, ",", mix);
    return filters;
}

AudioConverter::AudioConverter(const JobInput& input, AudioFmtID format,
                               const AudioEncSetting& setting, std::function<bool()> cancel)
    : AVConverter(input,
                  {get_audioconverter_samplefmt(format, setting.vbr, setting.bitdepth),
                   setting.samplerate, setting.channels},
                  std::move(cancel),
                  {.rebaseTimestamps = true,
                   .useFilter = true,
                   .filter = getFilters(input.trim, input.info.channels, setting.channels)}),
      format_(format),
      setting_(setting) {}

std::unique_ptr<AVStreamEncoder> AudioConverter::openEncoder(const AVFrame*) {
    auto encoder = std::make_unique<AudioConverterEncoder>(format_);
    if (!encoder->open(setting_)) return nullptr;
    return encoder;
}

}  // namespace duzevuzuve
