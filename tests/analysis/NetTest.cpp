/*
 * Checks the network runtime against reference arithmetic in double precision and on small
 * hand-written graphs. Each entry of kCases pairs one layer's text with a function that computes
 * the same result from Blobs; a single test writes the layer and random weights to files, loads
 * and runs them, and compares shape and values. Further tests cover branching graphs, sizes that
 * change between runs, shapes taken from other blobs, layers added by the caller and networks that
 * must be refused. In all of them loadParam comes before loadModel, and both before run.
 */
#include "kestrom/analysis/nn/Net.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <random>

#include "tests/support/ModelFiles.h"
#include "tests/support/TemporaryFile.h"

namespace {

// A blob of up to three dimensions in double precision, to compute with in the plainest way.
struct Blob {
    // Values lie row by row and channel by channel, as in a continuous cv::Mat, so that the
    // results can be compared number by number.
    int channels, height, width;
    std::vector<double> values;

    // The cast makes the product a size_t from the start, and the vector begins with zeros.
    Blob(int c, int h, int w) : channels(c), height(h), width(w), values(size_t(c) * h * w) {}

    // In a blob of 4 x 5 x 6, at(1, 2, 3) is number (1 * 5 + 2) * 6 + 3 = 45. Positions aren't
    // checked here.
    double& at(int c, int y, int x) { return values[(size_t(c) * height + y) * width + x]; }
    double at(int c, int y, int x) const { return const_cast<Blob*>(this)->at(c, y, x); }
    // Zero outside.
    double padded(int c, int y, int x) const {
        // Only rows and columns may lie outside; the channel has to exist.
        return y < 0 || x < 0 || y >= height || x >= width ? 0 : at(c, y, x);
    }

