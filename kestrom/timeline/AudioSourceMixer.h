#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "kestrom/core/PlayPeriod.h"
#include "kestrom/effects/AudioRenderInfo.h"
#include "kestrom/media/filter/FFmpegStreamFilter.h"
#include "kestrom/timeline/AudioTrackMixer.h"

namespace duzevuzuve {

// How the sum of all tracks is kept from clipping.
enum class AGCType { kLimiter = 1, kLoudness = 2 };

// Mixes the tracks of a timeline, block by block. Audio thread only.
class AudioSourceMixer {
public:
    // Sources and tracks are mixed in the first format; finished blocks have the second one.
    AudioSourceMixer(const AVSampleAttributes& mixFormat, const AVSampleAttributes& outputFormat);

    void setAudioStep(int samples, AGCType type);
    // Forgets everything under way and goes on at the start of the period.
    void reset(const PlayPeriod& period);

    // A cycle: the timeline renders the sound at the input point, track by track. The mixer of a
    // track is made on first use, and handed back when the track was rendered. Every cycle hands
    // all of them back, and always in the same order: in another one the sum is rounded otherwise.
    const PlayPoint& getInputPoint() const { return inputPoint_; }
    AudioCommRenderEnv getBlock(EventReporter* reporter, StreamingStates* states);
    std::shared_ptr<AudioTrackMixer> getAudioTrack(uint32_t id);
    void submitToMixer(std::shared_ptr<AudioTrackMixer> track);
    // The next finished block is one made before: it begins so many blocks before that point.
    void rewind(const PlayPoint& newest, int blocks);
    // No more sound comes; what is under way is still mixed.
    void setEofInput();
    // More sound comes, even if the end had been set before. False while what was under way then
    // isn't out yet: sources must keep theirs.
    bool reopenInput();

    // Ends the cycle. kMixed: a block is ready, and `out` is the time behind it. kEnd: `out` is the
    // end of the sound. Otherwise the same input point is to be rendered again.
    MixerStatus mixSources(PlayPoint& out);
    AVFrame* getMixedFrame() const { return mixed_.get(); }

    const AVSampleAttributes& getMixFormat() const { return mixFormat_; }
    int64_t getOneMixDuration() const;  // us of one block

private:
    using Tracks = std::vector<std::shared_ptr<AudioTrackMixer>>;

    MixerStatus mixTracks(const Tracks& tracks);
    MixerStatus receive(PlayPoint& out);
    void advance(PlayPoint& point, int64_t samples) const;

    const AVSampleAttributes mixFormat_;
    const AVSampleAttributes outputFormat_;
    int samples_ = 1000;  // of a block

    std::map<uint32_t, std::shared_ptr<AudioTrackMixer>> tracks_;
    Tracks submitted_;         // in this cycle
    PlayPoint inputPoint_;     // of the next block to mix
    PlayPoint outputPoint_;    // of the next finished block
    int64_t firstWanted_ = 0;  // sample of the output; blocks before it are dropped
    bool inputEnded_ = false;
    bool outputEnded_ = false;

    FFmpegAudioMixer mixer_;
    std::unique_ptr<FFmpegStreamFilter> postFilter_;  // keeps the level and converts
    AVFramePtr mixSilence_;
    AVFramePtr mixed_ = newAVFrame();
};

}  // namespace duzevuzuve
