/*
 * Picks the filter description for a changed voice and wraps it in an audio filter that ends in
 * the output format.
 */
#include "kestrom/media/speed/FFmpegVoiceChanger.h"

#include "kestrom/core/StringUtils.h"
#include "kestrom/media/filter/VolumeAdjuster.h"

namespace duzevuzuve {

std::shared_ptr<AVStreamFilter> createFFmpegVoiceChanger(const VoiceChangerParameter& tone,
                                                         bool resampleOnly,
                                                         const AVSampleAttributes& in,
                                                         const AVSampleAttributes& out) {
    const double speed = tone.tempo() * tone.rate();
    return std::make_shared<AudioFFmpegStreamFilter>(
        in, out,
        resampleOnly ? vformat2string("asetrate=%d", static_cast<int>(speed * in.sampleRate))
                     : tone.getFFmpegVoiceFilterString(in.sampleRate));
}

}  // namespace duzevuzuve
