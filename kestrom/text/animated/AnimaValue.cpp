/*
 * Works out how far each letter of a text is moved, scaled, turned and faded at one point of time.
 * Every unit is first reduced to a range of the text and its full effect; each letter then takes
 * the share of that effect by which it lies in the range, and the shares of all units are
 * combined. Only at the end are the results dealt out to the letters in another order, if the seed
 * asks for it.
 */
#include "kestrom/text/animated/AnimaValue.h"

#include <cmath>

namespace duzevuzuve {
namespace {

// The order in which letters follow a unit when it isn't that of the text.
constexpr int kRandomOrder[] = {5, 27, 13, 17, 6, 24, 20, 9, 15, 29, 21, 22, 18, 10, 14,
                                2, 16, 23, 28, 1, 19, 0,  8, 11, 25, 12, 4,  26, 3,  7};
constexpr int kRandomCount = std::size(kRandomOrder);

// How much of a letter lies in the range; all as shares of the text.
float weigh(float start, float end, float low, float high) {
    // Of ten letters the third covers 0.2 to 0.3. If the range begins at 0.25, half of the letter
    // lies in it and the weight is 0.5.
    const float size = end - start;
    if (end < low) return 0;
    if (start <= low && end >= low) return 1 - (low - start) / size;
    if (start >= low && end <= high) return 1;
    if (start < high && end > high) return 1 - (end - high) / size;
    return 0;
}

// What a unit does to letters that lie in its range.
struct Unit {
    Unit(const AnimationUtilities& unit, int time) {
        const auto at = [&](const TimedValues& list, float fallback) {
            return getTimedValueInOrderList(list, time, fallback);
        };
        const float start = at(unit.startPoints, 0).value1, end = at(unit.endPoints, 100).value1;
        const float shift = at(unit.offset, 0).value1;
        // The points are percentages and may come in either order: 80 and 20 with a shift of 10
        // give 0.3 to 0.9.
        low = (std::min(start, end) + shift) / 100;
        high = (std::max(start, end) + shift) / 100;

        const TimedValue position = at(unit.position, 0);
        full.offsetX = position.value1;
        full.offsetY = position.value2;
        full.scale = at(unit.zoom, 1).value1 / 100;
        full.rotation = at(unit.rotation, 0).value1;
        full.opacity = at(unit.opacity, 1).value1 / 100;
        full.extraSpacing = at(unit.charSpacing, 0).value1;
    }

    AnimaValue getValue(float weight) const {
        // Goes from no change at weight 0 to the full effect at 1: half of a scale of 2 is 1.5,
        // and half of an opacity of 0.2 is 0.6. Offsets are cut towards zero, so -3.5 pixels
        // become -3.
        return {std::trunc(weight * full.offsetX), std::trunc(weight * full.offsetY),
                1 + weight * (full.scale - 1),     weight * full.rotation,
                1 - weight * (1 - full.opacity),   weight * full.extraSpacing};
    }

    float low, high;
    AnimaValue full;
};

// Which letter's value a letter takes.
int getSource(int letter, int seed) {
    if (seed == 0) return letter;
    // The second remainder brings negative seeds into the table's range too. The sum below can
    // exceed the number of letters, so the caller has to wrap it: seed 1 sends letter 0 to 27 + 5
    // = 32, which is 2 in a text of ten.
    const int first = (seed % kRandomCount + kRandomCount) % kRandomCount;
    return kRandomOrder[first] + kRandomOrder[letter % kRandomCount];
}

}  // namespace

void AnimaValue::add(const AnimaValue& other) {
    offsetX += other.offsetX;
    offsetY += other.offsetY;
    scale *= other.scale;
    rotation += other.rotation;
    opacity = std::max(opacity, other.opacity);
    extraSpacing += other.extraSpacing;
}

std::vector<AnimaValue> calculateAnima(const std::vector<AnimationUtilities>& units, int time,
                                       int letters) {
    if (units.empty()) return {};
    // Opacity starts at 0 because add() keeps the largest one; from 1 no unit could make a letter
    // fainter. Units of 0.3 and 0.8 leave 0.8.
    std::vector<AnimaValue> values(letters, {.opacity = 0});
    for (const AnimationUtilities& utilities : units) {
        const Unit unit(utilities, time);
        for (int i = 0; i < letters; ++i) {
            const float start = float(i) / letters, end = float(i + 1) / letters;
            values[i].add(unit.getValue(weigh(start, end, unit.low, unit.high)));
        }
    }

    // The first unit's seed decides for all. Halved as a whole number, a seed of 1 becomes 0 and
    // keeps the order of the text.
    const int seed = int(getTimedValueInOrderList(units[0].randomSeed, time, 0).value1) / 2;
    std::vector<AnimaValue> ordered(letters);
    for (int i = 0; i < letters; ++i) ordered[i] = values[getSource(i, seed) % letters];
    return ordered;
}

}  // namespace duzevuzuve
