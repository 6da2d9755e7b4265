/*
 * Checks the loaders that turn a video or a still into a texture for a given time, without putting
 * a clip on the timeline. The fixture lends them the graphic and the environment of a
 * FrameRenderer; a loader is asked for a time, and its texture is then compared with a frame
 * decoded by ffmpeg or judged by its size and identity. Each test releases its loaders' GPU
 * resources before the renderer goes.
 */
#include "kestrom/effects/MaterialTextureProvider.h"

#include <gtest/gtest.h>

#include "kestrom/timeline/Timeline.h"
#include "tests/timeline/FrameRenderer.h"

namespace duzevuzuve {
namespace {

constexpr int64_t kSecond = 1000000;

// The time in the middle of a frame of a 30 fps video.
constexpr int64_t frameTime(int frame) {
    // Half a frame away from both neighbours, so that rounding can't pick the wrong one: frame 60
    // lasts from 2000000 to 2033333, and this gives 121 * 1000000 / 60 = 2016666.
    return (2 * frame + 1) * kSecond / 60;
}

class MaterialTest : public testing::Test {
protected:
    void expectFrame(AutoVideoFrameGpuLoader& loader, int frame) {
        const MediaRenderState state = loader.updateFrameBlock(env_, frameTime(frame), 5000);
        ASSERT_TRUE(availMediaRenderStatus(state.status));
        // Reading needs a target: the texture is drawn into one of its size.
        KGLTexture* texture = loader.getTexture();
        ASSERT_NE(texture, nullptr);
        const auto target = renderer_.graphic.getKGLGraphic()->createRenderTarget(texture->size);
        renderer_.graphic.drawUnchanged(texture, target.get());
        const Picture reference = referenceFrames("numbers.mp4", frame, 1, 320, 240).at(0);
        EXPECT_LT(renderer_.read(target.get()).differenceTo(reference), 4) << frame;
    }

    std::shared_ptr<Timeline> timeline_ = Timeline::CreateTimeline(nullptr);
    // The order of these members matters: the renderer needs the timeline, and the environment
    // points into both.
    FrameRenderer renderer_{timeline_, 320, 240};
    VideoCommRenderEnv env_{.playPoint = {{0, 0}},
                            .states = timeline_->getStreamingStates().get(),
                            .graphic = &renderer_.graphic,
                            .host = timeline_};
};

TEST_F(MaterialTest, FollowsTheTimeForthAndBack) {
    const auto loader =
        AutoVideoFrameGpuLoader::createTextureLoader(timeline_, fixture("numbers.mp4"), kSourceAV);
    ASSERT_TRUE(loader);
    loader->setTimeRange({0, 8 * kSecond});
    expectFrame(*loader, 60);
    expectFrame(*loader, 61);
    expectFrame(*loader, 30);  // a jump back within the same play period

    // Far from its range it keeps nothing, and comes back.
    loader->updateFrame(env_, 12 * kSecond);
    EXPECT_EQ(loader->getTexture(), nullptr);
    expectFrame(*loader, 90);
    loader->deleteGpuResource(&renderer_.graphic);
}

TEST_F(MaterialTest, LoadsStillsOnce) {
    const auto loader =
        AutoVideoFrameGpuLoader::createTextureLoader(timeline_, fixture("still.png"), kSourceImage);
    ASSERT_TRUE(loader);
    EXPECT_TRUE(loader->updateFrame(env_, 5 * kSecond).rendered);
    KGLTexture* texture = loader->getTexture();
    ASSERT_NE(texture, nullptr);
    EXPECT_TRUE(loader->updateFrame(env_, 6 * kSecond).rendered);
    // The same texture object at another time shows that the still wasn't loaded into a new one.
    EXPECT_EQ(loader->getTexture(), texture);
    loader->deleteGpuResource(&renderer_.graphic);
    EXPECT_EQ(loader->getTexture(), nullptr);
}

TEST_F(MaterialTest, HalvesDoublePictures) {
    // The fixture is 320 by 240. With two pictures side by side the texture keeps half of the
    // width, with stacked ones half of the height.
    const struct {
        MediaTexLayoutMode layout;
        KGL::Extent2D size;
    } cases[] = {{MediaTexLayoutMode::plain, {320, 240}},
                 {MediaTexLayoutMode::sideBySide, {160, 240}},
                 {MediaTexLayoutMode::stacked, {320, 120}}};
    for (const auto& c : cases) {
        const auto provider = MaterialTextureProvider::createMaterialTextureLoader(
            timeline_, fixture("numbers.mp4"), kSourceAV,
            {.layout = c.layout, .trim = {kSecond, 4 * kSecond}});
        ASSERT_TRUE(provider);
        provider->updateFrameBlock(env_, 0, 5000);
        ASSERT_NE(provider->getTexture(), nullptr);
        EXPECT_EQ(provider->getTexture()->size, c.size) << int(c.layout);
        provider->deleteGpuResource(&renderer_.graphic);
    }
}

}  // namespace
}  // namespace duzevuzuve
