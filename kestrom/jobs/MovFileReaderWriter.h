#pragma once

#include <optional>
#include <string>

#include "kestrom/jobs/MetaFileReaderWriter.h"

// Where the samples of a movie lie.
struct MDatBoxInfo {
    int64_t placeholder = -1;  // a box of 8 bytes before the header, to make room for a long size
    int64_t header = -1;
    int64_t payload = -1;
};

// The movie file of a recording: its samples in an "mdat" box, and the "moov" box behind them that
// makes it a movie.
class MovFileReaderWriter : public MovSerializer {
public:
    MovFileReaderWriter(const std::string& path, const std::string& mode);

    // Writes the head of the file, up to where the samples begin, and returns their place.
    MDatBoxInfo writeFileHeader();
    int64_t fileHeaderSize() const;
    // Makes a movie of the samples and closes it; the tables come from the recording and the meta
    // file. When that fails, the samples are still there for another try.
    bool finish(const MDatBoxInfo& mdat, const MetaContext& recording, MetaFileReaderWriter& meta);

    bool checkMoovValid();  // whether there is a complete "moov" box, wherever
    std::optional<MDatBoxInfo> findMDatInfo();

private:
    enum class Kind { kQuickTime, kMp4, kM4a };

    // Makes the "mdat" box end at the end of the file. False when its header has no room for that.
    bool writeMdatSize(const MDatBoxInfo& mdat);
    void writeMoov(const MetaContext& recording, MetaFileReaderWriter& meta);
    void moov_write_mvhd(const MetaContext& recording);
    void moov_write_trak(const MetaContext& recording, const MovStreamStatus& stream,
                         MetaFileReaderWriter& meta);
    void trak_write_tkhd(const MetaContext& recording, const MovStreamStatus& stream);
    void trak_write_edts(const MovStreamStatus& stream);
    void trak_write_mdia(const MetaContext& recording, const MovStreamStatus& stream,
                         MetaFileReaderWriter& meta);
    void mdia_write_mdhd(const MovStreamStatus& stream);
    void write_hdlr(const char* type, const char* subtype, const std::string& name);
    void minf_write_dinf();
    void minf_write_stbl(const MetaContext& recording, const MovStreamStatus& stream,
                         MetaFileReaderWriter& meta);
    void stsd_write_video(const VideoStreamParameter& video);
    void stsd_write_audio(const AudioStreamParameter& audio);
    void stsd_write_audio_esds(const AudioStreamParameter& audio);
    void writeTable(const MovStreamStatus& stream, MovTable table, MetaFileReaderWriter& meta);
    void writeTime(int version, int64_t value);

    const std::string path_;
    const Kind kind_;
    bool tablesWhole_ = true;  // nothing was missing in the meta file
};
