/*
 * Lays the parts of a file behind one another on one time line. Preparing opens the parts in turn
 * to learn where each starts, and keeps one demuxer for the film's facts. Packets come from other
 * demuxers, one for each track, which are opened by a seek or when a read gets to the next piece.
 * The tracks move on independently, but share the break: once one meets it, neither reads on
 * before the next seek.
 */
#include "kestrom/media/demux/JoinedDemuxer.h"

#include <algorithm>
#include <cstring>

#include "kestrom/core/Assert.h"
#include "kestrom/core/FFmpegUtils.h"

namespace {

// Vorbis packets can't be decoded without the tables of their own recording. Each brings them, as
// whoever reads may skip some.
void addHeaders(AVPacket* packet, const AVCodecParameters& codec) {
    if (codec.codec_id != AV_CODEC_ID_VORBIS || codec.extradata_size <= 0) return;
    uint8_t* headers =
        av_packet_new_side_data(packet, AV_PKT_DATA_NEW_EXTRADATA, codec.extradata_size);
    if (headers) std::memcpy(headers, codec.extradata, size_t(codec.extradata_size));
}

void moveOn(int64_t& time, int64_t by) {
    if (time != AV_NOPTS_VALUE) time += by;
}

}  // namespace

int JoinedDemuxer::prepare(DemuxMode mode, bool probe) {
    KESTROM_ASSERT(!facts_);
    const auto hasBoth = [](const AVDemuxer& piece) {
        return piece.hasStream(true) && piece.hasStream(false);
    };
    int result = -1;
    for (const platform::FilePart& part : parts_) {
        auto piece = std::make_unique<AVStreamDemuxer>(sourcePath_, part);
        // The check for pictures that refer back uses up packets of this demuxer. That doesn't
        // matter, as the tracks read through demuxers of their own.
        const int opened = piece->prepare(kDemuxBoth, probe);
        // The film breaks off where a piece can't be opened.
        pieces_.push_back(
            {part, duration_, piece->duration(), opened >= 0 && duzevuzuve::refersBack(*piece)});
        // Pieces of 10 s and 5 s start at 0 and 10 s and make a film of 15 s.
        duration_ += piece->duration();
        if (opened < 0)
            result = opened;
        else if (!facts_ || (!hasBoth(*facts_) && hasBoth(*piece)))
            facts_ = std::move(piece);
    }
    // One piece that opens is enough. Otherwise the caller gets the last error, or -1 if there
    // were no parts.
    if (!facts_) return result;
    context_ = facts_->formatContext();
    probed_ = facts_->isProbed();
    mode_ = mode;
    return 0;
}

void JoinedDemuxer::close() {
    for (Track& track : tracks_) {
        track.demuxer.reset();
        track.piece = 0;
    }
    facts_.reset();
    context_ = nullptr;
    probed_ = false;
    pieces_.clear();
    duration_ = 0;
    break_ = -1;
}

bool JoinedDemuxer::hasStream(bool audio) const {
    return facts_ && facts_->hasStream(audio) && mode_ & (audio ? kDemuxAudio : kDemuxVideo);
}

void JoinedDemuxer::getAVStreamParameters(AVStreamParameters& params, bool audio) const {
    if (facts_) facts_->getAVStreamParameters(params, audio);
}

void JoinedDemuxer::changeDemuxMode() {
    // A stream that the mode brings back gets its demuxer at the next seek or read.
    for (const bool audio : {false, true})
        if (!hasStream(audio)) tracks_[audio].demuxer.reset();
}

bool JoinedDemuxer::open(Track& track, bool audio) {
    auto demuxer = std::make_unique<AVStreamDemuxer>(sourcePath_, pieces_[track.piece].part);
    if (demuxer->prepare(audio ? kDemuxAudio : kDemuxVideo, probed_) < 0) return false;
    track.codec = demuxer->getAVStreamParameters(audio);
    const AVCodecID film = getAVStreamParameters(audio).codecpar->codec_id;
    // One decoder is to take all pieces.
    if (demuxer->hasStream(audio) && track.codec.codecpar->codec_id != film) return false;
    // Set only after the checks, so that a failure leaves the track without a demuxer and a read
    // ends the film here.
    track.demuxer = std::move(demuxer);
    track.begins = track.piece > 0;
    track.beginning.reset();
    if (!audio && track.piece > 0) track.beginning.emplace(*track.codec.codecpar);
    return true;
}

int JoinedDemuxer::seekToUs(int64_t us) {
    if (!facts_) return -1;
    // The last piece that starts at or before the time: with starts at 0, 10 and 15 s, 12 s lies 2
    // s into the second. Times below 0 go to the first.
    size_t piece = pieces_.size() - 1;
    while (piece > 0 && pieces_[piece].start > us) --piece;
    break_ = -1;
    int result = 0;
    for (const bool audio : {false, true}) {
        if (!hasStream(audio)) continue;
        Track& track = tracks_[audio];
        // A demuxer is kept for a seek within its piece, as opening one again costs more.
        if (std::exchange(track.piece, piece) != piece) track.demuxer.reset();
        if (!track.demuxer && !open(track, audio)) return -1;
        if (track.beginning) track.beginning.emplace(*track.codec.codecpar);  // once more
        result = std::min(result, track.demuxer->seekToUs(us - pieces_[piece].start));
    }
    return result;
}

bool JoinedDemuxer::read(AVPacket* packet, bool audio) {
    Track& track = tracks_[audio];
    while (hasStream(audio) && break_ < 0 && track.piece < pieces_.size()) {
        const int64_t start = pieces_[track.piece].start;
        if (!track.demuxer && !open(track, audio)) {
            break_ = start;
        } else if (!track.demuxer->read(packet, audio)) {
            // The demuxer must be asked before it is dropped. Without a break, the loop goes on
            // with the next piece, so the caller doesn't notice the seam.
            if (const int64_t at = track.demuxer->findBreak(); at >= 0) break_ = start + at;
            track.demuxer.reset();
            ++track.piece;
        } else if (track.beginning && track.beginning->refersBack(*packet)) {
            av_packet_unref(packet);
        } else {
            moveOn(packet->pts, start);
            moveOn(packet->dts, start);
            addHeaders(packet, *track.codec.codecpar);
            if (std::exchange(track.begins, false)) packet->flags |= kPacketBeginsRecording;
            return true;
        }
    }
    return false;
}
