/*
 * Turns irregular pieces of captured sound into an unbroken run of samples with a clock. resample
 * converts each piece to the mix format and queues it with its capture time; mix and dropMix take
 * samples out, put silence where pieces are missing and move lastMixTime_ on. hasEnoughData walks
 * the same queue without consuming it and is to be asked before mixing, except when the rest is
 * drained at the end. The film's beginning in AVRecordStates must be set before either, since
 * lastMixTime_ starts from it.
 */
#include "kestrom/jobs/record/AudioRecStream.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "kestrom/core/AudioDataAVFrameEncapsulator.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/GainRamp.h"

namespace {

constexpr int64_t kUnset = INT64_MIN;

double seconds(int64_t time) {
    return double(time) / 1e6;
}

// The mean magnitude of at most 256 samples of the first plane. They are read as floats, so the
// mix format has to be a float one.
float loudness(const AVFrame* frame) {
    if (!frame) return 0;
    const auto* samples = reinterpret_cast<const float*>(frame->extended_data[0]);
    const int count = std::min(frame->nb_samples, 256);
    float sum = 0;
    for (int i = 0; i < count; ++i) sum += std::abs(samples[i]);
    return sum / float(std::max(count, 1));
}

}  // namespace

AudioRecStream::AudioRecStream(std::shared_ptr<AVRecordSetting> setting,
                               std::shared_ptr<AVRecordStates> states, bool isApp)
    : setting_(std::move(setting)),
      states_(std::move(states)),
      isApp_(isApp),
      mixFormat_(setting_->getAudioAttributes()),
      volume_(isApp ? setting_->appVolume : setting_->micVolume) {}

void AudioRecStream::resample(const AudioRecInputBuffer& in) {
    if (firstInputTs_ == kUnset) {
        av_log(nullptr, AV_LOG_INFO, "%s recv first frame pts =%f, size=%d\n", name(),
               seconds(in.ts), in.data->size());
        firstInputTs_ = in.ts;
    }
    // The latest time moves on even for a piece that is discarded below, so currentAvail still
    // sees a living source. The value before it is kept for fillHole.
    const int64_t latestBefore = std::exchange(latestInputTs_, std::max(latestInputTs_, in.ts));
    if (!needResample(in)) {
        if (nextIdealTs_ != kUnset)
            av_log(nullptr, AV_LOG_WARNING,
                   "discard %s stream data : nextIdealTs=%f, lastMixTs=%f, curts=%f\n", name(),
                   seconds(nextIdealTs_), seconds(lastMixTime_), seconds(in.ts));
        return;
    }
    constexpr int64_t kHole = 200000;
    // Only more than 200 ms counts as a hole. With a piece due at 1000000, one at 1150000 just
    // stretches the piece before it, through getSysTime; one at 1250000 puts 250000 us of silence
    // between, 12000 samples at 48 kHz.
    if (nextIdealTs_ != kUnset && in.ts - nextIdealTs_ > kHole) fillHole(in.ts, latestBefore);

    if (!converter_ || !inFormat_.equalAudio(AV_SAMPLE_FMT_S16, in.sampleRate, in.channels)) {
        inFormat_ = AVSampleAttributes(AV_SAMPLE_FMT_S16, in.sampleRate, in.channels);
        converter_ = std::make_unique<duzevuzuve::VolumeAdjuster>(inFormat_, mixFormat_);
    }
    converter_->setVolume(volume_);
    converter_->pushAudioPackedData(in.data->data(), in.data->size());
    AVFramePtr frame = newAVFrame();
    const int samples = converter_->recv(frame.get()) >= 0 ? frame->nb_samples : 0;
    if (samples == 0) frame = nullptr;
    // A piece for which the converter gave no samples is queued all the same: its time marks where
    // the piece before it ends.
    addBufferToQueue({in.ts, samples, std::move(frame)});
    nextIdealTs_ = in.ts + duration(samples);
}

// Before the first mix, the film must have begun by the time of the piece. Later the piece must
// not lie before what already went out, nor come earlier than its tolerance allows: due at 1000000
// with a tolerance of 25000, one at 976000 is taken and one at 974000 is not.
bool AudioRecStream::needResample(const AudioRecInputBuffer& in) const {
    if (lastMixTime_ == kUnset) return states_->canOutput(in.ts);
    return in.ts >= lastMixTime_ &&
           (nextIdealTs_ == kUnset || in.ts >= nextIdealTs_ - in.tolerance);
}

