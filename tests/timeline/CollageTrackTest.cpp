/*
 * Checks by pixel colour that the clips of a collage track stay in their own boxes, and by
 * resource counts that replacing the collage leaves nothing behind on the GPU.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "kestrom/timeline/VideoCollageTrack.h"
#include "tests/support/TemporaryFile.h"
#include "tests/timeline/FrameRenderer.h"

namespace duzevuzuve {
namespace {

TEST(CollageTrack, KeepsEveryClipInItsSlot) {
    const std::string layout = temporaryFile("three");
    // The stream is a temporary, so the file is flushed and closed when this statement ends,
    // before setCollageData is given its path.
    std::ofstream(layout)
        << "width: 3 height: 1 box_count: 3 box: -1 0 1 1 box: 0 0 1 1 box: 1 0 1 1";
    const auto timeline = Timeline::CreateTimeline(nullptr);
    FrameRenderer renderer(timeline, 480, 90);
    const auto track = std::dynamic_pointer_cast<VideoCollageTrack>(
        timeline->insertVideoTrack(-1, kVideoTrackCollage));
    for (const char* name : {"red.mp4", "lime.mp4", "blue.mp4"})
        track->insertClip(fixture(name), -1, 0, 2000000);
    track->createCollage("clzcollage")->setCollageData(layout, false);
    const auto colors = [&](int64_t t) {
        const Picture picture = renderer.seekTo(t);
        std::string colors;
        for (const int x : {80, 240, 400}) {
            const uint8_t* pixel = picture.at(x, 10);
            const int brightest = std::max({pixel[0], pixel[1], pixel[2]});
            // The place of the strongest channel picks the letter: a pixel of (0, 255, 0) gives 1
            // and so 'g'. Below 60 the slot counts as empty.
            colors += brightest < 60 ? '-' : "rgb"[std::find(pixel, pixel + 3, brightest) - pixel];
        }
        return colors;
    };
    EXPECT_EQ(colors(500000), "rgb");
    track->getClipByIndex(1)->setTrackInPoint(1000000, true);
    // The middle slot waits empty for its clip, and the neighbours don't close up.
    EXPECT_EQ(colors(500000), "r-b");
    EXPECT_EQ(colors(1500000), "rgb");

    const auto count = [&] {
        auto& resources = renderer.graphic.getKGLGraphic()->getResources();
        return resources.aliveCount(GraphicResourceType::texture) +
               resources.aliveCount(GraphicResourceType::vertexBuffer) +
               resources.aliveCount(GraphicResourceType::shaderProgram);
    };
    // Counted after drawing, so it includes what the first collage holds. The loop draws with each
    // new collage before the second count, which would be higher if replaced ones kept their
    // resources.
    const size_t before = count();
    for (int i = 0; i < 3; ++i) {
        track->createCollage("clzcollage")->setCollageData(layout, false);
        EXPECT_EQ(colors(1500000), "rgb");
    }
    EXPECT_EQ(count(), before);
}

}  // namespace
}  // namespace duzevuzuve
