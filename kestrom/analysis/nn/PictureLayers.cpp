/*
 * Three layers that make pictures larger or smaller: scaling, spreading channels over pixels, and
 * pooling to a given size. Each works out its result's size in outputShapes, and forward relies on
 * the outputs having just that size. The work is split by rows in forEachRow, where a row of one
 * channel is computed from the input alone, so the threads never write to the same place. Blobs
 * are read and written through plain float pointers, as channels of rows that follow each other
 * without gaps.
 */
#include <algorithm>
#include <cmath>
#include <opencv2/core/utility.hpp>
#include <stdexcept>

#include "kestrom/analysis/nn/OwnLayers.h"
#include "kestrom/analysis/nn/Pictures.h"

// Layers that give a picture another size.
namespace nn {
namespace {

// The channels of a picture; a vector counts as one of one pixel.
struct Planes {
    int channels, height = 1, width = 1;

    // The leading 1 isn't looked at. {1, 3, 8, 10} has 3 channels of 8 x 10, and {1, 64} has 64
    // channels of 1 x 1. Shapes with any other number of dimensions are refused.
    explicit Planes(const Shape& shape) : channels(shape.at(1)) {
        if (shape.size() == 4) {
            height = shape[2];
            width = shape[3];
        } else if (shape.size() != 2) {
            throw std::runtime_error("it expects a picture");
        }
    }
    explicit Planes(const cv::Mat& blob) : Planes(shapeOf(blob)) {}

    // In 64 bits, so that the offsets built from it don't overflow an int in large blobs.
    int64_t area() const { return int64_t{height} * width; }
};

template <typename Row>
void forEachRow(const Planes& planes, Row row) {
    // Rows of all channels are counted through, so that the work can be split even with a single
    // channel. With a height of 4, number 9 is row 1 of channel 2. `row` is called from several
    // threads at once and may write to its own row only.
    cv::parallel_for_({0, planes.channels * planes.height}, [&](const cv::Range& range) {
        for (int i = range.start; i < range.end; ++i) row(i / planes.height, i % planes.height);
    });
}

// Scales each channel by itself, either by taking the nearest old pixel (type 1) or by blending
// four of them (type 2).
class Interp : public Layer {
public:
    explicit Interp(const Params& params)
        : nearest_(params.integer(0, 0) == 1),
          heightScale_(params.real(1, 1)),
          widthScale_(params.real(2, 1)),
          height_(params.size(3, 0)),
          width_(params.size(4, 0)),
          alignCorners_(params.integer(6, 0)) {
        const int type = params.integer(0, 0);
        // Written as !(x > 0) so that a scale that isn't a number is refused along with zero and
        // negative ones.
        if ((type != 1 && type != 2) || !(heightScale_ > 0) || !(widthScale_ > 0) ||
            heightScale_ > kMostScale || widthScale_ > kMostScale) {
            throw std::runtime_error("its way of scaling is unknown");
        }
    }

    // A vector comes out as a picture, too.
    int outputRank(const std::vector<int>&) const override { return 3; }

    std::vector<Shape> outputShapes(const std::vector<Shape>& inputs) const override {
        const Planes in(inputs.at(0));
        // A second input goes before all numbers, but only its height and width matter. Next come
        // the fixed sizes, which count only when both are given, and the scales last.
        if (inputs.size() > 1) {
            const Planes like(inputs[1]);
            return {{1, in.channels, like.height, like.width}};
        }
        if (height_ > 0 && width_ > 0) return {{1, in.channels, height_, width_}};
        // Fractions are cut off: a height of 5 scaled by 1.5 gives 7.
        return {{1, in.channels, static_cast<int>(in.height * heightScale_),
                 static_cast<int>(in.width * widthScale_)}};
    }

