/*
 * Tests the two ways of sparing work on video: making pictures smaller and leaving frames out. For
 * scaling, frames of an even grey, or of pure red, are made in many pixel formats, scaled, and
 * measured again, so that a mistake in range, depth or byte order shows as a wrong colour. For the
 * frame rate, a limiter is first told the times of the coming packets and then decides for each
 * decoded frame whether it passes.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/media/filter/VideoScaler.h"
#include "kestrom/media/filter/VideoStreamFpsLimiter.h"

using namespace duzevuzuve;

namespace {

// Taken from the depth of the first component: 255 for 8 bits, 1023 for 10.
int highestValue(const AVFrame& frame) {
    return (1 << av_pix_fmt_desc_get(AVPixelFormat(frame.format))->comp[0].depth) - 1;
}

// Whether black is 0, not 16 of 255.
bool isFullRange(const AVFrame& frame) {
    const bool rgb = av_pix_fmt_desc_get(AVPixelFormat(frame.format))->flags & AV_PIX_FMT_FLAG_RGB;
    return rgb || frame.color_range == AVCOL_RANGE_JPEG;
}

// A grey from 0 to 1, black to white.
void fill(AVFrame& frame, double grey) {
    const AVPixFmtDescriptor* format = av_pix_fmt_desc_get(AVPixelFormat(frame.format));
    const int highest = highestValue(frame);
    // In limited range black is 16 and white 235 of 255, so a grey of 0.1 becomes (16 + 21.9) /
    // 255 = 0.149, stored as 38 in 8 bits.
    const double value = isFullRange(frame) ? grey : (16 + 219 * grey) / 255;
    const bool rgb = format->flags & AV_PIX_FMT_FLAG_RGB;
    // av_write_image_line combines its bits with those already in memory, so whatever a new buffer
    // holds would spoil the values.
    for (const AVBufferRef* buffer : frame.buf)
        if (buffer) std::fill_n(buffer->data, buffer->size, uint8_t(0));
    for (int c = 0; c < format->nb_components; ++c) {
        const bool chroma = !rgb && (c == 1 || c == 2);
        // Subsampled planes round up, so that an odd width still has a chroma sample for its last
        // column.
        const int width = chroma ? AV_CEIL_RSHIFT(frame.width, format->log2_chroma_w) : frame.width;
        const int height =
            chroma ? AV_CEIL_RSHIFT(frame.height, format->log2_chroma_h) : frame.height;
        // The fourth component is alpha and is made opaque. Chroma at half its range means no
        // colour: 127.5 is rounded to 128.
        const double level = c == 3 ? 1 : chroma ? 0.5 : value;
        const std::vector<uint16_t> row(size_t(width), uint16_t(std::lround(level * highest)));
        for (int y = 0; y < height; ++y)
            av_write_image_line(row.data(), frame.data, frame.linesize, format, 0, y, c, width);
    }
}

// Undoes the calculation of fill(): 38 in limited range gives (38 - 16) / 219 = 0.1. As the
// picture is even, one pixel is enough.
double greyOf(const AVFrame& frame) {
    uint16_t value = 0;
    av_read_image_line(&value, const_cast<const uint8_t**>(frame.data), frame.linesize,
                       av_pix_fmt_desc_get(AVPixelFormat(frame.format)), 8, 8, 0, 1, 0);
    const double level = double(value) / highestValue(frame);
    return isFullRange(frame) ? level : (255 * level - 16) / 219;
}

}  // namespace

TEST(VideoScaler, ShrinksOnlyWhatIsMuchLarger) {
    constexpr auto kHlg = AVCOL_TRC_ARIB_STD_B67;
    struct Case {
        AVPixelFormat format;
        int width, height, targetWidth, targetHeight;
        AVPixelFormat outFormat;
        int outWidth;
        AVColorTransferCharacteristic transfer = AVCOL_TRC_UNSPECIFIED;
    };
    // A width of 960 is well above 640 and shrinks, but it stays for 940, which is hardly smaller,
    // and for a target of zero. Ten bits become eight when the picture is scaled and stay when it
    // already fits. Formats that aren't handled directly turn into RGBA at the target's size, even
    // if that enlarges them, as 320 to 640 shows.
    for (const Case& c : {
             Case{AV_PIX_FMT_YUV420P, 960, 540, 640, 360, AV_PIX_FMT_YUV420P, 640},
             Case{AV_PIX_FMT_YUV420P, 960, 540, 940, 530, AV_PIX_FMT_YUV420P, 960},
             Case{AV_PIX_FMT_YUV420P, 960, 540, 0, 0, AV_PIX_FMT_YUV420P, 960},
             Case{AV_PIX_FMT_NV12, 960, 540, 640, 360, AV_PIX_FMT_NV12, 640},
             Case{AV_PIX_FMT_YUV420P10LE, 960, 540, 640, 360, AV_PIX_FMT_YUV420P, 640},
             Case{AV_PIX_FMT_YUV420P10LE, 640, 360, 640, 360, AV_PIX_FMT_YUV420P10LE, 640},
             Case{AV_PIX_FMT_YUVA420P, 960, 540, 640, 360, AV_PIX_FMT_YUVA420P, 960},
             Case{AV_PIX_FMT_RGB24, 960, 540, 640, 360, AV_PIX_FMT_RGBA, 640},
             Case{AV_PIX_FMT_YUV422P, 320, 180, 640, 360, AV_PIX_FMT_RGBA, 640},
             // HDR, unless it has an alpha
             Case{AV_PIX_FMT_YUV422P10LE, 320, 180, 640, 360, AV_PIX_FMT_YUV420P10LE, 320, kHlg},
             Case{AV_PIX_FMT_YUV444P12LE, 960, 540, 640, 360, AV_PIX_FMT_YUV420P, 640, kHlg},
             Case{AV_PIX_FMT_YUVA444P10LE, 320, 180, 640, 360, AV_PIX_FMT_RGBA, 640, kHlg},
         }) {
        SCOPED_TRACE(av_get_pix_fmt_name(c.format));
        VideoScaler scaler;
        scaler.checkResolution(c.targetWidth, c.targetHeight);
        // Two frames go through one scaler, so that what it keeps after the first is used for the
        // second.
        for (int64_t pts : {0, 40000}) {
            const AVFramePtr frame = newAVFrame();
            ASSERT_GE(avframe_get_video_buffer(frame.get(), c.width, c.height, c.format), 0);
            frame->pts = pts;
            frame->color_trc = c.transfer;
            // Cameras that film in ten bits mostly use their whole range.
            if (highestValue(*frame) > 255) frame->color_range = AVCOL_RANGE_JPEG;
            fill(*frame, 0.1);
            // The frame is changed in place: the checks below read the result from the same
            // object, and its time and transfer curve have to survive.
            scaler.scale(frame.get());
            EXPECT_EQ(frame->format, c.outFormat);
            EXPECT_EQ(frame->width, c.outWidth);
            EXPECT_EQ(frame->pts, pts);
            EXPECT_EQ(frame->color_trc, c.transfer);
            // Narrow enough to notice a mistaken range: a full-range 0.1 read as limited range
            // would be (25.5 - 16) / 219 = 0.043.
            EXPECT_NEAR(greyOf(*frame), 0.1, 0.01);
        }
    }
}

// A red picture stays red, whichever library's name for the order of its bytes is meant.
TEST(LibYuvScaleFilter, KnowsTheOrderOfColours) {
    struct Case {
        AVPixelFormat format;
        int red;  // where it lies in a pixel
    };
    for (const Case& c :
         {Case{AV_PIX_FMT_RGB24, 0}, Case{AV_PIX_FMT_ARGB, 1}, Case{AV_PIX_FMT_RGBA, 0},
          Case{AV_PIX_FMT_ABGR, 3}, Case{AV_PIX_FMT_BGRA, 2}, Case{AV_PIX_FMT_BGR24, 2}}) {
        SCOPED_TRACE(av_get_pix_fmt_name(c.format));
        const AVFramePtr frame = newAVFrame();
        ASSERT_GE(avframe_get_video_buffer(frame.get(), 64, 64, c.format), 0);
        // Bytes from one pixel to the next: 3 for the formats of 24 bits, 4 for those of 32.
        const int pixel = av_get_bits_per_pixel(av_pix_fmt_desc_get(c.format)) / 8;
        std::fill_n(frame->data[0], 64 * frame->linesize[0], uint8_t(0));
        for (int y = 0; y < 64; y++)
            for (int x = 0; x < 64; x++)
                frame->data[0][y * frame->linesize[0] + x * pixel + c.red] = 255;
        LibYuvScaleFilter filter(16, 16);
        ASSERT_EQ(filter.push(frame.get()), 0);
        // The filter holds one picture at a time and takes another after recv() has fetched it.
        EXPECT_EQ(filter.push(frame.get()), AVERROR(EAGAIN));
        const AVFramePtr out = newAVFrame();
        ASSERT_EQ(filter.recv(out.get()), 0);
        EXPECT_EQ(out->width, 16);
        // Red in limited-range BT.601 has a U of 90 and a V of 240. Blue would have 240 and 110,
        // so swapped bytes can't pass.
        EXPECT_NEAR(out->data[1][0], 90, 3);
        EXPECT_NEAR(out->data[2][0], 240, 3);
    }
}

// The frame before a seek's target comes first, but another one may be due there already.
TEST(VideoStreamFpsLimiter, KeepsTheFrameThatASeekShows) {
    VideoStreamFpsLimiter limiter;
    limiter.setFps(30);
    limiter.reset(100'000);
    for (const int64_t time : {102'000, 119'000, 136'000}) limiter.addPktPts(time);
    std::vector<int64_t> passed;
    const AVFramePtr frame = newAVFrame();
    // The frame at 85000 lies before the target and wasn't announced. Counting a step of 33333 us
    // from it would make 118333 the next time due and lose 102000, the first frame after the
    // target.
    for (const int64_t time : {85'000, 102'000, 119'000, 136'000}) {
        frame->pts = time;
        if (limiter.pass(frame.get())) passed.push_back(time);
    }
    EXPECT_TRUE(std::ranges::binary_search(passed, 102'000));
}

// Whatever a preview draws, it finds the frame that is the newest then.
TEST(VideoStreamFpsLimiter, KeepsTheNewestFrameOfEachDrawing) {
    struct Case {
        int sourceFps, shownFps, passed;
    };
    // Passed frames are counted over two seconds. A source slower than the display keeps its 48
    // frames, a shown rate of 5 still lets about 8 a second through, and 0 sets no limit.
    for (const Case& c : {Case{60, 30, 60}, Case{24, 30, 48}, Case{30, 30, 60}, Case{120, 60, 120},
                          Case{45, 30, 60}, Case{50, 30, 60}, Case{30, 5, 16}, Case{60, 0, 120}}) {
        SCOPED_TRACE(c.sourceFps);
        const auto timeOf = [&](int frame) { return frame * 1000000LL / c.sourceFps; };
        VideoStreamFpsLimiter limiter;
        limiter.setFps(c.shownFps);
        const int frames = 2 * c.sourceFps;
        for (int i = 0; i < frames; i++) limiter.addPktPts(timeOf(i));
        std::vector<int> passed;
        const AVFramePtr frame = newAVFrame();
        for (int i = 0; i < frames; i++) {
            frame->pts = timeOf(i);
            if (limiter.pass(frame.get())) passed.push_back(i);
        }
        EXPECT_NEAR(double(passed.size()), c.passed, 1);
        // Rates below 8 are left out, as the limiter then doesn't keep to the rate of the
        // drawings; this also avoids dividing by zero below.
        for (int drawn = 0; c.shownFps >= 8 && drawn < 2 * c.shownFps; drawn++) {
            // The division rounds down to the last frame that has begun: with 45 frames for 30
            // drawings, drawing 3 falls at 4.5 and shows frame 4.
            const int newest = drawn * c.sourceFps / c.shownFps;
            EXPECT_TRUE(std::ranges::binary_search(passed, newest)) << newest;
        }
        // A frame without a time can't be placed in the schedule, so it has to pass.
        frame->pts = AV_NOPTS_VALUE;
        EXPECT_TRUE(limiter.pass(frame.get()));
    }
}
