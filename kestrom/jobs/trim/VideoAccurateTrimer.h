#pragma once

#include <cstdint>
#include <string>

#include "kestrom/core/Export.h"

class AVDemuxer;

namespace duzevuzuve {

class AVStreamMuxer;

struct TrimTask {
    std::string inputPath;
    std::string outputPath;
    int64_t trimStart = 0;  // us
    int64_t trimEnd = 0;    // 0: the end of the file
};

// Cuts the pictures of a file to the frame; those at both ends of the range are in it, and keep
// their times. H.264 and HEVC are copied where a cut allows it, other codecs become H.264.
class KESTROM_API VideoAccurateTrimer {
public:
    explicit VideoAccurateTrimer(const TrimTask& task) : task_(task) {}

    // On the caller's thread. 0 when the file is complete; else a negative error, and no file.
    int run();

private:
    int cut(AVDemuxer& demuxer, AVStreamMuxer& muxer);
    int convert(AVStreamMuxer& muxer);

    const TrimTask task_;
};

}  // namespace duzevuzuve
