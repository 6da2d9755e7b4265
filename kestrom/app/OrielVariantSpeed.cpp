/*
 * Holds a speed curve in one VariantSpeedAdjuster and passes calls on to it. Its own share is
 * small: times that come in as numbers go through usableTimeMs first, while speeds, ratios,
 * indices and curve text are handed on as they are. The setters work on the adjuster already held,
 * whereas trimRangeMs answers with a new object around an adjuster of its own.
 */
#include "kestrom/app/OrielVariantSpeed.h"

#include "kestrom/app/Numbers.h"
#include "kestrom/media/speed/VariantSpeedAdjuster.h"

using duzevuzuve::VariantSpeedAdjuster;

OrielVariantSpeed::OrielVariantSpeed(std::unique_ptr<VariantSpeedAdjuster> curve)
    : curve_(std::move(curve)) {}
// Defaulted here because the header only declares VariantSpeedAdjuster, and unique_ptr needs the
// complete type to delete it.
OrielVariantSpeed::~OrielVariantSpeed() = default;

std::shared_ptr<OrielVariantSpeed> OrielVariantSpeed::create() {
    return std::shared_ptr<OrielVariantSpeed>(
        new OrielVariantSpeed(std::make_unique<VariantSpeedAdjuster>()));
}

void OrielVariantSpeed::setPoints(const std::vector<int64_t>& times,
                                  const std::vector<float>& speeds) {
    std::vector<int64_t> usable;
    for (const int64_t time : times) usable.push_back(usableTimeMs(time));
    curve_->setPoints(usable, speeds);
}

void OrielVariantSpeed::setCPoints(const int64_t* times, const float* speeds, int count) {
    // Copies the half-open range, so a count of 3 reads elements 0 to 2 of both arrays, which must
    // each hold that many.
    setPoints({times, times + count}, {speeds, speeds + count});
}

void OrielVariantSpeed::setRatioPoints(const std::vector<float>& ratios,
                                       const std::vector<float>& speeds, int64_t start,
                                       int64_t end) {
    curve_->setRatioPoints(ratios, speeds, usableTimeMs(start), usableTimeMs(end));
}

void OrielVariantSpeed::setPointsStr(const std::string& curve) {
    curve_->setPointsStr(curve);
}

std::string OrielVariantSpeed::getPointStr() const {
    return curve_->getPointsStr();
}

int OrielVariantSpeed::getPointNum() const {
    return curve_->getPointNum();
}

// Handed on undivided: a point at 2000000 here has to go back into setPoints as 2000.
int64_t OrielVariantSpeed::getPointPtsMs(int index) const {
    return curve_->getPointPtsMs(index);
}

float OrielVariantSpeed::getPointSpeed(int index) const {
    return curve_->getPointSpeed(index);
}

int64_t OrielVariantSpeed::getRealPtsMs(int64_t raw) const {
    return curve_->getRealPtsMs(usableTimeMs(raw));
}

int64_t OrielVariantSpeed::getRawPtsMs(int64_t real) const {
    return curve_->getRawPtsMs(usableTimeMs(real));
}

int64_t OrielVariantSpeed::getRealDurationMs(int64_t start, int64_t end) const {
    return curve_->getRealDurationMs(usableTimeMs(start), usableTimeMs(end));
}

int64_t OrielVariantSpeed::getTotalRealDurationMs() const {
    return curve_->getTotalRealDurationMs();
}

std::shared_ptr<OrielVariantSpeed> OrielVariantSpeed::trimRangeMs(int64_t start,
                                                                  int64_t end) const {
    // An empty result becomes a null pointer, not an object around a null curve_, which the other
    // methods would dereference unchecked.
    auto part = curve_->trimRange(usableTimeMs(start), usableTimeMs(end));
    return part ? std::shared_ptr<OrielVariantSpeed>(new OrielVariantSpeed(std::move(part)))
                : nullptr;
}
