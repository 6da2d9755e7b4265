/*
 * Writes what surrounds the samples of a movie, and finds its way around one that was interrupted.
 * writeFileHeader() leaves the data's size open and returns the positions that finish() needs
 * later; findMDatInfo() recovers them from an existing file. finish() fills in the size, then
 * appends the moov box, whose tables are copied piece by piece from the meta file. Boxes nest as
 * their MovBoxHeaderWriter objects do, so the scope and order of these declarations shape the
 * file. A table that can't be copied whole is reported to finish() through tablesWhole_.
 */
#include "kestrom/jobs/MovFileReaderWriter.h"

#include <algorithm>
#include <bit>
#include <limits>
#include <string_view>

#include <unistd.h>

extern "C" {
#include <libavutil/log.h>
}

#include "kestrom/core/PathUtils.h"

namespace {

// With the 8 bytes of the header this makes 0xFFFFFFFF, the largest size that 32 bits hold.
constexpr int64_t kMaxShortMdat = 0xFFFFFFF7;
constexpr int64_t kMaxShortUs = 2147483646999;  // the longest time in 32 bits of milliseconds

// Of the three kinds of file, four letters each. A recording may still begin while exit() runs, so
// this is nothing that is destroyed then.
constexpr std::string_view kBrands[] = {"qt  qt  ", "isomisomiso2avc1mp41", "M4A M4A isomiso2"};

// Multiplies first to keep the fraction: 96000 samples at 48000 a second give 2000000. A stream
// without a timescale has no length.
int64_t toUs(const MovStreamStatus& stream, int64_t time) {
    return stream.timescale > 0 ? time * 1000000 / stream.timescale : 0;
}

int64_t durationMs(const MovStreamStatus& stream) {
    return toUs(stream, stream.endTime) / 1000;
}

}  // namespace

MovFileReaderWriter::MovFileReaderWriter(const std::string& path, const std::string& mode)
    : MovSerializer(path, mode),
      path_(path),
      kind_(findSuffix(path) == ".mov"   ? Kind::kQuickTime
            : findSuffix(path) == ".m4a" ? Kind::kM4a
                                         : Kind::kMp4) {}

// The first brand is the file's own, the others follow the version as compatible ones. The result
// tells where the data begins and which bytes writeMdatSize() may change.
MDatBoxInfo MovFileReaderWriter::writeFileHeader() {
    {
        MovBoxHeaderWriter box(*this, "ftyp");
        const std::string_view mine = kBrands[int(kind_)];
        wfourcc(mine.data());
        wb32(0x200);
        for (size_t i = 4; i < mine.size(); i += 4) wfourcc(mine.data() + i);
    }
    MDatBoxInfo mdat;
    mdat.placeholder = tell();
    // Eight spare bytes directly before the data's header. Nothing may come between them, as both
    // become one header when the data outgrows 32 bits.
    wb32(8);
    wfourcc(kind_ == Kind::kQuickTime ? "wide" : "free");
    mdat.header = tell();
    // A size of 0 means that the box reaches to the file's end, which holds as long as the
    // recording runs.
    wb32(0);
    wfourcc("mdat");
    mdat.payload = tell();
    return mdat;
}

int64_t MovFileReaderWriter::fileHeaderSize() const {
    // 8 bytes of ftyp header, 4 of version, 8 of placeholder and 8 of mdat header, plus the
    // brands: an MP4 file has 28 + 20 = 48 bytes before its first sample. Must follow any change
    // of writeFileHeader().
    return 28 + int64_t(kBrands[int(kind_)].size());
}

bool MovFileReaderWriter::finish(const MDatBoxInfo& mdat, const MetaContext& recording,
                                 MetaFileReaderWriter& meta) {
    // Taken before anything is appended. After a failure the file is cut back to this length,
    // which removes a partial header and keeps the samples.
    const int64_t length = seek(0, SEEK_END);
    // Has to come before the moov box, since everything up to the file's end is counted as data.
    const bool sized = writeMdatSize(mdat);
    if (sized) writeMoov(recording, meta);
    // close() stands first so that the file is closed in any case, and before truncate() works on
    // it by its path.
    if (close() && sized && tablesWhole_) return true;
    av_log(nullptr, AV_LOG_ERROR, "%s could not be completed\n", path_.c_str());
    if (truncate(path_.c_str(), length) != 0)
        av_log(nullptr, AV_LOG_ERROR, "%s keeps half a header\n", path_.c_str());
    return false;
}

