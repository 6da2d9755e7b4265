#include "kestrom/analysis/interpolation/RifeLayers.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <numeric>
#include <opencv2/core/utility.hpp>
#include <stdexcept>

#include "kestrom/analysis/nn/Net.h"

namespace duzevuzuve {
namespace {

using nn::Shape;
using Shapes = std::vector<Shape>;
using Blobs = std::vector<cv::Mat>;

// Pictures of one size, with at least so many channels each.
void expect(const Shapes& inputs, const std::vector<int>& channels) {
    bool fits = inputs.size() == channels.size();
    for (size_t i = 0; fits && i < channels.size(); ++i)
        fits = inputs[i].size() == 4 && inputs[i][1] >= channels[i] &&
               inputs[i][2] == inputs[0][2] && inputs[i][3] == inputs[0][3];
    if (!fits) throw std::runtime_error("the inputs of a RIFE layer don't fit");
}

Shape withChannels(const Shape& picture, int channels) {
    return {1, channels, picture[2], picture[3]};
}

// A point among the pixels of a plane, for its value there. Beyond the plane's edge it is the
// edge's.
class Spot {
public:
    Spot(float x, float y, int width, int height) : x_(inside(x, width)), y_(inside(y, height)) {
        const int left = int(x_), top = int(y_);
        topLeft_ = size_t(top * width + left);
        right_ = left + 1 < width ? 1 : 0;
        down_ = top + 1 < height ? width : 0;
        x_ -= float(left);
        y_ -= float(top);
    }

    float of(const float* plane) const {
        const float* above = plane + topLeft_;
        const float* below = above + down_;
        const float first = above[0] + (above[right_] - above[0]) * x_;
        const float second = below[0] + (below[right_] - below[0]) * x_;
        return first + (second - first) * y_;
    }

private:
    // In this order, because networks also say "not a number".
    static float inside(float at, int size) { return std::max(0.F, std::min(float(size - 1), at)); }