    void forward(const std::vector<cv::Mat>& inputs, std::vector<cv::Mat>& outputs) override {
        const Planes in(inputs[0]), out(outputs[0]);
        const float* from = inputs[0].ptr<float>();
        float* to = outputs[0].ptr<float>();
        if (nearest_) {
            // Has to choose as outputShapes does. When 5 rows become 7 by a scale of 1.5, the step
            // is 1 / 1.5 = 0.667; had 7 been asked for as a size, it would be 5 / 7 = 0.714.
            const bool sized = inputs.size() > 1 || (height_ > 0 && width_ > 0);
            const auto step = [&](int from, int to, float scale) {
                return sized ? static_cast<float>(from) / static_cast<float>(to) : 1 / scale;
            };
            // Which old row and column each new one comes from is the same for all channels, so it
            // is worked out once and then only read by the threads.
            const auto rows =
                nearest(in.height, out.height, step(in.height, out.height, heightScale_));
            const auto columns =
                nearest(in.width, out.width, step(in.width, out.width, widthScale_));
            forEachRow(out, [&](int channel, int y) {
                const float* source = from + channel * in.area() + int64_t{rows[y]} * in.width;
                float* target = to + channel * out.area() + int64_t{y} * out.width;
                for (int x = 0; x < out.width; ++x) target[x] = source[columns[x]];
            });
            return;
        }
        const auto rows = Place::all(in.height, out.height, alignCorners_);
        const auto columns = Place::all(in.width, out.width, alignCorners_);
        // Blends along the two old rows first and then between them. With 10 and 20 in the upper
        // row, 30 and 40 in the lower, and shares of 0.5 to the right and 0.25 down, above is 15,
        // below is 35 and the pixel becomes 20.
        forEachRow(out, [&](int channel, int y) {
            const float* top = from + channel * in.area() + int64_t{rows[y].first} * in.width;
            const float* bottom = from + channel * in.area() + int64_t{rows[y].second} * in.width;
            float* target = to + channel * out.area() + int64_t{y} * out.width;
            const float down = rows[y].share;
            for (int x = 0; x < out.width; ++x) {
                const auto [first, second, right] = columns[x];
                const float above = top[first] + (top[second] - top[first]) * right;
                const float below = bottom[first] + (bottom[second] - bottom[first]) * right;
                target[x] = above + (below - above) * down;
            }
        });
    }

private:
    static constexpr float kMostScale = 1024;

    // Where no size is given, the scale is taken at its word, and not what rounding makes of it.
    static std::vector<int> nearest(int from, int to, float step) {
        std::vector<int> result;
        for (int i = 0; i < to; ++i) {
            // Rounding in the step could lead just past the last pixel, so the index is held at
            // from - 1.
            result.push_back(std::min(static_cast<int>(static_cast<float>(i) * step), from - 1));
        }
        return result;
    }

    bool nearest_;
    float heightScale_, widthScale_;
    int height_, width_;  // 0: by scale
    bool alignCorners_;
};

// Spreads groups of channels over the pixels of a larger picture.
class PixelShuffle : public Layer {
public:
    explicit PixelShuffle(const Params& params)
        : factor_(params.size(0, 1, 1)), groupsFirst_(params.integer(1, 0)) {
        // Keeps the square of the factor, which is used below, well within an int.
        if (factor_ > 256) throw std::runtime_error("its factor is impossible");
    }

    std::vector<Shape> outputShapes(const std::vector<Shape>& inputs) const override {
        const Planes in(inputs.at(0));
        // Each new channel takes factor x factor old ones. With a factor of 2, 12 channels of 8 x
        // 8 become 3 of 16 x 16; 10 channels couldn't be shared out.
        if (in.channels % (factor_ * factor_) != 0) {
            throw std::runtime_error("its channels don't fill a picture");
        }
        return {{1, in.channels / (factor_ * factor_), in.height * factor_, in.width * factor_}};
    }