bool MovFileReaderWriter::writeMdatSize(const MDatBoxInfo& mdat) {
    const int64_t payload = std::max<int64_t>(seek(0, SEEK_END) - mdat.payload, 0);
    // Such a header was made by the last branch in an earlier attempt. In an MP4 file the
    // placeholder is at 32, the header at 40 and the data at 48; once joined, the header is found
    // at 32, 16 bytes before the data.
    if (mdat.payload - mdat.header == 16) {
        seek(mdat.header + 8, SEEK_SET);  // a long size already
        wb64(uint64_t(payload + 16));
    } else if (payload <= kMaxShortMdat) {
        seek(mdat.header, SEEK_SET);
        wb32(unsigned(payload + 8));
    } else if (mdat.placeholder >= 0 && mdat.placeholder + 8 == mdat.header) {
        // The placeholder and the old header together are one long header.
        seek(mdat.placeholder, SEEK_SET);
        wb32(1);
        wfourcc("mdat");
        wb64(uint64_t(payload + 16));
    } else {
        // Data too long for a short size, and no room in front of it for a long one.
        return false;
    }
    flush();
    return !failed();
}

// Walks the outermost boxes without looking into moov. A box that was never completed has size 0
// and ends the walk, as does one that reaches beyond the file; so a moov whose writing was
// interrupted doesn't count.
bool MovFileReaderWriter::checkMoovValid() {
    const int64_t length = seek(0, SEEK_END);
    seek(0, SEEK_SET);
    while (tell() < length) {
        const MovBoxHeaderReader box(*this);
        if (box.size < 1 || box.end() > length) return false;
        if (box.is("moov") && box.payloadSize > 0) return true;
        box.skip(*this);
    }
    return false;
}

std::optional<MDatBoxInfo> MovFileReaderWriter::findMDatInfo() {
    MDatBoxInfo found;
    const int64_t length = seek(0, SEEK_END);
    seek(0, SEEK_SET);
    while (tell() < length) {
        const MovBoxHeaderReader box(*this);
        // Asked before the size is checked, because the data of an interrupted movie still has
        // size 0. Any other box without a size ends the search.
        if (box.is("mdat")) {
            found.header = box.start;
            found.payload = box.payload;
            // A header with no data behind it leaves nothing to complete.
            if (length <= found.payload) return std::nullopt;
            return found;
        }
        if (box.size < 1) return std::nullopt;
        // The last one before the data is kept. Whether it really adjoins the data's header is
        // checked in writeMdatSize().
        if (box.is("wide") || box.is("free")) found.placeholder = box.start;
        box.skip(*this);
    }
    return std::nullopt;
}

void MovFileReaderWriter::writeMoov(const MetaContext& recording, MetaFileReaderWriter& meta) {
    // writeMdatSize() has left the position at the start of the data, where a header would
    // overwrite samples.
    seek(0, SEEK_END);
    // Lives until the function ends, so the size of moov stays 0 until both tracks are written.
    MovBoxHeaderWriter box(*this, "moov");
    moov_write_mvhd(recording);
    if (recording.video.enabled && kind_ != Kind::kM4a)
        moov_write_trak(recording, recording.video, meta);
    if (recording.audio.enabled) moov_write_trak(recording, recording.audio, meta);
}

// Version 0 of a box has 32 bits for a time, version 1 has 64.
void MovFileReaderWriter::writeTime(int version, int64_t value) {
    if (version == 1)
        wb64(uint64_t(value));
    else
        wb32(unsigned(value));
}

void MovFileReaderWriter::moov_write_mvhd(const MetaContext& recording) {
    const int64_t duration = std::max(durationMs(recording.audio), durationMs(recording.video));
    // All ones in 32 bits stand for an unknown duration, so 0xFFFFFFFF itself already takes the
    // long form.
    const int version = duration > 0xFFFFFFFE;
    MovBoxHeaderWriter box(*this, "mvhd");
    wb32(unsigned(version) << 24);
    writeTime(version, 0);  // made
    writeTime(version, 0);  // changed
    wb32(1000);
    writeTime(version, duration);
    wb32(0x00010000);  // rate
    wb16(0x0100);      // volume
    wb16(0);
    wb64(0);
    write_matrix(1, 0, 0, 1, 0, 0);
    for (int i = 0; i < 6; ++i) wb32(0);
    // The film has id 1 and the sound id 2; 3 is free even when one of them is absent.
    wb32(3);  // the next track's id
}

void MovFileReaderWriter::moov_write_trak(const MetaContext& recording,
                                          const MovStreamStatus& stream,
                                          MetaFileReaderWriter& meta) {
    MovBoxHeaderWriter box(*this, "trak");
    trak_write_tkhd(recording, stream);
    trak_write_edts(stream);
    trak_write_mdia(recording, stream, meta);
}

