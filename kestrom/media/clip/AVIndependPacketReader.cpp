#include "kestrom/media/clip/AVIndependPacketReader.h"

#include <algorithm>
#include <utility>

#include "kestrom/core/EngineError.h"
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
        openError_ =
            describeUnreadableFile(path_, "this is no film and no sound, or it is damaged");
        initMediaInfo(nullptr);
        return;
    }
    initMediaInfo(first.get());
    const bool hasAudio = first->hasStream(true);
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
    AVDemuxer& demuxer = *demuxerOf(media);
    const auto seekTo = [&](int64_t target) {
        const bool audio = media == AVMEDIA_TYPE_AUDIO;
        demuxer.seekToUs(audio ? std::max<int64_t>(target - kSoundLeadUs, 0) : target);
    };
    if (updateSeekContext(info, *stream)) {
        const int64_t target = info.settings.getAbsoluteRawPts(info.seek.rawOffset);
        seekTo(target);
        av_log(nullptr, AV_LOG_INFO, "seek %s stream to point %f\n", getMediaTypeString(media),
               target / 1e6);
    }

    const bool loop = info.settings.get().loop;
    if (stream->wraps > 0 && !loop) {
        stream->wraps = 0;
        stream->ended = true;
    }
    if (stream->ended) return false;

    if (readFromDemuxer(demuxer, media, packet, info, *stream)) return true;
    const bool fileEnded = !packet.packet->data;
    if (fileEnded && !std::exchange(stream->endChecked, true)) {
        stream->brokenAt = demuxer.findBreak();
    }
    if (loop) {
        seekTo(info.settings.getAbsoluteRawPts(0));
        ++stream->wraps;
        if (readFromDemuxer(demuxer, media, packet, info, *stream)) return true;
    }
    stream->ended = true;
    return false;
}

void AVIndependPacketReader::discardStream(AVMediaType media) {
    if (findStream(media)) demuxerOf(media)->close();
}

}  // namespace duzevuzuve
