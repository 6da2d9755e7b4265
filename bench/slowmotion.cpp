// What a new 1080p picture between two others costs, and how much of that the work around the
// network takes, with a network as large as trained ones and random weights.

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <functional>
#include <random>

#include "kestrom/analysis/interpolation/RifeLayers.h"
#include "kestrom/analysis/interpolation/VideoInterpContext.h"
#include "kestrom/core/FFmpegUtils.h"
#include "tests/support/ModelFiles.h"
#include "tests/support/TemporaryFile.h"

namespace {

// Four blocks, from coarse to fine, each add to the flow and the mask what they see in the pictures
// as the flow so far moves them.
class Network {
public:
    // Writes the network as text, one line a layer, while the strings here hold only the names of
    // results. Each block works at 1 / (4 * scale) of the size, since two convolutions of stride 2
    // follow the shrinking: for scale 8, 352 x 608 becomes 11 x 19, and resizing by 32 brings it
    // back.
    explicit Network(const std::string& path) {
        files_.layer("Input a 0 1 in0").layer("Input b 0 1 in1").layer("Input c 0 1 in2");
        std::string flow, mask;
        const struct { int scale, channels; } kBlocks[] = {{8, 192}, {4, 128}, {2, 96}, {1, 64}};
        for (const auto& [scale, channels] : kBlocks) {
            // The flow has no name until the first block is done, so this picks out the block that
            // has nothing to warp by or add to.
            const bool first = flow.empty();
            std::string seen = first ? add("Concat", {"in0", "in1", "in2"})
                                     : add("Concat", {add("rife.warp2Headf", {"in0", "in1", flow}),
                                                      "in2", flow, mask});
            seen = resize(seen, 1 / double(scale));
            // Channels of the joined inputs: 4 + 4 + 1 for two pictures and the moment. Later
            // blocks get 8 of warped pictures, 1 of the moment, 4 of flow and 1 of mask, 14 in
            // all. A change to what is joined above has to change these numbers too.
            seen = relu(conv(seen, first ? 9 : 14, channels / 2, 2));
            seen = relu(conv(seen, channels / 2, channels, 2));
            // Input and output have the same number of channels and the same size, so the two can
            // be summed.
            for (int i = 0; i < 8; ++i)
                seen = relu(add("BinaryOp", {seen, conv(seen, channels, channels)}));
            const std::string moreFlow = resize(conv(seen, channels, 4), 4 * scale);
            const std::string moreMask = resize(conv(seen, channels, 1), 4 * scale);
            flow = first ? moreFlow : add("BinaryOp", {flow, moreFlow});
            mask = first ? moreMask : add("BinaryOp", {mask, moreMask});
        }
        files_.layer("BinaryOp flow 1 1 " + flow + " out0 0=2 1=1 2=0.1");
        files_.layer("Sigmoid mask 1 1 " + mask + " out1");
        files_.save(path);
    }

private:
    // Appends a layer with one output and returns that output's name, which the next layer takes
    // as input. As the second layer, add("ReLU", {"b0"}, " 0=0.2") writes "ReLU b1 1 1 b0 b1
    // 0=0.2", so params needs its leading space. Nested calls write the inner layer first, which
    // keeps every input above its user.
    std::string add(const std::string& type, const std::vector<std::string>& inputs,
                    const std::string& params = "") {
        const std::string name = "b" + std::to_string(blobs_++);
        std::string line = type + " " + name + " " + std::to_string(inputs.size()) + " 1 ";
        for (const std::string& input : inputs) line += input + " ";
        files_.layer(line + name + params);
        return name;
    }
    std::string relu(const std::string& from) { return add("ReLU", {from}, " 0=0.2"); }
    std::string resize(const std::string& from, double factor) {
        const std::string by = std::to_string(factor);
        return factor == 1 ? from : add("Interp", {from}, " 0=2 1=" + by + " 2=" + by);
    }
    // Nine weights for each pair of channels, evenly spread between -range and range. The range
    // falls as inputs grow, so sums over many channels stay moderate: 9 channels give sqrt(1 /
    // 81), about 0.11.
    std::string conv(const std::string& from, int in, int out, int stride = 1) {
        std::vector<float> weights(size_t(in * out * 9));
        const float range = std::sqrt(1 / float(in * 9));
        for (float& weight : weights) weight = range * (float(random_() % 2001) / 1000 - 1);
        const std::string name =
            add("Convolution", {from},
                " 0=" + std::to_string(out) + " 1=3 4=1 5=1 3=" + std::to_string(stride) +
                    " 6=" + std::to_string(weights.size()));
        // Written along with the layer's line, so the weights lie in the same order as the
        // convolutions, followed by one bias for each output channel.
        files_.tagged(weights).plain(std::vector<float>(size_t(out), 0.01F));
        return name;
    }

