#include "kestrom/jobs/record/AudioRecorder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>

#include "tests/support/EventLog.h"
#include "tests/support/MediaFile.h"
#include "tests/support/TemporaryFile.h"

namespace {

constexpr int kRate = 44100;
constexpr int64_t kStart = 5'000'000'000;  // us that the machine has been running

// A source whose clock may run fast. Its sound is a function of the true time, in seconds.
struct Source {
    std::function<float(double)> sound;
    double rate = kRate;  // samples in a true second
    bool isApp = false;
    int64_t taken = 0;

    double now() const { return double(taken) / rate; }
    // The next 20 ms. Sound of the app goes to the right channel, the other to the left.
    void deliver(AudioRecorder& recorder, bool lost = false) {
        std::vector<int16_t> samples(kRate / 50 * 2);
        const double time = now();
        for (size_t i = isApp; i < samples.size(); i += 2)
            samples[i] = int16_t(10000 * sound(double(taken++) / rate));
        if (!lost)
            recorder.sendInputBuffer(isApp, kRate, 2, 0, kStart + int64_t(time * 1e6),
                                     reinterpret_cast<const uint8_t*>(samples.data()),
                                     int(samples.size() * 2));
    }
};

float tone(double time) {
    return float(std::sin(2 * std::numbers::pi * 440 * time));
}

// Records what a function delivers each time it is asked, as fast as the machine can, until it
// returns false or an error is told.
struct Recording {
    using Deliver = std::function<bool(AudioRecorder&, AVRecordStates&)>;

    Recording(const Deliver& deliver, bool withApp) {
        struct Capture : ScreenCapture {
            bool startAudio() override { return started_ = true; }
            void stopAudio() override { started_ = false; }
            int32_t readAudio(AudioRecorder* recorder, bool isApp) override {
                if (isApp || ended) return kNothingNew;
                if (!deliver(*recorder)) ended = true;
                return 0;
            }
            std::function<bool(AudioRecorder&)> deliver;
            std::atomic<bool> ended = false;
        };
        const auto setting = std::make_shared<AVRecordSetting>();
        setting->file = temporaryFile("recording.m4a");
        setting->meta = temporaryFile("recording.meta");
        setting->hasVideo = false;
        setting->hasAudioApp = withApp;
        setting->asetting.samplerate = kRate;
        setting->normalize();
        const auto states = std::make_shared<AVRecordStates>(events, false);
        const auto muxer = std::make_shared<AVRecordMuxer>(setting, states);
        const auto capture = std::make_shared<Capture>();
        capture->deliver = [&](AudioRecorder& recorder) { return deliver(recorder, *states); };
        {
            AudioRecorder recorder(setting, states, muxer, capture);
            recorder.startThread();
            while (!capture->ended && events->values("error").empty())
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        muxer->writeEof();
        EXPECT_TRUE(MediaWriter::isValidMovFile(setting->file));
        MediaFile file(setting->file);
        for (const AVFramePtr& frame : file.decode(AVMEDIA_TYPE_AUDIO)) {
            for (int channel = 0; channel < 2; ++channel) {
                const auto* samples = reinterpret_cast<const float*>(frame->data[channel]);
                channels[channel].insert(channels[channel].end(), samples,
                                         samples + frame->nb_samples);
            }
        }
    }

    double seconds() const { return double(channels[0].size()) / kRate; }
    // How loud it is for 10 ms.
    float loudness(int channel, double time) const {
        const auto& samples = channels[channel];
        float loudest = 0;
        for (size_t i = size_t(time * kRate); i < size_t((time + 0.01) * kRate); ++i)
            if (i < samples.size()) loudest = std::max(loudest, std::abs(samples[i]));
        return loudest;
    }

    const std::shared_ptr<EventLog> events = std::make_shared<EventLog>();
    std::vector<float> channels[2];
};

}  // namespace

TEST(AudioRecorder, KeepsHolesAndLeavesOutPauses) {
    Source mic{tone};
    const Recording recording(
        [&](AudioRecorder& recorder, AVRecordStates& states) {
            const double time = mic.now();
            const bool paused = time > 1.99 && time < 2.99;
            if (time > 2.99 && states.totalPauseDur == 0) states.totalPauseDur = 1'000'000;
            mic.deliver(recorder, paused || (time > 0.99 && time < 1.29));
            return time < 3.9;
        },
        false);
    EXPECT_NEAR(recording.seconds(), 2.92, 0.05);
    for (double time = 0.02; time < 2.88; time += 0.01) {
        const bool hole = time > 1.02 && time < 1.27;
        const bool edge = !hole && time > 0.98 && time < 1.32;
        EXPECT_TRUE(edge || hole == (recording.loudness(0, time) < 0.05)) << time;
    }
}

// Both hear the same beep every two seconds. What differs doesn't grow: ten minutes are like one.
TEST(AudioRecorder, KeepsSoundsTogetherWhoseClocksDiffer) {
    constexpr double kSeconds = 60;
    const auto beep = [](double time) { return std::fmod(time, 2) < 0.2 ? tone(time) : 0; };
    for (const double speed : {0.99, 1.01}) {
        Source mic{beep}, app{beep, kRate * speed, true};
        const Recording recording(
            [&](AudioRecorder& recorder, AVRecordStates&) {
                for (const double end = mic.now() + 1; mic.now() < end;)
                    (app.now() < mic.now() ? app : mic).deliver(recorder);
                return mic.now() < kSeconds;
            },
            true);
        EXPECT_NEAR(recording.seconds(), kSeconds, 1);
        const auto beeps = [&](int channel) {
            std::vector<double> times;
            for (double time = 0; time < recording.seconds(); time += 0.01)
                if (recording.loudness(channel, time) > 0.1 &&
                    (times.empty() || time - times.back() > 1))
                    times.push_back(time);
            return times;
        };
        const std::vector<double> left = beeps(0), right = beeps(1);
        ASSERT_EQ(left.size(), right.size());
        ASSERT_NEAR(double(left.size()), kSeconds / 2, 2);
        double apart = 0;
        for (size_t i = 0; i < left.size(); ++i)
            apart = std::max(apart, std::abs(left[i] - right[i]));
        EXPECT_LT(apart, 0.1);
    }
}

TEST(AudioRecorder, TellsWhenItCantGoOn) {
    Source mic{tone};
    const Recording recording(
        [&](AudioRecorder& recorder, AVRecordStates&) {
            if (mic.now() > 0.99) recorder.setVolume(false, NAN);  // the encoder refuses that
            mic.deliver(recorder);
            return true;
        },
        false);
    EXPECT_EQ(recording.events->values("error"), std::vector<std::string>{"encode audio failed"});
    EXPECT_NEAR(recording.seconds(), 1, 0.1) << "what came before is kept";
}
