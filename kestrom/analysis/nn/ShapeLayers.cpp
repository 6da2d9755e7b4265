/*
 * Layers that change a blob's shape or its extent but compute no new values. Reshaping covers
 * those that keep all values in order; the make functions at the end give it one function for the
 * rank and one for the shape. Cutting copies out pieces, which Slice and Crop describe as ranges,
 * and Padding puts a border around its input. Shapes carry a leading 1 that the files don't count,
 * so axis n of a file is dimension n + 1 here.
 */
#include <algorithm>
#include <charconv>
#include <numeric>
#include <opencv2/imgproc.hpp>
#include <sstream>
#include <stdexcept>

#include "kestrom/analysis/nn/OwnLayers.h"

// Layers that give a blob another shape, or cut a piece out of it.
namespace nn {
namespace {

constexpr int kRest = -233;  // where a file leaves a size open

// The same values in the same order.
template <typename Rank, typename NewShape>
class Reshaping : public Layer {
public:
    // `rank` turns the first input's rank into the new one, before any sizes are known. `newShape`
    // gets the shapes of all inputs and gives the result with its leading 1. Both must agree on
    // the rank, and the new shape must hold as many values as the first input.
    Reshaping(Rank rank, NewShape newShape) : rank_(rank), newShape_(newShape) {}

    int outputRank(const std::vector<int>& ranks) const override { return rank_(ranks.at(0)); }

    std::vector<Shape> outputShapes(const std::vector<Shape>& inputs) const override {
        return {newShape_(inputs)};
    }

    void forward(const std::vector<cv::Mat>& inputs, std::vector<cv::Mat>& outputs) override {
        // When input and output share their memory, the values are already in place.
        if (inputs[0].data == outputs[0].data) return;
        std::copy_n(inputs[0].ptr<float>(), inputs[0].total(), outputs[0].ptr<float>());
    }

    bool inPlace() const override { return true; }

private:
    Rank rank_;
    NewShape newShape_;
};

// Finds out the types of the two lambdas, which can't be written down by hand.
template <typename Rank, typename NewShape>
std::unique_ptr<Layer> reshaping(Rank rank, NewShape newShape) {
    return std::make_unique<Reshaping<Rank, NewShape>>(rank, newShape);
}

// The start value of 64 bits makes the whole product run in 64 bits.
int64_t product(const Shape& shape) {
    return std::accumulate(shape.begin(), shape.end(), int64_t{1}, std::multiplies<>());
}

// One dimension of what a Reshape makes.
struct NewSize {
    int number;   // -1 takes what is left; 0 is the size that one of the inputs has on an axis
    size_t axis;  // 0 width, 1 height, 2 channels
    size_t input = 0;

