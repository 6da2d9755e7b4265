#pragma once

#include "kestrom/core/AVStreamParameters.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/VideoOrientation.h"

// How a stored picture is to be shown.

// Degrees from 0 up to 360, from the stream's "rotate" entry or its display matrix.
double get_rotation(const AVStream* stream);
VideoOrientation videostream_get_rotation(const AVStream* stream);

// The size with square pixels, never larger than the coded one; the coded one when they are nearly
// the same.
void vieostream_get_display_size(AVFormatContext* context, AVStream* stream, int width, int height,
                                 int* displayWidth, int* displayHeight);

// All that the record says of a video stream, except its side data.
void videostream_get_parameters(AVFormatContext* context, AVStream* stream,
                                AVStreamParameters& params);
