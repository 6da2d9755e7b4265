#include <gtest/gtest.h>

#include "kestrom/timeline/VideoMainTrack.h"
#include "tests/timeline/FrameRenderer.h"

namespace duzevuzuve {
namespace {

constexpr int64_t kSecond = 1000000;

class TimelineFrameTest : public testing::Test {
protected:
    // The time in the middle of a frame of a 30 fps video.
    static int64_t frameTime(int frame) { return (2 * frame + 1) * kSecond / 60; }

    // The frame on show is that of the fixture, and none of its neighbours.
    void expectFrame(const Picture& picture, const std::string& name, int frame) {
        double own = picture.differenceTo(referenceFrame(name, frame, 320, 240));
        EXPECT_LT(own, 4);
        if (frame > 0)
            EXPECT_LT(own, picture.differenceTo(referenceFrame(name, frame - 1, 320, 240)));
        EXPECT_LT(own, picture.differenceTo(referenceFrame(name, frame + 1, 320, 240)));
    }

    std::shared_ptr<Timeline> timeline = Timeline::CreateTimeline(nullptr);
    std::shared_ptr<VideoTrack> track = timeline->insertVideoTrack(-1, kVideoTrackMain);
    FrameRenderer renderer{timeline, 320, 240};
};

TEST_F(TimelineFrameTest, ShowsTheRightFrameAtAnyTime) {
    track->insertClip(fixture("numbers.mp4"), -1, 2 * kSecond, 4 * kSecond);
    track->insertClip(fixture("long_gop.mp4"), -1, 5 * kSecond, 8 * kSecond);
    track->insertClip(fixture("numbers.mp4"), -1, 0, kSecond);

    expectFrame(renderer.seekTo(frameTime(30)), "numbers.mp4", 90);
    expectFrame(renderer.draw(frameTime(31)), "numbers.mp4", 91);
    expectFrame(renderer.draw(frameTime(60)), "long_gop.mp4", 150);
    expectFrame(renderer.seekTo(frameTime(5 * 30 + 7)), "numbers.mp4", 7);
    expectFrame(renderer.seekTo(0), "numbers.mp4", 60);
}

}  // namespace
}  // namespace duzevuzuve