    // Axes count from the width, thus from the back: for {1, 3, 8, 10} axis 0 is 10 and axis 2 is
    // 3. An open size comes back as -1 and is left to the caller.
    int valueFor(const std::vector<Shape>& inputs) const {
        if (number != 0) return number;
        if (input >= inputs.size()) throw std::runtime_error("it lacks an input");
        // An axis that reaches beyond the front wraps to a huge index, and at() throws.
        return inputs[input].at(inputs[input].size() - 1 - axis);
    }
};

// A term of an expression: "128", or "1w" for the width of input 1.
NewSize readTerm(const std::string& term, size_t axis) {
    int number = 0;
    const auto [rest, error] = std::from_chars(term.data(), term.data() + term.size(), number);
    const std::string_view letter(rest);
    // The place of the letter in "whc" is the number of its axis. The length is checked because an
    // empty text would be found at 0, and "wh" would be found as well.
    const size_t named = letter.size() == 1 ? std::string_view("whc").find(letter) : letter.npos;
    // A bare number keeps the axis of its place in the expression, so "0" means the same axis of
    // input 0.
    if (error == std::errc() && letter.empty()) return {number, axis};
    // A negative number before the letter becomes a huge input number, which valueFor refuses.
    if (error == std::errc() && named != letter.npos) return {0, named, size_t(number)};
    throw std::runtime_error("\"" + term + "\" is no size");
}

// Outermost first. A line has the width first: as parameters 0 to 2, or as the expression 6.
std::vector<NewSize> readNewSizes(const Params& params) {
    std::vector<NewSize> sizes;
    // An expression goes before the numbers 0 to 2, which are then not looked at.
    if (const auto expression = params.texts().find(6); expression != params.texts().end()) {
        std::istringstream terms(expression->second);
        for (std::string term; std::getline(terms, term, ',');) {
            sizes.push_back(readTerm(term, sizes.size()));
        }
    } else {
        for (int id : {0, 1, 2}) {
            // Sizes that the line doesn't give are left out, and their count decides the new rank.
            // "0=10 1=-1" makes two dimensions: the open height and then, after the reversal, the
            // width of 10.
            if (const int size = params.integer(id, kRest); size != kRest) {
                sizes.push_back({size, size_t(id)});
            }
        }
    }
    std::ranges::reverse(sizes);
    return sizes;
}

// The dimensions that a line names in a list, or by one flag each. Counted in `rank` dimensions,
// with the leading 1.
std::vector<int> namedAxes(const Params& params, int rank) {
    std::vector<int> result;
    // With a rank of 3, axis 0 becomes dimension 1, and -1 becomes dimension 3, the last.
    for (int axis : params.integers(3)) result.push_back(axis < 0 ? rank + 1 + axis : axis + 1);
    if (result.empty()) {
        for (int id : {0, 1, 2}) {  // width, height, channels
            // The width is the last dimension, so with a rank of 3 the flags stand for dimensions
            // 3, 2 and 1. With a smaller rank a flag can fall on 0 or below, which the check at
            // the end refuses.
            if (params.integer(id, 0)) result.push_back(rank - id);
        }
    }
    // The callers rely on ascending order, since they insert from the front and erase from the
    // back.
    std::sort(result.begin(), result.end());
    for (int axis : result) {
        if (axis < 1 || axis > rank) throw std::runtime_error("it has no such axis");
    }
    return result;
}

// Tells how many axes a line names while only ranks are known. As in namedAxes, the flags count
// only without a list.
int countAxes(const Params& params) {
    const auto list = params.integers(3);
    if (!list.empty()) return static_cast<int>(std::min<size_t>(list.size(), 3));
    return !!params.integer(0, 0) + !!params.integer(1, 0) + !!params.integer(2, 0);
}

// A box within a blob. It starts as the whole blob and is then narrowed one dimension at a time.
struct Piece {
    std::vector<cv::Range> ranges;  // one for each dimension

    explicit Piece(const Shape& shape) {
        for (int size : shape) ranges.push_back({0, size});
    }

    // Dimension 0 is the leading 1 and can't be cut. Empty pieces are refused, as well as those
    // that reach over an edge.
    void cut(int axis, int begin, int end) {
        if (axis < 1 || axis >= static_cast<int>(ranges.size()) || begin < 0 || end <= begin ||
            end > ranges[axis].end) {
            throw std::runtime_error("it cuts outside of its input");
        }
        ranges[axis] = {begin, end};
    }

    Shape shape() const {
        Shape result;
        for (const cv::Range& range : ranges) result.push_back(range.size());
        return result;
    }
};

// Cuts pieces out of the first input.
class Cutting : public Layer {
public:
    // Asked once for the shapes and again for the copying, so it must depend on nothing but the
    // shapes and the layer's parameters.
    virtual std::vector<Piece> pieces(const std::vector<Shape>& inputs) const = 0;

    std::vector<Shape> outputShapes(const std::vector<Shape>& inputs) const override {
        std::vector<Shape> result;
        for (const Piece& piece : pieces(inputs)) result.push_back(piece.shape());
        return result;
    }

