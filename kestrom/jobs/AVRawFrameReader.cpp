#include "kestrom/jobs/AVRawFrameReader.h"

#include <algorithm>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"
#include "kestrom/media/decode/VTBDecoder.h"
#include "kestrom/media/filter/FilterDescriptions.h"
#include "kestrom/media/filter/VolumeAdjuster.h"

namespace duzevuzuve {
namespace {

constexpr int kHighestFps = 60;
// Sound is decoded from this much earlier: its first frames after a jump are incomplete. So are
// pictures of files that tell the times of only some, where a jump may lead too far.
constexpr int64_t kWarmUp = 300000;

// Formats that whoever takes pictures here can tell apart by himself.
bool isPlain420(int format) {
    return format == AV_PIX_FMT_YUV420P || format == AV_PIX_FMT_NV12 || format == AV_PIX_FMT_NV21 ||
           format == AV_PIX_FMT_YUVA420P;
}

void moveBack(int64_t& time, int64_t by) {
    if (time != AV_NOPTS_VALUE) time -= by;
}

}  // namespace

AVRawFrameReader::AVRawFrameReader(const JobInput& input, const AVSampleAttributes& wantedFormat,
                                   std::function<bool()> cancel, const AVReadingOptions& options)
    : input_(input),
      wantedFormat_(wantedFormat),
      isAudio_(wantedFormat.type == AVMEDIA_TYPE_AUDIO),
      cancel_(std::move(cancel)),
      options_(options) {}

bool AVRawFrameReader::prepareReader(const AVTimeRange& range, bool showsStanding) {
    input_.trim = range;
    showsStanding_ = showsStanding;
    return prepareReader();
}

bool AVRawFrameReader::prepareReader() {
    frames_.clear();
    errorCode_ = 0;
    last_.reset();
    standing_.reset();
    goesOn_ = false;
    statistics_ = {};
    const bool atBeginning = !demuxer_ && seekTarget() == 0;  // as every file that was just opened
    eof_ = !openDemuxerIfNeed() || (!atBeginning && demuxer_->seekToUs(seekTarget()) < 0);
    if (decoder_) decoder_->flush();
    if (filter_) filter_->flush();
    prepareAdditonal();
    return !eof_;
}

int64_t AVRawFrameReader::seekTarget() const {
    const int64_t start = input_.trim.getStartUs();
    if (!isAudio_ && mediaInfo_AllPicturesTimed(input_.info)) return start;
    // Where a jump is a guess, only reading from the beginning tells the right time.
    return mediaInfo_SeekIsValid(input_.info) ? std::max<int64_t>(start - kWarmUp, 0) : 0;
}

bool AVRawFrameReader::openDemuxerIfNeed() {
    if (demuxer_) return true;
    const auto demuxer = AVDemuxer::createDemuxer(input_.path);
    if (!demuxer || demuxer->prepare(isAudio_ ? kDemuxAudio : kDemuxVideo) < 0 ||
        !demuxer->hasStream(isAudio_))
        return false;
    demuxer->getAVStreamParameters(streamParams_, isAudio_);
    demuxer_ = demuxer;
    return true;
}

bool AVRawFrameReader::openDecoderIfNeed() {
    if (decoder_) return true;
    if (!isAudio_ && options_.useHwDecoder &&
        openDecoder(std::make_unique<VTBDecoder>(options_.hwDecoderFlag)))
        return true;
    return openDecoder(std::make_unique<FFmpegAVStreamDecoder>());
}

bool AVRawFrameReader::openDecoder(std::unique_ptr<AVStreamDecoder> decoder) {
    if (!decoder->open(streamParams_)) return false;
    decoder_ = std::move(decoder);
    return true;
}

bool AVRawFrameReader::read(std::shared_ptr<AVFrame>& out, bool collectStats) {
    out.reset();
    while (frames_.empty()) {
        if (eof_ || errorCode_ != 0) return errorCode_ == 0;
        if (onDecoderCallerExit()) {
            errorHappen(AVERROR_EXIT);
        } else if (!readPacket(collectStats)) {
            eof_ = true;
            drain();
        }
    }
    out = std::move(frames_.front());
    frames_.pop_front();
    return true;
}

// False at the end of the range.
bool AVRawFrameReader::readPacket(bool collectStats) {
    if (!demuxer_->read(packet_.get(), isAudio_)) {
        if (input_.isCutOff(*demuxer_)) errorHappen(AVERROR_INVALIDDATA);
        return false;
    }
    if (collectStats) collect(*packet_);
    const int64_t time = avpacket_get_min_ts(packet_.get());
    const bool untimed = time == INT64_MAX;  // as most packets of some programme streams
    const bool inside = untimed || time < input_.trim.getEndUs();
    const bool early = isAudio_ && time < input_.trim.getStartUs() - kWarmUp;
    goesOn_ = !inside;
    if (inside && !early) decodePacket();
    av_packet_unref(packet_.get());
    return inside;
}

void AVRawFrameReader::decodePacket() {
    if (packet_->size == 0) return;  // to a decoder, an empty one is the end of the stream
    if (!openDecoderIfNeed()) return errorHappen(AVERROR_DECODER_NOT_FOUND);
    decoder_->decodePushRecv(packet_.get(), this);
    if (decoder_->refused().hadLongStretch()) errorHappen(AVERROR_INVALIDDATA);
}

void AVRawFrameReader::collect(const AVPacket& packet) {
    statistics_.bits += int64_t{packet.size} * 8;
    statistics_.packetCount++;
    if (packet.pts == AV_NOPTS_VALUE) return;
    statistics_.minPts = std::min(statistics_.minPts, packet.pts);
    statistics_.maxPts = std::max(statistics_.maxPts, packet.pts);
}

void AVRawFrameReader::drain() {
    if (decoder_) {
        decoder_->decodeEOF(this);
        const RefusedPackets& refused = decoder_->refused();
        if (refused.hadLongStretch() || refused.leftNothing()) errorHappen(AVERROR_INVALIDDATA);
    }
    beginWithStanding(options_.neverEmpty ? INT64_MAX : picturesEnd());
    repeatLast();
    if (filter_) filter_->filterEOF(this);
}

// Within the range.
int64_t AVRawFrameReader::picturesEnd() const {
    const int64_t end = input_.trim.getEndUs();
    return goesOn_ ? end : std::min(end, mediaInfo_PicturesEnd(input_.info));
}

void AVRawFrameReader::beginWithStanding(int64_t next) {
    const AVFramePtr frame = std::move(standing_);
    const int64_t start = input_.trim.getStartUs();
    if (!frame || errorCode_ != 0 || next - start <= kLongPictureUs) return;
    frame->pts = start;
    show(frame.get());
}

void AVRawFrameReader::repeatLast() {
    if (!last_ || errorCode_ != 0) return;
    const int64_t end = picturesEnd();
    const AVRational rate = wantedFormat_.frameRate;
    const int64_t frame = av_rescale(AV_TIME_BASE, rate.den, std::max(rate.num, 1));
    if (end - last_->pts > kLongPictureUs) {
        last_->pts = std::max(end - std::min(frame, kLongPictureUs / 2), last_->pts + 1);
        deliver(last_.get());
    }
    last_.reset();
}

// A frame may last a tenth of a second. False when nothing of it lies in the range.
bool AVRawFrameReader::cutToRange(AVFrame* sound) const {
    if (sound->pts == AV_NOPTS_VALUE || sound->sample_rate <= 0) return false;
    const auto samplesBefore = [sound](int64_t time) {
        const int64_t us = std::clamp(time, -kFarthestUs, kFarthestUs) - sound->pts;
        const int64_t samples = av_rescale(us, sound->sample_rate, AV_TIME_BASE);
        return int(std::clamp<int64_t>(samples, 0, sound->nb_samples));
    };
    const int first = samplesBefore(input_.trim.getStartUs());
    const int end = samplesBefore(input_.trim.getEndUs());
    if (first >= end) return false;
    avframe_cut_samples(sound, first, sound->nb_samples - end);
    sound->pts += av_rescale(first, AV_TIME_BASE, sound->sample_rate);
    return true;
}

void AVRawFrameReader::onDecodedDataRecvCB(AVFrame* frame) {
    if (isAudio_ ? !cutToRange(frame) : !input_.trim.isInRange(frame->pts)) {
        av_log(nullptr, AV_LOG_INFO, "AVRawFrameReader discard frame %f\n",
               double(frame->pts) / 1e6);
        const bool early = frame->pts < input_.trim.getStartUs();
        if (showsStanding_ && !isAudio_ && early) standing_.reset(av_frame_clone(frame));
        return;
    }
    beginWithStanding(frame->pts);
    show(frame);
}

void AVRawFrameReader::show(AVFrame* frame) {
    if (options_.repeatLast && !isAudio_) last_.reset(av_frame_clone(frame));
    deliver(frame);
}

void AVRawFrameReader::deliver(AVFrame* frame) {
    if (options_.rebaseTimestamps) {
        const int64_t start = input_.trim.getStartUs();
        moveBack(frame->pts, start);
        moveBack(frame->pkt_dts, start);
    }
    if (streamParams_.pixelShape.num > 0) frame->sample_aspect_ratio = streamParams_.pixelShape;
    if (!options_.useFilter) return queue(frame);
    if (!filter_) filter_ = makeFilter(frame);
    const int status = filter_->filterPushRecv(frame, this);
    if (isStreamError(status)) errorHappen(status);
}

void AVRawFrameReader::queue(const AVFrame* frame) {
    std::shared_ptr<AVFrame> kept = newAVFrame();
    if (const int status = av_frame_ref(kept.get(), frame); status < 0)
        errorHappen(status);
    else
        frames_.push_back(std::move(kept));
}

std::shared_ptr<AVStreamFilter> AVRawFrameReader::makeFilter(const AVFrame* frame) const {
    if (!isAudio_) return createVideoFilter(getVideoFilterDesc(frame));
    const AVSampleAttributes decoded(AVSampleFormat(frame->format), frame->sample_rate,
                                     frame->channels);
    return std::make_shared<AudioFFmpegStreamFilter>(decoded, wantedFormat_, options_.filter);
}

std::string AVRawFrameReader::getVideoFilterDesc(const AVFrame* frame) const {
    std::string filters = "null";
    const auto add = [&filters](const std::string& filter) {
        if (filter != "null") appendFilterString(filters, ",", filter);
    };
    if (!options_.filter.empty()) add(options_.filter);
    const AVRational rate = wantedFormat_.frameRate;
    if (options_.convertFps && rate.num > 0 && rate.den > 0) {
        const int fps = std::min(rate.num / rate.den, kHighestFps);
        // At half a film's rate every second picture lies midway between two places. A little
        // earlier, it isn't up to the rounding of times which one it gets.
        add(vformat2string("setpts=PTS-1/(16*%d*TB)", fps));
        add(getFFmpegImageFpsDesc(frame, fps));
    }
    if (frame->format == AV_PIX_FMT_VIDEOTOOLBOX) return filters;

    const int width = wantedFormat_.width < 1 ? frame->width : wantedFormat_.width;
    const int height = wantedFormat_.height < 1 ? frame->height : wantedFormat_.height;
    if (int64_t{width} * height < int64_t{frame->width} * frame->height)
        add(getFFmpegImageScaleDesc(frame, width, height));
    if (options_.applyRotation)
        add(getFFmpegImageRotateDesc(frame, VideoOrientation(input_.info.rotation)));
    const int format = wantedFormat_.format;
    // The scaler takes the range of 8-bit formats alone from their names.
    if (format == AV_PIX_FMT_YUV420P && isDeepFullRange(*frame))
        add("scale=in_range=full:out_range=limited");
    if (format >= 0 && !(isPlain420(format) && isPlain420(frame->format)))
        add(getFFmpegImageFormatDesc(frame, AVPixelFormat(format)));
    return filters;
}

bool AVRawFrameReader::findKeyFrameTimes(const AVTimeRange& range, std::vector<int64_t>& out) {
    out.clear();
    return openDemuxerIfNeed() && demuxer_->findKeyFrameTimes(range, out);
}

bool AVRawFrameReader::getRawStreamParameters(AVStreamParameters& out) {
    if (!openDemuxerIfNeed()) return false;
    out = streamParams_;
    return true;
}

}  // namespace duzevuzuve
