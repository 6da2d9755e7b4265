/*
 * Tests how a job runner reports and ends, how app records turn into engine records, and how
 * FFmpeg's log is set up and printed. The runner tests write what happens into one shared list,
 * and the order of its entries is the result. That list has no lock, so it relies on callbacks and
 * the runner's destructor running on the main thread, where the tests pump the queue.
 */
#include "kestrom/app/UxJobRunner.h"

#include <gtest/gtest.h>

#include <thread>

#include "kestrom/app/EngineRecords.h"
#include "kestrom/app/IOSEventReporter.h"
#include "kestrom/app/KestromEnvironment.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/fftools/FFmpegTool.h"

namespace {

// Shared by the runner, the listener and the tests, so a test that reads it clears it first.
std::vector<std::string> calls;

// A job whose thread only reports; it can't outlive the runner.
struct Runner : UxJobRunner {
    // The raw pointer goes straight into endOnMainThread, which supplies the shared pointer whose
    // last release leads to destruction on the main thread.
    static std::shared_ptr<Runner> create() { return endOnMainThread(new Runner); }
    ~Runner() override {
        EXPECT_TRUE(platform::MainQueue::isMainThread());
        // Destroying a joinable std::thread terminates the program, and a thread can't join
        // itself, which is why the destructor has to run elsewhere than on this thread.
        if (thread.joinable()) thread.join();
        calls.push_back("gone");
    }
    void stopJob() override { calls.push_back("stop"); }
    std::thread thread;
};

struct Listener : UxJobCallback {
    void onJobProgress(const std::shared_ptr<UxJobRunner>&, int64_t position,
                       int64_t duration) override {
        calls.push_back(std::to_string(position) + "/" + std::to_string(duration));
    }
    void onJobEnd(const std::shared_ptr<UxJobRunner>&) override { calls.push_back("end"); }
    void onJobEvent(const std::shared_ptr<UxJobRunner>&, bool error,
                    const std::string& value) override {
        calls.push_back((error ? "error " : "notice ") + value);
    }
};

}  // namespace

TEST(JobRunner, StopsBeforeTheDelegateHearsOfAnEnd) {
    calls.clear();
    const auto listener = std::make_shared<Listener>();
    // The reporter below stays in scope to the end, yet "gone" is expected, so it must not keep
    // the runner alive.
    auto runner = Runner::create();
    runner->cbDelegate = listener;
    IOSEventReporter reporter(runner);
    // The first argument picks the kind of event: 1 leaves no trace in the list, while 2 gives
    // "2/3".
    reporter.reportTwoArgEvent(1, 2, 3);
    reporter.reportTwoArgEvent(2, 2, 3);
    reporter.reportEvent("notify", "cancelled");
    reporter.reportEvent("other", "complete");
    reporter.reportEvent("error", "no disk");
    reporter.reportEvent("notify", "completed");
    runner = nullptr;
    platform::MainQueue::pump();
    // The runner is gone by now, so this report must neither crash nor add an entry.
    reporter.reportEvent("notify", "too late");
    platform::MainQueue::pump();
    // A "stop" stands directly before both the error and the end. The "other" event leaves
    // nothing, even with the value "complete".
    EXPECT_EQ(calls, (std::vector<std::string>{"2/3", "notice cancelled", "stop", "error no disk",
                                               "stop", "end", "gone"}));
}

TEST(JobRunner, EndsOnTheMainThreadEvenWhenItsJobHoldsItLast) {
    calls.clear();
    auto runner = Runner::create();
    // A plain reference doesn't count as an owner. It stays valid here because the thread's copy
    // holds the runner until released is set.
    Runner& self = *runner;
    std::atomic<bool> released = false;
    self.thread = std::thread([held = runner, &released]() mutable {
        while (!released) std::this_thread::yield();
        held = nullptr;
    });
    // The main thread lets go first, so the last reference is dropped on the job's own thread.
    runner = nullptr;
    released = true;
    while (calls.empty()) platform::MainQueue::pump(std::chrono::milliseconds(10));
    EXPECT_EQ(calls, std::vector<std::string>{"gone"});
}

