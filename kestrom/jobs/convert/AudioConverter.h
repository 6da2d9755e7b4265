#pragma once

#include "kestrom/jobs/MediaFormats.h"
#include "kestrom/jobs/convert/AVConverter.h"

namespace duzevuzuve {

// Completes a setting from its input, as far as the output format bears it.
void checkAudioEncSettingForConverter(AudioEncSetting& setting, JobInput& input, AudioFmtID format);

class AudioConverter : public AVConverter {
public:
    // `silence`: how long a range without any sound is silent, us; 0 where it gives nothing.
    AudioConverter(const JobInput& input, AudioFmtID format, const AudioEncSetting& setting,
                   std::function<bool()> cancel, int64_t silence = 0);

private:
    bool openInput() override;
    bool readFrame(std::shared_ptr<AVFrame>& frame) override;
    std::unique_ptr<AVStreamEncoder> openEncoder(const AVFrame* frame) override;

    const AudioFmtID format_;
    const AudioEncSetting setting_;
    const bool hasTrack_;    // which may have nothing in the range
    const int64_t silence_;  // in samples
    int64_t silenceRead_ = 0;
    bool heard_ = false;
};

}  // namespace duzevuzuve
