#include "kestrom/jobs/MetaFileReaderWriter.h"

#include <bit>

#include "kestrom/core/FFmpegUtils.h"

namespace {

// Chunk offsets that are kept in memory before they become a table on disk.
constexpr size_t kMaxOffsetWords = 2 * 119;

}  // namespace

void MetaFileReaderWriter::writeParameters(const MetaContext& recording) {
    {
        const VideoStreamParameter& video = recording.videoParameters;
        MovBoxHeaderWriter box(*this, "mevp");
        w8(recording.video.enabled);
        wb32(unsigned(video.width));
        wb32(unsigned(video.height));
        wb64(0);  // two values that nobody reads
        wb64(0);
        wb64(std::bit_cast<uint64_t>(90.0 * int(video.orientation)));
        write(video.extradata.data(), int(video.extradata.size()));
    }
    {
        const AudioStreamParameter& audio = recording.audioParameters;
        MovBoxHeaderWriter box(*this, "meap");
        w8(recording.audio.enabled);
        wb32(unsigned(audio.sampleRate));
        wb32(unsigned(audio.channels));
        wb32(unsigned(audio.initialPadding));
        wb32(unsigned(audio.frameSize));
        wb64(uint64_t(audio.bitRate));
        write(audio.extradata.data(), int(audio.extradata.size()));
    }
    flush();
}

void MetaFileReaderWriter::switchChunk(MetaContext& recording, bool final) {
    MovStreamStatus &audio = recording.audio, &video = recording.video;
    if (!audio.samples.empty() || !video.samples.empty()) {
        if (openMeci_ < 0) {
            openMeci_ = tell();
            wb32(0);
            wfourcc("meci");
            flush();
        }
        writeChunk(audio);
        writeChunk(video);
    }
    const auto isLong = [](const MovStreamStatus& stream) {
        return stream.tables[kChunkOffset].words.size() > kMaxOffsetWords;
    };
    if (final || isLong(audio) || isLong(video)) {
        if (openMeci_ >= 0) updateSize(openMeci_);
        openMeci_ = -1;
        flush();
        writeTables(recording);
    }
    flush();
}

void MetaFileReaderWriter::writeChunk(MovStreamStatus& stream) {
    if (stream.samples.empty()) return;
    {
        MovBoxHeaderWriter box(*this, stream.audio ? "achk" : "vchk");
        wb64(uint64_t(stream.startTime));
        wb64(uint64_t(stream.endTime));
        wb32(stream.chunkIndex);
        wb64(uint64_t(stream.chunkOffset));
        wb32(stream.samplesBefore);
        wb32(unsigned(stream.samples.size()));
        for (const MovSample& sample : stream.samples) {
            wb32(sample.duration);
            wb32(sample.size);
            if (!stream.audio) wb32(unsigned(sample.compositionOffset));
        }
        if (!stream.audio) {
            wb32(unsigned(stream.syncSamples.size()));
            for (const uint32_t number : stream.syncSamples) wb32(number);
        }
    }
    stream.finishChunk();
}

void MetaFileReaderWriter::writeTables(MetaContext& recording) {
    MovBoxHeaderWriter box(*this, "moov");
    for (const MovStreamStatus* stream : {&recording.audio, &recording.video}) {
        wb64(uint64_t(stream->startTime));
        wb64(uint64_t(stream->endTime));
    }
    writeTables(recording.audio);
    writeTables(recording.video);
}

void MetaFileReaderWriter::writeTables(MovStreamStatus& stream) {
    for (int i = 0; i < kMovTableCount; ++i) {
        MovStreamStatus::Table& table = stream.tables[i];
        if (table.words.empty()) continue;
        MovBoxHeaderWriter box(
            *this, stream.audio ? kMovTables[i].audioMetaBox : kMovTables[i].videoMetaBox);
        table.pieces.push_back(tell());
        wb32(unsigned(table.words.size()) / unsigned(kMovTables[i].words));
        for (const uint32_t word : table.words) wb32(word);
        table.words.clear();
    }
}

