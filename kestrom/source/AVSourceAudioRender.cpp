#include "kestrom/source/AVSourceAudioRender.h"

#include <algorithm>
#include <utility>

#include "kestrom/media/filter/VolumeAdjuster.h"

namespace duzevuzuve {
namespace {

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
        if (!ownThread_) readAhead(sourcePoint, target);
        return;
    }
    updateTarget(target, [&] { return queue_.updateAudioTarget(sourcePoint, target); });
}

// After a seek the sound starts with the picture.
bool AVSourceAudioRender::waitsForVideo(const PlayPoint& point) const {
    return context_.videoPeriod && *context_.videoPeriod < point.period.serial;
}

void AVSourceAudioRender::readAhead(const PlayPoint& sourcePoint,
                                    const SourceAudioRenderTarget& target) {
    const bool outdated = queue_.seek().sourcePeriod.LessThan(sourcePoint.period);
    if (outdated || !queue_.hasChunk(target)) decodeRenderLoop();
}

void AVSourceAudioRender::doRenderEvent(RenderEvent event) {
    switch (event) {
        case RenderEvent::kUpdate:
            updateFilters();
            break;
        case RenderEvent::kDelete:
            resampler_.reset();
            curveSpeed_.reset();
            voiceChange_.reset();
            filters_.clear();
            [[fallthrough]];
        case RenderEvent::kFlush: {
            flushFilters();
            std::lock_guard lock(waitMutex_);
            queue_.flushQueue();
            break;
        }
        case RenderEvent::kEndOfStream:
            renderAudioFrame(nullptr, true);
            break;
        case RenderEvent::kLoopSwitch: {
            // A pass of less than half a second ends the looping.
            const bool tooShort = samplesRendered_ * 2 < targetFormat_.sampleRate;
            renderAudioFrame(nullptr, wrapsTaken_ >= 1 && tooShort);
            flushFilters();
            break;
        }
    }
}

void AVSourceAudioRender::flushFilters() {
    for (const auto& filter : filters_) filter->flush();
    curveSeekPending_ = true;
    ramper_.reBeginRamper(true);
    samplesRendered_ = 0;
}

bool AVSourceAudioRender::checkRenderAttribute() {
    const int generation = parent_.getAttributeGeneration();
    if (std::exchange(attributeTaken_, generation) == generation) return false;
    const AVSampleAttributes format = parent_.getAudioSampleAttribute();
    if (format.equal(targetFormat_)) return false;
    targetFormat_ = format;
    ramper_.setRamSamples(format.sampleRate / 10);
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

    filters_.clear();
    for (const std::shared_ptr<AVStreamFilter>& filter :
         {resampler_, std::shared_ptr<AVStreamFilter>(curveSpeed_),
          voiceChange_.getVoiceChangeFilter()}) {
        if (filter) filters_.push_back(filter);
    }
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
    curveSeekPending_ = true;
}

std::shared_ptr<AVStreamDecoder> AVSourceAudioRender::createSoftDecoder(
    const AVStreamParameters& params) {
    AVStreamParameters oneThread(params);
    av_dict_set_int(&oneThread.options, "threads", 1, 0);
    return AVSourceCommonRender::createSoftDecoder(oneThread);
}

bool AVSourceAudioRender::doFilterPacket(const AVPacketWithMetadata& packet) {
    const AVPacket& p = *packet.packet;
    return p.pts == AV_NOPTS_VALUE ||
           p.pts + p.duration >= ptsInfo_.getAvailStartRawPts(packet.wraps);
}

void AVSourceAudioRender::onDecodedDataRecvCB(AVFrame* frame) {
    AVSourceCommonRender::onDecodedDataRecvCB(frame);
    if (frame->nb_samples <= 0) return;
    if (!decodedFormat_.equal(frame)) {
        decodedFormat_.updateFromAVFrame(frame);
        updateFilters();
    }
    if (frame->pts != AV_NOPTS_VALUE) {
        const int64_t start = ptsInfo_.getAvailStartRawPts(wrapsTaken_);
        const int64_t end = ptsInfo_.getAvailEndRawPts();
        const int64_t rate = decodedFormat_.sampleRate;
        const int64_t frameEnd = frame->pts + frame->nb_samples * int64_t{AV_TIME_BASE} / rate;
        if (frame->pts >= end || frameEnd <= start) return;

        const int64_t head = std::max<int64_t>(start - frame->pts, 0) * rate / AV_TIME_BASE;
        const int64_t tail = std::max<int64_t>(frameEnd - end, 0) * rate / AV_TIME_BASE;
        if (head + tail >= frame->nb_samples) return;
        if (head + tail > 0) {
            av_log(nullptr, AV_LOG_INFO, "trim audio samples total=%d, sdiscard=%d, ediscard=%d\n",
                   frame->nb_samples, static_cast<int>(head), static_cast<int>(tail));
            cutSamples(frame, static_cast<int>(head), static_cast<int>(tail));
            frame->pts = std::max(start, frame->pts);
        }
    }
    renderAudioFrame(frame, false);
}

void AVSourceAudioRender::renderAudioFrame(AVFrame* frame, bool complete) {
    if (filters_.empty() && frame) onAVStreamFilterReceived(nullptr, frame);
    if (curveSpeed_ && frame && std::exchange(curveSeekPending_, false)) {
        curveSpeed_->seekToRawPtsUs(frame->pts);
    }
    for (size_t i = 0; i < filters_.size(); ++i) {
        AVStreamFilterDataReceiver* next = this;
        if (i + 1 < filters_.size()) next = filters_[i + 1].get();
        if (i == 0 || !frame) {
            filters_[i]->filterPushRecv(frame, next);
        } else {
            filters_[i]->filterRecv(next);
        }
    }
    if (!frame) ramper_.endRamper();

    std::lock_guard lock(waitMutex_);
    queue_.pushQueue(seekTaken_, ramper_.getRampedFrames(), complete);
    notify();
}

void AVSourceAudioRender::onAVStreamFilterReceived(AVStreamFilter* /*from*/, AVFrame* frame) {
    samplesRendered_ += frame->nb_samples;
    ramper_.ramp(frame);
}

}  // namespace duzevuzuve
