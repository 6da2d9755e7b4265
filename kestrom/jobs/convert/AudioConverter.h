#pragma once

#include "kestrom/jobs/MediaFormats.h"
#include "kestrom/jobs/convert/AVConverter.h"

namespace duzevuzuve {

// Completes a setting from its input, as far as the output format bears it.
void checkAudioEncSettingForConverter(AudioEncSetting& setting, JobInput& input, AudioFmtID format);

// A film without sound is silent for as long as it lasts.
class AudioConverter : public AVConverter {
public:
    AudioConverter(const JobInput& input, AudioFmtID format, const AudioEncSetting& setting,
                   std::function<bool()> cancel);

private:
    bool openInput() override;
    bool readFrame(std::shared_ptr<AVFrame>& frame) override;
    std::unique_ptr<AVStreamEncoder> openEncoder(const AVFrame* frame) override;

    const AudioFmtID format_;
    const AudioEncSetting setting_;
    const int64_t silence_;  // in samples; 0 where there is sound
    int64_t silenceRead_ = 0;
};

}  // namespace duzevuzuve
