#pragma once

#include <memory>

#include "kestrom/core/EncSetting.h"
#include "kestrom/media/encode/AVStreamEncoder.h"

namespace duzevuzuve {

// What jobs that write a film anew use when nobody chose.
VideoEncSetting plainVideoEncSetting();

// An H.264 encoder for pictures like this one, in its size and colours: the device's where the
// setting wants it and the picture suits it. The container turns the pictures by `rotation`. Null
// when there is none.
std::unique_ptr<AVStreamEncoder> openFrameEncoder(VideoEncSetting setting, const AVFrame& picture,
                                                  VideoOrientation rotation);

// Tells a stream the shape and the colours of its pictures.
void describePictures(AVCodecParameters& stream, const AVFrame& picture);
// What the planes of an encoded picture mean. FFmpeg's scaler brings RGB into the older matrix.
AVColorSpace encodedColorSpace(int source);

}  // namespace duzevuzuve
