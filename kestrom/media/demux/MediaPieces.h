#pragma once

#include <string>
#include <vector>

#include "platform/MediaFile.h"

// Recordings are joined by writing one file behind the other: transport and programme streams, and
// Ogg songs and films. Finds where each of them lies, by what the container counts: a clock, or its
// pages. Looks into a few places only, so that long films take no longer. Other containers are one
// piece.
std::vector<platform::FilePart> findMediaPieces(const std::string& path,
                                                const std::string& container);
