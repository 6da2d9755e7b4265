#pragma once

#include "kestrom/jobs/MediaFormats.h"
#include "kestrom/jobs/convert/AVConverterWriter.h"
#include "kestrom/jobs/convert/AudioConverter.h"

namespace duzevuzuve {

// Lays a film under sound that may be longer: it begins again until the sound ends. What the output
// can hold is copied.
class VideoRelooper : public AVConverterWriter {
public:
    VideoRelooper(std::shared_ptr<EventReporter> reporter, std::shared_ptr<VideoReloopDesc> desc)
        : AVConverterWriter(std::move(reporter)), desc_(std::move(desc)) {}
    ~VideoRelooper() override { releaseHandleThread(); }

private:
    bool writeFile() override;
    bool chooseFormats();
    std::shared_ptr<PacketConverter> openVideo();
    std::shared_ptr<PacketConverter> openAudio(const JobInput& input, int64_t offset);
    std::shared_ptr<PacketConverter> copyStream(const JobInput& input, bool audio);

    const std::shared_ptr<VideoReloopDesc> desc_;
    // Of one run; the inputs decide.
    VideoFormatID videoFormat_ = kVideoUnsupported;
    AudioFmtID audioFormat_ = kAudioUnsupported;
    VideoEncSetting vsetting_;
    AudioEncSetting asetting_;
    std::shared_ptr<AudioConverter> encodedSound_;  // of the latest input; null where it is copied
};

}  // namespace duzevuzuve
