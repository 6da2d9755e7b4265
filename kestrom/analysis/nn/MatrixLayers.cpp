/*
 * Computes products of matrices with OpenCV's gemm, for two kinds of layer. MatMul multiplies two
 * inputs, channel by channel if they are pictures; Gemm multiplies and adds matrices that are
 * either inputs or constants from the weights. Each works out its output's shape first and later
 * writes into memory of just that shape, so outputShapes and forward have to agree on which input
 * is which and on what is transposed.
 */
#include <stdexcept>

#include "kestrom/analysis/nn/OwnLayers.h"
#include "kestrom/analysis/nn/WeightFile.h"

// Layers that multiply matrices.
namespace nn {
namespace {

// Gives one of gemm's flags or 0, so that several can be joined with "or".
int flag(bool transposed, int which) {
    return transposed ? which : 0;
}

// The i-th matrix of a blob, which repeats its only one.
cv::Mat matrix(const cv::Mat& blob, int i) {
    // Drops the leading 1: a blob of 1 x 10 x 64 becomes 10 x 64, and a vector of 1 x 64 a single
    // row. Reshaping shares the memory.
    if (blob.dims < 4) {
        const int rows = blob.dims == 3 ? blob.size[1] : 1;
        return blob.reshape(1, rows);
    }
    const int rows = blob.size[2], columns = blob.size[3];
    // Channels lie one behind the other, so matrix i starts i * rows * columns floats in. A blob
    // with one channel gives that channel for every i.
    const int64_t at = blob.size[1] == 1 ? 0 : int64_t{i} * rows * columns;
    // Only a header on the blob's memory, so it mustn't outlive the blob. Results are written
    // through it too, hence the cast.
    return {rows, columns, CV_32F, const_cast<float*>(blob.ptr<float>()) + at};
}

// Matrix by matrix; of a picture, each channel is one.
class MatMul : public Layer {
public:
    explicit MatMul(const Params& params) : transposed_(params.integer(0, 0)) {}

    int outputRank(const std::vector<int>& ranks) const override {
        return std::max(ranks.at(0), ranks.at(1));
    }

    std::vector<Shape> outputShapes(const std::vector<Shape>& inputs) const override {
        const Shape &a = inputs.at(0), &b = inputs.at(1);
        if (a.size() < 3 || b.size() < 3) throw std::runtime_error("it expects matrices");
        // The size that has to match a's width. If b is 1 x 4 x 10 x 64 and transposed, inner is
        // 64 and columns 10, so an a of 1 x 4 x 20 x 64 gives 1 x 4 x 20 x 10.
        const int inner = b[b.size() - (transposed_ ? 1 : 2)];
        const int columns = b[b.size() - (transposed_ ? 2 : 1)];
        const int aCount = a.size() == 4 ? a[1] : 1, bCount = b.size() == 4 ? b[1] : 1;
        if (a.back() != inner || (aCount != bCount && aCount != 1 && bCount != 1)) {
            throw std::runtime_error("two matrices don't fit each other");
        }
        Shape result = {1, std::max(aCount, bCount), a[a.size() - 2], columns};
        // For two matrices both counts are 1, so dropping one leading 1 leaves 1 x rows x columns.
        if (a.size() == 3 && b.size() == 3) result.erase(result.begin());
        return {result};
    }

    void forward(const std::vector<cv::Mat>& inputs, std::vector<cv::Mat>& outputs) override {
        const int count = outputs[0].dims == 4 ? outputs[0].size[1] : 1;
        // Each i writes to its own channel of the output, so the threads need no lock.
        cv::parallel_for_({0, count}, [&](const cv::Range& range) {
            for (int i = range.start; i < range.end; ++i) {
                // Has the product's size and type already, so gemm writes into the output's memory
                // instead of allocating a matrix of its own.
                cv::Mat result = matrix(outputs[0], i);
                cv::gemm(matrix(inputs[0], i), matrix(inputs[1], i), 1, cv::noArray(), 0, result,
                         flag(transposed_, cv::GEMM_2_T));
            }
        });
    }

private:
    bool transposed_;
};

// alpha * A * B + beta * C. Each of the three is an input or lies in the weights.
class Gemm : public Layer {
public:
    Gemm(const Params& params, WeightFile& weights)
        : alpha_(params.real(0, 1)),
          beta_(params.real(1, 1)),
          aTransposed_(params.integer(2, 0)),
          bTransposed_(params.integer(3, 0)),
          perRowOfChannel_(params.integer(11, 0)),
          transposed_(params.integer(14, 0)) {
        // These sizes serve only to read constants, which follow each other as A, B and C. A and B
        // are read as stored and transposed in the product.
        const int rows = params.size(7, 0), columns = params.size(8, 0), inner = params.size(9, 0);
        if (params.integer(4, 0)) {
            a_ = weights.tagged(aTransposed_ ? Shape{inner, rows} : Shape{rows, inner});
        }
        if (params.integer(5, 0)) {
            b_ = weights.tagged(bTransposed_ ? Shape{columns, inner} : Shape{inner, columns});
        }
        if (params.integer(6, 0)) {
            cIsInput_ = false;
            switch (params.integer(10, 0)) {
                case -1:
                    // There is no summand at all: c_ stays empty, and as cIsInput_ is false,
                    // forward won't look for one among the inputs.
                    return;
                case 0:
                    c_ = weights.tagged({1, 1});
                    break;
                case 1:
                case 2:
                    c_ = weights.tagged({rows, 1});
                    break;
                case 3:
                    c_ = weights.tagged({rows, columns});
                    break;
                case 4:
                    c_ = weights.tagged({1, columns});
                    break;
                default:
                    throw std::runtime_error("its summand has an unknown shape");
            }
        }
    }

