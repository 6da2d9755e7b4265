/*
 * Finds for each frame of an animation the earlier frame it builds on, and draws it over that one.
 * The canvas size must be set before frames are added, as each is clipped to it and linked to
 * those already stored. decodeFrame() follows that link by one step only, so the required frame's
 * picture must already be on the canvas. Pixels are 32-bit values with alpha in the top byte and
 * colours not multiplied by it.
 */
#include "kestrom/stickers/AnimateCodec.h"

#include <algorithm>
#include <cstring>

namespace XvSkia {

bool SkIRect::contains(const SkIRect& other) const {
    return other.left >= left && other.top >= top && other.right <= right && other.bottom <= bottom;
}

SkIRect intersect(const SkIRect& a, const SkIRect& b) {
    const SkIRect overlap{std::max(a.left, b.left), std::max(a.top, b.top),
                          std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
    return overlap.isEmpty() ? SkIRect{} : overlap;
}

bool AnimateCodec::isFrameSize(int64_t width, int64_t height) {
    return width > 0 && height > 0 && width <= kMostPixels && width * height <= kMostPixels;
}

bool AnimateCodec::setCanvas(int64_t width, int64_t height, AVPixelFormat format) {
    if (!isFrameSize(width, height)) return false;
    canvas_ = {0, 0, int(width), int(height)};
    format_ = format;
    return true;
}

void AnimateCodec::addFrame(FrameInfo frame) {
    frame.rect = intersect(frame.rect, canvas_);
    frame.requiredFrame = findRequiredFrame(frame);
    // A restorePrevious frame is undone after it was shown, so later ones build on the last frame
    // that wasn't. Set after the search, so that a frame can't find itself.
    if (frame.disposal != DisposalMethod::restorePrevious) lastLasting_ = int(frames_.size());
    frames_.push_back(frame);
}

int AnimateCodec::findRequiredFrame(const FrameInfo& frame) const {
    // An opaque frame over the whole canvas hides all that came before.
    if (!frame.seeThrough && frame.rect == canvas_) return kNoFrame;

    int before = lastLasting_;
    if (before == kNoFrame) return kNoFrame;

    const FrameInfo& last = frames_[before];
    if (last.disposal == DisposalMethod::restoreBackground &&
        (last.rect == canvas_ || last.requiredFrame == kNoFrame)) {
        return kNoFrame;  // nothing is left of it
    }
    if (frame.seeThrough) return before;

    // Frames that this one hides don't matter.
    while (before != kNoFrame && !frames_[before].rect.isEmpty() &&
           frame.rect.contains(frames_[before].rect)) {
        // Say frame 0 fills the canvas, frame 1 is a small patch on it and frame 2 an opaque,
        // larger patch over frame 1. The search steps from 1 to 0 and stops there, as frame 2
        // doesn't cover it.
        before = frames_[before].requiredFrame;
    }
    return before;
}

Result AnimateCodec::decodeFrame(AVFrame* canvas, int index) {
    const FrameInfo& frame = frames_[index];
    if (frame.requiredFrame == kNoFrame) {
        // There may be only a part of the first one, over which others are drawn.
        if (frame.rect != canvas_ || index == 0) zero_rect(canvas, canvas_);
    } else if (const FrameInfo& required = frames_[frame.requiredFrame];
               required.disposal == DisposalMethod::restoreBackground) {
        // The wipe is put off until the next picture is drawn; before that, the required frame is
        // still to be seen.
        zero_rect(canvas, required.rect);
    }
    return onGetPixels(canvas, index);
}

Result AnimateCodec::blendPixels(AVFrame* canvas, const FrameInfo& frame,
                                 const Decode& decode) const {
    const SkIRect& rect = frame.rect;
    // With nothing below to show through, the decoder may write straight into the canvas.
    // Otherwise its pixels need a buffer of their own, or they would replace those they should be
    // blended with.
    if (!frame.seeThrough || frame.requiredFrame == kNoFrame) {
        return decode(pixelAt(canvas, rect.left, rect.top), canvas->linesize[0]);
    }
    const int width = rect.width();
    std::vector<uint32_t> pixels(size_t(width) * rect.height());
    const Result result = decode(reinterpret_cast<uint8_t*>(pixels.data()), width * 4);
    for (int y = 0; y < rect.height(); ++y) {
        blend_line(reinterpret_cast<uint32_t*>(pixelAt(canvas, rect.left, rect.top + y)),
                   &pixels[size_t(width) * y], width);
    }
    return result;
}

uint8_t* pixelAt(const AVFrame* canvas, int x, int y) {
    // Widened before multiplying, so that large canvases don't overflow an int.
    return canvas->data[0] + ptrdiff_t(canvas->linesize[0]) * y + ptrdiff_t(4) * x;
}

void zero_rect(AVFrame* canvas, const SkIRect& rect) {
    for (int y = rect.top; y < rect.bottom; ++y) {
        std::memset(pixelAt(canvas, rect.left, y), 0, size_t(4) * rect.width());
    }
}

void blend_line(uint32_t* dst, const uint32_t* src, int width) {
    for (int x = 0; x < width; ++x) {
        const uint32_t s = src[x], d = dst[x];
        const uint32_t alpha = s >> 24;
        if (alpha == 0) continue;
        if (alpha == 255 || d >> 24 == 0) {
            dst[x] = s;
            continue;
        }
        // Alpha 128 over an opaque pixel leaves it a share of 255 * 128 >> 8 = 127, so the new
        // alpha is 255 and scale 65793. Colours 200 over 100 then sum to 38300, which scales to
        // 150. A sum is at most 255 times the new alpha, so its product with scale fits into 32
        // bits.
        const uint32_t below = (d >> 24) * (256 - alpha) >> 8;
        const uint32_t scale = (1u << 24) / (alpha + below);
        uint32_t blended = (alpha + below) << 24;
        for (int shift = 0; shift < 24; shift += 8) {
            const uint32_t sum = (s >> shift & 255) * alpha + (d >> shift & 255) * below;
            blended |= (sum * scale >> 24) << shift;
        }
        dst[x] = blended;
    }
}

}  // namespace XvSkia
