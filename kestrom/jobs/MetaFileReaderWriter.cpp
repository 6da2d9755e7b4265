/*
 * Keeps a log of a recording beside the movie and reads it back for a repair. Parameters are
 * written first; then switchChunk() appends the records of finished chunks and from time to time
 * moves the tables in memory to disk, leaving only their positions in the MetaContext. The movie's
 * writer later follows these positions to copy the tables. A repair uses readAVParameter(), which
 * walks from box to box, and readChunks(), which searches the bytes and so needs no intact box
 * around a record.
 */
#include "kestrom/jobs/MetaFileReaderWriter.h"

#include <bit>

#include "kestrom/core/FFmpegUtils.h"

namespace {

// Chunk offsets that are kept in memory before they become a table on disk.
constexpr size_t kMaxOffsetWords = 2 * 119;

}  // namespace

// The order and width of the fields are a contract with readAVParameter(). Each block ends its
// box, whose size is filled in by the destructor; the flush comes after both.
void MetaFileReaderWriter::writeParameters(const MetaContext& recording) {
    {
        const VideoStreamParameter& video = recording.videoParameters;
        MovBoxHeaderWriter box(*this, "mevp");
        w8(recording.video.enabled);
        wb32(unsigned(video.width));
        wb32(unsigned(video.height));
        wb64(0);  // two values that nobody reads
        wb64(0);
        // Stored as an angle in degrees, in the bits of a double; rotateToOrientation() makes it
        // an orientation again when read.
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
    // Without new samples no box is opened, so a last call after an empty chunk leaves no empty
    // meci behind.
    if (!audio.chunk.samples.empty() || !video.chunk.samples.empty()) {
        if (openMeci_ < 0) {
            openMeci_ = tell();
            // The size stays 0 until the tables are written. After a crash
            // MovBoxHeaderReader::skip() moves just 8 bytes on from such a box, and thus into its
            // records.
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
    // 238 words still stay in memory, one more sends them out. One long stream is enough to write
    // the tables of both.
    if (final || isLong(audio) || isLong(video)) {
        // The box has to be closed before the tables begin, or it would enclose them. With -1 the
        // next chunk opens a new one.
        if (openMeci_ >= 0) updateSize(openMeci_);
        openMeci_ = -1;
        flush();
        writeTables(recording);
    }
    flush();
}

// A record has 36 fixed bytes, then 8 for each sample of sound or 12 for each picture, and for
// film the list of sync samples. 30 pictures with one sync sample make 36 + 360 + 8 = 404 bytes
// behind the header. readChunk() checks this sum, so both must change together.
void MetaFileReaderWriter::writeChunk(MovStreamStatus& stream) {
    const MovChunk& chunk = stream.chunk;
    if (chunk.samples.empty()) return;
    {
        MovBoxHeaderWriter box(*this, stream.audio ? "achk" : "vchk");
        wb64(uint64_t(stream.startTime));
        wb64(uint64_t(stream.endTime));
        wb32(chunk.index);
        wb64(uint64_t(chunk.offset));
        wb32(chunk.samplesBefore);
        wb32(unsigned(chunk.samples.size()));
        for (const MovSample& sample : chunk.samples) {
            wb32(sample.duration);
            wb32(sample.size);
            if (!stream.audio) wb32(unsigned(sample.compositionOffset));
        }
        if (!stream.audio) {
            wb32(unsigned(chunk.syncSamples.size()));
            for (const uint32_t number : chunk.syncSamples) wb32(number);
        }
    }
    // Comes last, since it moves the stream on from the chunk that was just recorded.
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
        // The position is that of the count, behind the box's header:
        // MovFileReaderWriter::writeTable() seeks there and reads the count first. It counts
        // entries, not words.
        table.pieces.push_back(tell());
        wb32(unsigned(table.words.size()) / unsigned(kMovTables[i].words));
        for (const uint32_t word : table.words) wb32(word);
        // The words now live on disk alone. Keeping them would write them twice, as the next piece
        // and the movie's table both start from what is in memory.
        table.words.clear();
    }
}

bool MetaFileReaderWriter::readAVParameter(bool& hasAudio, bool& hasVideo,
                                           AudioStreamParameter& audio,
                                           VideoStreamParameter& video) {
    bool audioRead = false, videoRead = false;
    // The codec's data has no length of its own; it fills the box to its end. A damaged size is
    // refused above 1 MiB, before memory is taken for it.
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

std::vector<RecordedChunk> MetaFileReaderWriter::readChunks(bool audio) {
    std::vector<RecordedChunk> records;
    const uint32_t type = fourccToUint32(audio ? "achk" : "vchk");
    seek(0, SEEK_SET);
    for (uint32_t latest = 0; !eof();) {
        // The last four bytes read, the oldest lowest: behind "achk" this is 0x6B686361. Moving by
        // single bytes finds records at any position, also behind damaged ones.
        latest = latest >> 8 | uint32_t(r8()) << 24;
        if (latest != type) continue;
        const int64_t behind = tell();
        if (RecordedChunk record; readChunk(audio, record))
            records.push_back(std::move(record));
        else
            seek(behind, SEEK_SET);
    }
    return records;
}

// From behind the record's type.
bool MetaFileReaderWriter::readChunk(bool audio, RecordedChunk& record) {
    constexpr int64_t kLongest = 1LL << 40;  // months, in any timescale
    // Back over size and type, so that the header can be read as a whole.
    seek(-8, SEEK_CUR);
    const MovBoxHeaderReader box(*this);
    MovChunk& chunk = record.chunk;
    record.startTime = int64_t(rb64());
    record.endTime = int64_t(rb64());
    chunk.index = rb32();
    chunk.offset = int64_t(rb64());
    chunk.samplesBefore = rb32();
    const uint32_t count = rb32();
    // Calculated in 64 bits before any sample is read: a count too large for the box makes this
    // negative and is refused.
    const int64_t syncBytes = box.payloadSize - 36 - int64_t(count) * (audio ? 8 : 12);
    const auto isTime = [](int64_t time) { return time >= -kLongest && time <= kLongest; };
    if (count == 0 || syncBytes < 0 || !isTime(record.startTime) || !isTime(record.endTime))
        return false;
    // The box's size isn't checked against the file, so the loops also stop at its end; the last
    // line then refuses the record.
    for (uint32_t i = 0; i < count && !eof(); ++i) {
        // Size comes before the composition offset in the file, but behind it in MovSample.
        const uint32_t duration = rb32(), size = rb32();
        chunk.samples.push_back({duration, audio ? 0 : int32_t(rb32()), size});
        chunk.duration += duration;
    }
    const uint32_t syncCount = audio ? 0 : rb32();
    // The list must fill the rest of the box exactly; this also weeds out bytes that merely look
    // like a record.
    if (syncBytes != (audio ? 0 : 4 + int64_t(syncCount) * 4)) return false;
    for (uint32_t i = 0; i < syncCount && !eof(); ++i) chunk.syncSamples.push_back(rb32());
    return !eof();
}
