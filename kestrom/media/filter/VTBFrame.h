#pragma once

#include "kestrom/core/FFmpeg.h"
#include "platform/PixelBuffer.h"

// Frames that hold a platform::PixelBuffer, for users that need plain memory.

// The pixel format a frame has in memory, whether it is there already or not.
AVPixelFormat getPixfmtFromVTBFrame(const AVFrame* frame);
// Copies the picture; an FFmpeg status.
int copyDataFromVTBFrame(AVFrame* dst, const AVFrame* src);

// The other way, from YUV 4:2:0 in memory into a buffer of the same size; false for other formats.
bool copyDataToPixelBuffer(platform::PixelBuffer& dst, const AVFrame* src);
