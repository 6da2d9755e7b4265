#pragma once

#include <memory>
#include <string>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/VideoOrientation.h"
#include "kestrom/media/filter/FFmpegStreamFilter.h"

// FFmpeg filter texts for single steps; "null" where nothing is to be done.
namespace duzevuzuve {

std::string getFFmpegImageScaleDesc(const AVFrame* frame, int width, int height);
// The same for a frame that will have another pixel format by then.
std::string getFFmpegImageScaleDescByFormat(const AVFrame* frame, int width, int height,
                                            AVPixelFormat format);
std::string getFFmpegImageFormatDesc(const AVFrame* frame, AVPixelFormat format);
std::string getFFmpegImageRotateDesc(const AVFrame* frame, VideoOrientation orientation);
std::string getFFmpegImageFpsDesc(const AVFrame* frame, int fps);

// Mixes many channels that no speakers are known for to stereo: left and right in turn, as
// recorders number their microphones. FFmpeg itself refuses to; it knows up to eight, and sixteen.
std::string getUnplacedChannelsMixDesc(int channels);

// Full range in more than 8 bits. Unless it is told both ranges, FFmpeg's scaler leaves such
// samples as they are, but says that their range is limited.
bool isDeepFullRange(const AVFrame& frame);

std::shared_ptr<FFmpegStreamFilter> createVideoFilter(const std::string& description);

// Whether FFmpeg's colorspace filter knows the frame's colours, and whether they call for it:
// wide-gamut pictures are brought to BT.709 before they are scaled.
bool canDoColorSpaceConvert(const AVFrame* frame);
bool needDoColorSpaceConvert(const AVFrame* frame);

}  // namespace duzevuzuve
