/*
 * Exports a film cut from a numbered source video and decodes the result, so that a lost, repeated
 * or misplaced frame shows up as a wrong number. The source is written once for the suite. Each
 * pass takes fresh settings, starts the export and has to wait for its end event before it opens
 * the file.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "kestrom/timeline/TimelineContext.h"
#include "tests/support/EventLog.h"
#include "tests/support/MediaFile.h"
#include "tests/support/NumberedVideo.h"

using namespace duzevuzuve;

namespace {

std::string temporary(const std::string& name) {
    return (std::filesystem::temp_directory_path() / ("kestrom_export_" + name)).string();
}

class Export : public testing::Test {
protected:
    static void SetUpTestSuite() {
        ASSERT_TRUE(numbered_video::write(temporary("source.mp4"), 320, 180, 30, 120));
    }

    // Frames 10 to 39 of the film, then 60 to 89.
    void fillTimeline() {
        context.timeline()->changeTlVideoSize(320, 180);
        const auto track = context.timeline()->insertVideoTrack(0, kVideoTrackMain);
        const std::string source = temporary("source.mp4");
        track->insertClip(source, -1, 333333, 1333333);
        track->insertClip(source, -1, 2000000, 3000000);
    }

    std::shared_ptr<ExportSetting> setting(const std::string& name) {
        auto result = std::make_shared<ExportSetting>();
        result->path = temporary(name);
        result->vsetting.width = 320;
        result->vsetting.height = 180;
        // A file left by an earlier pass or run could otherwise be decoded in place of the new
        // one. Removing a path that doesn't exist is no error.
        std::filesystem::remove(result->path);
        return result;
    }

    std::shared_ptr<EventLog> events = std::make_shared<EventLog>();
    TimelineContext context{events};
};

}  // namespace

TEST_F(Export, HasEveryFrameOfEveryClip) {
    fillTimeline();
    for (bool device : {false, true}) {
        const auto asked = setting("cut.mp4");
        asked->vsetting.hwencoder = device;
        events->clear();
        context.compile(asked);
        ASSERT_EQ(events->waitForEnd(), "AVMuxerEnd");

        MediaFile file(asked->path);
        const auto frames = file.decode(AVMEDIA_TYPE_VIDEO);
        // Fatal, because the loop below indexes 60 frames. Picture 29 must carry number 39 and
        // picture 30 number 60, where the second clip begins.
        ASSERT_EQ(frames.size(), 60U);
        for (int i = 0; i < 60; ++i)
            EXPECT_EQ(numbered_video::readNumber(*frames[i]), i < 30 ? 10 + i : 30 + i) << i;
        EXPECT_NEAR(file.seconds(AVMEDIA_TYPE_VIDEO), 2.0, 0.001);
    }
}
