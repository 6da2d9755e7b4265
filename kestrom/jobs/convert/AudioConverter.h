#pragma once

#include "kestrom/jobs/MediaFormats.h"
#include "kestrom/jobs/convert/AVConverter.h"

namespace duzevuzuve {

// Completes a setting from its input, as far as the output format bears it.
void checkAudioEncSettingForConverter(AudioEncSetting& setting, JobInput& input, AudioFmtID format);

class AudioConverter : public AVConverter {
public:
    AudioConverter(const JobInput& input, AudioFmtID format, const AudioEncSetting& setting,
                   std::function<bool()> cancel);

private:
    std::unique_ptr<AVStreamEncoder> openEncoder(const AVFrame* frame) override;

    const AudioFmtID format_;
    const AudioEncSetting setting_;
};

}  // namespace duzevuzuve