    // Keeps the size. The function is given positions, not values, so it can also read neighbours
    // or other blobs.
    Blob map(const std::function<double(int c, int y, int x)>& value) const {
        return of(channels, height, width, value);
    }
    static Blob of(int channels, int height, int width,
                   const std::function<double(int c, int y, int x)>& value) {
        Blob result(channels, height, width);
        for (int c = 0; c < channels; ++c) {
            for (int y = 0; y < height; ++y) {
                for (int x = 0; x < width; ++x) result.at(c, y, x) = value(c, y, x);
            }
        }
        return result;
    }
};

using Numbers = std::vector<float>;
using Weights = std::vector<Numbers>;

// One layer with all that is needed to run it and to work out its result. The weights reach
// compute as one list, the tagged groups first and then the plain ones, so with one tagged group
// the first plain one is w[1].
struct Case {
    const char* name;
    const char* layer;               // without the inputs
    std::vector<nn::Shape> inputs;   // without the leading 1
    std::vector<int> tagged, plain;  // how many weights of each kind follow, tagged ones first
    std::function<Blob(const std::vector<Blob>&, const Weights&)> compute;
    nn::Shape shape = {};  // of the result, where it isn't a picture
};

using In = const std::vector<Blob>&;

double sigmoid(double x) {
    return 1 / (1 + std::exp(-x));
}

// A square kernel, with weights in the order output, input, row, column.
Blob convolve(const Blob& in, int outputs, int kernel, int stride, int pad, int dilation,
              int groups, const Numbers& weights, const Numbers& bias) {
    // The division drops the part of a step that doesn't fit. With height 5, kernel 3, stride 2
    // and padding 1 it is (5 + 2 - 2 - 1) / 2 + 1 = 3.
    const int size = (in.height + 2 * pad - dilation * (kernel - 1) - 1) / stride + 1;
    const int width = (in.width + 2 * pad - dilation * (kernel - 1) - 1) / stride + 1;
    // Each output sees only the inputs of its own group, so the weights hold this many kernels for
    // each output.
    const int ins = in.channels / groups;
    return Blob::of(outputs, size, width, [&](int c, int y, int x) {
        double sum = bias.empty() ? 0 : bias[c];
        for (int i = 0; i < ins; ++i) {
            for (int ky = 0; ky < kernel; ++ky) {
                for (int kx = 0; kx < kernel; ++kx) {
                    // c / (outputs / groups) is the group of the output. With 4 outputs, 2 groups
                    // and 2 inputs in each, output 3 is in group 1 and reads inputs 2 and 3.
                    // Places in the padding add nothing, because padded gives zero there.
                    sum += double(weights[((c * ins + i) * kernel + ky) * kernel + kx]) *
                           in.padded(c / (outputs / groups) * ins + i,
                                     y * stride - pad + ky * dilation,
                                     x * stride - pad + kx * dilation);
                }
            }
        }
        return sum;
    });
}

// The caller gives the output size, because layers differ in whether a last, incomplete window
// counts. Each window has to touch the picture, since the mean divides by the number of values
// found.
Blob pool(const Blob& in, int outHeight, int outWidth, int kernel, int stride, int pad, bool max) {
    return Blob::of(in.channels, outHeight, outWidth, [&](int c, int y, int x) {
        double sum = 0, most = -1e9;
        int count = 0;
        for (int row = y * stride - pad; row < y * stride - pad + kernel; ++row) {
            for (int column = x * stride - pad; column < x * stride - pad + kernel; ++column) {
                // Skips the padding, so that it enters neither the maximum nor the count of the
                // mean.
                if (row < 0 || column < 0 || row >= in.height || column >= in.width) continue;
                sum += in.at(c, row, column);
                most = std::max(most, in.at(c, row, column));
                ++count;
            }
        }
        return max ? most : sum / count;
    });
}

Blob resize(const Blob& in, int height, int width, bool corners) {
    const auto place = [&](int i, int from, int to) {
        // With corners, the first and last pixels of both sizes coincide, which needs a target of
        // at least 2. Otherwise pixel centres are matched: from 5 to 7 pixels, place 3 maps to 3.5
        // * 5 / 7 - 0.5 = 2.
        const double at = corners ? i * (from - 1.0) / (to - 1) : (i + 0.5) * from / to - 0.5;
        // Matching centres can leave the picture: place 0 of 7 from 5 pixels gives about -0.14 and
        // is moved to 0. It also means that int() below rounds down.
        return std::clamp(at, 0.0, from - 1.0);
    };
    return Blob::of(in.channels, height, width, [&](int c, int y, int x) {
        const double down = place(y, in.height, height), right = place(x, in.width, width);
        const int top = int(down), left = int(right);
        // At the last row or column the neighbour is the pixel itself, which avoids a read
        // outside.
        const int bottom = std::min(top + 1, in.height - 1), end = std::min(left + 1, in.width - 1);
        const double v = down - top, u = right - left;
        return (in.at(c, top, left) * (1 - u) + in.at(c, top, end) * u) * (1 - v) +
               (in.at(c, bottom, left) * (1 - u) + in.at(c, bottom, end) * u) * v;
    });
}

// Multiplies matrix by matrix, one for each channel. Plainly, the width of a must equal the height
// of b; transposed, it must equal the width of b, whose rows then act as columns.
Blob multiply(const Blob& a, const Blob& b, bool transposed) {
    return Blob::of(a.channels, a.height, transposed ? b.height : b.width,
                    [&](int c, int y, int x) {
                        double sum = 0;
                        for (int i = 0; i < a.width; ++i) {
                            sum += a.at(c, y, i) * (transposed ? b.at(c, x, i) : b.at(c, i, x));
                        }
                        return sum;
                    });
}

template <typename Value>
std::function<Blob(In, const Weights&)> each(Value value) {
    // Captures value by copy, because the returned function is kept in kCases long after each has
    // returned.
    return [value](In in, const Weights&) {
        return in[0].map([&](int c, int y, int x) { return double(value(in[0].at(c, y, x))); });
    };
}

// Folds the rows of each channel into one. The channels become the rows of the result, as they do
// when the dimension is dropped. It starts from row 0, so it needs no neutral element and serves
// sums and maxima alike, but there must be a row.
Blob reduce(const Blob& in, const std::function<double(double, double)>& add) {
    return Blob::of(1, in.channels, in.width, [&](int, int c, int x) {
        double total = in.at(c, 0, x);
        for (int y = 1; y < in.height; ++y) total = add(total, in.at(c, y, x));
        return total;
    });
}

// Three different sizes, so that a layer which mixes up its dimensions gives a wrong shape or
// wrong values.
const nn::Shape kPicture = {4, 5, 6};

// Each layer text is a type followed by key=value pairs. A key of -23300 - n gives parameter n as
// a list led by its length: -23301=2,0.5,-2.0 is parameter 1 with two numbers. The weight counts
// must agree with the text, as in the first case, where 3 outputs * 4 inputs * 3 * 3 are 108.
const Case kCases[] = {
    {"convolution with stride, padding and ReLU",
     "Convolution 0=3 1=3 3=2 4=1 5=1 6=108 9=1",
     {kPicture},
     {108},
     {3},
     [](In in, const Weights& w) {
         const Blob sums = convolve(in[0], 3, 3, 2, 1, 1, 1, w[0], w[1]);
         return sums.map([&](int c, int y, int x) { return std::max(0.0, sums.at(c, y, x)); });
     }},
    {"dilated convolution, padded on two sides only",
     "Convolution 0=2 1=2 2=2 4=2 14=2 15=0 16=0 6=32",
     {kPicture},
     {32},
     {},
     [](In in, const Weights& w) {
         // Padding by 2 on all sides gives 7 x 8. Its first 5 rows and 6 columns use only the
         // padding above and on the left, which is what the layer asks for.
         const Blob all = convolve(in[0], 2, 2, 1, 2, 2, 1, w[0], {});
         return Blob::of(2, 5, 6, [&](int c, int y, int x) { return all.at(c, y, x); });
     }},
    {"convolution, padded to keep the size",
     "Convolution 0=1 1=3 3=2 4=-233 6=36",
     {kPicture},
     {36},
     {},
     [](In in, const Weights& w) {
         // One row on both sides, one column on the right.
         const Blob all = convolve(in[0], 1, 3, 1, 1, 1, 1, w[0], {});
         // Picks every second place of a convolution with stride 1. Row 2 * y starts its window
         // one row earlier, while column 2 * x + 1 starts exactly at 2 * x, so the last window,
         // from column 4, reaches one past the right edge.
         return Blob::of(1, 3, 3, [&](int, int y, int x) { return all.at(0, 2 * y, 2 * x + 1); });
     }},
    {"largest of each window, padded to keep the size",
     "Pooling 0=0 1=3 2=2 5=2",
     {kPicture},
     {},
     {},
     [](In in, const Weights&) {
         const Blob all = pool(in[0], 5, 6, 3, 1, 1, true);
         // The same choice of places as in the convolution that keeps its size, since windows are
         // laid out alike.
         return Blob::of(4, 3, 3, [&](int c, int y, int x) { return all.at(c, 2 * y, 2 * x + 1); });
     }},
    {"depthwise convolution",
     "ConvolutionDepthWise 0=4 1=3 4=1 6=36 7=4",
     {kPicture},
     {36},
     {},
     [](In in, const Weights& w) { return convolve(in[0], 4, 3, 1, 1, 1, 4, w[0], {}); }},
    {"convolution in groups, leaky",
     "ConvolutionDepthWise 0=4 1=1 6=8 7=2 9=2 -23310=1,0.1",
     {kPicture},
     {8},
     {},
     [](In in, const Weights& w) {
         const Blob sums = convolve(in[0], 4, 1, 1, 0, 1, 2, w[0], {});
         return sums.map([&](int c, int y, int x) {
             // The slope is a float, 0.1f, because a double 0.1 would differ slightly from the
             // number that a float can hold.
             return sums.at(c, y, x) * (sums.at(c, y, x) < 0 ? 0.1f : 1);
         });
     }},
    {"convolution of a vector",
     "Convolution 0=3 1=1 5=1 6=12",
     {{4}},
     {12},
     {3},
     [](In in, const Weights& w) {
         // The four numbers of the vector act as channels of a single pixel. In a Blob they lie
         // along the width, hence the index in the last place.
         return Blob::of(1, 1, 3, [&](int, int, int o) {
             double sum = w[1][o];
             for (int i = 0; i < 4; ++i) sum += in[0].at(0, 0, i) * w[0][o * 4 + i];
             return sum;
         });
     },
     {3}},
    {"deconvolution",
     "Deconvolution 0=2 1=4 3=2 4=1 5=1 6=128",
     {kPicture},
     {128},
     {2},
     [](In in, const Weights& w) {
         // Starts from the bias and then adds to it, because each input is spread over a window
         // instead of gathered from one. The height is (5 - 1) * 2 + 4 - 2 = 10 and the width (6 -
         // 1) * 2 + 4 - 2 = 12.
         Blob out = Blob::of(2, 10, 12, [&](int c, int, int) { return double(w[1][c]); });
         for (int i = 0; i < 4; ++i) {
             for (int y = 0; y < 5; ++y) {
                 for (int x = 0; x < 6; ++x) {
                     // One counter runs over 2 outputs and 4 x 4 places of the kernel. For k = 22
                     // the output is 22 / 16 = 1, the kernel row 22 / 4 % 4 = 1 and its column 22
                     // % 4 = 2.
                     for (int k = 0; k < 32; ++k) {
                         const int c = k / 16, row = y * 2 - 1 + k / 4 % 4,
                                   column = x * 2 - 1 + k % 4;
                         // The padding of a deconvolution cuts away what falls outside.
                         if (row < 0 || column < 0 || row >= 10 || column >= 12) continue;
                         out.at(c, row, column) +=
                             in[0].at(i, y, x) * w[0][(c * 4 + i) * 16 + k % 16];
                     }
                 }
             }
         }
         return out;
     }},
    {"inner product of a picture",
     "InnerProduct 0=3 1=1 2=360",
     {kPicture},
     {360},
     {3},
     [](In in, const Weights& w) {
         return Blob::of(1, 1, 3, [&](int, int, int o) {
             double sum = w[1][o];
             // Takes the picture as one row of 4 * 5 * 6 = 120 numbers, so each output has 120
             // weights of its own.
             for (int i = 0; i < 120; ++i) sum += in[0].values[i] * w[0][o * 120 + i];
             return sum;
         });
     },
     {3}},
    {"inner product row by row",
     "InnerProduct 0=3 1=0 2=18",
     {{5, 6}},
     {18},
     {},
     [](In in, const Weights& w) {
         // Each row of factors holds the 6 weights of one output. Multiplying by the transposed
         // matrix therefore turns 5 rows of 6 into 5 rows of 3.
         Blob factors(1, 3, 6);
         factors.values.assign(w[0].begin(), w[0].end());
         return multiply(in[0], factors, true);
     },
     {5, 3}},
    {"largest of each window, also of the last part",
     "Pooling 0=0 1=2 2=2",
     {kPicture},
     {},
     {},
     [](In in, const Weights&) { return pool(in[0], 3, 3, 2, 2, 0, true); }},
    {"mean of each window without its padding",
     "Pooling 0=1 1=3 2=2 3=1 5=1",
     {kPicture},
     {},
     {},
     [](In in, const Weights&) { return pool(in[0], 3, 3, 3, 2, 1, false); }},
    {"mean of each channel",
     "Pooling 0=1 4=1",
     {{4, 5, 5}},
     {},
     {},
     [](In in, const Weights&) { return pool(in[0], 1, 1, 5, 1, 0, false); },
     {4}},
    {"pooling to a size",
     "Pooling 0=1 7=1 8=3 18=1",
     {{4, 2, 6}},
     {},
     {},
     [](In in, const Weights&) {
         return Blob::of(4, 1, 3, [&](int c, int, int x) {
             // Two rows and six columns become one by three, so each result is the mean of a 2 x 2
             // window without overlap.
             return (in[0].at(c, 0, 2 * x) + in[0].at(c, 0, 2 * x + 1) + in[0].at(c, 1, 2 * x) +
                     in[0].at(c, 1, 2 * x + 1)) /
                    4;
         });
     }},
    {"batch norm",
     "BatchNorm 0=4 1=0.5",
     {kPicture},
     {},
     {4, 4, -4, 4},
     [](In in, const Weights& w) {
         return in[0].map([&](int c, int y, int x) {
             // The plain weights are factor, mean, variance and offset, in this order. The
             // variance is drawn positive by the count of -4, and 0.5 is added before the root.
             return w[0][c] * (in[0].at(c, y, x) - w[1][c]) / std::sqrt(w[2][c] + 0.5) + w[3][c];
         });
     }},
    {"instance norm",
     "InstanceNorm 0=4 1=0.1",
     {kPicture},
     {},
     {4, 4},
     [](In in, const Weights& w) {
         return in[0].map([&](int c, int y, int x) {
             double sum = 0, squares = 0;
             // A channel has 5 * 6 = 30 values. The variance is the mean of the squares less the
             // square of the mean, divided by the full count and not by one less.
             for (int i = 0; i < 30; ++i) {
                 sum += in[0].values[c * 30 + i];
                 squares += std::pow(in[0].values[c * 30 + i], 2);
             }
             const double mean = sum / 30;
             return w[0][c] * (in[0].at(c, y, x) - mean) /
                        std::sqrt(squares / 30 - mean * mean + 0.1) +
                    w[1][c];
         });
     }},
    {"scale",
     "Scale 0=4 1=1",
     {kPicture},
     {},
     {4, 4},
     [](In in, const Weights& w) {
         return in[0].map(
             [&](int c, int y, int x) { return in[0].at(c, y, x) * w[0][c] + w[1][c]; });
     }},
    {"scale by an input",
     "Scale 0=-233",
     {kPicture, {4}},
     {},
     {},
     [](In in, const Weights&) {
         // The factors come from the second input, one for each channel, where the case before
         // reads them from the file.
         return in[0].map([&](int c, int y, int x) { return in[0].at(c, y, x) * in[1].values[c]; });
     }},
    {"ReLU", "ReLU 0=0.25", {kPicture}, {}, {}, each([](double x) { return x < 0 ? x / 4 : x; })},
    {"PReLU",
     "PReLU 0=4",
     {kPicture},
     {},
     {4},
     [](In in, const Weights& w) {
         return in[0].map([&](int c, int y, int x) {
             return in[0].at(c, y, x) * (in[0].at(c, y, x) < 0 ? w[0][c] : 1);
         });
     }},
    {"swish", "Swish", {kPicture}, {}, {}, each([](double x) { return x * sigmoid(x); })},
    {"sigmoid", "Sigmoid", {kPicture}, {}, {}, each(sigmoid)},
    {"hard swish", "HardSwish", {kPicture}, {}, {}, each([](double x) {
         return x * std::clamp(0.2 * x + 0.5, 0.0, 1.0);
     })},
    {"hard swish with usual numbers",
     "HardSwish 0=0.16666667",
     {kPicture},
     {},
     {},
     each([](double x) { return x * std::clamp(x / 6 + 0.5, 0.0, 1.0); })},
    {"clip", "Clip 0=-0.5 1=0.75", {kPicture}, {}, {}, each([](double x) {
         return std::clamp(x, -0.5, 0.75);
     })},
    {"difference",
     "BinaryOp 0=1",
     {kPicture, kPicture},
     {},
     {},
     [](In in, const Weights&) {
         return in[0].map(
             [&](int c, int y, int x) { return in[0].at(c, y, x) - in[1].at(c, y, x); });
     }},
    {"product with a vector over the columns",
     "BinaryOp 0=2",
     {{6}, kPicture},
     {},
     {},
     [](In in, const Weights&) {
         // The vector comes first, yet the result takes the shape of the picture. Its 6 numbers
         // are matched with the last dimension.
         return in[1].map([&](int c, int y, int x) { return in[1].at(c, y, x) * in[0].values[x]; });
     }},
    {"larger of a value and its channel's",
     "BinaryOp 0=4",
     {kPicture, {4, 1, 1}},
     {},
     {},
     [](In in, const Weights&) {
         // With shape 4 x 1 x 1 the second input is stretched over rows and columns, so each
         // channel has one number to compare with.
         return in[0].map(
             [&](int c, int y, int x) { return std::max(in[0].at(c, y, x), in[1].values[c]); });
     }},
    {"number minus value", "BinaryOp 0=7 1=1 2=3", {kPicture}, {}, {}, each([](double x) {
         // The number stands on the left, so the order of the two sides matters here.
         return 3 - x;
     })},
    {"square", "UnaryOp 0=4", {kPicture}, {}, {}, each([](double x) { return x * x; })},
    {"tanh", "UnaryOp 0=16", {kPicture}, {}, {}, each([](double x) { return std::tanh(x); })},
    {"weighted sum",
     "Eltwise 0=1 -23301=2,0.5,-2.0",
     {kPicture, kPicture},
     {},
     {},
     [](In in, const Weights&) {
         return in[0].map(
             [&](int c, int y, int x) { return 0.5 * in[0].at(c, y, x) - 2 * in[1].at(c, y, x); });
     }},
    {"sum over the rows",
     "Reduction 0=0 1=0 2=0.5 -23303=1,1 5=1",
     {kPicture},
     {},
     {},
     [](In in, const Weights&) {
         const Blob sums = reduce(in[0], std::plus<>());
         // The sum over 5 rows is multiplied by the 0.5 of parameter 2.
         return sums.map([&](int c, int y, int x) { return sums.at(c, y, x) / 2; });
     },
     {4, 6}},
    {"largest of each row, kept as a dimension",
     "Reduction 0=4 1=0 -23303=1,-2 4=1 5=1",
     {kPicture},
     {},
     {},
     [](In in, const Weights&) {
         // Dimension -2 counts from the end and means the rows. Keeping it changes only the shape,
         // 4 x 1 x 6 instead of 4 x 6; the order of the values is the same.
         return reduce(in[0], [](double a, double b) { return std::max(a, b); });
     },
     {4, 1, 6}},
    {"squeeze",
     "Squeeze -23303=1,0",
     {{1, 5, 6}},
     {},
     {},
     each([](double x) { return x; }),
     {5, 6}},
    {"new dimension",
     "ExpandDims -23303=1,-1",
     {{5, 6}},
     {},
     {},
     each([](double x) { return x; }),
     {5, 6, 1}},
    {"reshape", "Reshape 0=0 1=-1", {kPicture}, {}, {}, each([](double x) { return x; }), {20, 6}},
    {"flatten", "Flatten", {kPicture}, {}, {}, each([](double x) { return x; }), {120}},
    {"rows, channels, columns",
     "Permute 0=4",
     {kPicture},
     {},
     {},
     [](In in, const Weights&) {
         // The lambda names its arguments by what they mean in the input: the columns become
         // channels, the channels rows and the rows columns.
         return Blob::of(6, 4, 5, [&](int x, int c, int y) { return in[0].at(c, y, x); });
     }},
    {"transposed",
     "Permute 0=1",
     {{5, 6}},
     {},
     {},
     [](In in, const Weights&) {
         return Blob::of(1, 6, 5, [&](int, int x, int y) { return in[0].at(0, y, x); });
     },
     {6, 5}},
    {"softmax along the rows",
     "Softmax 0=1 1=1",
     {kPicture},
     {},
     {},
     [](In in, const Weights&) {
         return in[0].map([&](int c, int y, int x) {
             // The sum runs down the rows, so the results of each column add up to 1 within a
             // channel.
             double sum = 0;
             for (int i = 0; i < 5; ++i) sum += std::exp(in[0].at(c, i, x));
             return std::exp(in[0].at(c, y, x)) / sum;
         });
     }},
    {"concat",
     "Concat 0=0",
     {kPicture, {1, 5, 6}},
     {},
     {},
     [](In in, const Weights&) {
         return Blob::of(5, 5, 6, [&](int c, int y, int x) {
             // Channels 0 to 3 come from the first input and channel 4 from the second, which has
             // only one.
             return c < 4 ? in[0].at(c, y, x) : in[1].at(0, y, x);
         });
     }},
    {"crop with positions",
     "Crop -23309=2,1,-3 -23310=2,3,-1 -23311=2,0,2",
     {kPicture},
     {},
     {},
     [](In in, const Weights&) {
         // Ends are exclusive and negative numbers count from the end. Channels go from 1 to 3,
         // and columns from 6 - 3 = 3 to 6 - 1 = 5, which leaves two of each.
         return Blob::of(2, 5, 2, [&](int c, int y, int x) { return in[0].at(c + 1, y, x + 3); });
     }},
    {"crop with sizes",
     "Crop 0=1 1=2 2=0 3=4 4=-233 5=-233 8=1",
     {kPicture},
     {},
     {},
     [](In in, const Weights&) {
         // The crop skips one column and two rows. A size of -233 takes what is left: 5 - 2 = 3
         // rows, and 4 - 1 = 3 channels, since parameter 8 takes one off the end.
         return Blob::of(3, 3, 4, [&](int c, int y, int x) { return in[0].at(c, y + 2, x + 1); });
     }},
    {"crop to another's size",
     "Crop 0=2",
     {kPicture, {4, 2, 3}},
     {},
     {},
     [](In in, const Weights&) {
         // Only the size of the second input counts. Its values aren't used.
         return Blob::of(4, 2, 3, [&](int c, int y, int x) { return in[0].at(c, y, x + 2); });
     }},
    {"padding with a number",
     "Padding 0=1 3=2 5=1.5 7=1",
     {kPicture},
     {},
     {},
     [](In in, const Weights&) {
         return Blob::of(5, 6, 8, [&](int c, int y, int x) {
             // One channel in front, one row above and two columns on the right are filled, so 4 x
             // 5 x 6 grows to 5 x 6 x 8.
             return c < 1 || y < 1 || x > 5 ? 1.5 : in[0].at(c - 1, y - 1, x);
         });
     }},
    {"padding with a mirror",
     "Padding 2=2 4=2",
     {kPicture},
     {},
     {},
     [](In in, const Weights&) {
         return Blob::of(4, 5, 8,
                         [&](int c, int y, int x) { return in[0].at(c, y, std::abs(x - 2)); });
     }},
    {"matrix product",
     "MatMul",
     {{2, 3, 4}, {2, 4, 5}},
     {},
     {},
     [](In in, const Weights&) { return multiply(in[0], in[1], false); }},
    {"matrix product, transposed",
     "MatMul 0=1",
     {{3, 4}, {5, 4}},
     {},
     {},
     [](In in, const Weights&) { return multiply(in[0], in[1], true); },
     {3, 5}},
    {"general product with stored matrices",
     "Gemm 0=0.5 1=2 2=0 3=1 4=0 5=1 6=1 7=0 8=5 9=4 10=4",
     {{3, 4}},
     {20, 5},
     {},
     [](In in, const Weights& w) {
         // The stored matrix is 5 x 4 and is used transposed, so 3 x 4 becomes 3 x 5. The five
         // further numbers are added to each row, scaled by 2, while the product is scaled by 0.5.
         Blob factors(1, 5, 4);
         factors.values.assign(w[0].begin(), w[0].end());
         const Blob products = multiply(in[0], factors, true);
         return products.map(
             [&](int, int y, int x) { return 0.5 * products.at(0, y, x) + 2 * w[1][x]; });
     },
     {3, 5}},
    {"nearest pixel, twice the size",
     "Interp 0=1 1=2 2=2",
     {kPicture},
     {},
     {},
     [](In in, const Weights&) {
         return Blob::of(4, 10, 12, [&](int c, int y, int x) { return in[0].at(c, y / 2, x / 2); });
     }},
    {"bilinear to a size",
     "Interp 0=2 3=7 4=3",
     {kPicture},
     {},
     {},
     [](In in, const Weights&) { return resize(in[0], 7, 3, false); }},
    {"bilinear from corner to corner",
     "Interp 0=2 1=1.6 2=2 6=1",
     {kPicture},
     {},
     {},
     [](In in, const Weights&) { return resize(in[0], 8, 12, true); }},
    {"pixel shuffle",
     "PixelShuffle 0=2",
     {{8, 2, 3}},
     {},
     {},
     [](In in, const Weights&) {
         return Blob::of(2, 4, 6, [&](int c, int y, int x) {
             // Each output channel is woven from four input channels, one for each place in a 2 x
             // 2 square. Output (1, 3, 2) reads channel 1 * 4 + 1 * 2 + 0 = 6 at row 1, column 1.
             return in[0].at(c * 4 + y % 2 * 2 + x % 2, y / 2, x / 2);
         });
     }},
    {"stored numbers",
     "MemoryData 0=6 1=5",
     {},
     {},
     {30},
     [](In, const Weights& w) {
         return Blob::of(1, 5, 6, [&](int, int y, int x) { return double(w[0][y * 6 + x]); });
     },
     {5, 6}},
};

// Numbers between -2 and 2 that half floats hold exactly.
Numbers randomNumbers(size_t count) {
    // Shared by all calls, so the numbers of a case depend on the cases before it. Inserting or
    // moving one changes the numbers of those that follow.
    static std::mt19937 random(1);
    Numbers result(count);
    // Steps of 1/256 from 0 / 256 - 2 = -2 to 1024 / 256 - 2 = 2. Because half floats hold them
    // exactly, one expected result serves both kinds of weights.
    for (float& number : result) number = static_cast<float>(random() % 1025) / 256 - 2;
    return result;
}

// Each word brings its own blank in front, so that the result can be appended directly: " in0 in1"
// for two, and nothing for none.
std::string words(const std::string& first, size_t count) {
    std::string result;
    for (size_t i = 0; i < count; ++i) result += " " + first + std::to_string(i);
    return result;
}

// Writes the files and loads them into a new net, first the layers and then their weights.
// Failures are only recorded, so a net comes back even then, and the caller's run has to be
// checked as well.
std::unique_ptr<nn::Net> load(const ModelFiles& files) {
    const std::string path = temporaryFile("net");
    files.save(path);
    auto net = std::make_unique<nn::Net>();
    EXPECT_TRUE(net->loadParam(path + ".param")) << net->error();
    EXPECT_TRUE(net->loadModel(path + ".bin")) << net->error();
    return net;
}

TEST(NetTest, ComputesEachLayerLikePlainArithmetic) {
    for (const Case& test : kCases) {
        for (bool halves : {false, true}) {
            SCOPED_TRACE(std::string(test.name) + (halves ? ", half floats" : ""));
            ModelFiles files(halves);
            std::map<std::string, cv::Mat> inputs;
            std::vector<Blob> blobs;
            for (size_t i = 0; i < test.inputs.size(); ++i) {
                nn::Shape shape = test.inputs[i];
                // Tells an input how many dimensions it has, indexed by the count without the
                // leading 1. A shape in kCases can therefore have three dimensions at most.
                static constexpr const char* kSizes[] = {"", " 0=1", " 0=1 1=1", ""};
                files.layer("Input i" + std::to_string(i) + " 0 1 in" + std::to_string(i) +
                            kSizes[shape.size()]);
                // Done after the lookup in kSizes, which counts without this 1.
                shape.insert(shape.begin(), 1);
                cv::Mat blob(shape, CV_32F);
                const Numbers values = randomNumbers(blob.total());
                std::copy(values.begin(), values.end(), blob.ptr<float>());
                inputs["in" + std::to_string(i)] = blob;
                while (shape.size() < 4) shape.insert(shape.begin(), 1);
                // The net's input keeps its own number of dimensions, while the shape for the Blob
                // is filled up with ones in front. A vector of 4 becomes 1 x 1 x 1 x 4 and so lies
                // along the width.
                blobs.emplace_back(shape[1], shape[2], shape[3])
                    .values.assign(values.begin(), values.end());
            }
            // A net for a layer without inputs gets an input that nobody reads.
            if (inputs.empty()) files.layer("Input i 0 1 unused");
            std::istringstream line(test.layer);
            std::string type, parameters;
            line >> type;
            // What remains of the line keeps its leading blank, so it can follow the name of the
            // output below. A layer without parameters leaves it empty.
            std::getline(line, parameters);
            // Gives lines such as "Scale tested 2 1 in0 in1 out 0=-233": type, name, the numbers
            // of inputs and outputs, their blobs and the parameters.
            files.layer(type + " tested " + std::to_string(inputs.size()) + " 1" +
                        words("in", inputs.size()) + " out" + parameters);
            Weights weights;
            // Weights are written in the order in which compute gets them; the order of these two
            // loops is part of what each case relies on.
            for (int count : test.tagged) files.tagged(weights.emplace_back(randomNumbers(count)));
            for (int count : test.plain) {  // a negative count asks for positive numbers
                Numbers& numbers = weights.emplace_back(randomNumbers(std::abs(count)));
                // Positive numbers are for variances, of which a root is taken. The change is made
                // before writing, so that the file and the expected result agree.
                for (float& number : numbers) number = count < 0 ? std::abs(number) : number;
                files.plain(numbers);
            }
            const auto net = load(files);
            // Added only now, because the line of the tested layer above takes the number and
            // names of its inputs from this map.
            if (inputs.empty()) inputs["unused"] = cv::Mat({1, 1, 1, 1}, CV_32F, cv::Scalar(0));
            std::vector<cv::Mat> outputs;
            ASSERT_TRUE(net->run(inputs, {"out"}, outputs)) << net->error();

            const Blob expected = test.compute(blobs, weights);
            nn::Shape shape = test.shape;
            // Most cases give a picture, whose shape the Blob knows. A Blob can't tell a vector
            // from a picture with sizes of 1, so the others state theirs.
            if (shape.empty()) shape = {expected.channels, expected.height, expected.width};
            shape.insert(shape.begin(), 1);
            EXPECT_EQ(nn::shapeOf(outputs[0]), shape);
            // Stops here if the sizes differ, because the loop reads both sides by the same index.
            ASSERT_EQ(outputs[0].total(), expected.values.size());
            double largest = 0;
            for (size_t i = 0; i < expected.values.size(); ++i) {
                largest =
                    std::max(largest, std::abs(outputs[0].ptr<float>()[i] - expected.values[i]));
            }
            // The net computes in floats and the reference in doubles, so small differences are
            // allowed. Only the largest is reported, not one for each value.
            EXPECT_LT(largest, 2e-4);
        }
    }
}

cv::Mat picture(int channels, int height, int width, float value) {
    // All values are equal, so that results can be worked out by hand and read at a single place.
    return {std::vector<int>{1, channels, height, width}, CV_32F, cv::Scalar(value)};
}

// Two inputs, blobs that several layers read, a layer with several outputs, sizes that change.
TEST(NetTest, FollowsBlobsThroughTheNetwork) {
    // With a = 2 and b = 5, sum is 7 in both channels. Slice makes first and second of it, one
    // channel each, and minus is -7. Then all holds the two channels of a1, one of 7 and one of
    // -7.
    const auto net = load(ModelFiles()
                              .layer("Input a 0 1 a 0=0 1=0 2=2")
                              .layer("Input b 0 1 b")
                              .layer("Split s 1 3 a a0 a1 a2")
                              .layer("BinaryOp sum 2 1 a0 b sum 0=0")
                              .layer("Slice cut 1 2 sum first second -23300=2,-233,-233 1=0")
                              .layer("UnaryOp minus 1 1 second minus 0=1")
                              .layer("Concat all 3 1 a1 first minus all 0=0"));
    ASSERT_EQ(net->inputs().size(), 2u);
    // The input fixes its 2 channels and leaves height and width open as 0, which allows the
    // different sizes below.
    EXPECT_EQ(net->inputs()[0].shape, nn::Shape({2, 0, 0}));
    // Blobs that no layer reads count as outputs: a2 is a copy left over, and all is the end of
    // the graph.
    EXPECT_EQ(net->outputs(), std::vector<std::string>({"a2", "all"}));
    // Grows and then shrinks again on the same net, so that memory of an earlier size may not show
    // in a later result.
    for (int size : {3, 8, 3}) {
        std::vector<cv::Mat> outputs;
        // Asks for second as well, which another layer reads, and in an order other than that of
        // the graph.
        ASSERT_TRUE(net->run({{"a", picture(2, size, size, 2)}, {"b", picture(2, size, size, 5)}},
                             {"all", "second", "a2"}, outputs))
            << net->error();
        ASSERT_EQ(nn::shapeOf(outputs[0]), nn::Shape({1, 4, size, size}));
        for (int i = 0; i < 4; ++i) {
            EXPECT_EQ(outputs[0].ptr<float>(0, i)[0], std::vector<float>({2, 2, 7, -7})[i]);
        }
        EXPECT_EQ(outputs[1].ptr<float>()[0], 7);
        EXPECT_EQ(outputs[2].ptr<float>()[0], 2);
    }
}

// As in an attention block: the picture becomes a list of places, and gets its own shape back.
TEST(NetTest, TakesAShapeFromAnotherBlob) {
    // In parameter 6, 1w is the width of input 1, the inputs being counted from 0, and sizes go
    // from width to channels. The text "1w,1h,2" thus gives the shape of a1 back, and "-1,1c"
    // makes as many rows as a3 has channels, with the rest as width.
    const auto net = load(ModelFiles()
                              .layer("Input a 0 1 a")
                              .layer("Split s 1 4 a a0 a1 a2 a3")
                              .layer("Reshape places 1 1 a0 places 0=-1 1=2")
                              .layer("UnaryOp minus 1 1 places minus 0=1")
                              .layer("Reshape back 2 1 minus a1 back 6=\"1w,1h,2\"")
                              .layer("Reshape rows 2 1 a2 a3 rows 6=\"-1,1c\""));
    // Height and width differ, and once each is the larger, so that exchanging them can't go
    // unnoticed.
    for (const auto& [height, width] : {std::pair(3, 5), {6, 4}}) {
        cv::Mat input = picture(2, height, width, 0);
        // Random values show whether places were mixed up, which a picture of equal values would
        // hide.
        cv::randu(input, -1, 1);
        std::vector<cv::Mat> outputs;
        ASSERT_TRUE(net->run({{"a", input}}, {"back", "rows"}, outputs)) << net->error();
        ASSERT_EQ(nn::shapeOf(outputs[0]), nn::shapeOf(input));
        // The way there and back only changes signs, so output and input cancel out exactly.
        EXPECT_EQ(cv::norm(outputs[0] + input), 0);
        EXPECT_EQ(nn::shapeOf(outputs[1]), nn::Shape({1, 2, height * width}));
    }
}

// Its first output is twice the input, its second a single number of the file.
class Doubling : public nn::Layer {
public:
    explicit Doubling(float number) : number_(number) {}
    std::vector<nn::Shape> outputShapes(const std::vector<nn::Shape>& inputs) const override {
        // Both shapes carry the leading 1, also that of the single number.
        return {inputs[0], {1, 1, 1, 1}};
    }
    void forward(const std::vector<cv::Mat>& inputs, std::vector<cv::Mat>& outputs) override {
        inputs[0].convertTo(outputs[0], CV_32F, 2);
        // Written without allocating anything, which relies on the outputs being ready in the
        // shapes given by outputShapes.
        outputs[1].ptr<float>()[0] = number_;
    }

private:
    float number_;
};

TEST(NetTest, RunsLayersOfTheCaller) {
    const std::string path = temporaryFile("own");
    ModelFiles()
        .layer("Input a 0 1 a")
        .layer("my.Doubling d 1 2 a twice number 0=0.5")
        .layer("ReLU r 1 1 twice out")
        .save(path);
    nn::Net net;
    // The type isn't registered yet, so the file is refused. The same net must still be usable
    // after that, as it is loaded again below.
    EXPECT_FALSE(net.loadParam(path + ".param"));
    // Called with the parameters of the line, here 0=0.5. The weight file has no name because this
    // layer reads nothing from it.
    net.registerLayer("my.Doubling", [](const nn::Params& params, nn::WeightFile&) {
        return std::make_unique<Doubling>(params.real(0, 0));
    });
    ASSERT_TRUE(net.loadParam(path + ".param")) << net.error();
    ASSERT_TRUE(net.loadModel(path + ".bin")) << net.error();
    std::vector<cv::Mat> outputs;
    ASSERT_TRUE(net.run({{"a", picture(3, 4, 4, 4)}}, {"out", "number"}, outputs)) << net.error();
    // The last of 3 * 4 * 4 = 48 values: 4 is doubled to 8, and ReLU leaves it as it is.
    EXPECT_EQ(outputs[0].ptr<float>()[47], 8);
    EXPECT_EQ(outputs[1].ptr<float>()[0], 0.5f);
}

TEST(NetTest, RefusesWhatIsNoNetwork) {
    // Each line is put between an input of 3 channels with 4 x 4 values and a file of three
    // weights, and its faults only show against these. A reshape to width 7 fails because 48
    // values don't divide by 7, and a crop from column 4 because the width is 4.
    const char* const kLayers[] = {
        "Teleport x 1 1 a b",                     // unknown
        "ReLU x 1 1 z b",                         // reads what nobody makes
        "ReLU x 1 1 a a",                         // makes a blob again
        "ReLU x 1 1 a",                           // lacks its output
        "ReLU x 1 1 a b 0=much",                  // no number
        "ReLU x 1 1 a b -23300=3,1",              // a list that is too short
        "Convolution x 1 1 a b 0=1 1=1 6=100",    // more weights than the file has
        "Convolution x 1 1 a b 0=1 1=1 3=0 6=3",  // no stride
        "Convolution x 1 1 a b 0=0 1=1 6=3",      // no outputs
        "Convolution x 1 1 a b 0=1 1=1 6=2",      // for two channels
        "Pooling x 1 1 a b 1=9 2=2 5=1",          // window larger than the picture
        "Pooling x 1 1 a b 1=0",                  // empty window
        "Interp x 1 1 a b 0=2 3=60000 4=60000",   // more than fits into memory
        "Reshape x 1 1 a b 0=7 1=-1",             // another number of values
        "Reshape x 1 1 a b 6=\"1w,-1\"",          // the width of an input that it lacks
        "Reshape x 1 1 a b 6=\"*(0w,2),-1\"",     // arithmetic
        "Interp x 1 1 a b 0=2 9=\"0w,0h\"",       // an expression that nobody would read
        "Crop x 1 1 a b 0=4",                     // outside
        "Slice x 1 2 a b c -23300=2,2,9",         // more than there is
        "Permute x 1 1 a b 0=9",                  // unknown order
        "Gemm x 1 1 a b",                         // one factor
        "BinaryOp x 1 1 a b",                     // one number
        "Concat x 0 1 b",                         // nothing
        "BinaryOp x 0 1 b",                       // likewise
        // A window with more weights than can be counted.
        "Deconvolution x 1 1 a b 0=1 1=65536 6=3",
    };
    for (const char* layer : kLayers) {
        SCOPED_TRACE(layer);
        const std::string path = temporaryFile("bad");
        ModelFiles().layer("Input a 0 1 a").layer(layer).tagged({1, 1, 1}).save(path);
        // A new net for each line, so that the error can't be left from the line before.
        nn::Net net;
        std::vector<cv::Mat> outputs;
        // A network may be refused at any of the three steps, as some faults need the weights or
        // the size of the input to show. The chain stops at the first refusal, so no step runs on
        // a net that failed before.
        EXPECT_FALSE(net.loadParam(path + ".param") && net.loadModel(path + ".bin") &&
                     net.run({{"a", picture(3, 4, 4, 1)}}, {"b"}, outputs));
        EXPECT_FALSE(net.error().empty());
    }
    nn::Net net;
    // Missing files are answered with false as well, not with an exception.
    EXPECT_FALSE(net.loadParam(temporaryFile("missing.param")));
    EXPECT_FALSE(net.loadModel(temporaryFile("missing.bin")));
}

}  // namespace
