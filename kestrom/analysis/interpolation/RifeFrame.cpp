/*
 * Prepares pictures for the network and turns its answer into a new picture. createRifeFrame()
 * shrinks a picture and lays it out as a padded tensor; warpMixTwo() later takes the flow and mask
 * found at that small size and applies them to the full-size planes, one by one. For each output
 * row, MotionRow enlarges the motion to the plane's width, and PlanePair samples both pictures
 * where it points and mixes them.
 */
#include "kestrom/analysis/interpolation/RifeFrame.h"

#include <algorithm>
#include <opencv2/core/hal/intrin.hpp>
#include <opencv2/core/utility.hpp>

#include "kestrom/analysis/nn/Pictures.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/SizeUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/media/filter/FilterDescriptions.h"

namespace duzevuzuve {
namespace {

using cv::v_float32x4;
using cv::v_int32x4;

constexpr Extent2D kInferSize = {512, 384};  // an area, whatever its shape
constexpr int kTensorStep = 32;

// Describes a filter for this frame's size and format. Scaling comes before the RGB conversion, so
// the conversion has fewer pixels to handle.
std::string inferFilter(const AVFrame* frame) {
    const Extent2D raw = {uint32_t(frame->width), uint32_t(frame->height)};
    const Extent2D small = limitPixels(raw, kInferSize);
    av_log(nullptr, AV_LOG_INFO, "generateInterpImage: infersize=%ux%u, rawsize=%ux%u\n",
           small.width, small.height, raw.width, raw.height);
    std::string filter = getFFmpegImageScaleDesc(frame, int(small.width), int(small.height));
    appendFilterString(filter, ",", getFFmpegImageFormatDesc(frame, AV_PIX_FMT_RGB24));
    return filter;
}

// Wraps the frame's memory without copying, so writing to the result writes to the frame, which
// must outlive it. Chroma sizes round up: 1081 luma rows have 541 chroma rows.
cv::Mat plane(const AVFrame& frame, int index) {
    const int shift = index == 0 ? 0 : 1;
    return {AV_CEIL_RSHIFT(frame.height, shift), AV_CEIL_RSHIFT(frame.width, shift), CV_8U,
            frame.data[index], size_t(frame.linesize[index])};
}

// The flow and the mask of one row, between two rows of theirs.
struct MotionRow {
    explicit MotionRow(int width) : flow(size_t(4 * width)), mask(size_t(width)) {}

    // Blends the two nearest rows of the small motion and converts the flow to pixels of the
    // output plane. The network's four separate flow channels become four neighbouring floats per
    // pixel, so that flowAt() can load them as one vector. Only the picture's width is read, not
    // the padding to its right.
    void read(const RifeInferenceResult& motion, const nn::Place& row, const v_float32x4& scale) {
        const auto [above, below, share] = row;
        const auto mix = [share = share](float a, float b) { return a + (b - a) * share; };
        float scales[4];
        cv::v_store(scales, scale);
        for (int c = 0; c < 4; ++c) {
            const float* a = motion.flow.ptr<float>(0, c, above);
            const float* b = motion.flow.ptr<float>(0, c, below);
            for (size_t x = 0; x < mask.size(); ++x) flow[4 * x + c] = mix(a[x], b[x]) * scales[c];
        }
        const float* a = motion.mask.ptr<float>(0, 0, above);
        const float* b = motion.mask.ptr<float>(0, 0, below);
        for (size_t x = 0; x < mask.size(); ++x) mask[x] = mix(a[x], b[x]);
    }

    v_float32x4 flowAt(const nn::Place& column) const {
        const v_float32x4 left = cv::v_load(&flow[size_t(4 * column.first)]);
        const v_float32x4 right = cv::v_load(&flow[size_t(4 * column.second)]);
        return left + (right - left) * cv::v_setall_f32(column.share);
    }
    float maskAt(const nn::Place& column) const {
        return mask[column.first] + (mask[column.second] - mask[column.first]) * column.share;
    }

    std::vector<float> flow;  // four values a pixel
    std::vector<float> mask;
};

// The same plane of two pictures, sampled at once: vectors are x and y in the first one, x and y in
// the second. Beyond a plane's edge it goes on as its edge.
class PlanePair {
public:
    // The last corner stops one pixel short of the edge, so that the neighbours to the right and
    // below exist. In a plane 640 wide it is 638: a place at 639 gets corner 638 and a part of 1,
    // which is pixel 639 itself. With a single column or row, the step is 0 and the pixel is its
    // own neighbour.
    PlanePair(const cv::Mat& first, const cv::Mat& second)
        : first_(first),
          second_(second),
          right_(first.cols > 1 ? 1 : 0),
          down_(first.rows > 1 ? 1 : 0),
          edge_(pairs(first.cols - 1, first.rows - 1)),
          lastCorner_(cv::v_trunc(pairs(first.cols - 1 - right_, first.rows - 1 - down_))) {}

    static v_float32x4 pairs(int x, int y) { return {float(x), float(y), float(x), float(y)}; }