void MovFileReaderWriter::trak_write_tkhd(const MetaContext& recording,
                                          const MovStreamStatus& stream) {
    const int version = toUs(stream, stream.endTime) > kMaxShortUs;
    const VideoStreamParameter& video = recording.videoParameters;
    const short width = short(video.width), height = short(video.height);
    MovBoxHeaderWriter box(*this, "tkhd");
    // Flags: the track is enabled and part of the movie.
    wb32(unsigned(version) << 24 | 3);
    writeTime(version, 0);
    writeTime(version, 0);
    wb32(stream.audio ? 2 : 1);
    wb32(0);
    writeTime(version, durationMs(stream));
    wb64(0);
    wb16(0);
    wb16(stream.audio);  // alternate group
    wb16(stream.audio ? 0x0100 : 0);
    wb16(0);
    // A turn about the corner moves the picture out of view, and the last two values bring it
    // back. At 90 degrees x becomes height - y and y becomes x, so 1920x1080 fills 1080x1920. The
    // sides written below remain those of the unturned picture.
    switch (stream.audio ? kOrientation0 : video.orientation) {
        case kOrientation0:
            write_matrix(1, 0, 0, 1, 0, 0);
            break;
        case kOrientation90:
            write_matrix(0, 1, -1, 0, height, 0);
            break;
        case kOrientation180:
            write_matrix(-1, 0, 0, -1, width, height);
            break;
        case kOrientation270:
            write_matrix(0, -1, 1, 0, 0, width);
            break;
    }
    const auto writeSide = [&](const char* name, int32_t side) {
        if (side >= 65536) av_log(nullptr, AV_LOG_WARNING, "track %s is too large\n", name);
        // Fixed point with 16 bits for the whole part: 1920 becomes 0x07800000. A side that
        // doesn't fit is written as 0, as are those of sound.
        wb32(stream.audio || side >= 65536 ? 0 : unsigned(side) << 16);
    };
    writeSide("width", video.width);
    writeSide("height", video.height);
}

void MovFileReaderWriter::trak_write_edts(const MovStreamStatus& stream) {
    // INT64_MIN counts as a start at 0; multiplied in toUs() it would overflow.
    const int64_t start = stream.startTime == INT64_MIN ? 0 : stream.startTime;
    const int64_t delay = toUs(stream, start);
    const int version = std::max(delay, toUs(stream, stream.endTime)) > kMaxShortUs;
    MovBoxHeaderWriter edts(*this, "edts");
    MovBoxHeaderWriter elst(*this, "elst");
    // The duration is in the movie's milliseconds, the media time in the track's own timescale.
    const auto entry = [&](int64_t duration, int64_t mediaTime) {
        writeTime(version, duration);
        writeTime(version, mediaTime);
        wb32(0x00010000);
    };
    wb32(unsigned(version) << 24);
    // A start of a millisecond or more needs an empty entry in front. An earlier one needs a
    // single entry, which skips what lies before time 0: sound at 48000 from -1024 to 96000 begins
    // at media time 1024 and lasts 2000 - 21 = 1979 ms.
    if (delay >= 1000) {
        wb32(2);
        entry(delay / 1000, -1);  // nothing is shown
        entry(durationMs(stream), 0);
    } else {
        wb32(1);
        entry(durationMs(stream) + delay / 1000, -std::min<int64_t>(start, 0));
    }
}

void MovFileReaderWriter::trak_write_mdia(const MetaContext& recording,
                                          const MovStreamStatus& stream,
                                          MetaFileReaderWriter& meta) {
    MovBoxHeaderWriter mdia(*this, "mdia");
    mdia_write_mdhd(stream);
    write_hdlr("mhlr", stream.audio ? "soun" : "vide",
               stream.audio ? "SoundHandler" : "VideoHandler");
    // Declared behind the handler, which is its neighbour in mdia and not its content. At the end
    // minf is closed first, then mdia.
    MovBoxHeaderWriter minf(*this, "minf");
    {
        MovBoxHeaderWriter box(*this, stream.audio ? "smhd" : "vmhd");
        wb32(stream.audio ? 0 : 1);
        wb32(0);
        if (!stream.audio) wb32(0);
    }
    // QuickTime files have a second handler inside minf, for the way to the data; MP4 files have
    // none.
    if (kind_ == Kind::kQuickTime) write_hdlr("dhlr", "url ", "DataHandler");
    minf_write_dinf();
    minf_write_stbl(recording, stream, meta);
}

