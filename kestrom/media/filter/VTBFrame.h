#pragma once

#include "kestrom/core/FFmpeg.h"

// Frames that hold a platform::PixelBuffer, for users that need plain memory.

// The pixel format a frame has in memory, whether it is there already or not.
AVPixelFormat getPixfmtFromVTBFrame(const AVFrame* frame);
// Copies the picture; an FFmpeg status.
int copyDataFromVTBFrame(AVFrame* dst, const AVFrame* src);