// What the converter still holds belongs before the hole, within the piece that came last.
void AudioRecStream::fillHole(int64_t end, int64_t latestBefore) {
    if (converter_) {
        converter_->push(nullptr);
        AVFramePtr rest = newAVFrame();
        if (converter_->recv(rest.get()) >= 0 && rest->nb_samples > 0) {
            const int samples = rest->nb_samples;
            // The rest should end where the hole begins, but must not start before the middle of
            // the last piece, or the order of times would break. With a last piece at 1000000 and
            // the hole at 1020000, a rest of 5 ms starts at 1015000, one of 15 ms at 1010000.
            const int64_t time =
                std::max(nextIdealTs_ - duration(samples), (nextIdealTs_ + latestBefore) / 2);
            av_log(nullptr, AV_LOG_WARNING, "add flushSample %d on %s stream: idealts=%f", samples,
                   name(), seconds(nextIdealTs_));
            addBufferToQueue({time, samples, std::move(rest)});
        }
        converter_->flush();
    }
    const int samples = int(getGapSamples(end, nextIdealTs_));
    av_log(nullptr, AV_LOG_WARNING, "add hole on %s stream: idealts=%f, curts=%f, samples=%d",
           name(), seconds(nextIdealTs_), seconds(end), samples);
    addBufferToQueue({nextIdealTs_, samples, nullptr});
}

void AudioRecStream::addBufferToQueue(Buffer buffer) {
    constexpr size_t kMostTimes = 100;
    level_ = loudness(buffer.frame.get());
    // Times stay here after their pieces have left the queue, and the smallest goes first when
    // there are too many.
    bufferTimes_.insert(buffer.time);
    while (bufferTimes_.size() > kMostTimes) bufferTimes_.erase(bufferTimes_.begin());
    queue_.push_back(std::move(buffer));
}

// Patience is measured in stream time, not by waiting. If the last piece came at 2000000, the
// source counts as stalled once any captured sound or picture reaches 2500000. A source that never
// delivered gets the same 500 ms from the start of the others, and the next piece brings a stalled
// one back.
bool AudioRecStream::currentAvail() {
    constexpr int64_t kPatience = 500000;
    const bool wanted = isApp_ ? setting_->hasAudioApp : setting_->hasAudioMic;
    const bool avail =
        wanted &&
        (firstInputTs_ == kUnset
             ? std::max(states_->getAVDuration(true), states_->getAVDuration(false)) < kPatience
             : std::max(states_->getAVLastestTime(true), states_->getAVLastestTime(false)) <
                   latestInputTs_ + kPatience);
    if (avail != avail_)
        av_log(nullptr, AV_LOG_WARNING, "audio %s stream switch %d -> %d\n", name(), int(avail_),
               int(avail));
    return avail_ = avail;
}

// A piece lasts until the next one begins, whatever its number of samples says: so the drift of the
// source's clock shows.
int64_t AudioRecStream::getSysTime(const Buffer& buffer, double part) const {
    // Example: 960 samples at 48 kHz from 1000000 on would last 20000 us. If the next piece begins
    // at 1021000, the half-read piece stands at 1010500, not 1010000.
    part = std::min(part, 1.0);
    const int64_t nominal = buffer.time + int64_t(part * double(duration(buffer.samples)));
    const auto next = bufferTimes_.upper_bound(buffer.time);
    if (next == bufferTimes_.end()) return nominal;
    // The time of this piece was already dropped from the set, so the first one kept need not be
    // its direct successor and serves only as an upper bound.
    if (next == bufferTimes_.begin()) return std::min(*next, nominal);
    return buffer.time + int64_t(part * double(*next - buffer.time));
}

// Overlaps give 0, and a gap shorter than one sample rounds down to 0, such as 20 us at 48 kHz.
int64_t AudioRecStream::getGapSamples(int64_t end, int64_t begin) const {
    return std::max<int64_t>(end - begin, 0) * mixFormat_.sampleRate / 1000000;
}

bool AudioRecStream::hasEnoughData(int samples) {
    if (!currentAvail()) return true;
    if (lastMixTime_ == kUnset) lastMixTime_ = states_->outTimeInfo.first;
    int64_t missing = samples, time = lastMixTime_;
    for (const Buffer& buffer : queue_) {
        missing -= getGapSamples(getSysTime(buffer, buffer.readPart()), time);
        if (missing < 1) return true;
        const int unread = buffer.samples - buffer.readOffset;
        // The last piece has no successor yet, so its real end is unknown and it doesn't count as
        // enough. For 1024 samples from adjoining pieces of 960, the second has the missing 64,
        // but only a third makes the answer true.
        if (unread >= missing) return &buffer != &queue_.back();
        missing -= unread;
        time = getSysTime(buffer, 1);
    }
    return false;
}

void AudioRecStream::write(const Buffer* from, AVFrame* out, int at, int samples, bool add) const {
    if (!out) return;
    const auto format = AVSampleFormat(mixFormat_.format);
    const int channels = mixFormat_.channels;
    if (!from || !from->frame) {
        // Adding silence changes nothing, so it is written only when the frame is being
        // overwritten.
        if (!add) av_samples_set_silence(out->extended_data, at, samples, channels, format);
    } else if (add) {
        av_samples_add(out->extended_data, from->frame->extended_data, at, from->readOffset,
                       samples, channels, format);
    } else {
        av_samples_copy(out->extended_data, from->frame->extended_data, at, from->readOffset,
                        samples, channels, format);
    }
}

