/*
 * Measures frames by sending them through FFmpeg filters and reading the score back from the
 * metadata. Both detectors go through measure() and store the score under the frame's time; a
 * frame for which the filter gives no value leaves no entry.
 */
#include "kestrom/analysis/moments/FrameDetectors.h"

#include <cmath>
#include <optional>

#include "kestrom/core/PlainText.h"
#include "kestrom/core/StringUtils.h"

namespace duzevuzuve {
namespace {

// What the filter writes into the frame's metadata; "nan" where there is nothing to measure.
std::optional<double> measure(SafeFilter& filter, const AVFrame* frame, const char* key) {
    const AVFrame* measured = filter.sendRecvFrame(frame);
    const AVDictionaryEntry* entry =
        measured ? av_dict_get(measured->metadata, key, nullptr, 0) : nullptr;
    if (!entry) return std::nullopt;
    size_t length = 0;
    const auto number = plain::toNumber<double>(entry->value, &length);
    // No digits read means the text wasn't a number, which counts as NAN too.
    return length > 0 ? number : NAN;
}

}  // namespace

SceneDetector::SceneDetector(VideoClipFeatures& features) : features_(features) {
    const std::string filter =
        vformat2string("scdet=sc_pass=0:threshold=%f", VideoClipFeatures::kSceneThreshold);
    // Bank i gets i + 1 filters, so no bank is empty and the modulo in detect() holds.
    for (size_t i = 0; i < filters_.size(); ++i)
        while (filters_[i].size() <= i) filters_[i].push_back(std::make_unique<SafeFilter>(filter));
}

void SceneDetector::detect(const AVFrame* frame) {
    for (size_t i = 0; i < filters_.size(); ++i) {
        // The filter compares a frame with the one it saw before, so bank i scores changes across
        // i + 1 samples. Sample 5 goes to filter 1 of the bank of two and to filter 2 of the bank
        // of three.
        SafeFilter& filter = *filters_[i][count_ % filters_[i].size()];
        if (const auto score = measure(filter, frame, "lavfi.scd.score"))
            features_.sceneScores[i][frame->pts] = *score;
    }
    ++count_;
}

void BlurDetector::detect(const AVFrame* frame) {
    constexpr double kNothingToSee = 100000;  // a picture without any edge
    if (const auto blur = measure(filter_, frame, "lavfi.blur"))
        features_.blurScores[frame->pts] = std::isnan(*blur) ? kNothingToSee : *blur;
}

}  // namespace duzevuzuve
