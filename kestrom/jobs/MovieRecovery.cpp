#include <algorithm>

#include "kestrom/jobs/MovFileReaderWriter.h"

extern "C" {
#include <libavutil/log.h>
}

namespace {

// Whether every chunk of the stream lies between two places of the movie.
bool liesWithin(const MovStreamStatus& stream, MetaFileReaderWriter& meta, int64_t begin,
                int64_t end) {
    const auto inside = [&](int64_t offset) { return offset >= begin && offset < end; };
    const MovStreamStatus::Table& offsets = stream.tables[kChunkOffset];
    for (const int64_t piece : offsets.pieces) {
        meta.seek(piece, SEEK_SET);
        for (uint32_t left = meta.rb32(); left > 0; --left)
            if (!inside(int64_t(meta.rb64()))) return false;
    }
    for (size_t i = 0; i < offsets.words.size(); i += 2)
        if (!inside(int64_t(uint64_t(offsets.words[i]) << 32 | offsets.words[i + 1]))) return false;
    return true;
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
    std::optional<MDatBoxInfo> mdat;
    int64_t length = 0;
    {
        MovFileReaderWriter movie(moviePath, "rb");
        if (!movie.isOpen()) return fail("%s not exist\n", moviePath);
        if (movie.checkMoovValid()) {
            av_log(nullptr, AV_LOG_INFO, "%s moov valid\n", moviePath.c_str());
            return true;
        }
        mdat = movie.findMDatInfo();
        length = movie.seek(0, SEEK_END);
    }
    if (!mdat) return fail("%s can not find mdatinfo\n", moviePath);

    MetaFileReaderWriter meta(metaPath, "rb");
    bool hasAudio = false, hasVideo = false;
    AudioStreamParameter audio;
    VideoStreamParameter video;
    if (!meta.isOpen() || !meta.readAVParameter(hasAudio, hasVideo, audio, video))
        return fail("%s not exist or valid\n", metaPath);
    MetaContext recording(hasAudio, hasVideo, audio, video);
    if (!meta.readMetaContext(recording) ||
        !liesWithin(recording.audio, meta, mdat->payload, length) ||
        !liesWithin(recording.video, meta, mdat->payload, length))
        return fail("%s read meta info failed\n", metaPath);

    MovFileReaderWriter movie(moviePath, "r+b");
    if (!movie.isOpen()) return fail("%s not writable\n", moviePath);
    if (!movie.writeMdatSize(*mdat)) return fail("%s has no room for its size\n", moviePath);
    movie.writeMoov(recording, meta);
    if (!movie.close()) return fail("%s not writable\n", moviePath);
    av_log(nullptr, AV_LOG_INFO, "%s write moov successful\n", moviePath.c_str());
    return true;
}