void MovFileReaderWriter::mdia_write_mdhd(const MovStreamStatus& stream) {
    // Counts in the stream's timescale, so sound at 48000 reaches this limit after about 12.4
    // hours. The message doesn't stop anything: the box is written with 64-bit times.
    const int version = stream.endTime >= std::numeric_limits<int32_t>::max();
    if (version == 1)
        av_log(nullptr, AV_LOG_ERROR,
               "FATAL error, file duration too long for timebase, this file will not be\n"
               "playable with QuickTime. Choose a different timebase with "
               "-video_track_timescale or a different container format\n");
    MovBoxHeaderWriter box(*this, "mdhd");
    wb32(unsigned(version) << 24);
    writeTime(version, 0);
    writeTime(version, 0);
    wb32(unsigned(stream.timescale));
    writeTime(version, stream.endTime);
    // Five bits a letter, counted from a = 1: 5, 14 and 7.
    wb16(0x15C7);  // "eng", packed
    wb16(0);
}

void MovFileReaderWriter::write_hdlr(const char* type, const char* subtype,
                                     const std::string& name) {
    MovBoxHeaderWriter box(*this, "hdlr");
    wb32(0);
    wfourcc(type);
    wfourcc(subtype);
    for (int i = 0; i < 3; ++i) wb32(0);
    // A counted string in QuickTime files, a terminated one in the others.
    if (kind_ == Kind::kQuickTime) w8(int(name.size()));
    write(reinterpret_cast<const uint8_t*>(name.data()), int(name.size()));
    if (kind_ != Kind::kQuickTime) w8(0);
}

void MovFileReaderWriter::minf_write_dinf() {
    MovBoxHeaderWriter dinf(*this, "dinf");
    MovBoxHeaderWriter dref(*this, "dref");
    wb32(0);
    wb32(1);
    MovBoxHeaderWriter url(*this, "url ");
    wb32(1);  // the samples are in this file
}

void MovFileReaderWriter::minf_write_stbl(const MetaContext& recording,
                                          const MovStreamStatus& stream,
                                          MetaFileReaderWriter& meta) {
    MovBoxHeaderWriter stbl(*this, "stbl");
    {
        MovBoxHeaderWriter stsd(*this, "stsd");
        wb32(0);
        wb32(1);
        if (stream.audio)
            stsd_write_audio(recording.audioParameters);
        else
            stsd_write_video(recording.videoParameters);
    }
    // A table without a box name for sound belongs to film alone and is left out of a sound track.
    for (const MovTable table : {kTimeToSample, kSyncSample, kCompositionOffset, kSampleToChunk,
                                 kSampleSize, kChunkOffset})
        if (!stream.audio || kMovTables[table].audioMetaBox) writeTable(stream, table, meta);
}

// Joins the pieces in the meta file, oldest first, with the words that are still in memory. The
// number of entries is known only after copying, so its place is filled in at the end.
void MovFileReaderWriter::writeTable(const MovStreamStatus& stream, MovTable table,
                                     MetaFileReaderWriter& meta) {
    const int entryBytes = kMovTables[table].words * 4;
    MovBoxHeaderWriter box(*this, kMovTables[table].movieBox);
    wb32(0);
    if (table == kSampleSize) wb32(0);  // they differ
    const int64_t countPosition = tell();
    wb32(0);

    int64_t entries = 0;
    // A multiple of the entry's size, so that a full read never splits one: with 12 bytes an entry
    // it is 65532, not 65536.
    std::vector<uint8_t> buffer(64 * 1024 / size_t(entryBytes) * size_t(entryBytes));
    for (const int64_t piece : stream.tables[table].pieces) {
        meta.seek(piece, SEEK_SET);
        for (int64_t left = int64_t(meta.rb32()) * entryBytes; left > 0;) {
            const int read = meta.read(buffer.data(), int(std::min<int64_t>(left, buffer.size())));
            // A meta file that is cut short can end within an entry. The fragment is left out, and
            // the next read, which yields nothing, marks the table as incomplete.
            const int whole = read - read % entryBytes;
            if (whole == 0) {
                tablesWhole_ = false;
                break;
            }
            write(buffer.data(), whole);
            entries += whole / entryBytes;
            left -= whole;
        }
    }
    for (const uint32_t word : stream.tables[table].words) wb32(word);
    entries += int64_t(stream.tables[table].words.size()) / kMovTables[table].words;

    const int64_t end = tell();
    seek(countPosition, SEEK_SET);
    wb32(unsigned(entries));
    // What comes next belongs behind the table, not behind its count.
    seek(end, SEEK_SET);
}

