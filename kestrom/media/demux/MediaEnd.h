#pragma once

#include <cstdint>
#include <string>

#include "platform/MediaFile.h"

// When the sound and the pictures of a file end by its own clock, in us: read from its packets, for
// files whose header doesn't tell. Matroska says in each cluster when that plays, so the last one
// will do. AMR, AC-3 and raw MPEG pictures are looked at in a few places; where those don't agree,
// and of others, all is read. AV_NOPTS_VALUE when there is nothing to read.
int64_t findMediaEnd(const std::string& path, const platform::FilePart& part = {});