    void forward(const std::vector<cv::Mat>& inputs, std::vector<cv::Mat>& outputs) override {
        const Planes in(inputs[0]), out(outputs[0]);
        const float* from = inputs[0].ptr<float>();
        float* to = outputs[0].ptr<float>();
        forEachRow(out, [&](int channel, int y) {
            float* target = to + channel * out.area() + int64_t{y} * out.width;
            for (int part = 0; part < factor_; ++part) {
                // Each new pixel of a factor x factor square comes from another group. With a
                // factor of 2, row 3 and part 1 give group 1 * 2 + 1 = 3, read from old row 1 and
                // written to columns 1, 3, 5 and so on.
                const int group = y % factor_ * factor_ + part;
                // Two orders of the old channels are possible. With 12 of them, a factor of 2 and
                // new channel 1, group 3 is old channel 3 * 3 + 1 = 10 when the groups come first,
                // and 1 * 4 + 3 = 7 otherwise.
                const int source = groupsFirst_ ? group * out.channels + channel
                                                : channel * factor_ * factor_ + group;
                const float* row = from + source * in.area() + int64_t{y / factor_} * in.width;
                for (int x = 0; x < in.width; ++x) target[x * factor_ + part] = row[x];
            }
        });
    }

private:
    int factor_;
    bool groupsFirst_;
};

// Pooling to a given size, whatever size comes in.
class AdaptivePooling : public Layer {
public:
    // Type 0 takes the largest value and any other the mean. Without a height of its own, the
    // result is as high as it is wide.
    explicit AdaptivePooling(const Params& params)
        : max_(params.integer(0, 0) == 0),
          width_(params.integer(8, 0)),
          height_(params.integer(18, width_)) {}

    std::vector<Shape> outputShapes(const std::vector<Shape>& inputs) const override {
        const Planes in(inputs.at(0));
        const int height = height_ == kSame ? in.height : height_;
        const int width = width_ == kSame ? in.width : width_;
        // Comes after kSame is replaced, so it catches zero and the other negative numbers.
        if (height <= 0 || width <= 0) throw std::runtime_error("it makes an impossible size");
        return {{1, in.channels, height, width}};
    }

    void forward(const std::vector<cv::Mat>& inputs, std::vector<cv::Mat>& outputs) override {
        const Planes in(inputs[0]), out(outputs[0]);
        const float* from = inputs[0].ptr<float>();
        float* to = outputs[0].ptr<float>();
        forEachRow(out, [&](int channel, int y) {
            const auto [top, bottom] = part(y, in.height, out.height);
            for (int x = 0; x < out.width; ++x) {
                const auto [left, right] = part(x, in.width, out.width);
                // Starts below every finite float, so the first of them always takes its place,
                // even when all are negative.
                double sum = 0, most = -HUGE_VAL;
                for (int row = top; row < bottom; ++row) {
                    const float* values = from + channel * in.area() + int64_t{row} * in.width;
                    for (int column = left; column < right; ++column) {
                        sum += values[column];
                        most = std::max<double>(most, values[column]);
                    }
                }
                const double mean = sum / ((bottom - top) * (right - left));
                to[channel * out.area() + int64_t{y} * out.width + x] =
                    static_cast<float>(max_ ? most : mean);
            }
        });
    }

private:
    // A size with this value stays as it comes in.
    static constexpr int kSame = -233;

    // The old pixels that one new pixel covers: the start is rounded down and the end, which is
    // not included, is rounded up. 5 pixels become 3 from the parts 0 to 2, 1 to 4 and 3 to 5.
    // Parts may overlap, but none is empty, so the mean never divides by zero. The index has 64
    // bits to keep the products from overflowing.
    static std::pair<int, int> part(int64_t index, int from, int to) {
        return {static_cast<int>(index * from / to),
                static_cast<int>(((index + 1) * from + to - 1) / to)};
    }

    bool max_;
    // The order matters: width_ is set first, because height_ takes it as its default.
    int width_, height_;
};

}  // namespace

std::unique_ptr<Layer> makeInterp(const Params& params, WeightFile&) {
    return std::make_unique<Interp>(params);
}

std::unique_ptr<Layer> makePixelShuffle(const Params& params, WeightFile&) {
    return std::make_unique<PixelShuffle>(params);
}

std::unique_ptr<Layer> makeAdaptivePooling(const Params& params, WeightFile&) {
    return std::make_unique<AdaptivePooling>(params);
}

}  // namespace nn