// Missing parts must not spoil the rest of a record: with a null audio setting the video half
// still gets its defaults, while a null video setting as a whole gives zeros.
TEST(EngineRecords, TakeTheAppsDefaultsButZerosForNothing) {
    const auto settings = ExportSettings::create();
    settings->asetting = nullptr;
    const auto record = getExportSetting(settings.get());
    EXPECT_EQ(record->vsetting.codecname, "libx264");
    EXPECT_EQ(record->vsetting.profile, "high");
    EXPECT_EQ(record->asetting.agctype, "");
    const VideoEncSetting none = parseVideoEncSetting(nullptr);
    EXPECT_FALSE(none.hwencoder);
    EXPECT_EQ(none.crf + none.qp + none.refs + none.rcmode, 0);
    EXPECT_EQ(none.gopsec, 0);

    const auto input = UxJobInput::create();
    // The trim ends before it begins. The end is raised to the start, giving the empty range 9 to
    // 9 instead of a negative length.
    input->trimIn = 9;
    input->trimOut = 3;
    const auto desc = UxVideoInterpDesc::create();
    // A null input keeps its place with a default range, so indexes still match the app's list.
    desc->inputs = {input, nullptr};
    desc->outFile = "out";
    duzevuzuve::VideoInterpDesc job;
    getVideoInterpDesc(desc.get(), job);
    ASSERT_EQ(job.inputs.size(), 2U);
    EXPECT_EQ(job.inputs[0].trim, duzevuzuve::AVTimeRange(9, 9));
    EXPECT_EQ(job.inputs[1].trim, duzevuzuve::AVTimeRange());
    EXPECT_EQ(job.outFile, "out");
    EXPECT_EQ(job.interpFps, 120);

    AVRecordSetting recording;
    parseAVRecordSetting(UxAVRecordSetting::create().get(), recording);
    EXPECT_FALSE(recording.hasVideo);
    EXPECT_EQ(recording.asetting.codecname, "aac");
    EXPECT_FALSE(UxVideoInstanceExtractionConfig::create()->isValid());
    EXPECT_TRUE(parseVideoInstanceExtractionConfig(nullptr).useGPU);
}

TEST(KestromEnvironment, LogsOneLineAMessageFromItsLevelOn) {
    KestromEnvironment::initEnv();
    // Pairs of app level and FFmpeg level. Level 1 gives 32, which is AV_LOG_INFO, and each step
    // up to 5 is 8 lower; 7 lies past the end and gives 24, AV_LOG_WARNING. Being last, it also
    // sets what the messages below pass through.
    for (const auto& [app, ffmpeg] :
         {std::pair{-1, 48}, {0, 48}, {1, 32}, {2, 24}, {3, 16}, {4, 8}, {5, 0}, {7, 24}}) {
        KestromEnvironment::setLogLevel(unsigned(app));
        KestromEnvironment::initEnv();
        EXPECT_EQ(av_log_get_level(), ffmpeg) << app;
    }
    for (const char* question : {"-version", "-h"}) {  // the tool answers them past the log
        char* line[] = {const_cast<char*>("ffmpeg"), const_cast<char*>(question)};
        testing::internal::CaptureStdout();
        video_edit_with_cb(2, line, nullptr);
        EXPECT_FALSE(testing::internal::GetCapturedStdout().empty());
    }
    testing::internal::CaptureStderr();
    av_log(nullptr, AV_LOG_WARNING, "short\n");
    av_log(nullptr, AV_LOG_INFO, "below the level\n");
    av_log(nullptr, AV_LOG_ERROR, "%s\n", std::string(2000, 'x').c_str());
    // The 2000 letters are cut to 1023, and the line still ends in a newline.
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "jqffmpeg: short\njqffmpeg: " + std::string(1023, 'x') + "\n");
}