bool MetaFileReaderWriter::readAVParameter(bool& hasAudio, bool& hasVideo,
                                           AudioStreamParameter& audio,
                                           VideoStreamParameter& video) {
    bool audioRead = false, videoRead = false;
    const auto readRest = [this](const MovBoxHeaderReader& box, std::vector<uint8_t>& data) {
        const int64_t size = box.end() - tell();
        if (size < 0 || size > 1 << 20) return false;
        data.resize(size_t(size));
        return read(data.data(), int(size)) == size;
    };
    seek(0, SEEK_SET);
    while (!(audioRead && videoRead)) {
        const MovBoxHeaderReader box(*this);
        if (eof()) return false;
        if (box.is("mevp")) {
            hasVideo = r8() != 0;
            video.width = int32_t(rb32());
            video.height = int32_t(rb32());
            seek(16, SEEK_CUR);
            video.orientation = rotateToOrientation(std::bit_cast<double>(rb64()));
            if (!(videoRead = readRest(box, video.extradata))) return false;
        } else if (box.is("meap")) {
            hasAudio = r8() != 0;
            audio.sampleRate = int32_t(rb32());
            audio.channels = int32_t(rb32());
            audio.initialPadding = int32_t(rb32());
            audio.frameSize = int32_t(rb32());
            audio.bitRate = int64_t(rb64());
            if (!(audioRead = readRest(box, audio.extradata))) return false;
        }
        box.skip(*this);
    }
    return true;
}

bool MetaFileReaderWriter::readMetaContext(MetaContext& recording) {
    int64_t lastMeci = -1;  // behind the last tables
    seek(0, SEEK_SET);
    while (true) {
        const MovBoxHeaderReader box(*this);
        if (eof()) break;
        if (box.is("meci")) lastMeci = box.start;
        if (box.is("moov")) {
            if (!readMoovFromMeta(box, recording)) break;
            lastMeci = -1;
        }
        box.skip(*this);
    }
    if (lastMeci >= 0) {
        seek(lastMeci, SEEK_SET);
        readMeciInfo(MovBoxHeaderReader(*this), recording);
    }
    const auto hasSamples = [](const MovStreamStatus& stream) {
        const MovStreamStatus::Table& sizes = stream.tables[kSampleSize];
        return !sizes.pieces.empty() || !sizes.words.empty();
    };
    return hasSamples(recording.audio) || hasSamples(recording.video);
}

// A record that was cut short doesn't count: the chunk records before it say the same.
bool MetaFileReaderWriter::readMoovFromMeta(const MovBoxHeaderReader& box, MetaContext& recording) {
    if (box.payloadSize < 32) return false;
    for (MovStreamStatus* stream : {&recording.audio, &recording.video}) {
        const int64_t start = int64_t(rb64());
        stream->mergeTimes(start, int64_t(rb64()));
    }
    while (tell() < box.end()) {
        const MovBoxHeaderReader table(*this);
        const uint32_t count = rb32();
        bool known = false;
        for (MovStreamStatus* stream : {&recording.audio, &recording.video}) {
            for (int i = 0; i < kMovTableCount && !known; ++i) {
                const MovTableKind& kind = kMovTables[i];
                const char* type = stream->audio ? kind.audioMetaBox : kind.videoMetaBox;
                known = type && table.is(type) && count > 0 &&
                        int64_t(count) * kind.words * 4 + 4 == table.payloadSize;
                if (known) stream->tables[i].pieces.push_back(table.payload);
            }
        }
        if (!known) break;
        table.skip(*this);
    }
    return true;
}

void MetaFileReaderWriter::readMeciInfo(const MovBoxHeaderReader& meci, MetaContext& recording) {
    seek(meci.start + 8, SEEK_SET);
    while (meci.size == 0 || tell() < meci.end()) {
        const MovBoxHeaderReader box(*this);
        if (eof() || box.payloadSize == 0) return;
        if (box.is("achk") && !readChunk(box, recording.audio)) return;
        if (box.is("vchk") && !readChunk(box, recording.video)) return;
        box.skip(*this);
    }
}

bool MetaFileReaderWriter::readChunk(const MovBoxHeaderReader& box, MovStreamStatus& stream) {
    const int64_t start = int64_t(rb64()), end = int64_t(rb64());
    stream.chunkIndex = rb32();
    stream.chunkOffset = int64_t(rb64());
    stream.samplesBefore = rb32();
    const uint32_t count = rb32();
    if (int64_t(count) * (stream.audio ? 8 : 12) + 36 > box.payloadSize) return false;
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t duration = rb32(), size = rb32();
        stream.addSample({duration, stream.audio ? 0 : int32_t(rb32()), size}, false);
    }
    const uint32_t syncCount = stream.audio ? 0 : rb32();
    for (uint32_t i = 0; i < syncCount && tell() < box.end(); ++i)
        stream.syncSamples.push_back(rb32());
    if (eof() || tell() != box.end()) {
        stream.samples.clear();
        stream.syncSamples.clear();
        return false;
    }
    stream.mergeTimes(start, end);
    stream.finishChunk();
    return true;
}