    float x_, y_;  // from the top left pixel on
    size_t topLeft_;
    int right_, down_;
};

// Each pixel of the picture comes from where the flow points: two of its channels, x and y.
void warp(const cv::Mat& picture, const cv::Mat& flow, int flowChannel, int channels, cv::Mat& out,
          int outChannel = 0) {
    const int height = picture.size[2], width = picture.size[3];
    const size_t plane = picture.step1(1);
    cv::parallel_for_({0, height}, [&](const cv::Range& rows) {
        for (int y = rows.start; y < rows.end; ++y) {
            const float* dx = flow.ptr<float>(0, flowChannel, y);
            const float* dy = flow.ptr<float>(0, flowChannel + 1, y);
            const float* from = picture.ptr<float>();
            float* to = out.ptr<float>(0, outChannel, y);
            for (int x = 0; x < width; ++x) {
                const Spot spot(float(x) + dx[x], float(y) + dy[x], width, height);
                for (int c = 0; c < channels; ++c) to[c * plane + x] = spot.of(from + c * plane);
            }
        }
    });
}

// (picture, flow)
class Warp : public nn::Layer {
    Shapes outputShapes(const Shapes& inputs) const override {
        expect(inputs, {1, 2});
        return {inputs[0]};
    }
    void forward(const Blobs& in, Blobs& out) override {
        warp(in[0], in[1], 0, in[0].size[1], out[0]);
    }
};

// Two pictures of four channels, each by its half of the flow: (first, second, flow)
class WarpTwo : public nn::Layer {
    Shapes outputShapes(const Shapes& inputs) const override {
        expect(inputs, {4, 4, 4});
        return {withChannels(inputs[0], 8)};
    }
    void forward(const Blobs& in, Blobs& out) override {
        warp(in[0], in[2], 0, 4, out[0]);
        warp(in[1], in[2], 2, 4, out[0], 4);
    }
};

// The same for their colours, mixed by the first one's share: (first, second, flow, mask)
class WarpMixTwo : public nn::Layer {
    Shapes outputShapes(const Shapes& inputs) const override {
        expect(inputs, {3, 3, 4, 1});
        return {withChannels(inputs[0], 3)};
    }
    void forward(const Blobs& in, Blobs& out) override {
        cv::Mat second(out[0].dims, out[0].size.p, CV_32F);
        warp(in[0], in[2], 0, 3, out[0]);
        warp(in[1], in[2], 2, 3, second);
        const int height = second.size[2], width = second.size[3];
        for (int c = 0; c < 3; ++c) {
            const auto plane = [&](cv::Mat& of) {
                return cv::Mat(height, width, CV_32F, of.ptr(0, c));
            };
            const cv::Mat mask(height, width, CV_32F, const_cast<uint8_t*>(in[3].ptr(0, 0)));
            cv::Mat mixed = plane(out[0]);
            const cv::Mat other = plane(second);
            mixed = (mixed - other).mul(mask) + other;
        }
    }
};

// What a block of the network reads, in its order: (pictures, features, time, mask). The pictures
// have four channels each, of which the last is no colour.
class RifeConcat : public nn::Layer {
    Shapes outputShapes(const Shapes& inputs) const override {
        expect(inputs, {8, 8, 1, 1});
        return {withChannels(inputs[0], 16)};
    }
    void forward(const Blobs& in, Blobs& out) override {
        constexpr struct {
            int input, channel;
        } kFrom[16] = {{0, 0}, {0, 1}, {0, 2}, {0, 4}, {0, 5}, {0, 6}, {1, 0}, {1, 1},
                       {1, 2}, {1, 3}, {1, 4}, {1, 5}, {1, 6}, {1, 7}, {2, 0}, {3, 0}};
        const size_t bytes = out[0].step[1];
        for (int c = 0; c < 16; ++c)
            memcpy(out[0].ptr(0, c), in[kFrom[c].input].ptr(0, kFrom[c].channel), bytes);
    }
};

// (conv, beta, residual), with one beta for each channel
class RifeResRelu : public nn::Layer {
    Shapes outputShapes(const Shapes& inputs) const override {
        const auto values = [](const Shape& blob) {
            return std::accumulate(blob.begin(), blob.end(), int64_t{1}, std::multiplies<>());
        };
        if (inputs.size() != 3 || inputs[0].size() != 4 || inputs[0] != inputs[2] ||
            values(inputs[1]) != inputs[0][1])
            throw std::runtime_error("the inputs of a RIFE layer don't fit");
        return {inputs[0]};
    }
    void forward(const Blobs& in, Blobs& out) override {
        constexpr float kSlope = 0.2F;  // below 0
        const auto count = in[0].step1(1);
        cv::parallel_for_({0, in[0].size[1]}, [&](const cv::Range& channels) {
            for (int c = channels.start; c < channels.end; ++c) {
                const float beta = in[1].ptr<float>()[c];
                const float* conv = in[0].ptr<float>(0, c);
                const float* residual = in[2].ptr<float>(0, c);
                float* to = out[0].ptr<float>(0, c);
                for (size_t i = 0; i < count; ++i) {
                    const float value = conv[i] * beta + residual[i];
                    to[i] = std::max(value, value * kSlope);
                }
            }
        });
    }
};

template <class Layer>
std::unique_ptr<nn::Layer> make(const nn::Params&, nn::WeightFile&) {
    return std::make_unique<Layer>();
}

}  // namespace

void registerRifeLayers(nn::Net& net) {
    net.registerLayer("rife.Warp", make<Warp>);
    net.registerLayer("rife.warp", make<Warp>);
    net.registerLayer("rife.warp2Headf", make<WarpTwo>);
    net.registerLayer("rife.warp2ImgMask", make<WarpMixTwo>);
    net.registerLayer("rife.concat", make<RifeConcat>);
    net.registerLayer("rife.resrelu", make<RifeResRelu>);
}

}  // namespace duzevuzuve
