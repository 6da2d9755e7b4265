// What following 50 objects costs a frame without its network, and what the engine takes for a
// network of a detector's size, beside the same layers handed to OpenCV directly.

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <functional>
#include <opencv2/dnn.hpp>
#include <random>

#include "kestrom/analysis/nn/Net.h"
#include "kestrom/analysis/tracking/BoTSORT.h"
#include "tests/support/ModelFiles.h"
#include "tests/support/TemporaryFile.h"

namespace {

double milliseconds(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start)
        .count();
}

void benchTracker() {
    constexpr int kFrames = 500;
    botsort::TrackerParams params;
    botsort::BoTSORT tracker(params);
    const cv::Mat frame(720, 1280, CV_8UC3);
    std::vector<double> times;
    size_t followed = 0;
    for (int i = 0; i < kFrames; ++i) {
        std::vector<botsort::Detection> detections;
        for (int j = 0; j < 50; ++j) {  // wandering about, and crossing each other
            // x stays within 50 and 1150, y within 30 and 630, so boxes of 60 by 60 do not leave
            // the 1280 by 720 frame. The phases, j and 2.4 j, set the objects apart.
            const float x = 600 + 550 * std::sin(0.01f * float(i) + float(j));
            const float y = 330 + 300 * std::cos(0.013f * float(i) + 2.4f * float(j));
            detections.push_back({{x, y, 60, 60}, 0, 0.9f});
        }
        // Only the tracker is timed. The detections are made before the clock starts.
        times.push_back(milliseconds([&] { followed += tracker.track(detections, frame).size(); }));
    }
    std::sort(times.begin(), times.end());
    // Of the 500 sorted times, index 250 is the median and index 475 has just 24 above it. The
    // number followed is a whole-number mean for each frame, rounded down.
    std::printf(
        "tracker, 50 boxes: %.2f ms a frame (median), %.2f ms (slowest of 20); %zu followed\n",
        times[kFrames / 2], times[kFrames * 19 / 20], followed / kFrames);
}

// The same network twice: as the two files, and in OpenCV's hands.
class Twins {
public:
    // Has to be called first: it makes blob b0 and ties it to OpenCV's layer 0, which is the
    // network's input there.
    int input() {
        files_.layer("Input in 0 1 b0");
        ids_ = {0};
        return 0;
    }

    int conv(int from, int in, int out, int kernel, int stride) {
        std::vector<float> weights(size_t(out) * size_t(in) * size_t(kernel) * size_t(kernel));
        // Uniform weights within this range have a variance of 2 / (in * kernel * kernel), which
        // keeps the values from fading or blowing up through the layers. For 3 channels and a
        // kernel of 3 it is sqrt(6 / 27), about 0.47.
        const float range = std::sqrt(6.f / float(in * kernel * kernel));
        // The remainder runs from 0 to 2000, so the factor runs from -1 to 1.
        for (float& weight : weights) weight = range * (float(random_() % 2001) / 1000 - 1);
        const std::vector<float> bias(size_t(out), 0.01f);
        // Padding by half the kernel keeps the size at stride 1 and halves an even size at stride
        // 2. The text parameters and the ones set below must say the same, or the twins differ.
        const int conv =
            add("Convolution", {from},
                " 0=" + str(out) + " 1=" + str(kernel) + " 3=" + str(stride) +
                    " 4=" + str(kernel / 2) + " 5=1 6=" + str(int(weights.size())),
                "Convolution", [&](cv::dnn::LayerParams& p) {
                    p.set("num_output", out);
                    p.set("kernel_size", kernel);
                    p.set("stride", stride);
                    p.set("pad", kernel / 2);
                    // Both matrices copy their numbers, so the local vectors may go when this
                    // method returns.
                    p.blobs = {cv::Mat(weights, true).reshape(1, {out, in, kernel, kernel}),
                               cv::Mat(bias, true)};
                });
        // Written right after the layer's own line, weights before bias, so the numbers follow the
        // order of the layers.
        files_.tagged(weights).plain(bias);
        // The result is the blob after the activation, so each conv() takes two blob numbers.
        return add("Swish", {conv}, "", "Swish");
    }
    int sum(int a, int b) { return add("BinaryOp", {a, b}, " 0=0", "Eltwise"); }
    int concat(int a, int b) { return add("Concat", {a, b}, " 0=0", "Concat"); }
    // Doubles width and height without blending, so that a coarse blob can be joined with one of
    // twice its size.
    int enlarge(int from) {
        return add("Interp", {from}, " 0=1 1=2 2=2", "Resize", [](cv::dnn::LayerParams& p) {
            p.set("interpolation", "nearest");
            p.set("zoom_factor", 2);
        });
    }
    // Two layers with a short cut.
    int block(int from, int channels) {
        // The first convolution halves the channels and the second restores them, because a sum
        // needs both sides in the same shape.
        return sum(from,
                   conv(conv(from, channels, channels / 2, 3, 1), channels / 2, channels, 3, 1));
    }

