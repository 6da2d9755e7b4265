#include "kestrom/jobs/FFmpegCommandLineRunner.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>

#include "kestrom/jobs/CmdTable.h"
#include "tests/support/EventLog.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MediaFile.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;
namespace fs = std::filesystem;

namespace {

class Job : public FFmpegCommandLineRunner {
public:
    Job(std::shared_ptr<EventReporter> reporter, std::function<void(Job&)> run)
        : FFmpegCommandLineRunner(std::move(reporter)), run_(std::move(run)) {}
    ~Job() override { releaseHandleThread(); }

private:
    void threadLoopInternal() override {
        resetTaskDur();
        run_(*this);
        clearFileCache();
        reporter.complete();
    }
    const std::function<void(Job&)> run_;
};

std::shared_ptr<CmdTable> copy(const std::string& input, const std::string& output) {
    auto table = std::make_shared<CmdTable>();
    table->addSingleOption("ffmpeg");
    table->addInputOption(input, {0, INT64_MAX}, {}, true, true);
    table->addPairOption("-c", "copy");
    table->addOutFileOption(output);
    return table;
}

std::string content(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace

TEST(CommandLineJob, AddsUpItsProgress) {
    const auto events = std::make_shared<EventLog>();
    std::string first;
    const std::string second = temporaryFile("second.mkv");
    Job job(events, [&](Job& job) {
        job.addTaskDur(4'000'000);
        job.addTaskDur(2'000'000);
        first = job.newTemporaryFile("", "first", 1, ".mkv");
        EXPECT_NE(job.newTemporaryFile("", "first", 1, ".mkv"), first);
        EXPECT_TRUE(job.runCmdTable(copy(fixture("bframes.mp4"), first), 4'000'000));
        EXPECT_TRUE(fs::exists(first));
        EXPECT_TRUE(job.runCmdTable(copy(fixture("video_only.mp4"), second), 2'000'000));
    });
    job.startThread();
    ASSERT_TRUE(events->waitFor("notify", "complete"));
    EXPECT_FALSE(fs::exists(first));
    EXPECT_TRUE(fs::exists(second));

    const auto ends = events->numbers(kExportPosition);
    ASSERT_EQ(ends.size(), 2U);
    EXPECT_EQ(ends[0].first, 4'000'000);
    EXPECT_EQ(ends[1].first, 6'000'000);
    int64_t last = 0;
    for (const auto& event : events->numbers(kPlayPosition)) {
        EXPECT_GE(event.first, last);
        EXPECT_LE(event.first, 6'000'000);
        EXPECT_EQ(event.second, 6'000'000);
        last = event.first;
    }
    EXPECT_GT(last, 4'000'000);
}

TEST(CommandLineJob, EndsOnceAndWithTheTruth) {
    const std::string film = temporaryFile("film.mp4"), link = temporaryFile("link.mp4");
    fs::copy(fixture("bframes.mp4"), film);
    fs::create_symlink(film, link);
    const std::string good = content(film), out = temporaryFile("none.mp4");
    const std::shared_ptr<CmdTable> cases[] = {
        copy(film, link),
        copy(film, temporaryFile("./film.mp4")),
        copy("file:" + film, film),
        copy(temporaryFile("missing.mp4"), out),
        copy(film, temporaryFile("no_folder/out.mp4")),
        copy(film, "/dev/full"),
        nullptr,
    };
    for (const auto& table : cases) {
        const auto events = std::make_shared<EventLog>();
        bool secondRan = true;
        Job job(events, [&](Job& job) {
            EXPECT_FALSE(job.runCmdTable(table, 1'000'000));
            secondRan = job.runCmdTable(copy(film, out), 1'000'000);
        });
        job.startThread();
        job.waitThreadExit();
        EXPECT_EQ(events->values("error").size(), 1U);
        EXPECT_TRUE(events->values("notify").empty());
        EXPECT_FALSE(secondRan);
        EXPECT_FALSE(fs::exists(out));
        EXPECT_EQ(content(film), good);
    }
}

TEST(CommandLineJob, KeepsTheEarlierFileWhenStopped) {
    const std::string out = temporaryFile("earlier.mkv");
    fs::copy(fixture("bframes.mkv"), out);
    const auto events = std::make_shared<EventLog>();
    Job job(events, [&](Job& job) {
        const auto endless = std::make_shared<CmdTable>();
        endless->addSingleOption("ffmpeg");
        endless->addPairOption("-stream_loop", "-1");
        endless->addPairOption("-i", fixture("bframes.mp4"));
        endless->addOutFileOption(out);
        job.addTaskDur(INT64_MAX / 2);
        job.runCmdTable(endless, INT64_MAX / 2);
    });
    job.startThread();
    events->waitForAny(kPlayPosition);
    Job waiting(events, [&](Job& job) { job.runCmdTable(copy(fixture("bframes.mp4"), out), 1); });
    waiting.startThread();  // one command line at a time
    waiting.releaseHandleThread();
    EXPECT_FALSE(job.isQuit());
    job.releaseHandleThread();
    EXPECT_TRUE(events->values("notify").empty());
    EXPECT_TRUE(events->values("error").empty());
    EXPECT_EQ(content(out), content(fixture("bframes.mkv")));
    for (const auto& file : fs::directory_iterator(fs::path(out).parent_path()))
        EXPECT_FALSE(file.path().filename().string().starts_with(".kestrom-part"));
}
