#pragma once

#include <memory>

#include "kestrom/core/FFmpeg.h"
#include "platform/PixelBuffer.h"

// A platform picture travels as a frame in FFmpeg's VideoToolbox format: data[3] points at the
// platform::PixelBuffer and the frame's buffer reference keeps it alive.
int avframe_set_pixel_buffer(AVFrame* frame, std::shared_ptr<platform::PixelBuffer> buffer);
// Null for frames of other formats.
std::shared_ptr<platform::PixelBuffer> avframe_get_pixel_buffer(const AVFrame* frame);
