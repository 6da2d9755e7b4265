/*
 * Turns one layer line of a network file into layers of the graph. findLayer picks a function by
 * the line's type; that function reads parameters by number, takes weights from the file and adds
 * layers of OpenCV's or of this engine's own. One line can become several layers, such as a
 * padding, a convolution and an activation, or none at all. The weights are read one after
 * another, so the order of the reads is part of the format and has to survive any change.
 */
#include "kestrom/analysis/nn/LayerTable.h"

#include <cfloat>
#include <map>
#include <stdexcept>

#include "kestrom/analysis/nn/OwnLayers.h"
#include "kestrom/analysis/nn/ParamFile.h"
#include "kestrom/analysis/nn/WeightFile.h"
#include "kestrom/core/PlainText.h"

namespace nn {
namespace {

using Blob = Graph::Blob;
using Blobs = Graph::Blobs;
using cv::dnn::LayerParams;

// Where a file says how much to pad: as much as keeps the size, the odd pixel at the end.
constexpr int kPadToSameSize = -233;

cv::dnn::DictValue list(const std::vector<int>& values) {
    return cv::dnn::DictValue::arrayInt(values.data(), static_cast<int>(values.size()));
}

// Comes before inputs[0] is touched, which would be out of bounds for a line without inputs.
void expectInputs(const Blobs& inputs, size_t number) {
    if (inputs.size() != number) throw std::runtime_error("another number of inputs is expected");
}

// Layers that compute each value by itself.

Blob addReLU(Graph& graph, Blob input, float slope) {
    LayerParams settings;
    settings.set("negative_slope", slope);
    return graph.add("ReLU", settings, {input}, input.rank);
}

Blob addClip(Graph& graph, Blob input, float least, float most) {
    // Despite its name, OpenCV's ReLU6 takes any two limits.
    LayerParams settings;
    settings.set("min_value", least);
    settings.set("max_value", most);
    return graph.add("ReLU6", settings, {input}, input.rank);
}

Blob addHardSwish(Graph& graph, Blob input, const Params& params, WeightFile& weights) {
    // OpenCV's HardSwish is fixed to a slope of 1/6 and a shift of 0.5. Files write the slope as a
    // rounded decimal, hence the tolerance: 0.166667 is off by about 3e-7 and passes. The default
    // of 0.2 is off by 0.03 and goes to the engine's own layer.
    const bool usual =
        std::abs(params.real(0, 0.2f) - 1 / 6.f) < 1e-6f && params.real(1, 0.5f) == 0.5f;
    if (usual) return graph.add("HardSwish", {}, {input}, input.rank);
    return graph.add(makeHardSwish(params, weights), {input})[0];
}

// What a convolution or product does to its result at once, by parameters 9 and 10.
Blob addActivation(Graph& graph, Blob input, const Params& params, WeightFile& weights) {
    const std::vector<float> values = params.reals(10);
    // Throws when the file names an activation but gives too few values for it.
    const auto value = [&](size_t i) { return values.at(i); };
    switch (params.integer(9, 0)) {
        case 0:
            // No activation: the caller's blob goes back as it is and no layer is added.
            return input;
        case 1:
            return addReLU(graph, input, 0);
        case 2:
            return addReLU(graph, input, value(0));
        case 3:
            return addClip(graph, input, value(0), value(1));
        case 4:
            return graph.add("Sigmoid", {}, {input}, input.rank);
        case 5:
            return graph.add("Mish", {}, {input}, input.rank);
        case 6: {
            // addHardSwish reads parameters 0 and 1 of a HardSwish line, so the two values are
            // written out as such a line would have them.
            Params hardSwish;
            hardSwish.read("0=" + plain::toText(value(0)));
            hardSwish.read("1=" + plain::toText(value(1)));
            return addHardSwish(graph, input, hardSwish, weights);
        }
        default:
            throw std::runtime_error("its activation is unknown");
    }
}

Blobs relu(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile&) {
    expectInputs(inputs, 1);
    return {addReLU(graph, inputs[0], line.params.real(0, 0))};
}

Blobs clip(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile&) {
    expectInputs(inputs, 1);
    // A limit that the file leaves out becomes the largest float of its sign, which leaves that
    // side open.
    return {addClip(graph, inputs[0], line.params.real(0, -FLT_MAX), line.params.real(1, FLT_MAX))};
}

Blobs hardSwish(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile& weights) {
    expectInputs(inputs, 1);
    return {addHardSwish(graph, inputs[0], line.params, weights)};
}

Blobs prelu(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile& weights) {
    expectInputs(inputs, 1);
    const cv::Mat slopes = weights.plain({line.params.size(0, 0, 1)});
    // A single slope holds for all channels, which is a plain leaky ReLU; PReLU is kept for one
    // slope per channel.
    if (slopes.total() == 1) return {addReLU(graph, inputs[0], slopes.at<float>(0))};
    LayerParams settings;
    settings.blobs = {slopes};
    return {graph.add("PReLU", settings, inputs, inputs[0].rank)};
}

// y = scale * x + shift, with numbers of its own for each channel.
Blob addScale(Graph& graph, Blob input, cv::Mat scale, cv::Mat shift) {
    LayerParams settings;
    // Axis 1 is the channels, behind the leading 1. The bias_term has to agree with the number of
    // blobs, so both follow from whether shift is empty.
    settings.set("axis", 1);
    settings.set("bias_term", !shift.empty());
    settings.blobs = {scale};
    if (!shift.empty()) settings.blobs.push_back(shift);
    return graph.add("Scale", settings, {input}, input.rank);
}

Blobs scale(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile& weights) {
    if (inputs.size() == 2) {  // the second input holds the factors
        Params multiply;
        // The product of two inputs is left to the engine's own binary operation; the line's
        // parameters aren't used in this case.
        multiply.read("0=2");
        return graph.add(makeBinaryOp(multiply, weights), inputs);
    }
    expectInputs(inputs, 1);
    const int channels = line.params.size(0, 0, 1);
    const cv::Mat factors = weights.plain({channels});
    // The shift follows the factors in the file. An empty matrix tells addScale that there is
    // none.
    const cv::Mat shift = line.params.integer(1, 0) ? weights.plain({channels}) : cv::Mat();
    return {addScale(graph, inputs[0], factors, shift)};
}

Blobs batchNorm(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile& weights) {
    expectInputs(inputs, 1);
    const int channels = line.params.size(0, 0, 1);
    // These four have the same shape, so reading them in another order would raise no error and
    // only give wrong results.
    const cv::Mat slope = weights.plain({channels});
    const cv::Mat mean = weights.plain({channels});
    const cv::Mat variance = weights.plain({channels});
    const cv::Mat bias = weights.plain({channels});
    cv::Mat deviation;
    cv::sqrt(variance + line.params.real(1, 0), deviation);
    const cv::Mat factors = slope / deviation;
    // Multiplies slope * (x - mean) / deviation + bias out into one factor and one shift. With
    // slope 2, mean 3, deviation 2 and bias 1 the factor is 1 and the shift 1 - 3 = -2; x = 5
    // gives 3 either way.
    return {addScale(graph, inputs[0], factors, bias - mean.mul(factors))};
}

// Layers that sum over a window or over everything.

// Weights come as output x input x height x width; a bias follows them.
Blob addProduct(Graph& graph, Blob input, int outputs, bool bias, const cv::Mat& factors,
                WeightFile& weights) {
    LayerParams settings;
    settings.set("num_output", outputs);
    settings.set("bias_term", bias);
    // Axis 1 would flatten everything behind the leading 1 into one vector. With axis 2, a blob of
    // 1 x 10 x 64 becomes 1 x 10 x outputs.
    settings.set("axis", input.rank == 2 ? 2 : 1);  // the rows of a matrix are taken one by one
    settings.blobs = {factors.reshape(1, outputs)};
    // The bias is read here, right after the factors that the caller has read, so no caller may
    // read other weights in between.
    if (bias) settings.blobs.push_back(weights.plain({outputs}));
    return graph.add("InnerProduct", settings, {input}, input.rank == 2 ? 2 : 1);
}

Blobs innerProduct(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile& weights) {
    expectInputs(inputs, 1);
    const Params& params = line.params;
    const int outputs = params.size(0, 0, 1);
    const int size = params.integer(2, 0);
    // The file gives the number of weights, not of inputs: 512 weights for 128 outputs mean 4
    // inputs. A remainder means that the two parameters contradict each other.
    if (size <= 0 || size % outputs != 0) throw std::runtime_error("its weights are impossible");
    const cv::Mat factors = weights.tagged({outputs, size / outputs});
    const Blob product =
        addProduct(graph, inputs[0], outputs, params.integer(1, 0), factors, weights);
    return {addActivation(graph, product, params, weights)};
}

// Width and height of a kernel, stride or dilation. Members are initialised in the order of their
// declaration, so width has to stay first: the height falls back on it. A file with 1=3 and no
// parameter 11 gives a kernel of 3 x 3.
struct Window {
    int width, height;