void MovFileReaderWriter::stsd_write_video(const VideoStreamParameter& video) {
    MovBoxHeaderWriter box(*this, "avc1");
    wb32(0);
    wb16(0);
    wb16(1);  // the only data reference
    wb32(0);
    wfourcc("FFMP");
    wb32(0x200);
    wb32(0x200);
    wb16(unsigned(video.width));
    wb16(unsigned(video.height));
    wb32(0x480000);  // 72 dots an inch
    wb32(0x480000);
    wb32(0);
    wb16(1);
    // A counted string in a field of 32 bytes: the length, four letters, and zeros for the rest.
    uint8_t name[32] = {4, 'a', 'v', 'c', '1'};
    write(name, sizeof(name));
    wb16(24);
    // -1, for no colour table.
    wb16(0xFFFF);
    MovBoxHeaderWriter avcC(*this, "avcC");
    // Copied as it is, so it must be an avcC record already; setVideoCodecPara() converts headers
    // that have start codes.
    write(video.extradata.data(), int(video.extradata.size()));
}

void MovFileReaderWriter::stsd_write_audio(const AudioStreamParameter& audio) {
    const bool shortRate = audio.sampleRate < 65536;
    // MP4 files take the plain form. QuickTime files take version 1 while the rate fits into 16
    // bits, and version 2 above that, as for 96000.
    const int version = kind_ != Kind::kQuickTime ? 0 : shortRate ? 1 : 2;
    MovBoxHeaderWriter mp4a(*this, "mp4a");
    wb32(0);
    wb16(0);
    wb16(1);  // the only data reference
    wb16(unsigned(version));
    wb16(0);
    wb32(0);
    wb16(version == 0 ? 2 : version == 1 ? unsigned(audio.channels) : 3);
    wb16(16);
    wb16(version == 0 ? 0 : 0xFFFE);
    wb16(0);
    // Here the rate is a double and the channels have 32 bits; the short fields above hold fixed
    // values instead.
    if (version == 2) {
        wb32(0x00010000);
        wb32(72);
        wb64(std::bit_cast<uint64_t>(double(audio.sampleRate)));
        wb32(unsigned(audio.channels));
        wb32(0x7F000000);
        for (int i = 0; i < 3; ++i) wb32(0);
        wb32(unsigned(audio.frameSize));
    } else {
        // The whole part of a fixed-point number. A rate that doesn't fit is written as 0 in an
        // MP4 file, where the codec's own data still tells it.
        wb16(shortRate ? unsigned(audio.sampleRate) : 0);
        wb16(0);
    }
    if (version == 1) {
        wb32(unsigned(audio.frameSize));
        wb32(0);
        wb32(0);
        wb32(2);
    }
    if (kind_ != Kind::kQuickTime) {
        stsd_write_audio_esds(audio);
        return;
    }
    // QuickTime expects the descriptors inside a wave box, behind the format's name and a small
    // mp4a box, and closed by an empty box of type 0. The small ones have a fixed length, so their
    // sizes are written directly.
    MovBoxHeaderWriter wave(*this, "wave");
    wb32(12);
    wfourcc("frma");
    wfourcc("mp4a");
    wb32(12);
    wfourcc("mp4a");
    wb32(0);
    stsd_write_audio_esds(audio);
    wb32(8);
    wb32(0);
}

// Three descriptors, one inside the other, around the codec's own data.
void MovFileReaderWriter::stsd_write_audio_esds(const AudioStreamParameter& audio) {
    const unsigned size = unsigned(audio.extradata.size());
    // The length takes four bytes of 7 bits, with the top bit set on all but the last: 200 becomes
    // 80 80 81 48. Unused bytes are written too, so tag and length together are always 5 bytes, on
    // which the sums below rely.
    const auto descriptor = [this](int tag, unsigned length) {
        w8(tag);
        for (const int shift : {21, 14, 7}) w8(int(length >> shift & 0x7F) | 0x80);
        w8(int(length & 0x7F));
    };
    MovBoxHeaderWriter box(*this, "esds");
    wb32(0);
    // 3 bytes of its own, 5 for the next descriptor's tag and length, and the size + 18 inside
    // that one. The 18 are 13 bytes of fields and 5 for the innermost tag and length. Two bytes of
    // codec data give 28, 20 and 2.
    descriptor(3, size + 26);
    wb16(0);
    w8(0);
    descriptor(4, size + 18);
    w8(0x40);  // AAC
    w8(0x15);  // sound
    wb24(0);
    wb32(0);
    wb32(0);
    descriptor(5, size);
    write(audio.extradata.data(), int(size));
}
