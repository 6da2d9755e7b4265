/*
 * Follows one box with a linear Kalman filter whose state is the four box values and then their
 * four speeds. The base class holds what both filters share: project() turns an estimate into the
 * measurement it expects, and update() and gating_distance() both start from there. A derived
 * filter fills motion_ in its constructor and adds its own first estimate, step noise and
 * measurement noise. The filters keep nothing about a track, as the estimate is handed in each
 * time, so one filter can serve many tracks.
 */
#include "kestrom/analysis/tracking/KalmanFilter.h"

#include <cmath>

namespace botsort {

// Only the first four state values are measured, so the top of the mean and the top left block of
// the covariance are the whole projection. The deviations have to be squared, because a covariance
// holds variances on its diagonal.
KalmanFilterBase::Projection KalmanFilterBase::project(const Estimate& estimate) const {
    const Box noise = measurementDeviations(estimate.mean[2], estimate.mean[3]);
    Projection result = {estimate.mean.head<4>(), estimate.covariance.topLeftCorner<4, 4>()};
    result.covariance.diagonal() += noise.cwiseAbs2();
    return result;
}

Estimate KalmanFilterBase::update(const Estimate& estimate, const Box& measurement) const {
    const Projection expected = project(estimate);
    // The gain is the covariance with the measured values times the inverse of the expected
    // covariance. As both matrices are symmetric, solving and transposing gives the same without
    // an inverse. The lower four rows link speeds to positions, which is how a measured box
    // corrects the speeds too.
    const Eigen::Matrix<float, 8, 4> gain =
        expected.covariance.llt().solve(estimate.covariance.topRows<4>()).transpose();
    return {estimate.mean + gain * (measurement - expected.mean),
            estimate.covariance - gain * expected.covariance * gain.transpose()};
}

std::vector<float> KalmanFilterBase::gating_distance(const Estimate& estimate,
                                                     const std::vector<Box>& measurements) const {
    const Projection expected = project(estimate);
    // Factored once for all measurements. Solving with the lower triangle scales a difference to
    // standard deviations, so on one axis with a deviation of 2, a measurement 6 away gives 3
    // squared, which is 9.
    const Eigen::LLT<Eigen::Matrix4f> factor(expected.covariance);
    std::vector<float> result;
    result.reserve(measurements.size());
    for (const Box& measurement : measurements) {
        result.push_back(factor.matrixL().solve(measurement - expected.mean).squaredNorm());
    }
    return result;
}

}  // namespace botsort

using namespace botsort;

namespace {

// The speeds stay at the zeros that Estimate starts with, and so do the covariances between
// values, until predict() links positions to speeds.
Estimate atRest(const Box& measurement, const Box& positionNoise, const Box& speedNoise) {
    Estimate result;
    result.mean.head<4>() = measurement;
    result.covariance.diagonal() << positionNoise.cwiseAbs2(), speedNoise.cwiseAbs2();
    return result;
}

}  // namespace

namespace bot_kalman {

// Deviations as shares of a box's size.
constexpr float kPositionNoise = 1 / 20.f;
constexpr float kSpeedNoise = 1 / 160.f;

KalmanFilter::KalmanFilter(double step) {
    // Adds step times its own speed to each box value; the identity below keeps the speeds as they
    // are.
    motion_.topRightCorner<4, 4>().diagonal().setConstant(static_cast<float>(step));
}

Estimate KalmanFilter::init(const Box& measurement) const {
    const Box size(measurement[2], measurement[3], measurement[2], measurement[3]);
    // A width of 80 gets a first deviation of 2 / 20 * 80 = 8, and its speed one of 10 / 160 * 80
    // = 5.
    return atRest(measurement, 2 * kPositionNoise * size, 10 * kSpeedNoise * size);
}

void KalmanFilter::predict(Estimate& estimate) const {
    // Copied before the mean moves, so the noise of the step depends on the size that the box had
    // before it.
    const Box size(estimate.mean[2], estimate.mean[3], estimate.mean[2], estimate.mean[3]);
    estimate.mean = motion_ * estimate.mean;
    estimate.covariance = motion_ * estimate.covariance * motion_.transpose();
    estimate.covariance.diagonal().head<4>() += (kPositionNoise * size).cwiseAbs2();
    estimate.covariance.diagonal().tail<4>() += (kSpeedNoise * size).cwiseAbs2();
}

Box KalmanFilter::measurementDeviations(float width, float height) const {
    return kPositionNoise * Box(width, height, width, height);
}

}  // namespace bot_kalman

namespace acc_kalman {

constexpr float kFirstPositionFactor = 5;
constexpr float kFirstSpeedFactor = 15;
constexpr float kStepNoiseFactor = 50.25f, kStepNoise = 100.5f;  // pixels
constexpr float kMeasurementNoise = 0.1f;                        // as a share of a box's size...
constexpr float kLeastNoise = 4;                                 // ...and at least so many pixels
constexpr float kSpeedShare = 0.6f;  // of a speed that moves its own coordinate; the rest moves
                                     // another one
constexpr double kHalfLife = 2;      // of speeds, in the unit of steps

KalmanFilter::KalmanFilter(double step) {
    const float dt = static_cast<float>(step);
    static constexpr int kOther[] = {6, 7, 4, 5};
    // With a step of 1, x moves by 0.6 of its own speed and 0.4 of the speed of the width, y
    // likewise with the height, and the other way round. Each speed shrinks to 0.71 of itself, and
    // the noise entries are 1.25, 0.5 and 1.
    for (int i = 0; i < 4; ++i) {
        motion_(i, i + 4) = kSpeedShare * dt;
        motion_(i, kOther[i]) = (1 - kSpeedShare) * dt;
        motion_(i + 4, i + 4) = static_cast<float>(std::exp2(-step / kHalfLife));
        noise_(i, i) = dt * dt + dt * dt * dt * dt / 4;
        noise_(i, i + 4) = noise_(i + 4, i) = dt * dt * dt / 2;
        noise_(i + 4, i + 4) = dt * dt;
    }
}

Estimate KalmanFilter::init(const Box& measurement) const {
    const Box noise =
        kMeasurementNoise * Box(measurement[2], measurement[3], measurement[2], measurement[3]);
    return atRest(measurement, (kFirstPositionFactor * noise).cwiseMax(kLeastNoise),
                  (kFirstSpeedFactor * noise).cwiseMax(kLeastNoise));
}

void KalmanFilter::predict(Estimate& estimate) const {
    // Read before the mean moves. The longer side sets one deviation for all eight values, and it
    // is squared below because noise_ is a covariance for a deviation of 1.
    const float size = std::max(estimate.mean[2], estimate.mean[3]);
    const float deviation = kStepNoiseFactor * size + kStepNoise;
    estimate.mean = motion_ * estimate.mean;
    estimate.covariance =
        motion_ * estimate.covariance * motion_.transpose() + deviation * deviation * noise_;
}

Box KalmanFilter::measurementDeviations(float width, float height) const {
    // A width of 100 gives 10, while one of 30 would give 3 and is raised to 4. The floor also
    // keeps the projected covariance invertible for a box without any size.
    return (kMeasurementNoise * Box(width, height, width, height)).cwiseMax(kLeastNoise);
}

}  // namespace acc_kalman
