#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "kestrom/core/FFmpeg.h"

namespace XvSkia {

constexpr int kNoFrame = -1;

// The largest canvas, 4096 x 4096: a few bytes of a file can ask for any size.
constexpr int64_t kMostPixels = 1 << 24;

struct SkIRect {
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;

    int width() const { return right - left; }
    int height() const { return bottom - top; }
    bool isEmpty() const { return left >= right || top >= bottom; }
    bool contains(const SkIRect& other) const;
    bool operator==(const SkIRect&) const = default;
};

// The overlap; all zero when there is none.
SkIRect intersect(const SkIRect& a, const SkIRect& b);

// What happens to a frame's rectangle before the next frame is drawn. The numbers are PNG's.
enum class DisposalMethod { keep, restoreBackground, restorePrevious };

struct FrameInfo {
    SkIRect rect;      // on the canvas
    int duration = 0;  // in ms, as the file says
    DisposalMethod disposal = DisposalMethod::keep;
    bool seeThrough = false;  // its transparent pixels show what the canvas held
    // The frame whose complete picture has to be on the canvas first.
    int requiredFrame = kNoFrame;
};

enum class Result {
    success,
    incompleteInput,  // the data end early
    errorInInput
};

// The frames of one animated picture. Each is drawn over what an earlier one left, so whoever
// wants a frame draws the ones it requires first. Used by one thread at a time.
class AnimateCodec {
public:
    virtual ~AnimateCodec() = default;

    int getWidth() const { return canvas_.right; }
    int getHeight() const { return canvas_.bottom; }
    // RGBA or BGRA, colours not multiplied by alpha.
    AVPixelFormat getDstPixelFormat() const { return format_; }
    const std::vector<FrameInfo>& getFrameInfo() const { return frames_; }

    // Makes the picture of a frame out of that of its required frame, which the canvas must show.
    // Without a required frame the canvas may hold anything.
    Result decodeFrame(AVFrame* canvas, int index);

protected:
    static bool isFrameSize(int64_t width, int64_t height);
    // False for sizes that no frame can have.
    bool setCanvas(int64_t width, int64_t height, AVPixelFormat format);
    // In the file's order; finds the required frame.
    void addFrame(FrameInfo frame);

    virtual Result onGetPixels(AVFrame* canvas, int index) = 0;

    // For formats with partly transparent pixels: decode() writes the frame's own pixels, which
    // are then blended over the canvas if need be.
    using Decode = std::function<Result(uint8_t* pixels, int stride)>;
    Result blendPixels(AVFrame* canvas, const FrameInfo& frame, const Decode& decode) const;

private:
    int findRequiredFrame(const FrameInfo& frame) const;

    SkIRect canvas_;
    AVPixelFormat format_ = AV_PIX_FMT_NONE;
    std::vector<FrameInfo> frames_;
    int lastLasting_ = kNoFrame;  // the last one that isn't taken back before the next is drawn
};

uint8_t* pixelAt(const AVFrame* canvas, int x, int y);
void zero_rect(AVFrame* canvas, const SkIRect& rect);
// Blends pixels over others, neither multiplied by alpha, which is their last byte.
void blend_line(uint32_t* dst, const uint32_t* src, int width);

}  // namespace XvSkia
