/*
 * Makes a movie playable again whose "moov" box is missing, with the help of the chunks recorded
 * in its meta file. The records are first reduced to those that agree with each other and with the
 * length of the movie, then some samples of each stream are decoded as a test. Only after that are
 * the tables filled and the movie opened for writing. A movie that is already complete is left as
 * it is and counts as a success.
 */
#include <algorithm>
#include <utility>

#include "kestrom/jobs/MovFileReaderWriter.h"
#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"

extern "C" {
#include <libavutil/log.h>
}

namespace {

using Chunks = std::vector<RecordedChunk>;

// The samples of a chunk lie without gaps, so this is the place just behind the last one.
int64_t endOffset(const MovChunk& chunk) {
    int64_t end = chunk.offset;
    for (const MovSample& sample : chunk.samples) end += sample.size;
    return end;
}

// Compares place, time and numbering. Equal values pass, since a chunk may begin right where the
// one before it ended.
bool follows(const RecordedChunk& later, const RecordedChunk& earlier) {
    return later.chunk.offset >= endOffset(earlier.chunk) && later.endTime >= earlier.endTime &&
           later.chunk.samplesBefore >= earlier.chunk.samplesBefore + earlier.chunk.samples.size();
}

// What lies between two places of the movie, without chunks that contradict their neighbours. The
// sample behind such a chunk takes over its time, so that sound and picture stay together.
Chunks chunksWithin(const Chunks& recorded, int64_t begin, int64_t end) {
    constexpr int64_t kRounding = 100;
    Chunks kept;
    int64_t time = 0;
    const RecordedChunk nothing{.chunk = {.offset = begin}};
    for (size_t i = 0; i < recorded.size(); ++i) {
        const RecordedChunk& record = recorded[i];
        const RecordedChunk& before = kept.empty() ? nothing : kept.back();
        const int64_t start = record.endTime - record.chunk.duration;
        // A record is checked against the last chunk kept and against the next one recorded. If
        // its successor contradicts it, it is dropped, and the successor is then measured against
        // the last one kept.
        const bool agrees = follows(record, before) && start >= time - kRounding &&
                            (i + 1 == recorded.size() || follows(recorded[i + 1], record));
        int64_t place = record.chunk.offset;
        size_t whole = 0;
        // The place never goes back, so this counts the samples at the front that the file holds
        // in full: from 100, sizes of 50, 60 and 70 end at 150, 210 and 280, and an end of 220
        // leaves 2.
        for (const MovSample& sample : record.chunk.samples) whole += (place += sample.size) <= end;
        // An empty chunk is dropped here too, before its sample count becomes a divisor.
        if (!agrees || whole == 0) continue;

        // Missing samples hardly lasted twice as long as those here.
        const int64_t missing = int64_t(record.chunk.samplesBefore) - before.chunk.samplesBefore -
                                int64_t(before.chunk.samples.size());
        const int64_t longest =
            2 * missing * record.chunk.duration / int64_t(record.chunk.samples.size());
        // With 30 samples missing before a chunk of 30 that lasts 1000, longest is 2000: a gap of
        // 1500 is kept whole, one of 5000 is cut to 2000. Where no samples are missing there is no
        // pause.
        const int64_t pause = std::clamp<int64_t>(start - time, 0, longest);
        time += pause + record.chunk.duration;
        // The reference "before" may point into kept, whose elements can move here, so it can't be
        // used after this.
        std::vector<MovSample>& samples = kept.emplace_back(record).chunk.samples;
        samples.front().duration += uint32_t(pause);
        samples.resize(whole);
    }
    return kept;
}

// A frame that the decoder makes of the samples; null when the two don't belong together. One frame
// may come about by chance, and some of the samples may be damaged themselves.
AVFramePtr decodeSome(bool audio, const std::vector<uint8_t>& extradata, const Chunks& chunks,
                      MovFileReaderWriter& movie) {
    AVStreamParameters parameters;
    if (audio)
        parameters.setCodecTypeAndId(AVMEDIA_TYPE_AUDIO, AV_CODEC_ID_AAC);
    else
        parameters.setCodecTypeAndId(AVMEDIA_TYPE_VIDEO, AV_CODEC_ID_H264);
    parameters.setCodecExtradata(extradata.data(), int(extradata.size()));
    duzevuzuve::FFmpegAVStreamDecoder decoder;
    if (!decoder.open(parameters)) return nullptr;

    constexpr int kEnough = 8, kMostSamples = 1000;
    const AVPacketPtr packet = newAVPacket();
    AVFramePtr frame = newAVFrame(), clean;
    int samples = 0, frames = 0;
    const auto send = [&](const AVPacket* packet) {
        decoder.send(packet);
        while (decoder.receive(frame.get()) >= 0) {
            if (frame->decode_error_flags) continue;
            // The decoder goes on with a new frame, so that clean keeps the last good one.
            clean = std::exchange(frame, newAVFrame());
            ++frames;
        }
    };
    for (const RecordedChunk& record : chunks) {
        movie.seek(record.chunk.offset, SEEK_SET);
        for (const MovSample& sample : record.chunk.samples) {
            if (frames >= kEnough) return clean;
            if (++samples > kMostSamples || av_new_packet(packet.get(), int(sample.size)) < 0)
                return nullptr;
            movie.read(packet->data, packet->size);
            send(packet.get());
            av_packet_unref(packet.get());
        }
    }
    // Brings out the frames that the decoder still holds back.
    send(nullptr);
    // A short recording needs one clean frame for every four samples, rounded up: 10 samples need
    // 3, and from 29 on it takes 8.
    return frames >= std::min(kEnough, (samples + 3) / 4) ? std::move(clean) : nullptr;
}

void fillTables(const Chunks& chunks, MovStreamStatus& stream) {
    int64_t time = 0;
    for (const RecordedChunk& record : chunks) {
        const MovChunk& chunk = record.chunk;
        stream.chunk.offset = chunk.offset;
        // Key frames are looked up by the number they had when recorded, while addSample() numbers
        // them anew: when samples 31 to 60 were dropped, 61 becomes 31.
        uint32_t number = chunk.samplesBefore;
        for (MovSample sample : chunk.samples) {
            // Whatever comes first is shown from the beginning, and all there is to begin with.
            const bool isFirst = time == 0 && stream.chunk.samples.empty();
            // As an unsigned number, a negative offset becomes up to about four billion and so
            // counts as too late.
            const int64_t shown = time + uint32_t(sample.compositionOffset);
            if (isFirst || shown > record.endTime + stream.timescale) sample.compositionOffset = 0;
            const bool keyFrame = std::ranges::binary_search(chunk.syncSamples, ++number);
            stream.addSample(sample, isFirst || keyFrame);
            time += sample.duration;
            stream.endTime = std::max(stream.endTime, time + sample.compositionOffset);
        }
        // INT64_MIN stands for unknown and would win every std::min, so the first record has to
        // replace it.
        stream.startTime = stream.startTime == INT64_MIN
                               ? record.startTime
                               : std::min(stream.startTime, record.startTime);
        stream.finishChunk();
    }
}

}  // namespace

