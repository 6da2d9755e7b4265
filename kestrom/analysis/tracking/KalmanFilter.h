#pragma once

#include <Eigen/Dense>
#include <vector>

namespace botsort {

using Box = Eigen::Vector4f;           // in the filters: centre x, centre y, width, height
using Mean = Eigen::Vector<float, 8>;  // a box and its speed
using Covariance = Eigen::Matrix<float, 8, 8>;

// Where an object is believed to be, and how sure that is.
struct Estimate {
    Mean mean = Mean::Zero();
    Covariance covariance = Covariance::Zero();
};

// Follows a box through time: init() with the first measurement, then for each frame predict() and,
// when the object was found, update(). The two filters below differ in how they think that things
// move. A step is the time between two frames, in the unit that speeds are counted in.
class KalmanFilterBase {
public:
    virtual ~KalmanFilterBase() = default;

    virtual Estimate init(const Box& measurement) const = 0;
    virtual void predict(Estimate& estimate) const = 0;
    Estimate update(const Estimate& estimate, const Box& measurement) const;
    // How far each measurement is from the estimate, in squared standard deviations.
    std::vector<float> gating_distance(const Estimate& estimate,
                                       const std::vector<Box>& measurements) const;

protected:
    struct Projection {  // of an estimate: which measurement it expects
        Box mean;
        Eigen::Matrix4f covariance;
    };
    Projection project(const Estimate& estimate) const;
    // Of a measured box whose real size is this.
    virtual Box measurementDeviations(float width, float height) const = 0;

    Covariance motion_ = Covariance::Identity();  // one step further
};

}  // namespace botsort

namespace bot_kalman {

// Things keep their speed.
class KalmanFilter : public botsort::KalmanFilterBase {
public:
    explicit KalmanFilter(double step);

    botsort::Estimate init(const botsort::Box& measurement) const override;
    void predict(botsort::Estimate& estimate) const override;

private:
    botsort::Box measurementDeviations(float width, float height) const override;
};

}  // namespace bot_kalman

namespace acc_kalman {

// Things slow down, and small boxes are measured no better than large ones.
class KalmanFilter : public botsort::KalmanFilterBase {
public:
    explicit KalmanFilter(double step);

    botsort::Estimate init(const botsort::Box& measurement) const override;
    void predict(botsort::Estimate& estimate) const override;

private:
    botsort::Box measurementDeviations(float width, float height) const override;

    botsort::Covariance noise_ = botsort::Covariance::Zero();  // of one step
};

}  // namespace acc_kalman
