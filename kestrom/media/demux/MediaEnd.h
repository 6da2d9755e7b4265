#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/MediaFile.h"

// When the sound and the pictures of a file end by its own clock, in us: read from its packets, for
// files whose header doesn't tell. Matroska says in each cluster when that plays, so the last one
// will do. AMR, AC-3 and raw MPEG pictures are looked at in a few places; where those don't agree,
// and of others, all is read. AV_NOPTS_VALUE when there is nothing to read.
int64_t findMediaEnd(const std::string& path, const platform::FilePart& part = {});

// Whether an MP4, Matroska, AVI, ASF or WAV file is as long as its boxes say, one behind the other:
// nothing is lost behind its last packet. Empty where the file doesn't tell, as when it was
// recorded live.
std::optional<bool> isWholeFile(const std::string& path, const platform::FilePart& part = {});

// How long an AVI, ASF or WAV file was, in us, by its header, where its end is missing; else 0.
int64_t findLostLength(const std::string& path, const platform::FilePart& part = {});
