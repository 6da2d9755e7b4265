#pragma once

#include <string>

#include "kestrom/core/AVTimeRange.h"

namespace duzevuzuve {

enum class Mp3Cut {
    kAlone,   // is played from its first to its last sample; players skip what stands around them
    kJoined,  // as many packets as fit, for a place among others; it begins with one of silence
};

// Writes a stretch of a file's MP3 sound into an MP3 file, without encoding it anew. False where
// something stands in the way, such as damage.
bool cutMp3(const std::string& source, const AVTimeRange& range, const std::string& target,
            Mp3Cut cut);

}  // namespace duzevuzuve
