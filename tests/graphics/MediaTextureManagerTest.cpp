#include "kestrom/graphics/MediaTextureManager.h"

#include "kestrom/core/FFmpegUtils.h"
#include "tests/graphics/OffScreen.h"

namespace duzevuzuve {
namespace {

class MediaTextureManagerTest : public OffScreen {
protected:
    // Shows a picture of 64 x 32, grey as far as the width goes and white beside it.
    void show(uint8_t grey, int width = 64) {
        AVFrame* frame = av_frame_alloc();
        avframe_get_video_buffer(frame, 64, 32, AV_PIX_FMT_RGB24);
        std::memset(frame->data[0], 255, size_t(frame->linesize[0]) * frame->height);
        for (int y = 0; y < frame->height; ++y)
            std::memset(frame->data[0] + frame->linesize[0] * y, grey, size_t(width) * 3);
        avframe_set_raw_pts(frame, grey);
        source_.clear();
        source_.updateImage(PlayPoint(), std::make_shared<Oriel::UxAVFrameImage>(frame));
    }
    void update(VideoOrientation orientation = kOrientation0) {
        manager_.updateTexture(source_, &graphic, {.orientation = orientation});
    }
    int shown() {
        return int(std::lround(gpu()->captureColor(manager_.getTarget(), 0.5f, 0.5f).r * 255));
    }

    SourceVideoRenderTarget source_;
    MediaTextureManager manager_;
};

TEST_F(MediaTextureManagerTest, DrawsEachPictureOnce) {
    update();
    EXPECT_FALSE(manager_.hasImage());
    EXPECT_EQ(manager_.getTexture(), nullptr);

    show(100);
    update();
    EXPECT_EQ(shown(), 100);
    EXPECT_EQ(manager_.getRawPts(), 100);

    // Whatever happens to the target now stays, until there is a reason to draw again.
    gpu()->clearRenderTargetColor(manager_.getTarget(), {1, 1, 1, 1});
    update();
    EXPECT_EQ(shown(), 255);
    source_.setIrr();
    update();
    EXPECT_EQ(shown(), 100);
    show(50);
    update();
    EXPECT_EQ(shown(), 50);
}

TEST_F(MediaTextureManagerTest, FollowsSizesAndGivesThemUp) {
    show(100);
    update();
    EXPECT_EQ(manager_.getTexture()->size, (KGL::Extent2D{64, 32}));
    EXPECT_TRUE(manager_.getTexture()->opaque);
    update(kOrientation90);
    EXPECT_EQ(manager_.getTexture()->size, (KGL::Extent2D{32, 64}));
    EXPECT_EQ(shown(), 100);

    // No larger than the canvas has use for.
    graphic.setCanvasSize({16, 16});
    update();
    EXPECT_LE(manager_.getTexture()->size.width, 32u);
    EXPECT_EQ(shown(), 100);

    manager_.destroyGraphicResource();
    EXPECT_EQ(manager_.getTexture(), nullptr);
    EXPECT_EQ(manager_.getStatus(), MediaRenderStatus::kEmpty);
    EXPECT_EQ(manager_.getRawPts(), INT64_MIN);
    update();
    EXPECT_EQ(shown(), 100);
}

// The edge between the halves lies within a column then.
TEST_F(MediaTextureManagerTest, SmoothsPicturesThatItWidens) {
    show(0, 32);
    for (const auto turn : {kOrientation0, kOrientation90}) {
        manager_.updateTexture(source_, &graphic, {.size = {85, 32}, .orientation = turn});
        EXPECT_NEAR(shown(), 128, 10) << turn;
    }
}

}  // namespace
}  // namespace duzevuzuve
