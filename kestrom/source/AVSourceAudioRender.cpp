#include "kestrom/source/AVSourceAudioRender.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "kestrom/media/filter/VolumeAdjuster.h"

namespace duzevuzuve {
namespace {

// Times in a file are this inexact without a gap or an overlap in its sound.
constexpr int64_t kJitterUs = 20000;

// How much sound is taken along from beyond a join, whose place in the film isn't that of a sample.
constexpr int64_t kJoinRoomUs = 100;

// Shows the frame fewer samples of the data it holds.
void cutSamples(AVFrame* frame, int head, int tail) {
    const auto format = static_cast<AVSampleFormat>(frame->format);
    const bool planar = av_sample_fmt_is_planar(format);
    const int planes = planar ? frame->channels : 1;
    const int step = av_get_bytes_per_sample(format) * (planar ? 1 : frame->channels);
    for (int i = 0; i < planes; ++i) {
        frame->extended_data[i] += head * step;
        if (i < AV_NUM_DATA_POINTERS) frame->data[i] = frame->extended_data[i];
    }
    frame->nb_samples -= head + tail;
}

}  // namespace

AVSourceAudioRender::AVSourceAudioRender(AVSourceContext context, const SourceAudioRender& parent,
                                         Threading threading)
    : AVSourceCommonRender(std::move(context), AVMEDIA_TYPE_AUDIO, threading), parent_(parent) {
    ramper_.setRamSamples(4410);
}

AVSourceAudioRender::~AVSourceAudioRender() {
    releaseHandleThread();
}

void AVSourceAudioRender::updateAudioTarget(const PlayPoint& point, const PlayPoint& sourcePoint,
                                            SourceAudioRenderTarget& target) {
    if (waitsForVideo(point)) {
        target.status = MediaRenderStatus::kWaitOtherStream;
        if (!ownThread_) decodeRenderLoop();  // ahead
        return;
    }
    updateTarget(target, [&] { return queue_.updateAudioTarget(sourcePoint, target); });
    if (target.availRenderStatus()) soundingPeriod_ = point.period.serial;
}

// After a seek the sound starts with the picture, if anybody draws one. Once it sounds, it goes on.
bool AVSourceAudioRender::waitsForVideo(const PlayPoint& point) const {
    const int32_t serial = point.period.serial;
    return context_.videoPeriod && *context_.videoPeriod < serial && soundingPeriod_ != serial &&
           context_.states && context_.states->drawsPictures();
}

void AVSourceAudioRender::doRenderEvent(RenderEvent event) {
    switch (event) {
        case RenderEvent::kUpdate:
            updateFilters();
            break;
        case RenderEvent::kDelete:
            dropAll();
            break;
        case RenderEvent::kFlush:
            dropAll();
            updateFilters();
            break;
        case RenderEvent::kEndOfStream:
            endRun(parent_.getJoins().end ? joinFade() : longFade());
            pushAudioQueue(true);
            break;
        case RenderEvent::kLoopSwitch: {
            const bool isJoined = parent_.getJoins().end;  // the next clip goes on from here
            endRun(isJoined ? joinFade() : shortFade());
            // A pass of less than half a second ends the looping.
            const bool tooShort = samplesRendered_ * 2 < targetFormat_.sampleRate;
            if (isJoined || (wrapsTaken_ >= 1 && tooShort)) pushAudioQueue(true);
            samplesRendered_ = 0;
            break;
        }
    }
}

bool AVSourceAudioRender::checkRenderAttribute() {
    const int generation = parent_.getAttributeGeneration();
    if (std::exchange(attributeTaken_, generation) == generation) return false;
    const AVSampleAttributes format = parent_.getAudioSampleAttribute();
    if (format.equal(targetFormat_)) return false;
    targetFormat_ = format;
    ramper_.setRamSamples(longFade());
    return true;
}

void AVSourceAudioRender::updateFilters() {
    const bool converts =
        decodedFormat_.type == AVMEDIA_TYPE_AUDIO && !decodedFormat_.equal(targetFormat_);
    if (!converts) {
        resampler_.reset();
    } else if (!resampler_ || !resampler_->outputFormat().equal(targetFormat_)) {
        resampler_ = std::make_shared<AudioFFmpegStreamFilter>(decodedFormat_, targetFormat_);
    }

    updateCurveSpeed();

    const VoiceChangerParameter& tone = ptsInfo_.settings.get().tone;
    voiceChange_.updateFormat(targetFormat_);
    if (tone == VoiceChangerParameter() || curveSpeed_) {
        voiceChange_.reset();
    } else {
        voiceChange_.updateParameter(tone, ptsInfo_.settings.get().changePitch);
    }

    std::vector<std::shared_ptr<AVStreamFilter>> filters{resampler_, curveSpeed_,
                                                         voiceChange_.getVoiceChangeFilter()};
    std::erase(filters, nullptr);
    if (filters == filters_) return;
    endRun(shortFade());  // the old ones still hold some of it
    filters_ = std::move(filters);
}

void AVSourceAudioRender::updateCurveSpeed() {
    const std::string& curve = ptsInfo_.settings.get().variableSpeed;
    const bool changePitch = ptsInfo_.settings.get().changePitch;
    if (curve.empty()) {
        curveSpeed_.reset();
        return;
    }
    if (curveSpeed_ && curve == curveText_ && changePitch == curveChangesPitch_ &&
        curveSpeed_->outputFormat().equal(targetFormat_)) {
        return;
    }
    curveSpeed_ = std::make_shared<SndVariantSpeed>(curve, changePitch);
    curveSpeed_->setAudioParameter(targetFormat_, targetFormat_);
    curveText_ = curve;
    curveChangesPitch_ = changePitch;
}

bool AVSourceAudioRender::doFilterPacket(const AVPacketWithMetadata& packet) {
    const AVPacket& p = *packet.packet;
    return p.pts == AV_NOPTS_VALUE ||
           p.pts + p.duration >= ptsInfo_.getAvailStartRawPts(packet.wraps) - kSoundLeadUs;
}

void AVSourceAudioRender::onDecodedDataRecvCB(AVFrame* frame) {
    AVSourceCommonRender::onDecodedDataRecvCB(frame);
    if (frame->nb_samples <= 0) return;
    if (!decodedFormat_.equal(frame)) {
        endRun(shortFade());
        decodedFormat_.updateFromAVFrame(frame);
        updateFilters();
    }
    if (!cutToPlace(frame)) return;
    if (!run_) beginRun(frame->pts);
    run_->samples += frame->nb_samples;
    filterFrame(frame);
    pushAudioQueue(false);
}

bool AVSourceAudioRender::cutToPlace(AVFrame* frame) {
    const SourceAudioRender::Joins joins = parent_.getJoins();
    int64_t start = ptsInfo_.getAvailStartRawPts(wrapsTaken_) - (joins.start ? kJoinRoomUs : 0);
    const int64_t end = ptsInfo_.getAvailEndRawPts() + (joins.end ? kJoinRoomUs : 0);
    const int64_t due = run_ ? dueTime(*run_) : start;
    if (frame->pts == AV_NOPTS_VALUE) frame->pts = due;
    const bool goesOn = std::abs(frame->pts - due) <= kJitterUs;
    if (run_ && !goesOn) start = due;

    const int rate = decodedFormat_.sampleRate;
    const auto samplesBefore = [&](int64_t time) {
        const int64_t us = std::max<int64_t>(time - frame->pts, 0);
        return std::min<int64_t>(av_rescale_rnd(us, rate, AV_TIME_BASE, AV_ROUND_UP),
                                 frame->nb_samples);
    };
    const int head = static_cast<int>(samplesBefore(start));
    const int tail = frame->nb_samples - static_cast<int>(samplesBefore(end));
    if (head + tail >= frame->nb_samples) return false;
    if (!goesOn) endRun(shortFade());
    if (head + tail > 0) {
        av_log(nullptr, AV_LOG_INFO, "trim audio samples total=%d, sdiscard=%d, ediscard=%d\n",
               frame->nb_samples, head, tail);
        cutSamples(frame, head, tail);
        frame->pts += av_rescale(head, AV_TIME_BASE, rate);
    }
    return true;
}

int64_t AVSourceAudioRender::dueTime(const Run& run) const {
    return run.start + av_rescale(run.samples, AV_TIME_BASE, decodedFormat_.sampleRate);
}

void AVSourceAudioRender::beginRun(int64_t start) {
    run_ = Run{start};
    const int64_t beforeClip = ptsInfo_.settings.get().trimRange.getStartUs() - start;
    runTime_ =
        ptsInfo_.getStreamPtsFromRawPts(wrapsTaken_, start) - std::max<int64_t>(beforeClip, 0);
    if (curveSpeed_) curveSpeed_->seekToRawPtsUs(start);
    ramper_.reBeginRamper(fadeIn());
}

int AVSourceAudioRender::fadeIn() {
    // An edit makes sound begin anew that is heard already.
    const bool sounds = seekTaken_.parentPeriod.serial == soundingPeriod_;
    if (!std::exchange(startsAnew_, false) || sounds) return shortFade();
    const bool cameFromBefore =
        seekTaken_.parentPeriod.start < 0 && seekTaken_.sourcePeriod.start == 0;
    return cameFromBefore && parent_.getJoins().start ? joinFade() : longFade();
}

// Stretched sound has another phase on each side.
int AVSourceAudioRender::joinFade() const {
    return curveSpeed_ || voiceChange_.getVoiceChangeFilter() ? shortFade() : 0;
}

void AVSourceAudioRender::endRun(int fadeOutSamples) {
    if (!run_) return;
    filterFrame(nullptr);
    ramper_.endRamper(fadeOutSamples);
    pushAudioQueue(false);
    for (const auto& filter : filters_) filter->flush();
    run_.reset();
}

// The filters, too: stretchers adapt to the level, and a flush doesn't bring them back.
void AVSourceAudioRender::dropAll() {
    resampler_.reset();
    curveSpeed_.reset();
    voiceChange_.reset();
    filters_.clear();
    ramper_.reBeginRamper(false);
    run_.reset();
    startsAnew_ = true;
    samplesRendered_ = 0;
    std::lock_guard lock(waitMutex_);
    queue_.flushQueue();
}

void AVSourceAudioRender::filterFrame(AVFrame* frame) {
    if (filters_.empty() && frame) onAVStreamFilterReceived(nullptr, frame);
    for (size_t i = 0; i < filters_.size(); ++i) {
        AVStreamFilterDataReceiver* next = this;
        if (i + 1 < filters_.size()) next = filters_[i + 1].get();
        if (i == 0 || !frame) {
            filters_[i]->filterPushRecv(frame, next);
        } else {
            filters_[i]->filterRecv(next);
        }
    }
}

void AVSourceAudioRender::onAVStreamFilterReceived(AVStreamFilter* /*from*/, AVFrame* frame) {
    samplesRendered_ += frame->nb_samples;
    frame->pts = std::exchange(runTime_, AV_NOPTS_VALUE);
    ramper_.ramp(frame);
}

void AVSourceAudioRender::pushAudioQueue(bool complete) {
    std::lock_guard lock(waitMutex_);
    queue_.pushQueue(seekTaken_, ramper_.getRampedFrames(), complete);
    notify();
}

}  // namespace duzevuzuve
