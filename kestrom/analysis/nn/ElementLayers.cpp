/*
 * Builds the layers that compute value by value, join two blobs, reduce one along some axes, or
 * normalise each channel. The make functions read the parameters, and for InstanceNorm the weights
 * too. outputShapes tells what the result looks like; forward then expects outputs of that shape,
 * already allocated, and walks the data as unbroken runs of floats. BinaryOp and Reduction leave
 * the shapes to View, whose step of 0 repeats a value in the one and gathers many values into one
 * total in the other.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <opencv2/core/utility.hpp>
#include <stdexcept>

#include "kestrom/analysis/nn/OwnLayers.h"
#include "kestrom/analysis/nn/WeightFile.h"

// Layers that work on single values: of one blob, of two, or of all along some dimensions.
namespace nn {
namespace {

// A blob of up to three dimensions behind the leading 1, seen as a picture that is as large as the
// result: along a dimension where the blob has one value only, its step is 0.
struct View {
    std::array<int, 3> sizes = {1, 1, 1};
    // Filled from the last dimension on; those that are missing keep size 1 and step 0. The shape
    // 1 x 3 x 1 x 5 gives sizes 3, 1, 5 and steps 5, 0, 1.
    std::array<int, 3> steps = {0, 0, 0};

    explicit View(const Shape& shape) {
        if (shape.size() > 4) throw std::runtime_error("a blob has too many dimensions");
        int step = 1;
        for (size_t i = 0; i + 1 < shape.size(); ++i) {
            const int size = shape[shape.size() - 1 - i];
            sizes[2 - i] = size;
            steps[2 - i] = size == 1 ? 0 : step;
            step *= size;
        }
    }
};

// Counts the rows of the outer two dimensions as one, and splits each number again: with sizes 3,
// 4, 5, row 7 is z 1, y 3. Rows may run on several threads at once, so each call must write only
// to its own row.
template <typename Row>
void forEachRow(const View& view, Row row) {
    const int rows = view.sizes[0] * view.sizes[1];
    cv::parallel_for_(
        {0, rows},
        [&](const cv::Range& range) {
            for (int i = range.start; i < range.end; ++i) {
                row(i / view.sizes[1], i % view.sizes[1]);
            }
        },
        static_cast<double>(rows) * view.sizes[2] / (1 << 15));  // less isn't worth a thread
}

using Pair = void (*)(const float* a, int aStep, const float* b, int bStep, float* out, int count);

template <auto compute>
void pairs(const float* a, int aStep, const float* b, int bStep, float* out, int count) {
    // The innermost step of a View is 1 or 0, so a second step other than 1 means one value for
    // the whole row. The last branch takes a first blob that repeats, and rows of a single value,
    // where both steps are 0.
    if (aStep == 1 && bStep == 1) {
        for (int i = 0; i < count; ++i) out[i] = compute(a[i], b[i]);
    } else if (aStep == 1) {
        const float second = *b;
        for (int i = 0; i < count; ++i) out[i] = compute(a[i], second);
    } else {
        for (int i = 0; i < count; ++i) out[i] = compute(a[i * aStep], b[i * bStep]);
    }
}

// The operation's number is the index, so the order must stay. Some entries swap the operands,
// which lets a scalar come first: number 7 with the scalar 1 gives 1 - x.
constexpr Pair kPairs[] = {
    pairs<[](float a, float b) { return a + b; }>,
    pairs<[](float a, float b) { return a - b; }>,
    pairs<[](float a, float b) { return a * b; }>,
    pairs<[](float a, float b) { return a / b; }>,
    pairs<[](float a, float b) { return std::max(a, b); }>,
    pairs<[](float a, float b) { return std::min(a, b); }>,
    pairs<[](float a, float b) { return std::pow(a, b); }>,
    pairs<[](float a, float b) { return b - a; }>,
    pairs<[](float a, float b) { return b / a; }>,
    pairs<[](float a, float b) { return std::pow(b, a); }>,
    pairs<[](float a, float b) { return std::atan2(a, b); }>,
    pairs<[](float a, float b) { return std::atan2(b, a); }>,
};

class BinaryOp : public Layer {
public:
    explicit BinaryOp(const Params& params)
        : compute_(kPairs[check(params.integer(0, 0))]),
          withScalar_(params.integer(1, 0)),
          scalar_(params.real(2, 0)) {}

    int outputRank(const std::vector<int>& ranks) const override {
        return *std::max_element(ranks.begin(), ranks.end());
    }

    std::vector<Shape> outputShapes(const std::vector<Shape>& inputs) const override {
        if (withScalar_) return {inputs.at(0)};
        const auto [a, b] = aligned(inputs.at(0), inputs.at(1));
        Shape result = a;
        for (size_t i = 0; i < a.size(); ++i) {
            if (a[i] != b[i] && a[i] != 1 && b[i] != 1) {
                throw std::runtime_error("two blobs don't fit each other");
            }
            result[i] = std::max(a[i], b[i]);
        }
        return {result};
    }

    void forward(const std::vector<cv::Mat>& inputs, std::vector<cv::Mat>& outputs) override {
        const View out(shapeOf(outputs[0]));
        // This is the case of a scalar: the input steps like the result, while b has only steps of
        // 0, so each place reads scalar_ again.
        View a = out, b({1});
        const float* second = &scalar_;
        if (!withScalar_) {
            const auto [aShape, bShape] = aligned(shapeOf(inputs[0]), shapeOf(inputs[1]));
            a = View(aShape);
            b = View(bShape);
            second = inputs[1].ptr<float>();
        }
        const float* first = inputs[0].ptr<float>();
        float* result = outputs[0].ptr<float>();
        forEachRow(out, [&](int z, int y) {
            compute_(first + z * a.steps[0] + y * a.steps[1], a.steps[2],
                     second + z * b.steps[0] + y * b.steps[1], b.steps[2],
                     result + z * out.steps[0] + y * out.steps[1], out.sizes[2]);
        });
    }

    // With a scalar, each result needs only the value at its own place, which it may overwrite.
    // With a second blob, the result may be larger than the first input.
    bool inPlace() const override { return withScalar_; }

private:
    static int check(int operation) {
        if (operation < 0 || operation >= static_cast<int>(std::size(kPairs))) {
            throw std::runtime_error("its operation is unknown");
        }
        return operation;
    }

    // A blob with fewer dimensions holds a value for each channel or row if that fits, else for
    // each column.
    static std::pair<Shape, Shape> aligned(Shape a, Shape b) {
        // The shapes are copies and go back in the order they came, which matters to subtraction
        // and the like. Beside 1 x 16 x 20 x 20, a blob of 1 x 16 becomes 1 x 16 x 1 x 1, and one
        // of 1 x 20 becomes 1 x 1 x 1 x 20.
        const bool aIsLower = a.size() < b.size();
        Shape& lower = aIsLower ? a : b;
        const Shape& higher = aIsLower ? b : a;
        const size_t missing = higher.size() - lower.size();
        const bool outermost = std::equal(lower.begin(), lower.end(), higher.begin());
        lower.insert(outermost ? lower.end() : lower.begin(), missing, 1);
        return {a, b};
    }

    Pair compute_;
    bool withScalar_;
    float scalar_;
};

using Single = void (*)(const float* in, float* out, int count);

template <auto compute>
void singles(const float* in, float* out, int count) {
    for (int i = 0; i < count; ++i) out[i] = compute(in[i]);
}

// Here too the index is the operation's number. nearbyint rounds halves to even in the default
// rounding mode: 2.5 gives 2 and 3.5 gives 4.
constexpr Single kSingles[] = {
    singles<[](float x) { return std::abs(x); }>,
    singles<[](float x) { return -x; }>,
    singles<[](float x) { return std::floor(x); }>,
    singles<[](float x) { return std::ceil(x); }>,
    singles<[](float x) { return x * x; }>,
    singles<[](float x) { return std::sqrt(x); }>,
    singles<[](float x) { return 1 / std::sqrt(x); }>,
    singles<[](float x) { return std::exp(x); }>,
    singles<[](float x) { return std::log(x); }>,
    singles<[](float x) { return std::sin(x); }>,
    singles<[](float x) { return std::cos(x); }>,
    singles<[](float x) { return std::tan(x); }>,
    singles<[](float x) { return std::asin(x); }>,
    singles<[](float x) { return std::acos(x); }>,
    singles<[](float x) { return std::atan(x); }>,
    singles<[](float x) { return 1 / x; }>,
    singles<[](float x) { return std::tanh(x); }>,
    singles<[](float x) { return std::log10(x); }>,
    singles<[](float x) { return std::nearbyint(x); }>,
    singles<[](float x) { return std::trunc(x); }>,
};

// Keeps the shape and computes each row by itself.
template <typename Compute>
class RowLayer : public Layer {
public:
    explicit RowLayer(Compute compute) : compute_(compute) {}

    std::vector<Shape> outputShapes(const std::vector<Shape>& inputs) const override {
        return {inputs.at(0)};
    }

    // Takes the blob as one line of values and splits it into blocks: 10000 values make 3, the
    // last of 1808. A thread may get several blocks as one row, and all threads share compute_, so
    // that must keep no changing state.
    void forward(const std::vector<cv::Mat>& inputs, std::vector<cv::Mat>& outputs) override {
        const float* in = inputs[0].ptr<float>();
        float* out = outputs[0].ptr<float>();
        constexpr int kAtOnce = 4096;
        const int count = static_cast<int>(inputs[0].total());
        cv::parallel_for_({0, (count + kAtOnce - 1) / kAtOnce}, [&](const cv::Range& range) {
            const int begin = range.start * kAtOnce;
            compute_(in + begin, out + begin, std::min(range.end * kAtOnce, count) - begin);
        });
    }

    bool inPlace() const override { return true; }

private:
    Compute compute_;
};

class Reduction : public Layer {
public:
    // The numbers come from the parameters, so the order must stay, with LogSumExp last, as the
    // constructor checks against it.
    enum Operation { Sum, AbsSum, SquareSum, Mean, Max, Min, Product, L1, L2, LogSum, LogSumExp };

    explicit Reduction(const Params& params)
        : operation_(static_cast<Operation>(params.size(0, 0))),
          all_(params.integer(1, 1)),
          factor_(params.real(2, 1)),
          axes_(params.integers(3)),
          keep_(params.integer(4, 0)) {
        if (operation_ > LogSumExp) throw std::runtime_error("its operation is unknown");
        if (!all_ && params.integer(5, 0) == 0) {
            throw std::runtime_error("the file is too old: its axes have another meaning");
        }
    }

    // The rank leaves out the leading 1, so reducing all gives rank 1 for the shape 1 x 1.
    int outputRank(const std::vector<int>& ranks) const override {
        if (keep_) return ranks.at(0);
        return all_ ? 1 : std::max(1, ranks.at(0) - static_cast<int>(axes_.size()));
    }

    // With the axes 1 and 2, 1 x 16 x 20 x 20 becomes 1 x 16, or 1 x 16 x 1 x 1 if keep_ is set.
    std::vector<Shape> outputShapes(const std::vector<Shape>& inputs) const override {
        Shape result = {1};
        const std::vector<bool> reduced = reducedAxes(inputs.at(0).size());
        for (size_t i = 1; i < reduced.size(); ++i) {
            if (!reduced[i]) result.push_back(inputs[0][i]);
            if (reduced[i] && keep_) result.push_back(1);
        }
        if (result.size() == 1) result.push_back(1);
        return {result};
    }

    void forward(const std::vector<cv::Mat>& inputs, std::vector<cv::Mat>& outputs) override {
        const cv::Mat& input = inputs[0];
        const Shape shape = shapeOf(input);
        const std::vector<bool> reduced = reducedAxes(shape.size());
        Shape kept = shape;
        for (size_t i = 0; i < kept.size(); ++i) {
            if (reduced[i]) kept[i] = 1;
        }
        // A reduced dimension has size 1 in kept and so step 0 in out, which sends all its values
        // to one total. Reducing the last dimension of 1 x 2 x 3 x 4 gives out the steps 3, 1, 0
        // and 6 totals; z 1, y 2 adds to the last of them.
        const View in(shape), out(kept);
        std::vector<double> totals(outputs[0].total(), start());
        const float* value = input.ptr<float>();
        for (int z = 0; z < in.sizes[0]; ++z) {
            for (int y = 0; y < in.sizes[1]; ++y) {
                double* total = &totals[z * out.steps[0] + y * out.steps[1]];
                for (int x = 0; x < in.sizes[2]; ++x) add(total[x * out.steps[2]], *value++);
            }
        }
        const double count = static_cast<double>(input.total()) / totals.size();
        float* result = outputs[0].ptr<float>();
        for (double total : totals) *result++ = static_cast<float>(finish(total, count)) * factor_;
    }

private:
    // An axis from 0 up counts from behind the leading 1, a negative one from the end: of four
    // dimensions, 0 means the second and -1 the last. If there is no such dimension, at throws.
    std::vector<bool> reducedAxes(size_t dimensions) const {
        std::vector<bool> result(dimensions, all_);
        result[0] = false;
        for (int axis : axes_) {
            if (!all_) result.at(axis < 0 ? dimensions + axis : axis + 1) = true;
        }
        return result;
    }

    // The start must not sway the result, so Max begins at minus infinity, Min at infinity and a
    // product at 1.
    double start() const {
        switch (operation_) {
            case Max:
                return -HUGE_VAL;
            case Min:
                return HUGE_VAL;
            case Product:
                return 1;
            default:
                return 0;
        }
    }

    void add(double& total, double value) const {
        switch (operation_) {
            case AbsSum:
            case L1:
                total += std::abs(value);
                break;
            case SquareSum:
            case L2:
                total += value * value;
                break;
            case Max:
                total = std::max(total, value);
                break;
            case Min:
                total = std::min(total, value);
                break;
            case Product:
                total *= value;
                break;
            case LogSumExp:
                total += std::exp(value);
                break;
            default:
                total += value;
        }
    }

    // Turns a total into the result, before the factor is applied: for L2, the values 3 and 4 add
    // up to 25 and give 5.
    double finish(double total, double count) const {
        switch (operation_) {
            case Mean:
                return total / count;
            case L2:
                return std::sqrt(total);
            case LogSum:
            case LogSumExp:
                return std::log(total);
            default:
                return total;
        }
    }

    Operation operation_;
    bool all_;
    float factor_;
    std::vector<int> axes_;
    bool keep_;
};

class InstanceNorm : public Layer {
public:
    InstanceNorm(float epsilon, cv::Mat factors, cv::Mat shifts)
        : epsilon_(epsilon), factors_(factors), shifts_(shifts) {}

    std::vector<Shape> outputShapes(const std::vector<Shape>& inputs) const override {
        const Shape& shape = inputs.at(0);
        if (!factors_.empty() && shape.at(1) != static_cast<int>(factors_.total())) {
            throw std::runtime_error("it expects another number of channels");
        }
        return {shape};
    }

    void forward(const std::vector<cv::Mat>& inputs, std::vector<cv::Mat>& outputs) override {
        const int channels = inputs[0].size[1];
        // Each row is a channel, over the same memory as the blob. convertTo writes into the
        // output only because the rows of out already have the size and type it needs; else it
        // would allocate.
        const cv::Mat in = inputs[0].reshape(1, channels);
        cv::Mat out = outputs[0].reshape(1, channels);
        cv::parallel_for_({0, channels}, [&](const cv::Range& range) {
            for (int channel = range.start; channel < range.end; ++channel) {
                cv::Scalar mean, deviation;
                cv::meanStdDev(in.row(channel), mean, deviation);
                // Normalising, scaling and shifting become one factor and one addend. With mean
                // 10, deviation 2, a negligible epsilon_, a scale of 3 and a shift of 1, the value
                // 12 becomes 12 * 1.5 - 14 = 4. A positive epsilon_ keeps the divisor above 0
                // where a channel is constant.
                double factor = 1 / std::sqrt(deviation[0] * deviation[0] + epsilon_), shift = 0;
                if (!factors_.empty()) {
                    factor *= factors_.at<float>(channel);
                    shift = shifts_.at<float>(channel);
                }
                in.row(channel).convertTo(out.row(channel), CV_32F, factor,
                                          shift - mean[0] * factor);
            }
        });
    }

private:
    float epsilon_;
    cv::Mat factors_, shifts_;  // 1 x channels, or empty
};

}  // namespace

std::unique_ptr<Layer> makeBinaryOp(const Params& params, WeightFile&) {
    return std::make_unique<BinaryOp>(params);
}

std::unique_ptr<Layer> makeUnaryOp(const Params& params, WeightFile&) {
    const int operation = params.size(0, 0);
    if (operation >= static_cast<int>(std::size(kSingles))) {
        throw std::runtime_error("its operation is unknown");
    }
    return std::make_unique<RowLayer<Single>>(kSingles[operation]);
}

std::unique_ptr<Layer> makeHardSwish(const Params& params, WeightFile&) {
    const float slope = params.real(0, 0.2f), shift = params.real(1, 0.5f);
    // With the defaults, values up to -2.5 become 0, those from 2.5 stay as they are, and 1
    // becomes 0.7. Slope and shift are captured by copy, since the layer outlives this call.
    const auto compute = [slope, shift](const float* in, float* out, int count) {
        for (int i = 0; i < count; ++i) {
            out[i] = in[i] * std::clamp(slope * in[i] + shift, 0.f, 1.f);
        }
    };
    return std::make_unique<RowLayer<decltype(compute)>>(compute);
}

std::unique_ptr<Layer> makeReduction(const Params& params, WeightFile&) {
    return std::make_unique<Reduction>(params);
}

std::unique_ptr<Layer> makeInstanceNorm(const Params& params, WeightFile& weights) {
    cv::Mat factors, shifts;
    if (params.integer(2, 1)) {
        const int channels = params.size(0, 0, 1);
        // Both calls look alike, so only their order tells factors from shifts. When neither is
        // read, forward just normalises.
        factors = weights.plain({1, channels});
        shifts = weights.plain({1, channels});
    }
    return std::make_unique<InstanceNorm>(params.real(1, 0.001f), factors, shifts);
}

}  // namespace nn
