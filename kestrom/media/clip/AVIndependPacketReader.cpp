/*
 * Reads the packets of a clip through one demuxer for sound and one for picture, each opened by
 * the first read that needs it. readPacket first renews the caller's settings and seek, then moves
 * the demuxer unless the new target can be met by reading on, and then reads one packet. A looping
 * clip goes back to the trim's start at its end. Closing a stream only drops its demuxer; its
 * state stays in the base class.
 */
#include "kestrom/media/clip/AVIndependPacketReader.h"

#include <algorithm>
#include <utility>

#include "kestrom/core/EngineError.h"
#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

AVIndependPacketReader::AVIndependPacketReader(const std::string& path, DemuxMode mode,
                                               const SourceSettingAttribute& settings)
    : AVPacketReader(path, mode, settings) {
    const auto facts = SourceFacts::find(path_, mode_);
    if (!facts)
        openError_ =
            describeUnreadableFile(path_, "this is no film and no sound, or it is damaged");
    // Also run without facts: then there are no streams, and readPacket answers false before it
    // opens anything.
    initMediaInfo(facts);
}

// Null when the file is gone by now: the stream breaks off there.
AVDemuxer* AVIndependPacketReader::openDemuxer(AVMediaType media, Stream& stream) {
    std::shared_ptr<AVDemuxer>& demuxer = demuxerOf(media);
    if (demuxer) return demuxer.get();
    demuxer = AVDemuxer::createDemuxer(path_);
    // Accepted seeks count from 1, so 0 makes updateSeekContext answer true again, and readPacket
    // sends the fresh demuxer to the last target.
    stream.takenSeek = 0;
    if (demuxer->prepare(media == AVMEDIA_TYPE_AUDIO ? kDemuxAudio : kDemuxVideo) >= 0)
        return demuxer.get();
    demuxer = nullptr;
    stream.brokenAt = 0;
    return nullptr;
}

bool AVIndependPacketReader::readPacket(AVMediaType media, AVPacketWithMetadata& packet,
                                        AVPacketPtsInfo& info) {
    updateSettingContext(info);
    Stream* stream = findStream(media);
    if (!stream) return false;
    AVDemuxer* const opened = stream->discarded ? nullptr : openDemuxer(media, *stream);
    if (!opened) {
        updateSeekContext(info, *stream);  // answered: there is nothing at the new place, either
        return false;
    }
    AVDemuxer& demuxer = *opened;
    // Sound starts early by the lead but not before the file: a target of 1000000 reads from
    // 700000, one of 200000 from 0.
    const auto seekTo = [&](int64_t target) {
        const bool audio = media == AVMEDIA_TYPE_AUDIO;
        demuxer.seekToUs(audio ? std::max<int64_t>(target - kSoundLeadUs, 0) : target);
    };
    if (updateSeekContext(info, *stream)) {
        const int64_t target = info.settings.getAbsoluteRawPts(info.seek.rawOffset);
        // Reading on needs a demuxer that is still in its first pass and not at the end. As
        // reachable starts at INT64_MAX, a decoder that tells nothing always gets a real seek.
        info.goesOn = target >= info.reachable && !stream->ended && stream->wraps == 0 &&
                      demuxer.isNear(target);
        if (info.goesOn) {  // perhaps without another packet
            packet.reset();
            return true;
        }
        beginAnew(*stream);
        seekTo(target);
        av_log(nullptr, AV_LOG_INFO, "seek %s stream to point %f\n", getMediaTypeString(media),
               target / 1e6);
    }

    const bool loop = info.settings.get().loop;
    // A loop switched off during a later pass ends the stream here, and it stays ended until
    // beginAnew.
    if (stream->wraps > 0 && !loop) {
        stream->wraps = 0;
        stream->ended = true;
    }
    if (stream->ended) return false;

    if (readFromDemuxer(demuxer, media, packet, info, *stream)) return true;
    // A refused packet that still has data lay past the trimmed part; without data the demuxer
    // itself had no more. Only then is the file searched for a break, and just once.
    const bool fileEnded = !packet.packet->data;
    if (fileEnded && !std::exchange(stream->endChecked, true)) {
        stream->brokenAt = demuxer.findBreak();
    }
    if (loop) {
        seekTo(info.settings.getAbsoluteRawPts(0));
        // Counted before the read, which stamps the packet with it. One new pass is tried for each
        // call, so a part without packets ends the stream instead of looping forever.
        ++stream->wraps;
        if (readFromDemuxer(demuxer, media, packet, info, *stream)) return true;
    }
    stream->ended = true;
    return false;
}

void AVIndependPacketReader::discardStream(AVMediaType media) {
    // Without the flag the next readPacket would open the file again.
    if (Stream* stream = findStream(media)) stream->discarded = true;
    closeStream(media);
}

void AVIndependPacketReader::closeStream(AVMediaType media) {
    demuxerOf(media) = nullptr;
}

}  // namespace duzevuzuve
