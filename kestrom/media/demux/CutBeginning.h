#pragma once

#include <cstdint>
#include <optional>

#include "kestrom/media/demux/AVDemuxer.h"
#include "kestrom/media/demux/PictureRefresh.h"

namespace duzevuzuve {

// A recording that was cut out of a longer one may begin with pictures that refer to some before
// the cut. Behind other recordings, a decoder would take theirs: such pictures are passed over.
class CutBeginning {
public:
    explicit CutBeginning(const AVCodecParameters& stream)
        : refresh_(std::in_place, stream, PictureRefresh::Want::kWhole) {}

    // Takes every packet of the recording, in the order of the file.
    bool refersBack(const AVPacket& packet);

private:
    std::optional<PictureRefresh> refresh_;  // until the first whole picture
    int64_t shownFrom_ = INT64_MIN;          // the time of that
};

// Whether a film's pictures can't be copied behind others, as they go on with something. Reads its
// first packets.
bool refersBack(AVDemuxer& film);

}  // namespace duzevuzuve