// Each round puts out one run: silence for an empty queue, silence up to the next piece, or
// samples of the front piece. With a null frame the samples are skipped, but the clock moves on
// just the same.
int64_t AudioRecStream::mix(AVFrame* out, bool add, int samples) {
    if (lastMixTime_ == kUnset) lastMixTime_ = states_->outTimeInfo.first;
    if (out) samples = std::min(samples, out->nb_samples);
    int count = 0;
    for (int done = 0; done < samples; done += count) {
        const int rest = samples - done;
        if (queue_.empty()) {
            if (emptySamples_ == 0) {
                av_log(nullptr, AV_LOG_INFO,
                       "%s : start mix empty samples outstartTime=%f, lastMixTime=%f", name(),
                       seconds(states_->outTimeInfo.first), seconds(lastMixTime_));
                emptyStartTime_ = lastMixTime_;
                // The silence covers the time from here on, so the next piece must neither be
                // measured against the old schedule nor be taken for the end of a hole.
                nextIdealTs_ = kUnset;
                bufferTimes_.clear();
            }
            write(nullptr, out, done, count = rest, add);
            emptySamples_ += rest;
            // Counted from the start of the silence, so that rounding doesn't pile up: three
            // frames of 1024 at 48 kHz give 64000 us, where adding 21333 three times would give
            // 63999.
            lastMixTime_ = emptyStartTime_ + duration(emptySamples_);
            continue;
        }
        if (emptySamples_ != 0) {
            av_log(nullptr, AV_LOG_INFO,
                   "%s : end mix empty samples outstartTime=%f, lastMixTime=%f, mixedSamples=%lld",
                   name(), seconds(states_->outTimeInfo.first), seconds(lastMixTime_),
                   static_cast<long long>(emptySamples_));
            emptySamples_ = 0;
        }
        Buffer& buffer = queue_.front();
        const int64_t time = getSysTime(buffer, buffer.readPart());
        if (const int64_t gap = getGapSamples(time, lastMixTime_); gap > 0) {
            write(nullptr, out, done, count = int(std::min<int64_t>(gap, rest)), add);
            lastMixTime_ = std::min(time, lastMixTime_ + duration(count));
            av_log(nullptr, AV_LOG_INFO, "%s: add gapSamples %d, bufferTime=%f,lastMixedTs =%f\n",
                   name(), count, seconds(time), seconds(lastMixTime_));
            continue;
        }
        // A piece without samples gives a count of 0 here and is removed below, so the loop still
        // gets on.
        count = std::min(rest, buffer.samples - buffer.readOffset);
        write(&buffer, out, done, count, add);
        buffer.readOffset += count;
        // The clock follows the capture times rather than the number of samples, which is how a
        // drifting source becomes visible to the recorder.
        lastMixTime_ = getSysTime(buffer, buffer.readPart());
        if (buffer.readOffset >= buffer.samples) queue_.pop_front();
    }
    return lastMixTime_;
}

// Takes two halves of a frame and the dropped samples between them from the stream, so the caller
// must have made sure of a frame plus the drop. Both halves are added to the frame, which is why
// it is silenced first unless it already holds the other stream.
int64_t AudioRecStream::dropMix(AVFrame* out, bool add, int drop) {
    const auto format = AVSampleFormat(mixFormat_.format);
    const int channels = mixFormat_.channels, half = out->nb_samples / 2;
    if (!add) av_samples_set_silence(out->extended_data, 0, out->nb_samples, channels, format);
    const AVFramePtr part = newAVFrame();
    if (avframe_get_audio_buffer(part.get(), mixFormat_, half) < 0) return mix(nullptr, add, drop);
    // The sound fades towards the cut, from either side.
    const auto mixHalf = [&](bool before) {
        mix(part.get(), false, half);
        double gain = 0;
        getRampFunction(format)(part->extended_data, 0, half, channels, !before,
                                1.0 / std::max(half, 1), &gain);
        av_samples_add(out->extended_data, part->extended_data, before ? 0 : out->nb_samples - half,
                       0, half, channels, format);
    };
    mixHalf(true);
    mix(nullptr, false, drop);
    mixHalf(false);
    return lastMixTime_;
}

// The times stay as they are: this ends the stream and doesn't ready it for another recording.
void AudioRecStream::release() {
    queue_.clear();
    converter_ = nullptr;
    av_log(nullptr, AV_LOG_INFO, "%s: %f-%f", isApp_ ? "apptimeinfo" : "mictimeinfo",
           seconds(firstInputTs_), seconds(latestInputTs_));
}
