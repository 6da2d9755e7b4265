#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "kestrom/core/AudioInOutRamper.h"
#include "kestrom/media/filter/AVStreamFilter.h"
#include "kestrom/source/AVSourceAudioQueue.h"
#include "kestrom/source/AVSourceCommonRender.h"
#include "kestrom/source/SoundFilters.h"
#include "kestrom/source/SourceAudioRender.h"

namespace duzevuzuve {

// Decodes the sound of an audio-video source, to the sample, into the timeline's format, places it
// where its time says, and fades it in and out wherever it starts and ends.
class AVSourceAudioRender : public AVSourceCommonRender, private AVStreamFilterDataReceiver {
public:
    // Follows the output format of the parent, which owns it.
    AVSourceAudioRender(AVSourceContext context, SourceAudioRender& parent, Threading threading);
    ~AVSourceAudioRender() override;

    void updateAudioTarget(const PlayPoint& point, const PlayPoint& sourcePoint,
                           SourceAudioRenderTarget& target);

private:
    void doRenderEvent(RenderEvent event) override;
    bool checkRenderAttribute() override;
    const AVSourceRenderQueue& queue() const override { return queue_; }
    bool readPacket() override;
    bool doFilterPacket(const AVPacketWithMetadata& packet) override;

    // From the decoder, through the filters, into the ramper.
    void onDecodedDataRecvCB(AVFrame* frame) override;
    void onAVStreamFilterReceived(AVStreamFilter* from, AVFrame* frame) override;
    void pushAudioQueue(bool complete);

    // Sound without a gap is a run: its first sample lies at its own time, the others follow by
    // their count, so that small errors in a file's times aren't heard. A gap, and what else breaks
    // the sound off, ends the run.
    struct Run {
        int64_t start;          // us of the file
        int64_t clipStart;      // us of the clip
        int64_t samples = 0;    // decoded since then
        int64_t made = 0;       // that came out of the filters
        bool isOthers = false;  // all of it, so far, is the clip's before this one
    };
    void beginRun(int64_t start);
    void endRun(int fadeOutSamples);
    bool goesRound() const;  // into the next pass of a loop, without a break
    void dropAll();          // what was decoded, and what decoding it left behind

    int64_t dueTime(const Run& run) const;
    // Cuts what lies outside the clip or too early; false when nothing is left.
    bool cutToPlace(AVFrame* frame);

    // Two clips that were one share the stretcher: see SoundSeam.
    std::shared_ptr<SoundSeam> seamToPass() const;  // null where the next clip begins anew
    bool isMadeToEnd() const;
    void passOn(SoundSeam& seam);
    bool passOnRest();  // the media ends, or begins anew, soon behind the seam
    void takeOver();
    bool fitsBefore() const;        // the sound that begins here, the one of the clip before
    int64_t startInPeriod() const;  // the clip's, in samples from where the timeline's period began
    bool cameFromBefore() const;    // the play point, into this clip

    bool waitsForVideo(const PlayPoint& point) const;
    void updateFilters();
    int fadeIn();  // of the run that begins; all of them in samples
    int joinFade() const;
    int longFade() const { return targetFormat_.sampleRate / 10; }
    int shortFade() const { return targetFormat_.sampleRate / 200; }  // only against clicks

    SourceAudioRender& parent_;
    int attributeTaken_ = -1;
    AVSampleAttributes decodedFormat_;
    AVSampleAttributes targetFormat_;
    SoundFilters filters_;
    std::optional<Run> run_;
    bool passedOn_ = false;     // all is made, and the next clip has the filters
    bool startsAnew_ = true;    // no run since the last seek
    bool begunJoined_ = false;  // that run, with the clip before
    AudioInOutRamper ramper_;
    int64_t samplesRendered_ = 0;  // since the last seek or pass of a loop
    AVSourceAudioQueue queue_;     // under waitMutex_
    // The timeline's newest one with sound out of here. The audio thread writes it, the decoder
    // reads it, too.
    std::atomic<int32_t> soundingPeriod_{PlayPeriod::kNone};
};

}  // namespace duzevuzuve
