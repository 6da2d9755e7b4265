#pragma once

#include <memory>

#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/media/filter/AVStreamFilter.h"
#include "kestrom/media/speed/VoiceParameters.h"

namespace duzevuzuve {

// Changes pitch and speed with FFmpeg's own filters. Resampling alone is for speeds at which
// nobody would recognise the voice anyway: the pitch follows the speed.
std::shared_ptr<AVStreamFilter> createFFmpegVoiceChanger(const VoiceChangerParameter& tone,
                                                         bool resampleOnly,
                                                         const AVSampleAttributes& in,
                                                         const AVSampleAttributes& out);

}  // namespace duzevuzuve