    ModelFiles files_;
    int blobs_ = 0;
    std::minstd_rand random_;
};

AVFramePtr noise(int number) {
    AVFramePtr frame = newAVFrame();
    avframe_get_video_buffer(frame.get(), 1920, 1080, AV_PIX_FMT_YUV420P);
    frame->pts = number * 40000;
    for (int i = 0; i < 3; ++i) {
        // Wraps the frame's own memory, so randu fills the frame directly. The width is the line
        // size, which covers the padding as well; the two colour planes have half the rows. The
        // upper bound 235 is not reached.
        cv::Mat plane(i ? 540 : 1080, frame->linesize[i], CV_8U, frame->data[i]);
        cv::randu(plane, 16, 235);
    }
    return frame;
}

// A failure is printed, but its time is still returned and counts in the median.
double milliseconds(const std::function<bool()>& work) {
    const auto start = std::chrono::steady_clock::now();
    if (!work()) std::printf("it fails\n");
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start)
        .count();
}

}  // namespace

int main() {
    av_log_set_level(AV_LOG_ERROR);
    const std::string path = temporaryFile("network");
    const Network network(path);
    duzevuzuve::VideoInterpContext context;
    nn::Net alone;
    // Comes before loading, because the network's text names a layer of the kind rife.warp2Headf.
    duzevuzuve::registerRifeLayers(alone);
    if (!context.load(temporaryFile(""), "network") || !alone.loadParam(path + ".param") ||
        !alone.loadModel(path + ".bin")) {
        std::printf("%s%s\n", context.error().c_str(), alone.error().c_str());
        return 1;
    }
    // Both sides are multiples of 32, the most a block shrinks them, so the resized flows fit each
    // other again.
    const int picture[] = {1, 4, 352, 608}, moment[] = {1, 1, 352, 608};
    cv::Mat first(4, picture, CV_32F), second(4, picture, CV_32F);
    cv::randu(first, 0, 1), cv::randu(second, 0, 1);
    const std::map<std::string, cv::Mat> inputs = {
        {"in0", first}, {"in1", second}, {"in2", cv::Mat(4, moment, CV_32F, cv::Scalar(0.5))}};

    const AVFramePtr film[] = {noise(0), noise(1)}, out = newAVFrame();
    // Given outside the timing, so the first turn already has a picture before its own. The loop
    // then starts with film[1] and alternates.
    context.setFrame(film[0].get());
    std::vector<double> all, within;
    for (int i = 1; i <= 21; ++i) {  // in turns: whatever else runs here slows both down
        // One new picture for each of the film's, which is prepared for it.
        all.push_back(milliseconds([&] {
            return context.setFrame(film[i % 2].get()) && context.interp(1, 2, out.get());
        }));
        std::vector<cv::Mat> outputs;
        within.push_back(milliseconds([&] {
            return alone.run(inputs, {"out0", "out1"}, outputs);
        }));
    }
    // Index 10 is the exact middle of 21 values, so this depends on the number of turns in the
    // loop above.
    const auto median = [](std::vector<double> values) {
        std::nth_element(values.begin(), values.begin() + 10, values.end());
        return values[10];
    };
    const double total = median(all), net = median(within);
    std::printf(
        "a new 1080p picture: %.0f ms, of which the network %.0f ms; share outside %.1f %%\n",
        total, net, 100 * (total - net) / total);
}
