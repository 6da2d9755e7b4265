#pragma once

#include "kestrom/jobs/convert/OneInputFFmpegRunner.h"
#include "kestrom/media/speed/VoiceParameters.h"

namespace duzevuzuve {

// The same streams in an MP4 file.
class TsToMp4FFmpegRunner : public OneInputFFmpegRunner {
public:
    TsToMp4FFmpegRunner(std::shared_ptr<EventReporter> reporter, std::shared_ptr<JobDesc> desc);
};

// A file's sound in another format.
class AudioConvertFFmpegRunner : public OneInputFFmpegRunner {
public:
    AudioConvertFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                             std::shared_ptr<AudioCvtDesc> desc);
};

// A film in another format, or a smaller one.
class AVCompressFFmpegRunner : public OneInputFFmpegRunner {
public:
    AVCompressFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                           std::shared_ptr<CompressDesc> desc);
};

struct MultiSpeedDesc : CompressDesc {
    double speed = 1;  // 0.25 to 4
};

// A film that plays faster or slower, with its sound at the old pitch.
class AVMultiSpeedFFmpegRunner : public OneInputFFmpegRunner {
public:
    AVMultiSpeedFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                             std::shared_ptr<MultiSpeedDesc> desc);
};

struct ToneCvtDesc : AudioCvtDesc {
    VoiceChangerParameter getVoiceChangerParameter() const;

    int32_t mode = 0;  // 1: `speed` alone counts, from 0.25 to 4
    double speed = 1;
    double pitch = 1;
    double tempo = 1;
    double rate = 1;
};

class AudioToneConvertFFmpegRunner : public OneInputFFmpegRunner {
public:
    AudioToneConvertFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                                 std::shared_ptr<ToneCvtDesc> desc);
};

// Only the video setting counts.
class GifGenerateFFmpegRunner : public OneInputFFmpegRunner {
public:
    GifGenerateFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                            std::shared_ptr<CompressDesc> desc);
};

}  // namespace duzevuzuve
