#include "kestrom/templates/ThemeData.h"

#include <algorithm>
#include <bitset>
#include <cmath>

#include "kestrom/core/FFmpeg.h"

namespace Engine1 {

constexpr int64_t kShortestUs = 100'000;

float Curve::evaluate(double frame, bool steps) const {
    if (values.empty()) return 0;
    const double first = std::floor(frame);
    if (first < 0 || first > double(values.size() - 1)) return values.back();
    const size_t i = size_t(first), next = std::min(i + 1, values.size() - 1);
    if (steps) return values[i];
    const double part = frame - first;
    return float(values[i] * (1 - part) + values[next] * part);
}

RenderObject::Shown RenderObject::at(double frame, bool steps, const Material& material) const {
    std::array<float, kChannelCount> now = start;
    std::bitset<kChannelCount> moved;
    for (const Curve& curve : curves) {
        now[curve.channel] = curve.evaluate(frame, steps);
        moved.set(curve.channel);
    }
    const auto vec3 = [&](int channel) { return Eigen::Vector3f(&now[channel]); };
    // Four neighbouring channels, if any of them has a curve.
    const auto vec4 = [&](int channel, const Eigen::Vector4f& otherwise) -> Eigen::Vector4f {
        const auto four = std::bitset<kChannelCount>(0b1111) << channel;
        return (moved & four).any() ? Eigen::Vector4f(&now[channel]) : otherwise;
    };

    Eigen::Affine3f model(Eigen::Translation3f(vec3(kPosition)));
    model.linear() = Eigen::Quaternionf(&now[kRotation]).toRotationMatrix();
    model.scale(vec3(kScale));
    Shown shown{model.matrix(), vec4(kObjectColor, material.color), vec4(kPlace, material.place),
                vec4(kMaskPlace, material.maskPlace)};
    if (moved[kSprite]) {  // counted in rows from the top
        const int sprite = int(std::clamp(now[kSprite], 0.f, 1e6f));
        const Eigen::Array2f size = 1 / grid.cast<float>();
        const int column = sprite % grid.x(), row = sprite / grid.x();
        shown.place << float(column) * size.x(), 1 - float(row + 1) * size.y(), size;
    }
    return shown;
}

const Screen* ThemeData::findScreen(float aspect) const {
    if (duration < kShortestUs || screens.empty()) return nullptr;
    return &*std::ranges::min_element(
        screens, {}, [=](const Screen& screen) { return std::abs(screen.aspect - aspect); });
}

int64_t ThemeData::getTime(int64_t t, int64_t effectDuration, bool stretched) const {
    if (effectDuration < kShortestUs || !(stretched || playMode == 2)) return t % duration;
    return av_rescale_rnd(t, duration, effectDuration, AV_ROUND_ZERO);
}

// The text's part takes up all the time that the theme lacks:
//     theme    [ in | text | out ]
//     effect   [ in |      text      | out ]
int64_t ThemeData::getTextTime(int64_t t, int64_t effectDuration, bool editing) const {
    const int64_t leave = effectDuration - (duration - textEnd);
    if (t >= leave && effectDuration >= duration) return textEnd + t - leave;
    if (t <= textStart || t >= leave) return t;

    const int64_t length = textEnd - textStart, since = t - textStart;
    switch (textMode) {
        case 0:
            return std::min(t, textEnd);
        case 1:
            return textStart + (length == 0 ? t : t % length);
        case 2: {
            const int64_t shown = leave - textStart;
            if (editing) return t;
            return textStart +
                   int64_t(double(length) * double(since) / double(shown < 1001 ? 1000 : shown));
        }
    }
    return t;
}

}  // namespace Engine1