    void forward(const std::vector<cv::Mat>& inputs, std::vector<cv::Mat>& outputs) override {
        std::vector<Shape> shapes;
        for (const cv::Mat& input : inputs) shapes.push_back(shapeOf(input));
        const std::vector<Piece> cut = pieces(shapes);
        // The part of the input is only a view without a copy of its own. copyTo writes into the
        // output's existing memory, because size and type already match.
        for (size_t i = 0; i < cut.size(); ++i) inputs[0](cut[i].ranges).copyTo(outputs[i]);
    }
};

// Cuts its input along one axis into pieces that follow each other.
class Slice : public Cutting {
public:
    explicit Slice(const Params& params) : sizes_(params.integers(0)), axis_(params.integer(1, 0)) {
        if (sizes_.empty()) throw std::runtime_error("it lacks the sizes of its pieces");
    }

    std::vector<Piece> pieces(const std::vector<Shape>& inputs) const override {
        const Shape& input = inputs.at(0);
        // Axis 0 is dimension 1, behind the leading 1, while -1 is the last dimension.
        const int axis = axis_ < 0 ? static_cast<int>(input.size()) + axis_ : axis_ + 1;
        std::vector<Piece> result;
        int at = 0;
        for (size_t i = 0; i < sizes_.size(); ++i) {
            // An open size takes an equal share of what is left for the pieces from here on. 10
            // values in three open pieces give 10 / 3 = 3, then 7 / 2 = 3, then 4, so the last one
            // takes the remainder.
            const int left = input.at(axis) - at;
            const int size =
                sizes_[i] == kRest ? left / static_cast<int>(sizes_.size() - i) : sizes_[i];
            result.emplace_back(input).cut(axis, at, at + size);
            at += size;
        }
        return result;
    }

private:
    std::vector<int> sizes_;
    int axis_;
};

// Cuts out one piece, given either by lists of begins and ends or by numbers for each direction.
class Crop : public Cutting {
public:
    explicit Crop(const Params& params) : params_(params) {}

    std::vector<Piece> pieces(const std::vector<Shape>& inputs) const override {
        const Shape& input = inputs.at(0);
        Piece piece(input);
        const int rank = static_cast<int>(input.size()) - 1;
        const std::vector<int> begins = params_.integers(9), ends = params_.integers(10);
        // The lists count only when they come in pairs; otherwise the numbers further down decide.
        if (!begins.empty() && begins.size() == ends.size()) {
            std::vector<int> axes = params_.integers(11);
            // Without a list of axes, the begins belong to the outermost dimensions in turn.
            if (axes.empty()) {
                axes.resize(begins.size());
                std::iota(axes.begin(), axes.end(), 0);
            }
            for (size_t i = 0; i < begins.size(); ++i) {
                const int axis = axes.at(i) < 0 ? rank + 1 + axes[i] : axes[i] + 1;
                const int size = input.at(axis);
                // Negative positions count from the end: with a size of 10, a begin of -4 and an
                // end of -1 take values 6 to 8. An end of 0 means up to the last value, and one
                // beyond the size is shortened. A begin that is still negative after this is
                // refused by cut().
                const int begin = begins[i] == kRest ? 0 : fromStart(begins[i], size);
                const int end = ends[i] == kRest || ends[i] == 0 ? size : fromStart(ends[i], size);
                piece.cut(axis, begin, std::min(end, size));
            }
            return {piece};
        }
        // By numbers for width, height and channels: what to leave out before and behind, and how
        // much to take. A second input says that, too.
        static constexpr int kBefore[] = {0, 1, 2}, kTake[] = {3, 4, 5}, kBehind[] = {6, 7, 8};
        // Goes from the width outwards, and no further than the input has dimensions.
        for (int i = 0; i < std::min(rank, 3); ++i) {
            const int axis = rank - i;
            const int before = params_.size(kBefore[i], 0);
            const int left = input[axis] - before - params_.size(kBehind[i], 0);
            int take = params_.integer(kTake[i], 0);
            if (inputs.size() > 1) {
                const Shape& like = inputs[1];
                // The second input's size on the same axis, counted from the back. Its leading 1
                // doesn't count, and an axis that it lacks gives 0, which takes all that is left.
                take = i + 1 < static_cast<int>(like.size()) ? like[like.size() - 1 - i] : 0;
            }
            // With a width of 10, 2 left out before and 1 behind, 7 are left. A take of 5 gives
            // values 2 to 6, and a take of 0 or of 9 gives all 7, from 2 to 8.
            piece.cut(axis, before, before + (take > 0 ? std::min(take, left) : left));
        }
        return {piece};
    }

private:
    static int fromStart(int position, int size) {
        return position < 0 ? size + position : position;
    }

