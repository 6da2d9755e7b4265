#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kestrom/media/clip/SourceAttributes.h"
#include "kestrom/media/filter/AVStreamFilter.h"
#include "kestrom/media/speed/SndVariantSpeed.h"
#include "kestrom/source/VoiceChangeManager.h"

namespace duzevuzuve {

// What a clip's sound passes on its way from the decoder: into the timeline's format, then through
// a speed curve, or a constant speed and another voice. A copy has the same filters, with the sound
// that is inside them.
class SoundFilters {
public:
    // Makes only those anew that can't stay.
    void update(const AVSampleAttributes& decoded, const AVSampleAttributes& target,
                const SourceSettingAttribute& settings);
    bool operator==(const SoundFilters& other) const { return filters_ == other.filters_; }

    void beginAt(int64_t raw);  // us of the file
    void filter(AVFrame* frame,
                AVStreamFilterDataReceiver& receiver);  // null: what is still inside
    void flush();
    void clear();

    bool empty() const { return filters_.empty(); }
    // Stretched sound has another phase wherever it begins anew.
    bool stretch() const { return curveSpeed_ || voiceChange_.getVoiceChangeFilter(); }

private:
    void updateCurveSpeed(const AVSampleAttributes& target, const SourceSettingAttribute& settings);

    std::shared_ptr<AVStreamFilter> resampler_;    // only between different formats
    std::shared_ptr<SndVariantSpeed> curveSpeed_;  // only with a speed curve
    std::string curveText_;
    bool curveChangesPitch_ = false;
    VoiceChangeManager voiceChange_;
    std::vector<std::shared_ptr<AVStreamFilter>> filters_;  // in the order of processing
};

}  // namespace duzevuzuve
