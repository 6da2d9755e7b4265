/*
 * Runs the instance extractor on short films and checks what it finds, when it reports and how it
 * fails. colours() supplies a config with small networks that tell objects apart by colour, and
 * Extraction ties a job for one film to a Listener. Its run() starts the job and pumps until the
 * listener has noted an end, and only then are frames, names and masks read from the job. The
 * listener's fields carry the state between callbacks and tests: end stays empty while a job runs,
 * and progress counts the reports.
 */
#include "kestrom/app/UxVideoInstanceExtractor.h"

#include "tests/app/Host.h"
#include "tests/support/ColourNetworks.h"
#include "tests/support/Fixtures.h"

namespace {

struct Listener : UxJobCallback {
    void onJobProgress(const std::shared_ptr<UxJobRunner>&, int64_t position,
                       int64_t duration) override {
        // Positions must come as 0, 1, 2 with no gap or repeat. The increment also leaves progress
        // equal to the number of reports, which the tests compare with the frames looked at.
        EXPECT_EQ(position, progress++);
        count = duration;
    }
    void onJobEnd(const std::shared_ptr<UxJobRunner>&) override { end = "complete"; }
    void onJobEvent(const std::shared_ptr<UxJobRunner>&, bool error,
                    const std::string& value) override {
        end = (error ? "error " : "") + value;
    }
    int64_t progress = 0, count = 0;
    // Holds "complete", "error " with a value, or a bare value such as "cancelled", depending on
    // which callback came last.
    std::string end;
};

std::shared_ptr<UxVideoInstanceExtractionConfig> colours() {
    const auto config = UxVideoInstanceExtractionConfig::create();
    const std::string outlines = colourSegmentation(), looks = colourLooks();
    config->yoloParamPath = outlines + ".param";
    config->yoloModelPath = outlines + ".bin";
    config->reidParamPath = looks + ".param";
    config->reidModelPath = looks + ".bin";
    return config;
}

struct Extraction {
    explicit Extraction(const UxVideoInstanceExtractionConfig& config,
                        const std::string& film = fixture("squares.mp4")) {
        const auto input = UxJobInput::create();
        input->inFile = film;
        // The input dies with this constructor, and in the first test the config is a temporary
        // that is gone before run(), so the tests count on init having taken what it needs from
        // both.
        job = UxVideoInstanceExtractor::init(input.get(), &config);
        job->cbDelegate = listener;
    }
    std::string run() {
        // Without this a second run would see the end of the first and return at once. The
        // progress is not reset here, so whoever starts a job twice has to do it.
        listener->end.clear();
        EXPECT_TRUE(job->startExtraction());
        pumpUntil([&] { return !listener->end.empty(); });
        return listener->end;
    }
    // Declared before job, so it exists when the constructor hands it over and is destroyed only
    // after job has been let go.
    const std::shared_ptr<Listener> listener = std::make_shared<Listener>();
    std::shared_ptr<UxVideoInstanceExtractor> job;
};

uint8_t pixel(const platform::Image& image, float x, float y, int channel) {
    // Four bytes a pixel and no padding between rows; the casts drop fractions, so x and y must
    // not be negative. In a picture 320 wide, x 10.7, y 2 and channel 1 give (2 * 320 + 10) * 4 +
    // 1 = 2601.
    return image.rgba[(size_t(y) * size_t(image.width) + size_t(x)) * 4 + size_t(channel)];
}

}  // namespace

TEST(InstanceExtractor, FollowsEachSquareThroughTheFilm) {
    Extraction extraction(*colours());
    const auto& job = extraction.job;
    EXPECT_EQ(job->getFrameCount(), 0);
    ASSERT_EQ(extraction.run(), "complete");
    ASSERT_EQ(job->getFrameCount(), 50);  // every second of 100
    EXPECT_EQ(extraction.listener->progress, 50);
    EXPECT_EQ(extraction.listener->count, 50);

    // In the order of their size: green, red, blue.
    ASSERT_EQ(job->getInstanceCount(), 3);
    // Where each square starts, how far it moves per frame of the film, and which colour channel
    // it fills. Their rows do not overlap (80 to 130, 137 to 197, 260 to 330), so no square ever
    // hides another.
    const struct {
        const char* name;
        float size, x, step, y;
        int channel;
    } kSquares[] = {{"bicycle0", 70, 300, 0, 260, 1},
                    {"person0", 60, 20, 4, 137, 0},
                    {"car0", 50, 500, -4, 80, 2}};
    for (int i = 0; i < 3; ++i) {
        const auto& square = kSquares[i];
        EXPECT_EQ(job->getInstanceName(i), square.name);
        const int id = job->getFrameTrackObject(0, i)->trackId;
        for (int frame = 0; frame < 50; ++frame) {
            SCOPED_TRACE(testing::Message() << square.name << " in frame " << frame);
            EXPECT_EQ(job->getFrameIndex(frame), 2 * frame);
            // In microseconds: two film frames of 40000 each lie between results.
            EXPECT_EQ(job->getFrameTime(frame), 80000 * frame);
            ASSERT_TRUE(job->frameHasInstance(frame, i));
            const auto object = job->getFrameTrackObject(frame, i);
            EXPECT_EQ(object->trackId, id);
            // The step is doubled because only every second film frame is returned. For person0 in
            // frame 10 that is 20 + 4 * 2 * 10 = 100, so its middle is expected at 130.
            const float x = square.x + square.step * 2 * float(frame);
            UxVec2 centre;
            ASSERT_EQ(job->getFrameInstancePoints(frame, i, &centre, 1), 1);
            EXPECT_NEAR(object->boxX + object->boxWidth / 2, x + square.size / 2, 3);
            EXPECT_NEAR(object->boxY + object->boxHeight / 2, square.y + square.size / 2, 3);
            EXPECT_TRUE(centre.x > x && centre.x < x + square.size);
            int area = 0;
            for (size_t at = 0; at < object->mask->rgba.size(); at += 4) {
                area += object->mask->rgba[at] == 255;
            }
            // For the side of 60 this allows 3600 pixels give or take 360, room for blurred edges.
            EXPECT_NEAR(area, square.size * square.size, 0.1 * square.size * square.size);
            if (frame % 20 == 0) {
                const auto picture = job->getFrameBitmap(frame);
                for (int channel = 0; channel < 3; ++channel) {
                    EXPECT_NEAR(pixel(*picture, centre.x, centre.y, channel),
                                channel == square.channel ? 255 : 0, 30);
                }
            }
        }
    }
}