    void compare(const cv::Mat& picture) {
        // The blob added last is taken as the output, so the network's final layer has to be built
        // last.
        const std::string path = temporaryFile("bench"), last = "b" + str(int(ids_.size()) - 1);
        files_.save(path);
        nn::Net net;
        if (!net.loadParam(path + ".param") || !net.loadModel(path + ".bin")) {
            std::printf("%s\n", net.error().c_str());
            return;
        }
        std::vector<double> ours, bare, ratios;
        std::vector<cv::Mat> outputs;
        cv::Mat output;
        // An odd number of rounds, so index 50 is the true middle. The median's index depends on
        // this count.
        for (int i = 0; i < 101; ++i) {  // in turns: whatever else runs here slows both down
            ours.push_back(milliseconds([&] { net.run({{"b0", picture}}, {last}, outputs); }));
            bare.push_back(milliseconds([&] {
                bare_.setInput(picture);
                output = bare_.forward();
            }));
            ratios.push_back(ours.back() / bare.back());
        }
        // Takes a copy, as nth_element reorders the values. The printed ratio is the median over
        // pairs of neighbouring runs, not the ratio of the two medians.
        const auto median = [](std::vector<double> values) {
            std::nth_element(values.begin(), values.begin() + 50, values.end());
            return values[50];
        };
        // The difference shows whether both sides still compute the same network. It compares the
        // outputs of the last round.
        std::printf("network: %.1f ms, OpenCV alone %.1f ms, ratio %.3f; largest difference %g\n",
                    median(ours), median(bare), median(ratios),
                    cv::norm(outputs.at(0), output, cv::NORM_INF));
    }

private:
    static std::string str(int number) { return std::to_string(number); }

    int add(const std::string& type, const std::vector<int>& from, const std::string& params,
            const std::string& bareType,
            const std::function<void(cv::dnn::LayerParams&)>& set = {}) {
        const std::string name = "b" + str(int(ids_.size()));
        // The line lists type, name, number of inputs and outputs, their names, then the
        // parameters. The first convolution gives "Convolution b1 1 1 b0 b1 0=16 1=3 3=2 4=1 5=1
        // 6=432".
        std::string line = type + " " + name + " " + str(int(from.size())) + " 1";
        cv::dnn::LayerParams bare;
        if (set) set(bare);
        const int id = bare_.addLayer(name, bareType, bare);
        for (size_t i = 0; i < from.size(); ++i) {
            line += " b" + str(from[i]);
            // Callers use blob numbers, and ids_ turns them into OpenCV's layer numbers. The index
            // i keeps the order of the inputs, which matters when joining.
            bare_.connect(ids_[size_t(from[i])], 0, id, int(i));
        }
        files_.layer(line + " " + name + params);
        ids_.push_back(id);
        return int(ids_.size()) - 1;
    }

    ModelFiles files_;
    cv::dnn::Net bare_;
    std::vector<int> ids_;  // OpenCV's, of each blob
    // Starts from its default seed, so the weights are the same in each run.
    std::minstd_rand random_;
};

void benchNetwork() {
    Twins net;
    const int half = net.conv(net.input(), 3, 16, 3, 2);
    const int quarter = net.block(net.conv(half, 16, 32, 3, 2), 32);
    const int eighth = net.block(net.block(net.conv(quarter, 32, 64, 3, 2), 64), 64);
    const int sixteenth = net.block(net.block(net.conv(eighth, 64, 128, 3, 2), 128), 128);
    const int last = net.block(net.conv(sixteenth, 128, 256, 3, 2), 256);
    // The channels have to add up: 256 enlarged and 128 make 384 here, then 128 and 64 make 192
    // below.
    const int wider = net.conv(net.concat(net.enlarge(last), sixteenth), 384, 128, 1, 1);
    const int widest = net.conv(net.concat(net.enlarge(wider), eighth), 192, 64, 1, 1);
    net.conv(net.block(widest, 64), 64, 144, 1, 1);
    // Five halvings take 384 by 640 down to 12 by 20. Both sides divide by 32, so the enlarged
    // blobs fit the earlier ones exactly.
    cv::Mat picture({1, 3, 384, 640}, CV_32F);
    cv::randu(picture, 0, 1);
    net.compare(picture);
}

}  // namespace

int main() {
    benchTracker();
    benchNetwork();
}
