/*
 * Gives audio and video a demuxer each, so that one stream can seek, loop or end without moving
 * the other. A read picks up the latest settings and seek state first, then takes a packet from
 * the stream's own demuxer, going back to the start of the trim when looping. Reading and closing
 * hold the stream's lock, and seekStreamLocked expects it to be held already.
 */
#include "kestrom/media/AVIndependPacketReader.h"

#include <mutex>

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

AVIndependPacketReader::AVIndependPacketReader(const std::string& path, DemuxMode mode,
                                               const SourceSettingAttribute& settings)
    : AVPacketReader(path, mode, settings) {
    openDemuxers();
}

void AVIndependPacketReader::openDemuxers() {
    auto first = AVDemuxer::createDemuxer(path_);
    if (first->prepare(mode_) < 0) {
        initMediaInfo(nullptr);
        return;
    }
    initMediaInfo(first.get());
    const bool hasAudio = first->hasStream(true);
    // The first demuxer goes to video if there is any, and a second is opened for the sound; a
    // file with sound alone keeps the first for it.
    if (first->hasStream(false)) {
        first->discardStream(true);
        videoDemuxer_ = std::move(first);
    }
    if (!hasAudio) return;
    if (first) {
        first->discardStream(false);
        audioDemuxer_ = std::move(first);
    } else {
        audioDemuxer_ = AVDemuxer::createDemuxer(path_);
        audioDemuxer_->prepare(kDemuxAudio);
    }
}

bool AVIndependPacketReader::readPacket(AVMediaType media, AVPacketWithMetadata& packet,
                                        AVPacketPtsInfo& info) {
    updateSettingContext(info);
    Stream* stream = findStream(media);
    if (!stream) return false;
    std::lock_guard lock(stream->lock);
    updateSeekContext(info, *stream);

    const bool loop = info.settings.getLoop();
    // Looping was switched off during a repeat, so the stream stops here instead of playing that
    // repeat to its end.
    if (stream->wraps > 0 && !loop) {
        stream->wraps = 0;
        stream->ended = true;
    }
    if (stream->ended) return false;

    AVDemuxer& demuxer = *demuxerOf(media);
    if (readPacketFromDemuxerLocked(demuxer, media, packet, info, *stream)) return true;
    if (loop) {
        demuxer.seekToUs(info.settings.getAbsoluteRawPts(0));
        // Counted before the read, which is handed the state and so sees the new pass.
        ++stream->wraps;
        if (readPacketFromDemuxerLocked(demuxer, media, packet, info, *stream)) return true;
    }
    // Also reached when a read straight after going back finds nothing, so an empty trim ends the
    // stream instead of looping forever.
    stream->ended = true;
    return false;
}

bool AVIndependPacketReader::seekInfoChanged(AVMediaType media, const AVPacketPtsInfo& info) const {
    const Stream* stream = findStream(media);
    return stream && stream->seekGeneration != info.seekGeneration;
}

void AVIndependPacketReader::discardStream(AVMediaType media) {
    Stream* stream = findStream(media);
    if (!stream) return;
    std::lock_guard lock(stream->lock);
    demuxerOf(media)->close();
}

void AVIndependPacketReader::seekStreamLocked(AVMediaType media,
                                              const AVSourceSettingContext& settings,
                                              StreamState& state) {
    const int64_t target = settings.getAbsoluteRawPts(state.seek.rawOffset);
    demuxerOf(media)->seekToUs(target);
    av_log(nullptr, AV_LOG_INFO, "seek %s stream to point %f\n", getMediaTypeString(media),
           target / 1e6);
}

}  // namespace duzevuzuve