    // The height's parameter is missing where it equals the width's.
    Window(const Params& params, int widthId, int heightId, int otherwise)
        : width(params.size(widthId, otherwise, 1)), height(params.size(heightId, width, 1)) {}
};

// Padding on the four sides, where top and right fall back on left, and bottom on top. A file that
// gives only left 1 and top 2 gets right 1 and bottom 2. The order of the members matters, since
// each fallback reads one that was set before it.
struct Pads {
    int left, top, right, bottom;

    explicit Pads(const Params& params, int leftId, int topId, int rightId, int bottomId)
        : left(params.size(leftId, 0)),
          top(params.size(topId, left)),
          right(params.size(rightId, left)),
          bottom(params.size(bottomId, top)) {}

    // Whether opposite sides match, in which case a convolution can leave the padding to OpenCV.
    bool even() const { return left == right && top == bottom; }
};

void setWindow(LayerParams& settings, const Window& kernel, const Window& stride) {
    settings.set("kernel_w", kernel.width);
    settings.set("kernel_h", kernel.height);
    settings.set("stride_w", stride.width);
    settings.set("stride_h", stride.height);
}

void setPads(LayerParams& settings, const Pads& pads) {
    settings.set("pad_l", pads.left);
    settings.set("pad_t", pads.top);
    settings.set("pad_r", pads.right);
    settings.set("pad_b", pads.bottom);
}

Blob addPadding(Graph& graph, Blob input, const Pads& pads, float value, WeightFile& weights) {
    Params params;
    // The padding layer takes the sides in this order as parameters 0 to 3, and the value as 5.
    // Left 1, top 2, right 3 and bottom 4 are written as 0=2, 1=4, 2=1 and 3=3.
    const int sizes[] = {pads.top, pads.bottom, pads.left, pads.right};
    for (int i = 0; i < 4; ++i) params.read(std::to_string(i) + "=" + std::to_string(sizes[i]));
    params.read("5=" + plain::toText(value));
    return graph.add(makePadding(params, weights), {input})[0];
}

Blobs convolution(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile& weights) {
    expectInputs(inputs, 1);  // two when the weights are computed, which no published export does
    const Params& params = line.params;
    const int outputs = params.size(0, 0, 1);
    const Window kernel(params, 1, 11, 1), dilation(params, 2, 12, 1), stride(params, 3, 13, 1);
    const int group = params.size(7, 1, 1);
    // How many weights one input channel of each group accounts for. The sizes come from the file,
    // and their product may not fit 32 bits.
    const int64_t perChannel = int64_t{outputs} / group * kernel.width * kernel.height;
    const int size = params.integer(6, 0);
    // The order of the tests matters. With 2 outputs in 4 groups perChannel is 0, and the second
    // test has to stop that before the third divides by it.
    if (size <= 0 || outputs % group != 0 || size % (perChannel * group) != 0) {
        throw std::runtime_error("its weights are impossible");
    }
    // With 32 outputs, a kernel of 3 x 3 and one group, 4608 weights give 4608 / 288 = 16
    // channels. With 32 groups, 288 weights give 288 / (9 * 32) = 1, a depthwise convolution.
    const int channels = static_cast<int>(size / (perChannel * group));  // of each group
    const cv::Mat factors = weights.tagged({outputs, channels, kernel.height, kernel.width});
    const bool bias = params.integer(5, 0);
    if (inputs[0].rank == 1) {  // a vector counts as a picture of one pixel
        // addProduct reads the bias itself, so this branch has to return before the bias is read
        // further down.
        const Blob product = addProduct(graph, inputs[0], outputs, bias, factors, weights);
        return {addActivation(graph, product, params, weights)};
    }

    Blob input = inputs[0];
    LayerParams settings;
    settings.set("num_output", outputs);
    settings.set("bias_term", bias);
    settings.set("group", group);
    setWindow(settings, kernel, stride);
    settings.set("dilation_w", dilation.width);
    settings.set("dilation_h", dilation.height);
    // Here parameter 4 is a mark and not a size, so it must be tested before Pads reads it as the
    // left padding.
    if (params.integer(4, 0) == kPadToSameSize) {
        settings.set("pad_mode", "SAME");
    } else {
        const Pads pads(params, 4, 14, 15, 16);
        const float padValue = params.real(18, 0);
        // OpenCV gets the padding only when opposite sides match and it is filled with zeros.
        // Anything else becomes a layer of its own in front, and the convolution then keeps its
        // default of no padding.
        if (pads.even() && padValue == 0) {
            setPads(settings, pads);
        } else {
            input = addPadding(graph, input, pads, padValue, weights);
        }
    }
    settings.blobs = {factors};
    // The factors have been read above, and the bias comes next in the file.
    if (bias) settings.blobs.push_back(weights.plain({outputs}));
    return {addActivation(graph, graph.add("Convolution", settings, {input}, 3), params, weights)};
}

Blobs deconvolution(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile& weights) {
    expectInputs(inputs, 1);
    const Params& params = line.params;
    const int outputs = params.size(0, 0, 1);
    const Window kernel(params, 1, 11, 1), dilation(params, 2, 12, 1), stride(params, 3, 13, 1);
    const int64_t area = int64_t{kernel.width} * kernel.height;
    const int size = params.integer(6, 0);
    // The weights have to make up whole kernels, one for each pair of input and output: with 8
    // outputs and kernels of 4 x 4, their number must be a multiple of 128.
    if (size <= 0 || size % (area * outputs) != 0) {
        throw std::runtime_error("its weights are impossible");
    }
    const int channels = static_cast<int>(size / (area * outputs));
    const cv::Mat stored = weights.tagged({outputs, channels, static_cast<int>(area)});
    cv::Mat factors({channels, outputs, kernel.height, kernel.width}, CV_32F);  // as OpenCV has it
    // The file puts the output first and OpenCV's deconvolution the input, so whole kernels change
    // places: the one for output 3 and input 5 moves from (3, 5) to (5, 3). The values within a
    // kernel keep their order, which is why one copy of area values is enough.
    for (int out = 0; out < outputs; ++out) {
        for (int in = 0; in < channels; ++in) {
            std::copy_n(stored.ptr<float>(out, in), area, factors.ptr<float>(in, out));
        }
    }
    LayerParams settings;
    const bool bias = params.integer(5, 0);
    settings.set("num_output", outputs);
    settings.set("bias_term", bias);
    setWindow(settings, kernel, stride);
    settings.set("dilation_w", dilation.width);
    settings.set("dilation_h", dilation.height);
    setPads(settings, Pads(params, 4, 14, 15, 16));
    // Lengthens the result, whose size the stride leaves open. A width of 10 with stride 2, kernel
    // 3 and padding 1 on both sides gives 2 * 9 + 3 - 2 = 19, and an adjustment of 1 makes it 20.
    // The height's falls back on the width's.
    settings.set("adj_w", params.size(18, 0));
    settings.set("adj_h", params.size(19, params.size(18, 0)));
    settings.blobs = {factors};
    if (bias) settings.blobs.push_back(weights.plain({outputs}));
    return {addActivation(graph, graph.add("Deconvolution", settings, inputs, 3), params, weights)};
}

Blobs pooling(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile& weights) {
    expectInputs(inputs, 1);
    const Params& params = line.params;
    // Comes first because the window, stride and padding below aren't used for this kind.
    if (params.integer(7, 0)) return graph.add(makeAdaptivePooling(params, weights), inputs);
    LayerParams settings;
    settings.set("pool", params.integer(0, 0) == 0 ? "max" : "ave");
    if (params.integer(4, 0)) {
        settings.set("global_pooling", true);
        // Global pooling leaves 1 x channels x 1 x 1, which the flattening turns into a vector.
        const Blob pooled = graph.add("Pooling", settings, inputs, 3);
        return graph.add(makeFlatten(params, weights), {pooled});
    }
    setWindow(settings, Window(params, 1, 11, 1), Window(params, 2, 12, 1));
    const int mode = params.integer(5, 0);
    if (mode == 2) {
        settings.set("pad_mode", "SAME");
    } else if (mode == 0 || mode == 1) {
        setPads(settings, Pads(params, 3, 13, 14, 15));
        // Mode 0 rounds the number of windows up and mode 1 down. For a width of 6, kernel 3,
        // stride 2 and no padding, (6 - 3) / 2 = 1.5 gives 3 windows in mode 0 and 2 in mode 1.
        settings.set("ceil_mode", mode == 0);
    } else {
        throw std::runtime_error("its padding is unknown");
    }
    // Decides whether an average counts the padding. Where a 3 x 3 window covers only 4 real
    // pixels in a corner, their sum is divided by 9 if it does and by 4 if not.
    settings.set("ave_pool_padded_area", params.integer(6, 0) != 0);
    return {graph.add("Pooling", settings, inputs, 3)};
}

// Layers that put blobs together or in another order.

// Counted from the outermost dimension, or backwards from the width.
int toAxis(int axis, int rank) {
    // In a picture, rank 3, axis 0 gives 1, the channels, and -1 gives 2 and then 3, the width.
    // Axis 3 or -4 is refused.
    const int result = axis < 0 ? axis + rank : axis;
    if (result < 0 || result >= rank) throw std::runtime_error("it has no such axis");
    return result + 1;  // behind the leading 1
}

Blobs split(Graph&, const LayerLine& line, const Blobs& inputs, WeightFile&) {
    expectInputs(inputs, 1);
    // Adds no layer: the outputs are all the same blob, which can be read by any number of layers.
    return Blobs(line.tops.size(), inputs[0]);
}

Blobs concat(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile&) {
    LayerParams settings;
    // The first input's rank decides what the axis means, and at() throws when there is no input.
    settings.set("axis", toAxis(line.params.integer(0, 0), inputs.at(0).rank));
    return {graph.add("Concat", settings, inputs, inputs[0].rank)};
}

Blobs eltwise(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile&) {
    static constexpr const char* kOperations[] = {"prod", "sum", "max"};
    const int operation = line.params.integer(0, 0);
    if (operation < 0 || operation > 2 || inputs.size() < 2) {
        throw std::runtime_error("its operation is unknown");
    }
    LayerParams settings;
    settings.set("operation", kOperations[operation]);
    if (const std::vector<float> factors = line.params.reals(1); !factors.empty()) {
        // Factors go with the inputs by position, so there has to be one for each. Without
        // parameter 1, OpenCV's own default applies.
        if (factors.size() != inputs.size()) throw std::runtime_error("it lacks factors");
        settings.set("coeff", cv::dnn::DictValue::arrayReal(factors.data(),
                                                            static_cast<int>(factors.size())));
    }
    return {graph.add("Eltwise", settings, inputs, inputs[0].rank)};
}

Blobs permute(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile&) {
    expectInputs(inputs, 1);
    // Which dimension comes where, outermost first, behind the leading 1.
    static const std::vector<std::vector<int>> kPictures = {
        {0, 1, 2, 3}, {0, 1, 3, 2}, {0, 2, 1, 3}, {0, 2, 3, 1}, {0, 3, 1, 2}, {0, 3, 2, 1}};
    static const std::vector<std::vector<int>> kMatrices = {{0, 1, 2}, {0, 2, 1}};
    const int order = line.params.size(0, 0);
    const int rank = inputs[0].rank;
    // A vector has only one order, so it passes through without a layer.
    if (rank == 1 && order == 0) return inputs;
    LayerParams settings;
    // The file's number is an index into the table, and at() throws for one beyond its end. For a
    // picture, order 3 is {0, 2, 3, 1}: channels x height x width becomes height x width x
    // channels.
    settings.set("order", list((rank == 3 ? kPictures : kMatrices).at(order)));
    return {graph.add("Permute", settings, inputs, rank)};
}

Blobs softmax(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile&) {
    expectInputs(inputs, 1);
    const int axis = line.params.integer(0, 0);
    // Axis 0 is taken with or without parameter 1; another axis needs the parameter to be set.
    if (axis != 0 && line.params.integer(1, 0) == 0) {
        throw std::runtime_error("the file is too old: its axis has another meaning");
    }
    LayerParams settings;
    settings.set("axis", toAxis(axis, inputs[0].rank));
    return {graph.add("Softmax", settings, inputs, inputs[0].rank)};
}

Blobs memoryData(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile& weights) {
    expectInputs(inputs, 0);
    Shape shape = {1};
    // Parameter 0 is the width, so going from 2 to 0 puts the outermost first, and sizes of zero
    // are left out. With 0=20, 1=10 and 2=3 the shape is 1 x 3 x 10 x 20, of rank 3; with 0=64
    // alone it is 1 x 64, of rank 1.
    for (int id : {2, 1, 0}) {
        if (const int size = line.params.size(id, 0)) shape.push_back(size);
    }
    LayerParams settings;
    settings.blobs = {line.params.integer(21, 1) ? weights.plain(shape) : weights.tagged(shape)};
    return {graph.add("Const", settings, {}, static_cast<int>(shape.size()) - 1)};
}

// One that OpenCV knows by the same name, and without settings.
Blobs plain(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile&) {
    expectInputs(inputs, 1);
    // The type from the file goes to OpenCV unchanged, so a type may use this function only if
    // both spell it alike and mean the same.
    return {graph.add(line.type, {}, inputs, inputs[0].rank)};
}

// Makes a function with the signature of AddLayer from the maker of one of the engine's own
// layers. The maker is a template argument because a plain function pointer can't carry it along.
// The line's number of outputs becomes the layer's.
template <std::unique_ptr<Layer> (*make)(const Params&, WeightFile&)>
Blobs own(Graph& graph, const LayerLine& line, const Blobs& inputs, WeightFile& weights) {
    return graph.add(make(line.params, weights), inputs, line.tops.size());
}

}  // namespace

AddLayer findLayer(const std::string& type) {
    // Built at the first call and only read after that. Both kinds of convolution share a
    // function, since the group parameter tells them apart.
    static const std::map<std::string, AddLayer> kLayers = {
        {"BatchNorm", batchNorm},
        {"BinaryOp", own<makeBinaryOp>},
        {"Clip", clip},
        {"Concat", concat},
        {"Convolution", convolution},
        {"ConvolutionDepthWise", convolution},
        {"Crop", own<makeCrop>},
        {"Deconvolution", deconvolution},
        {"Eltwise", eltwise},
        {"ExpandDims", own<makeExpandDims>},
        {"Flatten", own<makeFlatten>},
        {"Gemm", own<makeGemm>},
        {"HardSwish", hardSwish},
        {"InnerProduct", innerProduct},
        {"InstanceNorm", own<makeInstanceNorm>},
        {"Interp", own<makeInterp>},
        {"MatMul", own<makeMatMul>},
        {"MemoryData", memoryData},
        {"PReLU", prelu},
        {"Padding", own<makePadding>},
        {"Permute", permute},
        {"PixelShuffle", own<makePixelShuffle>},
        {"Pooling", pooling},
        {"ReLU", relu},
        {"Reduction", own<makeReduction>},
        {"Reshape", own<makeReshape>},
        {"Scale", scale},
        {"Sigmoid", plain},
        {"Slice", own<makeSlice>},
        {"Softmax", softmax},
        {"Split", split},
        {"Squeeze", own<makeSqueeze>},
        {"Swish", plain},
        {"UnaryOp", own<makeUnaryOp>},
    };
    const auto found = kLayers.find(type);
    return found == kLayers.end() ? nullptr : found->second;
}

}  // namespace nn
