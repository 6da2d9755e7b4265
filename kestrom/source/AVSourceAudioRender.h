#pragma once

#include <atomic>
#include <memory>
#include <optional>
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

// Decodes the sound of an audio-video source, to the sample, into the timeline's format, places it
// where its time says, and fades it in and out wherever it starts and ends.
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

    // From the decoder, through the filters, into the ramper.
    void onDecodedDataRecvCB(AVFrame* frame) override;
    void filterFrame(AVFrame* frame);  // null takes out what the filters hold
    void onAVStreamFilterReceived(AVStreamFilter* from, AVFrame* frame) override;
    void pushAudioQueue(bool complete);

    // Sound without a gap is a run: its first sample lies at its own time, the others follow by
    // their count, so that small errors in a file's times aren't heard. A gap, and what else breaks
    // the sound off, ends the run.
    struct Run {
        int64_t start;  // us of the file
        int64_t samples = 0;
    };
    void beginRun(int64_t start);
    void endRun(int fadeOutSamples);
    void dropAll();  // what was decoded, and what decoding it left behind
    int64_t dueTime(const Run& run) const;
    // Cuts what lies outside the clip or too early; false when nothing is left.
    bool cutToPlace(AVFrame* frame);

    bool waitsForVideo(const PlayPoint& point) const;
    void updateFilters();
    void updateCurveSpeed();
    int fadeIn();  // of the run that begins; all of them in samples
    int joinFade() const;
    int longFade() const { return targetFormat_.sampleRate / 10; }
    int shortFade() const { return targetFormat_.sampleRate / 200; }  // only against clicks

    const SourceAudioRender& parent_;
    int attributeTaken_ = -1;
    AVSampleAttributes decodedFormat_;
    AVSampleAttributes targetFormat_;
    std::shared_ptr<AVStreamFilter> resampler_;    // only between different formats
    std::shared_ptr<SndVariantSpeed> curveSpeed_;  // only with a speed curve
    std::string curveText_;
    bool curveChangesPitch_ = false;
    VoiceChangeManager voiceChange_;
    std::vector<std::shared_ptr<AVStreamFilter>> filters_;  // in the order of processing
    std::optional<Run> run_;
    int64_t runTime_ = AV_NOPTS_VALUE;  // of the run in the clip, until its first frame is out
    bool startsAnew_ = true;            // no run since the last seek
    AudioInOutRamper ramper_;
    int64_t samplesRendered_ = 0;  // since the last seek or pass of a loop
    AVSourceAudioQueue queue_;     // under waitMutex_
    // The timeline's newest one with sound out of here. The audio thread writes it, the decoder
    // reads it, too.
    std::atomic<int32_t> soundingPeriod_{PlayPeriod::kNone};
};

}  // namespace duzevuzuve