bool MediaWriter::isValidMovFile(const std::string& moviePath) {
    MovFileReaderWriter movie(moviePath, "rb");
    return movie.isOpen() && movie.checkMoovValid();
}

// Everything is read and checked before the movie is touched.
bool MediaWriter::recoveryMovFromMeta(const std::string& moviePath, const std::string& metaPath) {
    const auto fail = [](const char* format, const std::string& path) {
        av_log(nullptr, AV_LOG_ERROR, format, path.c_str());
        return false;
    };
    MovFileReaderWriter samples(moviePath, "rb");
    if (!samples.isOpen()) return fail("%s not exist\n", moviePath);
    if (samples.checkMoovValid()) {
        av_log(nullptr, AV_LOG_INFO, "%s moov valid\n", moviePath.c_str());
        return true;
    }
    const std::optional<MDatBoxInfo> mdat = samples.findMDatInfo();

    MetaFileReaderWriter meta(metaPath, "rb");
    bool hasAudio = false, hasVideo = false;
    AudioStreamParameter audio;
    VideoStreamParameter video;
    if (!meta.isOpen() || !meta.readAVParameter(hasAudio, hasVideo, audio, video))
        return fail("%s not exist or valid\n", metaPath);
    // Without a readable header, the samples are taken to begin right behind a head of the usual
    // size.
    const int64_t begin = mdat ? mdat->payload : samples.fileHeaderSize();
    const int64_t end = samples.seek(0, SEEK_END);
    const Chunks sound = chunksWithin(meta.readChunks(true), begin, end);
    const Chunks pictures = chunksWithin(meta.readChunks(false), begin, end);
    // A damaged head is written anew where the samples begin right behind it.
    const auto isFirst = [&](const Chunks& chunks) {
        return !chunks.empty() && chunks.front().chunk.offset == begin;
    };
    if (!mdat && !isFirst(sound) && !isFirst(pictures))
        return fail("%s can not find mdatinfo\n", moviePath);
    const AVFramePtr heard = decodeSome(true, audio.extradata, sound, samples);
    const AVFramePtr seen = decodeSome(false, video.extradata, pictures, samples);
    // A stream without chunks may be absent, but one that has them must decode, and at least one
    // must be there.
    const bool playable = (heard || sound.empty()) && (seen || pictures.empty()) && (heard || seen);
    if (!playable) return fail("%s read meta info failed\n", metaPath);
    if (heard) {
        // What the decoder found replaces the values read from the meta file.
        audio.sampleRate = heard->sample_rate;
        audio.channels = heard->channels;
    }
    if (seen) {
        video.width = seen->width;
        video.height = seen->height;
    }
    MetaContext recording(hasAudio || heard, hasVideo || seen, audio, video);
    fillTables(sound, recording.audio);
    fillTables(pictures, recording.video);

    // This mode keeps the samples that are there; "wb" would empty the file.
    MovFileReaderWriter movie(moviePath, "r+b");
    if (!movie.isOpen()) return fail("%s not writable\n", moviePath);
    if (!movie.finish(mdat ? *mdat : movie.writeFileHeader(), recording, meta)) return false;
    av_log(nullptr, AV_LOG_INFO, "%s write moov successful\n", moviePath.c_str());
    return true;
}
