/*
 * Runs whole jobs on fixture files and judges the files they write, by frame numbers and by the
 * level of known tones. Jobs run on their own threads and tell their outcome through an event
 * reporter, which the tests read afterwards. The merged sound becomes the input of the muxer, and
 * its output that of the trimmer, so the steps of the first test depend on each other.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <map>
#include <mutex>
#include <numbers>
#include <numeric>

#include "Measures.h"
#include "kestrom/app/UxTimelineContext.h"
#include "kestrom/core/EventReporter.h"
#include "kestrom/host/Mp3Writer.h"
#include "kestrom/host/utils_oc.h"
#include "kestrom/jobs/merge/AVMuxFFmpegRunner.h"
#include "kestrom/jobs/merge/AudioMergeFFmpegRunner.h"
#include "kestrom/jobs/trim/VideoAccurateTrimer.h"
#include "platform/MainQueue.h"

using namespace duzevuzuve;

namespace {

// Keeps the first value of each key.
class Events : public EventReporter {
public:
    void reportEvent(const std::string& key, const std::string& value) override {
        std::lock_guard lock(mutex_);
        values_.emplace(key, value);
    }
    void reportTwoArgEvent(int, int64_t, int64_t) override {}

    std::string value(const std::string& key) {
        std::lock_guard lock(mutex_);
        // Looks before reading, as operator[] would insert an empty value, and emplace would then
        // keep that instead of the real one.
        return values_.contains(key) ? values_[key] : "";
    }

private:
    std::mutex mutex_;
    std::map<std::string, std::string> values_;
};

// The job's error, or "complete".
template <class Job, class Descriptor>
std::string run(const Descriptor& descriptor) {
    const auto events = std::make_shared<Events>();
    Job job(events, std::make_shared<Descriptor>(descriptor));
    job.startThread();
    // The outcome is complete only once the thread has ended.
    job.waitThreadExit();
    // Joined, so that a job which reports an error and still completes doesn't pass for
    // "complete".
    return events->value("error") + events->value("notify");
}

AVClipItem clip(const std::string& path, int64_t start) {
    AVClipItem item;
    item.path = path;
    item.timelineRange.moveToStart(start);
    return item;
}

// Both ends are included: 13 to 55 are 43 numbers.
std::vector<int> numbers(int first, int last) {
    std::vector<int> all(last - first + 1);
    std::iota(all.begin(), all.end(), first);
    return all;
}

}  // namespace

TEST(Host, MergesMuxesAndTrims) {
    AudioMergeTaskDescriptor merge;
    merge.outFile = "merged.m4a";
    merge.duration = 3'000'000;
    // Two seconds each, of 500 and 1000 Hz.
    merge.tracks = {{clip("fixtures/red.mp4", 0)}, {clip("fixtures/lime.mp4", 1'000'000)}};
    ASSERT_EQ(run<AudioMergeFFmpegRunner>(merge), "complete");

    AVMuxTaskDescriptor mux;
    mux.outFile = "muxed.mp4";
    mux.duration = 3'000'000;
    mux.audio = std::make_shared<AVClipItem>(clip("merged.m4a", 0));
    mux.video = std::make_shared<AVClipItem>(clip("fixtures/many_keys.mp4", 0));
    EXPECT_FALSE(mux.video->valid(true)) << "it has no audio";
    ASSERT_EQ(run<AVMuxFFmpegRunner>(mux), "complete");
    // Three seconds with 25 pictures each.
    EXPECT_EQ(frameNumbersOf("muxed.mp4"), numbers(0, 74));
    const std::vector<float> audio = audioOf("muxed.mp4");
    // Spreading mono over two channels scales it by 1/√2, so 0.125 becomes about 0.088.
    const double level = 0.125 / std::numbers::sqrt2;  // mono, spread over two channels
    for (const double second : {0.5, 1.5, 2.5}) {
        // The first clip sounds from 0 to 2 s, the second from 1 to 3 s. So 0.5 s has only 500 Hz,
        // 1.5 s has both and 2.5 s only 1000 Hz.
        EXPECT_NEAR(tone(audio, second, 500), second < 2 ? level : 0, 0.02) << second;
        EXPECT_NEAR(tone(audio, second, 1000), second > 1 ? level : 0, 0.02) << second;
    }

    // Neither end is a key frame.
    ASSERT_EQ(VideoAccurateTrimer({"muxed.mp4", "trimmed.mp4", 520'000, 2'200'000}).run(), 0);
    // At 25 pictures a second, 0.52 s is picture 13 and 2.2 s is picture 55, which is still
    // included.
    EXPECT_EQ(frameNumbersOf("trimmed.mp4"), numbers(13, 55));

    merge.tracks = {{clip("missing.mp3", 0)}};
    EXPECT_EQ(run<AudioMergeFFmpegRunner>(merge), "missing.mp3 can't be read");
}

TEST(Host, WritesAnMp3FromItsOwnSamples) {
    const auto writer = std::make_shared<Mp3Writer>();
    const Mp3Recorder recorder(writer);
    writer->startRecord("own.mp3");
    AudioSampleBuffer block{kSampleRate, 2, {}};  // 10 ms of 700 Hz on the left
    for (int i = 0; i < kSampleRate / 100; ++i) {
        // 10 ms hold exactly 7 waves of 700 Hz, so the block can be repeated without a jump.
        const double value = std::sin(2 * std::numbers::pi * 700 * i / kSampleRate);
        block.samples.insert(block.samples.end(), {int16_t(value * 16384), 0});
    }
    for (int i = 0; i < 150; ++i)
        recorder.recvFrame(utils_oc::AudioSampleBuffer2AVFrame(block).get());
    // A buffer without samples gives no frame, so the recorder gets null here and has to ignore
    // it.
    recorder.recvFrame(utils_oc::AudioSampleBuffer2AVFrame({}).get());
    ASSERT_TRUE(writer->finishRecord());

    const std::vector<float> audio = audioOf("own.mp3");
    // 150 blocks of 10 ms.
    EXPECT_NEAR(double(audio.size()) / kSampleRate, 1.5, 0.05);
    // The peak of 16384 is 0.5 of full scale. One moment near each end shows that the tone lasts
    // throughout.
    for (const double second : {0.1, 1.35}) EXPECT_NEAR(tone(audio, second, 700), 0.5, 0.04);
}

TEST(Host, ReadsWhyACommandLineFailed) {
    const std::vector<std::string> errors = ffmpeg({"-i", "missing.mp4", "never.mp4"});
    ASSERT_FALSE(errors.empty());
    // The step that failed comes first, then the system's text for the error.
    EXPECT_EQ(errors[0], "open_input:No such file or directory");
}

TEST(Host, HearsOfGlobalEvents) {
    // The reporter is handed over on the next line; this pointer only looks into it and must not
    // be deleted.
    const auto events = new Events;
    setGlobalEventReporter(std::unique_ptr<Events>(events));
    const auto first = UxTimelineContext::create(), second = UxTimelineContext::create();
    // Two contexts are asked for a picture one right after the other, before any waiting.
    for (const auto& context : {first, second}) {
        context->getTimeline()->appendVideoTrack()->appendClip("fixtures/red.mp4");
        context->seek(0);
    }
    // Pumps the main queue in steps of 10 ms, for about a minute at most, and stops as soon as the
    // event is there.
    for (int wait = 0; wait < 6000 && events->value("vrrunnera").empty(); ++wait)
        platform::MainQueue::pump(std::chrono::milliseconds(10));
    EXPECT_EQ(events->value("vrrunnera"), "2") << "render threads at a time";
}
