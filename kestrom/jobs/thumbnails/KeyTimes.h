#pragma once

#include <cstdint>
#include <vector>

#include "kestrom/media/demux/AVDemuxer.h"

namespace duzevuzuve {

// When the key frames of a film are shown, us, as the file's index tells: nothing else is read but
// two of them. Those of some films come out a few frames late, but never the first. False when the
// file has no index, or one of only a part of it. Gives up the audio stream, as findKeyFrameTimes()
// does, which reads the whole file.
bool readIndexedKeyTimes(AVDemuxer& demuxer, std::vector<int64_t>& out);

}  // namespace duzevuzuve