    // A copy of its own, as pieces() looks the numbers up anew on each call.
    Params params_;
};

// Puts a border around each plane, and can put whole planes of one value before and behind them.
class Padding : public Layer {
public:
    explicit Padding(const Params& params)
        : top_(params.size(0, 0)),
          bottom_(params.size(1, 0)),
          left_(params.size(2, 0)),
          right_(params.size(3, 0)),
          front_(params.size(7, 0)),
          behind_(params.size(8, 0)),
          value_(params.real(5, 0)) {
        // The order is that of the type's number in the file: one value, the edge repeated, or the
        // picture mirrored without its edge.
        static constexpr int kBorders[] = {cv::BORDER_CONSTANT, cv::BORDER_REPLICATE,
                                           cv::BORDER_REFLECT_101};
        const int type = params.size(4, 0);
        // This also keeps the index into kBorders within its three entries. Extra planes are known
        // for the constant type only, as forward fills them with value_.
        if (type > 2 || params.integer(6, 0) || (type != 0 && front_ + behind_ > 0)) {
            throw std::runtime_error("its kind of padding is unknown");
        }
        border_ = kBorders[type];
    }

    std::vector<Shape> outputShapes(const std::vector<Shape>& inputs) const override {
        Shape result = inputs.at(0);
        // The index of the last dimension. {1, 3, 8, 10} with 2 above and below and 1 on either
        // side becomes {1, 3, 12, 12}. The tests on the rank keep the leading 1 from growing: a
        // vector is padded at its two ends only.
        const size_t rank = result.size() - 1;
        result[rank] += left_ + right_;
        if (rank > 1) result[rank - 1] += top_ + bottom_;
        if (rank > 2) result[rank - 2] += front_ + behind_;
        return {result};
    }