TEST(InstanceExtractor, ShowsTheNetworkBlueFirstWhenAsked) {
    const auto config = colours();
    // Longer than the film's 4 seconds, so only the first frame is looked at, which is enough to
    // read the names.
    config->trackingIntervalMs = 5000;
    config->convertToRGB = false;
    Extraction extraction(*config);
    ASSERT_EQ(extraction.run(), "complete");
    EXPECT_EQ(extraction.job->getInstanceName(1), "car0");  // the red square
    EXPECT_EQ(extraction.job->getInstanceName(2), "person0");
}

TEST(InstanceExtractor, ReturnsAsManyFramesAsAsked) {
    auto config = colours();
    config->trackingIntervalMs = 200;
    config->returnIntervalMs = 1000;
    config->saveAnnotatedFrames = true;
    config->extractionWidth = 320;
    config->extractionHeight = 180;
    Extraction seconds(*config);
    ASSERT_EQ(seconds.run(), "complete");
    ASSERT_EQ(seconds.job->getFrameCount(), 4);
    EXPECT_EQ(seconds.job->getFrameIndex(3), 75);
    // 200 ms is every 5th of 100 frames, so 20 are examined, but 1000 ms returns only every 25th:
    // 0, 25, 50 and 75.
    EXPECT_EQ(seconds.listener->progress, 20);
    const auto picture = seconds.job->getFrameBitmap(0);
    EXPECT_EQ(picture->width, 320);
    const auto green = seconds.job->getFrameTrackObject(0, 0);
    const float x = green->boxX + 10, y = green->boxY + 10;
    // Ten pixels inside the box the square is plain green, with red and blue near 0, so a sum
    // above 40 must come from the annotation. The box is in the coordinates of the smaller
    // picture.
    EXPECT_GT(pixel(*picture, x, y, 0) + pixel(*picture, x, y, 2), 40);  // painted over

    config->returnMaxFrames = 1;
    config->trackingIntervalMs = 5000;
    Extraction one(*config);
    ASSERT_EQ(one.run(), "complete");
    EXPECT_EQ(one.job->getFrameCount(), 1);
    config->returnMaxFrames = 0;
    EXPECT_EQ(Extraction(*config).run(), "error extraction_failed");
}

TEST(InstanceExtractor, SaysWhyThereIsNothing) {
    auto config = colours();
    Extraction stopped(*config);
    ASSERT_TRUE(stopped.job->startJob());
    // Waits for three reports of the expected 50, so the stop lands in the middle of the work.
    pumpUntil([&] { return stopped.listener->progress > 2; });
    stopped.job->stopJob();
    pumpUntil([&] { return !stopped.listener->end.empty(); });
    EXPECT_EQ(stopped.listener->end, "cancelled");
    EXPECT_EQ(stopped.job->getFrameCount(), 0);
    // The second start reports from 0 again, and the listener would otherwise expect to go on from
    // where the stopped run left it.
    stopped.listener->progress = 0;
    EXPECT_EQ(stopped.run(), "complete");  // a second start

    // Below the first, one past the last of 50 frames, and far beyond; all three also lie outside
    // the 3 instances, so the same values serve as instance index.
    for (const int index : {-1, 50, 1 << 30}) {
        const auto& job = stopped.job;
        EXPECT_EQ(job->getFrameIndex(index), -1);
        EXPECT_EQ(job->getFrameTime(index), INT64_MIN);
        EXPECT_FALSE(job->getFrameBitmap(index));
        EXPECT_EQ(job->getInstanceName(index), "");
        EXPECT_FALSE(job->getFrameTrackObject(index, 0) || job->getFrameTrackObject(0, index));
        UxVec2 point;
        EXPECT_EQ(job->getFrameInstancePoints(0, index, &point, 1), 0);
    }

    EXPECT_EQ(Extraction(*config, "missing.mp4").run(), "error extraction_failed");
    EXPECT_EQ(Extraction(*config, fixture("audio_only.m4a")).run(), "error extraction_failed");
    std::swap(config->yoloModelPath, config->yoloParamPath);
    EXPECT_EQ(Extraction(*config).run(), "error extraction_failed");
    config->yoloParamPath = colourModel() + "/model.param";  // loads, but runs on no frame
    config->yoloModelPath = colourModel() + "/model.bin";
    EXPECT_EQ(Extraction(*config).run(), "error extraction_failed");
    // The config is made afresh because the lines above have spoilt its first network, and now the
    // second alone should be at fault.
    config = colours();
    config->reidModelPath = "missing.bin";
    EXPECT_EQ(Extraction(*config).run(), "error extraction_failed");
    config->reidModelPath = "";
    // Here init itself refuses and gives null, so Extraction cannot be used: its constructor
    // writes to the job straight away.
    EXPECT_FALSE(UxVideoInstanceExtractor::init(UxJobInput::create().get(), config.get()));
}
