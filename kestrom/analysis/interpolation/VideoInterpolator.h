#pragma once

#include <optional>

#include "kestrom/analysis/interpolation/AACPacketReader.h"
#include "kestrom/analysis/interpolation/VideoInterpContext.h"
#include "kestrom/jobs/recodec/VideoRecodecCommon.h"

namespace duzevuzuve {

// Raises a film's frame rate: all its pictures stay, a network draws new ones between them, and the
// sound is kept as it is. Where the film is nearly as fast already, the job ends with
// ("error", "discard_interp") and writes nothing.
class VideoInterpolator : public VideoRecodecCommon {
public:
    // Without a setting the job chooses one for the frame rate.
    VideoInterpolator(const VideoInterpDesc& desc, std::shared_ptr<EventReporter> reporter,
                      const std::optional<VideoEncSetting>& setting = {});
    ~VideoInterpolator() override { releaseHandleThread(); }

private:
    struct Run {
        VideoInterpContext pictures;
        int64_t lastSlot = 0;                    // the last picture's place at the new frame rate
        std::unique_ptr<AACPacketReader> sound;  // null without sound
        AVPacketPtr packet = newAVPacket();      // of the sound, the next to be written
        bool packetValid = false;
    };

    bool transcode() override;
    bool prepare();
    bool openSound();
    AVSampleAttributes getReaderFormat() override;
    bool prepareMuxer(const AVStreamParameters& film) override;
    bool transcodeFrames() override;
    bool encode(AVFrame* frame, int64_t pts) override;
    bool encodeBetween(int parts);
    void onEncodedDataRecvCB(AVPacket* packet) override;
    void writeAudioPkts(int64_t limit);
    bool soundHolds();

    const VideoInterpDesc interpDesc_;
    const int targetFps_;
    std::optional<Run> run_;
};

}  // namespace duzevuzuve
