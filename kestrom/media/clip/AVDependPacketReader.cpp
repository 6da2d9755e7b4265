/*
 * Reads audio and video of one file through a single demuxer, so a seek or a new pass begun by one
 * stream moves the other as well. readPacket takes over the settings and any new seek, then hands
 * out cached packets before it asks the demuxer. The cache fills when one stream reaches the end
 * of a looping pass and the other still has packets in it. readPacket and discardStream hold
 * mutex_ throughout, which keeps position, pass count and caches in step; the private helpers rely
 * on that.
 */
#include "kestrom/media/clip/AVDependPacketReader.h"

#include <cstdlib>
#include <utility>

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

AVDependPacketReader::AVDependPacketReader(const std::string& path, DemuxMode mode,
                                           const SourceSettingAttribute& settings)
    : AVPacketReader(path, mode, settings), demuxer_(AVDemuxer::createDemuxer(path)) {
    const bool opened = demuxer_->prepare(mode) >= 0;
    initMediaInfo(opened ? std::make_shared<const SourceFacts>(*demuxer_) : nullptr);
}

bool AVDependPacketReader::readPacket(AVMediaType media, AVPacketWithMetadata& packet,
                                      AVPacketPtsInfo& info) {
    std::lock_guard lock(mutex_);
    updateSettingContext(info);
    Stream* stream = findStream(media);
    if (!stream) return false;
    if (updateSeekContext(info, *stream)) {
        beginAnew(*stream);
        seekDemuxer(media, info);
    }

    const bool loop = info.settings.get().loop;
    if (wraps_ > 0 && !loop) endLooping();
    // Checked before the end flag, because endLooping marks the streams ended while packets of the
    // first pass may still wait here.
    if (Cache& cache = cacheOf(media); !cache.empty()) {
        packet = std::move(cache.front());
        cache.pop_front();
        return true;
    }
    if (stream->ended) return false;
    if (readOn(media, *stream, packet, info)) return true;
    if (loop) {
        startNextPass(media, info);
        if (readOn(media, *stream, packet, info)) return true;
    }
    stream->ended = true;
    return false;
}

bool AVDependPacketReader::readOn(AVMediaType media, Stream& stream, AVPacketWithMetadata& packet,
                                  const AVPacketPtsInfo& info) {
    // The pass count belongs to the shared demuxer, so a stream catches up with it on its next
    // read.
    stream.wraps = wraps_;
    return readFromDemuxer(*demuxer_, media, packet, info, stream);
}

// The first stream to follow a seek moves the demuxer for both, unless the sound wants to be
// somewhere else than the picture.
void AVDependPacketReader::seekDemuxer(AVMediaType media, const AVPacketPtsInfo& info) {
    constexpr int64_t kSamePlaceUs = 24000;
    const PlayPeriod& parent = info.seek.parentPeriod;
    const int64_t target = info.seek.sourcePeriod.start;
    // With an unchanged parent period and the last target at 5000000, sound wanted at 5010000 is
    // within 24000 and leaves the demuxer alone, while 5030000 moves it.
    const bool elsewhere = media == AVMEDIA_TYPE_AUDIO && std::abs(target - target_) > kSamePlaceUs;
    if (!parent.largeThan(parentPeriod_) && !elsewhere) return;
    parentPeriod_ = parent;
    target_ = target;
    wraps_ = 0;
    for (const AVMediaType each : kMedia) {
        cacheOf(each).clear();
        // The demuxer moves for both, so a stream that had ended can be read again.
        if (Stream* stream = findStream(each)) stream->ended = false;
    }
    const int64_t raw = info.settings.getAbsoluteRawPts(info.seek.rawOffset);
    demuxer_->seekToUs(raw);
    av_log(nullptr, AV_LOG_INFO, "seek %s stream to point %f\n", getMediaTypeString(media),
           raw / 1e6);
}

// Looping was switched off in a later pass: only what is left of the first one still plays.
void AVDependPacketReader::endLooping() {
    wraps_ = 0;
    for (const AVMediaType each : kMedia) {
        std::erase_if(cacheOf(each), [](const AVPacketWithMetadata& p) { return p.wraps > 0; });
        if (Stream* stream = findStream(each)) stream->ended = true;
    }
}

// The other stream's rest of this pass would be lost when the demuxer goes back.
void AVDependPacketReader::startNextPass(AVMediaType media, const AVPacketPtsInfo& info) {
    const AVMediaType other = media == AVMEDIA_TYPE_AUDIO ? AVMEDIA_TYPE_VIDEO : AVMEDIA_TYPE_AUDIO;
    Stream* stream = findStream(other);
    AVPacketWithMetadata packet;
    while (stream && !stream->ended && readOn(other, *stream, packet, info)) {
        cacheOf(other).push_back(std::move(packet));
    }
    // Raised after the draining, so the packets put aside were read under the old count. If sound
    // ends pass 0 with three video packets left, those are cached under 0, and the next read from
    // the demuxer runs under 1.
    ++wraps_;
    demuxer_->seekToUs(info.settings.getAbsoluteRawPts(0));
}

void AVDependPacketReader::discardStream(AVMediaType media) {
    std::lock_guard lock(mutex_);
    demuxer_->discardStream(media == AVMEDIA_TYPE_AUDIO);
    // Packets put aside for this stream would otherwise stay in memory with nobody to take them.
    cacheOf(media).clear();
}

}  // namespace duzevuzuve