    int outputRank(const std::vector<int>&) const override { return perRowOfChannel_ ? 3 : 2; }

    std::vector<Shape> outputShapes(const std::vector<Shape>& inputs) const override {
        // Counts the inputs used so far. A constant uses none, so if A is constant, B is the first
        // input. The calls for A and B have to keep their order, and forward has to count the same
        // way.
        size_t next = 0;
        const auto sizes = [&](const cv::Mat& constant, bool transposed) {
            Shape shape =
                constant.empty() ? inputs.at(next++) : Shape{constant.rows, constant.cols};
            if (shape.size() < 2) throw std::runtime_error("it expects matrices");
            std::pair<int, int> result = {shape[shape.size() - 2], shape.back()};
            if (transposed) std::swap(result.first, result.second);
            return result;
        };
        const auto [rows, inner] = sizes(a_, aTransposed_);
        const auto [bRows, columns] = sizes(b_, bTransposed_);
        if (inner != bRows) throw std::runtime_error("two matrices don't fit each other");
        const int height = transposed_ ? columns : rows, width = transposed_ ? rows : columns;
        if (perRowOfChannel_) return {{1, height, 1, width}};
        return {{1, height, width}};
    }

    void forward(const std::vector<cv::Mat>& inputs, std::vector<cv::Mat>& outputs) override {
        size_t next = 0;
        const cv::Mat a = a_.empty() ? matrix(inputs.at(next++), 0) : a_;
        const cv::Mat b = b_.empty() ? matrix(inputs.at(next++), 0) : b_;
        cv::Mat c = c_;
        const int rows = aTransposed_ ? a.cols : a.rows, columns = bTransposed_ ? b.rows : b.cols;
        // What follows A and B is the summand. It may be missing, and then c stays empty.
        if (cIsInput_ && next < inputs.size()) {
            c = matrix(inputs[next], 0);
            // A vector arrives as one row. If its length equals the number of rows, it is stood up
            // as a column with one value per row: with 5 rows, 1 x 5 becomes 5 x 1. This holds
            // even when there are 5 columns as well.
            if (inputs[next].dims == 2 && c.cols == rows && c.cols != 1) c = c.reshape(1, rows);
        }
        cv::Mat whole;
        if (!c.empty()) {
            if (rows % c.rows != 0 || columns % c.cols != 0) {
                throw std::runtime_error("its summand doesn't fit");
            }
            // gemm wants a summand of the result's full size. For a result of 3 x 4, a row of 1 x
            // 4 is repeated 3 times downwards, and a single number 3 by 4 times.
            whole = cv::repeat(c, rows / c.rows, columns / c.cols);
        }
        cv::Mat result;
        cv::gemm(a, b, alpha_, whole, beta_, result,
                 flag(aTransposed_, cv::GEMM_1_T) | flag(bTransposed_, cv::GEMM_2_T));
        // Comes after the sum, so the summand has to fit the result as it was before this
        // transposition.
        if (transposed_) result = result.t();
        // Both output shapes, 1 x height x width and 1 x height x 1 x width, reshape to the
        // result's size, so the copy lands in the output's own memory.
        result.copyTo(outputs[0].reshape(1, result.rows));
    }

private:
    float alpha_, beta_;
    bool aTransposed_, bTransposed_;
    bool perRowOfChannel_;  // the rows of the result become the channels of a picture
    bool transposed_;
    bool cIsInput_ = true;  // where there is one
    cv::Mat a_, b_, c_;     // from the weights, or empty
};

}  // namespace

// Reads no weights, but takes the file so that its signature is that of the other makers.
std::unique_ptr<Layer> makeMatMul(const Params& params, WeightFile&) {
    return std::make_unique<MatMul>(params);
}

std::unique_ptr<Layer> makeGemm(const Params& params, WeightFile& weights) {
    return std::make_unique<Gemm>(params, weights);
}

}  // namespace nn
