/*
 * Writes packets into a movie as they come and keeps a second file with the records needed to
 * complete or repair it. The first usable packet opens both files. Pictures are written straight
 * away while sound waits in stash_ until the chunk is switched, so the samples of each stream lie
 * together within a chunk. close() comes last and adds the tables. An error stays in error_ and
 * turns away the packets that follow.
 */
#include "kestrom/jobs/MovWriter.h"

#include <algorithm>
#include <cerrno>

extern "C" {
#include <libavutil/log.h>
}

namespace {

// Start codes become lengths. What doesn't begin with a start code is kept as it is.
std::vector<uint8_t> toLengthPrefixed(const uint8_t* data, size_t size) {
    // Gives the place of the next 00 00 01, or size when there is none, which ends the loop below.
    const auto startCode = [&](size_t from) {
        while (from + 3 <= size && (data[from] || data[from + 1] || data[from + 2] != 1)) ++from;
        return from + 3 <= size ? from : size;
    };
    std::vector<uint8_t> out;
    size_t begin = startCode(0);
    // A start code of three bytes is found at 0, one of four bytes at 1.
    if (begin > 1 || begin == size) return {data, data + size};
    while (begin < size) {
        begin += 3;
        const size_t next = startCode(begin);
        size_t end = next;
        while (end > begin && data[end - 1] == 0) --end;  // belongs to the next start code
        // From 00 00 00 01 65 88 00 00 01 41 come 00 00 00 02 65 88 and 00 00 00 01 41.
        const size_t length = end - begin;
        for (const int shift : {24, 16, 8, 0}) out.push_back(uint8_t(length >> shift));
        out.insert(out.end(), data + begin, data + end);
        begin = next;
    }
    return out;
}

}  // namespace

bool MovWriter::writePacket(const AVPacketData& packet) {
    if (!packet.payload || !isReady()) return true;
    // Once error_ is set this returns false, which keeps later packets away from the files that
    // stop() has dropped.
    if (!open()) return false;
    if (!(packet.audio ? recording_->audio : recording_->video).enabled) return true;
    if (packet.audio)
        addAudio(packet);
    else
        addVideo(packet);
    if (!movie_->failed()) switchAVChunk(false);
    if (movie_->failed() || meta_->failed()) stop();
    return error_ == 0;
}

bool MovWriter::open() {
    if (!opened_) {
        opened_ = true;
        recording_ =
            std::make_unique<MetaContext>(setting_.hasAudio, setting_.hasVideo, audio_, video_);
        movie_ = std::make_unique<MovFileReaderWriter>(setting_.moviePath, "wb");
        meta_ = std::make_unique<MetaFileReaderWriter>(setting_.metaPath, "wb");
        error_ = movie_->isOpen() ? meta_->error() : movie_->error();
        if (movie_->isOpen()) mdat_ = movie_->writeFileHeader();
        if (meta_->isOpen()) meta_->writeParameters(*recording_);
    }
    return error_ == 0;
}

void MovWriter::addAudio(const AVPacketData& packet) {
    MovStreamStatus& audio = recording_->audio;
    if (audio.startTime == INT64_MIN) audio.startTime = packet.samplePos;
    // Adds up lengths from 0, so unlike startTime it doesn't depend on the packet's position.
    audio.endTime += packet.samples;
    const DataBuffer& payload = *packet.payload;
    stash_.insert(stash_.end(), payload.data(), payload.data() + payload.size());
    audio.addSample({uint32_t(packet.samples), 0, uint32_t(payload.size())}, false);
}

void MovWriter::addVideo(const AVPacketData& packet) {
    MovStreamStatus& video = recording_->video;
    const auto scaled = [&](int64_t us) {
        return std::max<int64_t>(us * video.timescale / 1000000, 0);
    };
    // A sample begins where the one before it ended, so that rounding never adds up; its offset
    // brings it to its own time. The first picture is there from the beginning.
    const bool first = video.startTime == INT64_MIN;
    if (first) video.startTime = 0;
    const int64_t begin = videoDecoded_;
    // At a timescale of 1000, pictures of 33333 us end at 33, 66, 99 and 133, so their samples
    // last 33, 33, 33 and 34. A time that goes back gives a duration of 0, not a negative one.
    videoDecoded_ = std::max(begin, scaled(packet.dts + packet.duration));
    video.endTime = std::max(video.endTime, scaled(packet.pts + packet.duration));
    const int64_t offset = first ? 0 : std::max<int64_t>(scaled(packet.pts) - begin, 0);

    // Sound is held back until the switch, so the other pictures of this chunk follow right behind
    // this place.
    if (video.chunk.offset <= 0) video.chunk.offset = movie_->tell();
    const DataBuffer& payload = *packet.payload;
    int size = payload.size();
    if (annexB_) {
        const std::vector<uint8_t> converted = toLengthPrefixed(payload.data(), size_t(size));
        size = int(converted.size());
        movie_->write(converted.data(), size);
    } else {
        movie_->write(payload.data(), size);
    }
    video.addSample({uint32_t(videoDecoded_ - begin), int32_t(offset), uint32_t(size)},
                    packet.keyFrame);
}

// The movie reaches the disk before the record that speaks of it.
void MovWriter::switchAVChunk(bool final) {
    if (!final && !recording_->audio.chunkIsFull() && !recording_->video.chunkIsFull()) return;
    if (!stash_.empty()) {
        recording_->audio.chunk.offset = movie_->tell();
        movie_->write(stash_.data(), int(stash_.size()));
        stash_.clear();
    }
    movie_->flush();
    meta_->switchChunk(*recording_, final);
}

// The pictures of the current chunk are recorded although some may be missing: the repair finds out
// which. Its sound would only have followed them.
void MovWriter::stop() {
    av_log(nullptr, AV_LOG_ERROR, "%s can't be written any more\n", setting_.moviePath.c_str());
    recording_->audio.chunk.samples.clear();
    meta_->switchChunk(*recording_, false);
    error_ = movie_->failed() ? movie_->error() : meta_->error();
    movie_.reset();
    meta_.reset();
}

bool MovWriter::close() {
    // A second call, as from the destructor, finds no movie_ and only repeats the result.
    if (movie_ && error_ == 0) {
        switchAVChunk(true);
        if (!meta_->close()) error_ = meta_->error();
        // finish() takes tables from the meta file, so that is closed and opened again for reading
        // first.
        meta_ = std::make_unique<MetaFileReaderWriter>(setting_.metaPath, "rb");
        if (error_ == 0 && !movie_->finish(mdat_, *recording_, *meta_))
            error_ = movie_->failed() ? movie_->error() : EIO;
    }
    movie_.reset();
    meta_.reset();
    return error_ == 0;
}
