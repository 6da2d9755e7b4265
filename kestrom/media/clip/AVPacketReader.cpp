#include "kestrom/media/clip/AVPacketReader.h"

#include <algorithm>
#include <mutex>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/SizeUtils.h"

namespace duzevuzuve {

using Axis = AVSourceSettingContext::Axis;

AVPacketReader::AVPacketReader(const std::string& path, DemuxMode mode,
                               const SourceSettingAttribute& settings)
    : path_(path), mode_(mode) {
    settings_ = settings;
    context_.setLoop(settings.loop);
    context_.setTone(settings.tone);
    context_.setChangePitch(settings.changePitch);
    context_.setVariableSpeed(settings.variableSpeed);
}

void AVPacketReader::initMediaInfo(const AVDemuxer* demuxer) {
    if (demuxer) {
        duration_ = demuxer->duration();
        for (const AVMediaType media : {AVMEDIA_TYPE_AUDIO, AVMEDIA_TYPE_VIDEO}) {
            const bool audio = media == AVMEDIA_TYPE_AUDIO;
            if (demuxer->hasStream(audio)) {
                demuxer->getAVStreamParameters(streams_[media].params, audio);
            }
        }
    }
    std::lock_guard lock(settingLock_);
    setTrimRangeLocked(0, duration_);
}

AVPacketReader::Stream* AVPacketReader::findStream(AVMediaType media) {
    const auto found = streams_.find(media);
    return found == streams_.end() ? nullptr : &found->second;
}

const AVPacketReader::Stream* AVPacketReader::findStream(AVMediaType media) const {
    return const_cast<AVPacketReader*>(this)->findStream(media);
}

bool AVPacketReader::getStreamParamters(AVMediaType media, AVStreamParameters& params) const {
    const Stream* stream = findStream(media);
    if (stream) params = stream->params;
    return stream != nullptr;
}

SourceRawAttribute AVPacketReader::getSourceRawAttribute() const {
    SourceRawAttribute raw;
    raw.path = path_;
    raw.duration = duration_;
    raw.hasAudio = findStream(AVMEDIA_TYPE_AUDIO) != nullptr;
    const Stream* video = findStream(AVMEDIA_TYPE_VIDEO);
    raw.hasVideo = video != nullptr;
    raw.type = raw.hasAudio == raw.hasVideo ? kSourceAV
               : raw.hasAudio               ? kSourceAudio
                                            : kSourceVideo;
    if (video) {
        raw.video.size = {static_cast<uint32_t>(video->params.displayWidth),
                          static_cast<uint32_t>(video->params.displayHeight)};
        raw.video.orientation = video->params.rotation;
        raw.video.ratio = getSizeRatio(raw.video.size, raw.video.orientation);
    }
    return raw;
}

// Changes the time mapping and lets the decoders know.
template <class Change>
void AVPacketReader::changeContext(Change&& change) {
    change(context_);
    ++settingGeneration_;
}

void AVPacketReader::setLoop(bool loop) {
    std::lock_guard lock(settingLock_);
    if (loop == settings_.loop) return;
    settings_.loop = loop;
    changeContext([&](auto& context) { context.setLoop(loop); });
}

void AVPacketReader::setSpeed(double speed) {
    VoiceChangerParameter tone = getSettingAttr().tone;
    tone.setSpeed(speed);
    setTone(tone);
}

void AVPacketReader::setTone(const VoiceChangerParameter& tone) {
    std::lock_guard lock(settingLock_);
    if (!settings_.tone.setParameter(tone.pitch(), tone.tempo(), tone.rate())) return;
    changeContext([&](auto& context) { context.setTone(tone); });
}

void AVPacketReader::setVariableSpeed(const std::string& curve) {
    std::lock_guard lock(settingLock_);
    if (curve == settings_.variableSpeed) return;
    settings_.variableSpeed = curve;
    changeContext([&](auto& context) { context.setVariableSpeed(curve); });
}

void AVPacketReader::setChangePitch(bool change) {
    std::lock_guard lock(settingLock_);
    if (change == settings_.changePitch) return;
    settings_.changePitch = change;
    changeContext([&](auto& context) { context.setChangePitch(change); });
}

void AVPacketReader::setTrimPoint(int64_t in, int64_t out, unsigned mask) {
    std::lock_guard lock(settingLock_);
    setTrimRangeLocked(mask & kTrimIn ? in : settings_.trimRange.getStartUs(),
                       mask & kTrimOut ? out : settings_.trimRange.getEndUs());
}

void AVPacketReader::setTrimRangeLocked(int64_t in, int64_t out) {
    int64_t end = std::min(duration_, out);
    if (end < 1) end = duration_;
    const AVTimeRange range(std::clamp<int64_t>(in, 0, duration_), end);
    if (range == context_.getRawTrimRange()) return;
    settings_.trimRange = range;
    changeContext([&](auto& context) { context.setRawTrimRange(range); });
}

int64_t AVPacketReader::setSpeed(double speed, int64_t clipTime) {
    return keepMoment(clipTime, [&] { setSpeed(speed); });
}

int64_t AVPacketReader::setVariableSpeed(const std::string& curve, int64_t clipTime) {
    return keepMoment(clipTime, [&] { setVariableSpeed(curve); });
}

template <class Change>
int64_t AVPacketReader::keepMoment(int64_t clipTime, Change&& change) {
    const int64_t raw =
        getContext().getRawPtsFromRealPts(clipTime, Axis::kTrimmed, Axis::kAbsolute);
    change();
    return getContext().getRealPtsFromRawPts(raw, Axis::kAbsolute, Axis::kTrimmed);
}

AVSourceSettingContext AVPacketReader::getContext() const {
    std::shared_lock lock(settingLock_);
    return context_;
}

int64_t AVPacketReader::getRealDuration() const {
    return getContext().getRealTrimRange().getDuration();
}

int64_t AVPacketReader::getRawPts(int64_t clipTime) const {
    return getContext().getRawPtsFromRealPts(clipTime, Axis::kTrimmed, Axis::kTrimmed);
}

int64_t AVPacketReader::getRealPts(int64_t rawTime) const {
    return getContext().getRealPtsFromRawPts(rawTime, Axis::kTrimmed, Axis::kTrimmed);
}

void AVPacketReader::seekStream(AVMediaType media, const PlayPeriod& parent,
                                const PlayPeriod& source) {
    Stream* stream = findStream(media);
    if (!stream) return;
    std::lock_guard lock(stream->seekLock);
    if (!parent.equalThan(stream->parentPeriod) || !source.largeThan(stream->sourcePeriod)) return;
    stream->parentPeriod = parent;
    stream->sourcePeriod = source;
    ++stream->seekGeneration;
}

bool AVPacketReader::seekInfoChanged(AVMediaType media, const AVPacketPtsInfo& info) const {
    const Stream* stream = findStream(media);
    return stream && stream->seekGeneration != info.seekGeneration;
}

void AVPacketReader::updateSettingContext(AVPacketPtsInfo& info) const {
    if (!settingInfoChanged(info)) return;
    std::shared_lock lock(settingLock_);
    info.settingGeneration = settingGeneration_;
    info.settings = context_;
}

bool AVPacketReader::updateSeekContext(AVPacketPtsInfo& info, Stream& stream) {
    if (info.seekGeneration != stream.seekGeneration) {
        std::lock_guard lock(stream.seekLock);
        info.seekGeneration = stream.seekGeneration;
        info.seek = {info.settings, stream.parentPeriod, stream.sourcePeriod};
    }
    if (stream.takenSeek == info.seekGeneration) return false;
    stream.takenSeek = info.seekGeneration;
    stream.wraps = 0;
    stream.ended = false;
    return true;
}

bool AVPacketReader::readFromDemuxer(AVDemuxer& demuxer, AVMediaType media,
                                     AVPacketWithMetadata& packet, const AVPacketPtsInfo& info,
                                     const Stream& stream) {
    packet.reset();
    packet.wraps = stream.wraps;
    if (!demuxer.read(packet.packet.get(), media == AVMEDIA_TYPE_AUDIO)) return false;
    const int64_t time = avpacket_get_min_ts(packet.packet.get());
    const bool untimed = time == INT64_MAX;
    return untimed || time < info.getAvailEndRawPts();
}

}  // namespace duzevuzuve