    // Mixed by the first one's share.
    float at(v_float32x4 place, float share) const {
        // In this order, because networks also say "not a number".
        place = cv::v_max(cv::v_min(place, edge_), cv::v_setzero_f32());
        // The place isn't negative by now, so cutting off the fraction rounds down.
        const v_int32x4 corner = cv::v_min(cv::v_trunc(place), lastCorner_);
        int corners[4];
        float parts[4], columns[4];
        cv::v_store(corners, corner);
        cv::v_store(parts, place - cv::v_cvt_f32(corner));
        const uint8_t* a = first_.ptr(corners[1]) + corners[0];
        const uint8_t* b = second_.ptr(corners[3]) + corners[2];
        const uint8_t* belowA = a + down_ * first_.step;
        const uint8_t* belowB = b + down_ * second_.step;
        // Each vector holds the upper and lower pixel of the first picture, then those of the
        // second. One operation thus does the horizontal blend for all four; the vertical one
        // follows per picture.
        const v_float32x4 left = cv::v_cvt_f32(v_int32x4(*a, *belowA, *b, *belowB));
        const v_float32x4 right =
            cv::v_cvt_f32(v_int32x4(a[right_], belowA[right_], b[right_], belowB[right_]));
        cv::v_store(columns,
                    left + (right - left) * v_float32x4(parts[0], parts[0], parts[2], parts[2]));
        const float first = columns[0] + (columns[1] - columns[0]) * parts[1];
        const float second = columns[2] + (columns[3] - columns[2]) * parts[3];
        // A share of 1 gives the first picture and 0 the second; with 100 and 200, a share of 0.25
        // gives 175.
        return second + (first - second) * share;
    }

private:
    const cv::Mat first_, second_;
    const int right_, down_;  // to the next pixel; 0 when there is one only
    const v_float32x4 edge_;
    const v_int32x4 lastCorner_;
};

// Its pixels may be larger or smaller than those of the flow.
void warpPlane(const cv::Mat& first, const cv::Mat& second, const RifeInferenceResult& motion,
               cv::Size inferSize, cv::Mat out) {
    const PlanePair planes(first, second);
    const std::vector<nn::Place> columns = nn::Place::all(inferSize.width, out.cols);
    const std::vector<nn::Place> rows = nn::Place::all(inferSize.height, out.rows);
    // Flow is measured in pixels of the small picture, so it grows with the plane. With an
    // inferSize 512 wide, a flow of 4 becomes 10 pixels in a 1280 wide luma plane and 5 in its 640
    // wide chroma planes.
    const v_float32x4 scale =
        PlanePair::pairs(out.cols, out.rows) / PlanePair::pairs(inferSize.width, inferSize.height);
    cv::parallel_for_({0, out.rows}, [&](const cv::Range& range) {
        // Each range has a row buffer of its own, because ranges run in parallel and read()
        // overwrites the buffer for every line.
        MotionRow row(inferSize.width);
        for (int y = range.start; y < range.end; ++y) {
            row.read(motion, rows[y], scale);
            uint8_t* to = out.ptr(y);
            for (int x = 0; x < out.cols; ++x)
                to[x] = cv::saturate_cast<uint8_t>(planes.at(
                    PlanePair::pairs(x, y) + row.flowAt(columns[x]), row.maskAt(columns[x])));
        }
    });
}

}  // namespace

// A filter that is passed in is used as it is, so it must have been made for pictures of the same
// size and format. On failure the tensor and inferSize stay as they were.
bool createRifeFrame(RifeFrame& frame, std::unique_ptr<SafeFilter>& filter) {
    if (!filter) filter = std::make_unique<SafeFilter>(inferFilter(frame.picture.get()));
    const AVFrame* small = filter->sendRecvFrame(frame.picture.get());
    if (!small) return false;
    const cv::Mat picture(small->height, small->width, CV_8UC3, small->data[0],
                          size_t(small->linesize[0]));
    // Rounded up to the next multiple: a height of 332 becomes 352, and 384 stays.
    const int sizes[] = {1, 4, int(cv::alignSize(size_t(small->height), kTensorStep)),
                         int(cv::alignSize(size_t(small->width), kTensorStep))};
    frame.inferSize = picture.size();
    frame.tensor = cv::Mat(4, sizes, CV_32F, cv::Scalar(0));
    constexpr float kScale = 1 / 255.F;
    nn::writePicture(picture, {{{0, kScale}, {1, kScale}, {2, kScale}}}, frame.tensor);
    // Marks the picture's area in the fourth channel. The padding keeps the 0 it was created with,
    // which sets it apart from black pixels of the picture.
    cv::Mat(sizes[2], sizes[3], CV_32F, frame.tensor.ptr(0, 3))({{}, frame.inferSize}) = 1;
    return true;
}

// Both pictures must have the same size and format, since the output and the motion's scale are
// taken from the first one alone. The time of the new picture isn't set here.
bool warpMixTwo(const RifeFrame& first, const RifeFrame& second, const RifeInferenceResult& motion,
                AVFrame* out) {
    const AVFrame& a = *first.picture;
    const AVFrame& b = *second.picture;
    if (avframe_get_video_buffer(out, a.width, a.height, a.format) < 0) return false;
    for (int i = 0; i < 3; ++i)
        warpPlane(plane(a, i), plane(b, i), motion, first.inferSize, plane(*out, i));
    // The samples were mixed without any colour conversion, so they keep the meaning they had in
    // the first picture; a new buffer doesn't carry these tags.
    out->color_range = a.color_range;
    out->color_primaries = a.color_primaries;
    out->color_trc = a.color_trc;
    out->colorspace = a.colorspace;
    return true;
}

}  // namespace duzevuzuve
