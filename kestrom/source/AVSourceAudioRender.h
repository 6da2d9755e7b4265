#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/AudioInOutRamper.h"
#include "kestrom/media/filter/AVStreamFilter.h"
#include "kestrom/media/speed/SndVariantSpeed.h"
#include "kestrom/source/AVSourceAudioQueue.h"
#include "kestrom/source/AVSourceCommonRender.h"
#include "kestrom/source/SourceAudioRender.h"
#include "kestrom/source/VoiceChangeManager.h"

namespace duzevuzuve {

// Decodes the sound of an audio-video source, to the sample, into the timeline's format, and fades
// it in and out wherever it starts and ends.
class AVSourceAudioRender : public AVSourceCommonRender, private AVStreamFilterDataReceiver {
public:
    // Follows the output format of the parent, which owns it.
    AVSourceAudioRender(AVSourceContext context, const SourceAudioRender& parent,
                        Threading threading);
    ~AVSourceAudioRender() override;

    void updateAudioTarget(const PlayPoint& point, const PlayPoint& sourcePoint,
                           SourceAudioRenderTarget& target);

private:
    void doRenderEvent(RenderEvent event) override;
    bool checkRenderAttribute() override;
    const AVSourceRenderQueue& queue() const override { return queue_; }
    bool doFilterPacket(const AVPacketWithMetadata& packet) override;
    std::shared_ptr<AVStreamDecoder> createSoftDecoder(const AVStreamParameters& params) override;

    // From the decoder, through the filters, into the ramper.
    void onDecodedDataRecvCB(AVFrame* frame) override;
    void renderAudioFrame(AVFrame* frame, bool complete);  // null at the end of the stream
    void onAVStreamFilterReceived(AVStreamFilter* from, AVFrame* frame) override;

    bool waitsForVideo(const PlayPoint& point) const;
    void readAhead(const PlayPoint& sourcePoint, const SourceAudioRenderTarget& target);
    void updateFilters();
    void updateCurveSpeed();
    void flushFilters();

    const SourceAudioRender& parent_;
    int attributeTaken_ = -1;
    AVSampleAttributes decodedFormat_;
    AVSampleAttributes targetFormat_;
    std::shared_ptr<AVStreamFilter> resampler_;    // only between different formats
    std::shared_ptr<SndVariantSpeed> curveSpeed_;  // only with a speed curve
    std::string curveText_;
    bool curveChangesPitch_ = false;
    bool curveSeekPending_ = true;  // it must be told where in the media the next frame lies
    VoiceChangeManager voiceChange_;
    std::vector<std::shared_ptr<AVStreamFilter>> filters_;  // in the order of processing
    AudioInOutRamper ramper_;
    int64_t samplesRendered_ = 0;  // since the last seek or pass of a loop
    AVSourceAudioQueue queue_;     // under waitMutex_
};

}  // namespace duzevuzuve
