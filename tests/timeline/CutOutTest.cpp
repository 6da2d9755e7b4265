/*
 * Checks two effects that treat part of a clip's picture differently: a mosaic that follows a
 * moving outline, and a matte that makes a clip transparent outside a moving bar. Both tests make
 * their own guide data with a shape whose place follows from the frame number, so the expected
 * result can be worked out for any pixel. Frames are drawn in and out of order, because the guide
 * data have to stay in step with the video after a jump as well.
 */
#include <gtest/gtest.h>

#include "kestrom/effects/AdvanceMosAicEffect.h"
#include "kestrom/effects/EffectFactory.h"
#include "kestrom/effects/PictureEffects.h"
#include "kestrom/effects/VideoMattingEffect.h"
#include "tests/support/MadeMedia.h"
#include "tests/timeline/FrameRenderer.h"

namespace duzevuzuve {
namespace {

constexpr int64_t kSecond = 1000000;

// The middle of a frame of a 30 fps video.
constexpr int64_t frameTime(int frame) {
    // Frame 0 gives 16666 and frame 1 gives 50000. Half a frame of distance to either neighbour
    // keeps rounding from picking the wrong picture.
    return (2 * frame + 1) * kSecond / 60;
}

class CutOutTest : public testing::Test {
protected:
    // addTo asks for effects by name, so the names have to be registered first.
    void SetUp() override { registerPictureEffects(); }

    template <class Effect>
    std::shared_ptr<Effect> addTo(Clip& clip, const std::string& type) {
        return std::dynamic_pointer_cast<Effect>(
            clip.QueryVideoClip()->getVideoEffectMgr(true)->appendEffect(0, type));
    }

    std::shared_ptr<Timeline> timeline_ = Timeline::CreateTimeline(nullptr);
    FrameRenderer renderer_{timeline_, 320, 240};
};

TEST_F(CutOutTest, MosaicCoversWhatMovesAndNothingElse) {
    const std::string path = temporaryFile("box.mesh");
    mesh::FrameMeshWriter writer(path);
    writer.writeHeader(false, false, 320, 240);
    for (int i = 0; i < 60; ++i) {
        const float x = float(40 + 3 * i), y = 60;
        writer.writeFrame(
            {.time = 1000 * i / 30,
             .rect = {x, x + 60, y, y + 50},
             .meshes = {{false, {{x, y}, {x + 60, y}, {x + 60, y + 50}, {x, y + 50}}}}});
    }

    const auto clip =
        timeline_->insertVideoTrack(-1, kVideoTrackMain)->insertClip(fixture("numbers.mp4"), -1, 0);
    const auto mosaic = addTo<AdvanceMosAicEffect>(*clip, "advancemosaic");
    mosaic->createMosaic("wmremove");
    for (const int frame : {0, 1, 2, 30, 31, 7, 59}) {
        const auto draw = [&] { return renderer_.seekTo(frameTime(frame)); };
        // An empty config takes the mosaic off, so the two pictures differ by the mosaic alone.
        mosaic->setMeshConfig({});
        const Picture plain = draw();
        mosaic->setMeshConfig({.path = path});
        const Picture covered = draw();
        const mesh::Rect area = mosaic->getMosaicArea(frameTime(frame));
        const int left = 40 + 3 * frame;
        // The area is a share of the picture's width, hence the factor: in frame 30 the left edge
        // is at pixel 130.
        EXPECT_NEAR(area.left * 320, left, 0.01);
        int changed = 0;
        for (int y = 0; y < 240; ++y) {
            for (int x = 0; x < 320; ++x) {
                if (std::equal(plain.at(x, y), plain.at(x, y) + 3, covered.at(x, y))) continue;
                ++changed;
                ASSERT_TRUE(x >= left && x < left + 60 && y >= 60 && y < 110)
                    << frame << ": " << x << ", " << y;
            }
        }
        // Without this a mosaic that draws nothing would pass. The box has 3000 pixels.
        EXPECT_GT(changed, 300) << frame;
    }
}

TEST_F(CutOutTest, MatteLetsTheGroundThrough) {
    // A white bar that moves on by 4 pixels a frame.
    const std::string bar = "lum='if(between(X-4*N,0,40),235,16)':cb=128:cr=128";
    const std::string matte = makeMedia(
        "matte.mp4", "-f lavfi -i \"color=black:s=320x240:r=30:d=2,format=yuv420p,geq=" + bar +
                         "\" -c:v libx264 -qp 10");
    timeline_->insertVideoTrack(-1, kVideoTrackMain)->insertClip(fixture("blue.mp4"), -1, 0);
    const auto clip =
        timeline_->insertVideoTrack(-1, kVideoTrackPIP)->insertClip(fixture("red.mp4"), -1, 0);
    clip->QueryVideoClip()->getBindEffect("vnorm")->setFloatVal("vchratio", 0.75);
    const auto matting = addTo<VideoMattingEffect>(*clip, "matting");
    const auto colours = [&](const Picture& frame, int x) {
        const uint8_t* pixel = frame.at(x, 40);
        return std::pair(int(pixel[0]), int(pixel[2]));
    };
    // The red clip covers this point while it has no matte, so blue found there later is the
    // matte's work.
    EXPECT_GT(colours(renderer_.seekTo(frameTime(0)), 300).first, 200);

    matting->setMattingConfig({.path = matte});
    for (const int first : {0, 40, 12}) {
        for (int i = first; i < first + 8; ++i) {
            const Picture frame =
                i == first ? renderer_.seekTo(frameTime(i)) : renderer_.draw(frameTime(i));
            for (int x = 4; x < 320; x += 8) {
                const auto [red, blue] = colours(frame, x);
                // Columns counted from the left edge of the bar. In frame 12, x = 52 gives 4 and
                // must be red, x = 100 gives 52 and must be blue, and x = 44 gives -4, too near
                // the edge to demand either.
                const int inBar = x - 4 * i;
                if (inBar >= 4 && inBar <= 36) {
                    ASSERT_GT(red, 230) << i << " " << x;
                } else if (inBar < -4 || inBar > 44) {
                    ASSERT_GT(blue, 230) << i << " " << x;
                }
                // Across the edge red gives way to blue, so their sum has to stay near 255. Mixing
                // in black would lower it.
                ASSERT_GT(red + blue, 235) << "a dark rim, " << i << " " << x;
            }
        }
    }
}

}  // namespace
}  // namespace duzevuzuve