    void forward(const std::vector<cv::Mat>& inputs, std::vector<cv::Mat>& outputs) override {
        const cv::Mat &in = inputs[0], &out = outputs[0];
        // A vector has just the leading 1 and its width, so its height is taken as 1.
        const auto height = [](const cv::Mat& blob) {
            return blob.dims > 2 ? blob.size[blob.dims - 2] : 1;
        };
        const auto width = [](const cv::Mat& blob) { return blob.size[blob.dims - 1]; };
        const int planes = static_cast<int>(out.total()) / height(out) / width(out);
        const int inPlanes = static_cast<int>(in.total()) / height(in) / width(in);
        cv::parallel_for_({0, planes}, [&](const cv::Range& range) {
            for (int i = range.start; i < range.end; ++i) {
                // A view of one plane in the output's memory. copyMakeBorder fills it in place,
                // because it already has the size and type of the result.
                cv::Mat to(
                    height(out), width(out), CV_32F,
                    const_cast<float*>(out.ptr<float>()) + int64_t{i} * height(out) * width(out));
                // With one plane before and one behind 3 planes, planes 0 and 4 are filled with
                // the value, and 1 to 3 come from input planes 0 to 2.
                if (i < front_ || i >= front_ + inPlanes) {
                    to.setTo(value_);
                    continue;
                }
                const cv::Mat from(height(in), width(in), CV_32F,
                                   const_cast<float*>(in.ptr<float>()) +
                                       int64_t{i - front_} * height(in) * width(in));
                // Has to match outputShapes, which adds no rows to a vector.
                const bool flat = in.dims <= 2;
                cv::copyMakeBorder(from, to, flat ? 0 : top_, flat ? 0 : bottom_, left_, right_,
                                   border_, cv::Scalar::all(value_));
            }
        });
    }

private:
    int top_, bottom_, left_, right_, front_, behind_;
    float value_;
    int border_;
};

}  // namespace

std::unique_ptr<Layer> makeReshape(const Params& params, WeightFile&) {
    const std::vector<NewSize> sizes = readNewSizes(params);
    // One open size is written as -1; anything below that has no meaning here. At most three
    // dimensions can follow the leading 1.
    if (params.has(11) || params.integer(3, 0) || sizes.empty() || sizes.size() > 3 ||
        std::ranges::any_of(sizes, [](const NewSize& size) { return size.number < -1; })) {
        throw std::runtime_error("it makes a shape that is unknown");
    }
    // The new rank is the number of sizes on the line, whatever rank comes in.
    return reshaping([rank = static_cast<int>(sizes.size())](int) { return rank; },
                     [sizes](const std::vector<Shape>& inputs) {
                         Shape result = {1};
                         int open = -1;
                         for (const NewSize& size : sizes) {
                             if (size.number == -1) open = static_cast<int>(result.size());
                             // An open -1 goes in as 1, so that it doesn't change the product of
                             // the known sizes.
                             result.push_back(std::abs(size.valueFor(inputs)));
                         }
                         const int64_t values = product(inputs.at(0)), known = product(result);
                         // An input of {1, 3, 8, 10} has 240 values. For the sizes 3 and -1 the
                         // known product is 3, so the open one becomes 80. If 7 were known instead
                         // of 3, nothing would be filled in, and the check below would refuse the
                         // shape.
                         if (open > 0 && values % known == 0) {
                             result[open] = static_cast<int>(values / known);
                         }
                         if (product(result) != values) {
                             throw std::runtime_error("a blob has another number of values");
                         }
                         return result;
                     });
}

std::unique_ptr<Layer> makeFlatten(const Params&, WeightFile&) {
    return reshaping([](int) { return 1; },
                     [](const std::vector<Shape>& inputs) {
                         return Shape{1, static_cast<int>(product(inputs.at(0)))};
                     });
}

std::unique_ptr<Layer> makeSqueeze(const Params& params, WeightFile&) {
    // At least 1, as the shape below keeps one dimension even when all are dropped.
    return reshaping([params](int rank) { return std::max(1, rank - countAxes(params)); },
                     [params](const std::vector<Shape>& inputs) {
                         Shape result = inputs.at(0);
                         const auto axes = namedAxes(params, static_cast<int>(result.size()) - 1);
                         // From the back, so that erasing one doesn't move those still to come.
                         // {1, 5, 1, 1} with the flags for width and height loses dimension 3,
                         // then 2, and becomes {1, 5}.
                         for (size_t i = axes.size(); i-- > 0;) {
                             if (result.at(axes[i]) != 1) {
                                 throw std::runtime_error("it drops a dimension with values");
                             }
                             result.erase(result.begin() + axes[i]);
                         }
                         // A blob whose dimensions are all dropped still holds one value and
                         // becomes {1, 1}.
                         if (result.size() == 1) result.push_back(1);
                         return result;
                     });
}

std::unique_ptr<Layer> makeExpandDims(const Params& params, WeightFile&) {
    return reshaping([params](int rank) { return rank + countAxes(params); },
                     [params](const std::vector<Shape>& inputs) {
                         Shape result = inputs.at(0);
                         // The axes are counted in the result and not in the input. For {1, 10}
                         // and one new axis the rank is 2, so axis 0 gives {1, 1, 10} and axis -1
                         // gives {1, 10, 1}.
                         const int rank = static_cast<int>(result.size()) - 1 + countAxes(params);
                         // In ascending order each new dimension lands at its final place, as
                         // later ones go in behind it.
                         for (int axis : namedAxes(params, rank)) {
                             result.insert(result.begin() + axis, 1);
                         }
                         return result;
                     });
}

std::unique_ptr<Layer> makeSlice(const Params& params, WeightFile&) {
    return std::make_unique<Slice>(params);
}

std::unique_ptr<Layer> makeCrop(const Params& params, WeightFile&) {
    return std::make_unique<Crop>(params);
}

std::unique_ptr<Layer> makePadding(const Params& params, WeightFile&) {
    return std::make_unique<Padding>(params);
}

}  // namespace nn
