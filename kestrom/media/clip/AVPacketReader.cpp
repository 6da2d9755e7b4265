/*
 * Keeps a clip's settings and the last seek of each stream, and passes them to the decode threads
 * by generation numbers. A writer changes the data under a lock and counts the generation up; a
 * decode thread compares that number with the one in its AVPacketPtsInfo and copies only when they
 * differ. A derived reader calls initMediaInfo first. For a packet it then renews settings and
 * seek, calls beginAnew when it moves the demuxer, and reads with readFromDemuxer.
 */
#include "kestrom/media/clip/AVPacketReader.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/SizeUtils.h"

namespace duzevuzuve {

using Axis = AVSourceSettingContext::Axis;

AVPacketReader::AVPacketReader(const std::string& path, DemuxMode mode,
                               const SourceSettingAttribute& settings)
    : path_(path), mode_(mode) {
    // The trim is taken as given here, for the media's length is known only in initMediaInfo.
    context_.set(settings);
}

void AVPacketReader::initMediaInfo(std::shared_ptr<const SourceFacts> facts) {
    facts_ = std::move(facts);
    if (facts_) {
        duration_ = facts_->duration;
        // Built in place in the map, because a Stream holds a mutex and atomics and can't be
        // copied or moved.
        for (const auto& [media, params] : facts_->streams) streams_[media].params = params;
    }
    // Comes after duration_ is set, since this cuts the trim to it. Without facts the length stays
    // 0.
    setSettingAttr(context_.get());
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

int64_t AVPacketReader::getBreak(AVMediaType media) const {
    const Stream* stream = findStream(media);
    // -1 for a missing stream, and as long as no break has been stored.
    return stream ? stream->brokenAt.load() : -1;
}

SourceRawAttribute AVPacketReader::getSourceRawAttribute() const {
    SourceRawAttribute raw;
    raw.path = path_;
    raw.error = openError_;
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

void AVPacketReader::setSettingAttr(const SourceSettingAttribute& settings) {
    SourceSettingAttribute fitting = settings;
    fitting.trimRange = settings.getTrimRange(duration_);
    std::lock_guard lock(settingLock_);
    // Equal settings leave the generation alone, so decode threads don't copy them again.
    if (fitting == context_.get()) return;
    context_.set(fitting);
    ++settingGeneration_;
}

int64_t AVPacketReader::setSettingAttr(const SourceSettingAttribute& settings, int64_t clipTime) {
    // The place in the file is worked out with the old settings and turned back with the new ones.
    // Without a trim, going from normal to double speed turns clip time 10 s into raw 10 s and
    // then into 5 s.
    const int64_t raw =
        getContext().getRawPtsFromRealPts(clipTime, Axis::kTrimmed, Axis::kAbsolute);
    setSettingAttr(settings);
    return getContext().getRealPtsFromRawPts(raw, Axis::kAbsolute, Axis::kTrimmed);
}

AVSourceSettingContext AVPacketReader::getContext() const {
    std::shared_lock lock(settingLock_);
    // A copy, so that callers can do their conversions after the lock is released.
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
    // A refused seek changes neither periods nor generation, so the decode thread notices nothing.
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
    // The number is compared without the lock, which is taken only for a change. Number and
    // settings are then copied under the same lock, so that they belong together.
    if (!settingInfoChanged(info)) return;
    std::shared_lock lock(settingLock_);
    info.settingGeneration = settingGeneration_;
    info.settings = context_;
}

bool AVPacketReader::updateSeekContext(AVPacketPtsInfo& info, Stream& stream) const {
    if (info.seekGeneration != stream.seekGeneration) {
        std::lock_guard lock(stream.seekLock);
        updateSettingContext(info);  // those that came just before this seek say where it leads
        info.seekGeneration = stream.seekGeneration;
        info.seek = {info.settings, stream.parentPeriod, stream.sourcePeriod};
        info.goesOn = false;
    }
    // Kept apart from the copy's generation: after the file was reopened takenSeek is 0 while the
    // copy is up to date, and the demuxer must still be moved. Before the first seek both are 0,
    // and reading starts where the demuxer stands.
    if (stream.takenSeek == info.seekGeneration) return false;
    stream.takenSeek = info.seekGeneration;
    return true;
}

void AVPacketReader::beginAnew(Stream& stream) {
    stream.wraps = 0;
    stream.ended = false;
    const AVCodecParameters& codec = *stream.params.codecpar;
    // Sound needs no whole picture to start from, so its trimmed end holds from the first packet.
    if (codec.codec_type == AVMEDIA_TYPE_VIDEO)
        stream.refresh.emplace(codec, PictureRefresh::Want::kWhole);
}

bool AVPacketReader::readFromDemuxer(AVDemuxer& demuxer, AVMediaType media,
                                     AVPacketWithMetadata& packet, const AVPacketPtsInfo& info,
                                     Stream& stream) {
    packet.reset();
    packet.wraps = stream.wraps;
    if (!demuxer.read(packet.packet.get(), media == AVMEDIA_TYPE_AUDIO)) return false;
    const int64_t time = avpacket_get_min_ts(packet.packet.get());
    const bool untimed = time == INT64_MAX;
    // Decided before refresh is cleared, so that the packet which completes the first picture gets
    // through even past the end. Otherwise the end is exclusive: with an end at 3000000 and
    // beyondEnd 0, a packet at 2999999 is wanted, one at 3000000 isn't. A refused packet keeps its
    // data, by which readPacket tells it from the file's end.
    const bool wanted = untimed || stream.refresh || time < info.getAvailEndRawPts();
    if (stream.refresh && stream.refresh->completes(*packet.packet)) stream.refresh.reset();
    return wanted;
}

}  // namespace duzevuzuve
