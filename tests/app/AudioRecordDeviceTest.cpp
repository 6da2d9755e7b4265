/*
 * Records from a synthetic microphone and checks the length of the files and what the listener is
 * told. The fixture feeds a sine to the input queue, listens to the device itself and gathers
 * errors and interruptions in its fields. Errors arrive only some time after start, so the tests
 * pump until they are there. A file is measured only once close, another start or an error has
 * finished it.
 */
#include <sys/resource.h>

#include <cmath>
#include <csignal>
#include <filesystem>

#include "kestrom/app/UxAudioRecordDevice.h"
#include "platform/AudioInputQueue.h"
#include "platform/AudioSession.h"
#include "tests/app/Host.h"
#include "tests/support/MediaFile.h"
#include "tests/support/Sleep.h"
#include "tests/support/TemporaryFile.h"

namespace {

using platform::AudioInputQueue;
using platform::AudioSession;

class AudioRecordDeviceTest : public testing::Test, public AVRecordDevListener {
protected:
    AudioRecordDeviceTest() {
        // Delivers a sine until silentAfter seconds are used up, then no frames at all. At a rate
        // of 44100 and a limit of 1, a request for 1024 frames after 44000 gets the last 100, and
        // the next one 0. The phase follows heard, so the wave runs on without a jump between
        // calls, and all channels of a frame are equal.
        AudioInputQueue::setSource([this](int16_t* samples, int frames, int rate, int channels) {
            const int count = int(std::min<int64_t>(frames, silentAfter * rate - heard));
            for (int i = 0; i < count * channels; ++i)
                samples[i] = int16_t(8000 * std::sin(0.1 * double(heard + i / channels)));
            heard += std::max(count, 0);
            return std::max(count, 0);
        });
        device->listener = self;
    }
    ~AudioRecordDeviceTest() override {
        // The device is closed first, while the fields that the source and the listener use still
        // exist.
        device->close();
        AudioInputQueue::setSource(nullptr);
    }

    void onRecDevEvent(const std::shared_ptr<UxAudioRecordDevice>& from, bool error,
                       const std::string& value) override {
        EXPECT_EQ(from, device);
        EXPECT_TRUE(error);
        errors.push_back(value);
    }
    void onRecDevInterruption(const std::shared_ptr<UxAudioRecordDevice>&, bool resume) override {
        interruptions += resume ? 'r' : 'i';
    }

    static std::shared_ptr<UxAVRecordSetting> into(const std::string& name) {
        auto setting = UxAVRecordSetting::create();
        setting->file = temporaryFile(name);
        setting->meta = temporaryFile(name + ".meta");
        return setting;
    }
    static double recorded(const std::string& name) {
        EXPECT_TRUE(UxAudioRecordDevice::validMovFile(temporaryFile(name))) << name;
        return MediaFile(temporaryFile(name)).seconds(AVMEDIA_TYPE_AUDIO);
    }

    const std::shared_ptr<UxAudioRecordDevice> device = UxAudioRecordDevice::create();
    // The test framework owns the fixture, so the deleter does nothing; an ordinary one would
    // destroy the fixture twice.
    const std::shared_ptr<AVRecordDevListener> self{this, [](auto*) {}};
    std::atomic<int> silentAfter = 1000;  // seconds until the microphone vanishes
    int64_t heard = 0;
    std::vector<std::string> errors;
    std::string interruptions;
};

}  // namespace

TEST_F(AudioRecordDeviceTest, RecordsWithoutThePauses) {
    EXPECT_FALSE(device->start(nullptr));
    EXPECT_FALSE(device->isStarted());
    ASSERT_TRUE(device->start(into("voice.m4a").get()));
    double seconds = sleepMs(400);
    EXPECT_TRUE(device->isStarted());
    // The mean of a rectified sine is 2 / pi of its peak, here 0.244 * 0.637, or about 0.155.
    EXPECT_NEAR(device->getLatestAudioSample(true), 8000 / 32768.0 * 2 / M_PI, 0.03);
    EXPECT_EQ(device->getLatestAudioSample(false), 0);
    device->setVolume(false, 0);  // not the microphone's
    seconds += sleepMs(100);
    EXPECT_GT(device->getLatestAudioSample(true), 0.1);
    device->pause();
    // A second pause must not call for a second resume.
    device->pause();
    EXPECT_TRUE(device->isPaused());
    sleepMs(700);
    EXPECT_EQ(device->getLatestAudioSample(true), 0);
    device->resume();
    EXPECT_FALSE(device->isPaused());
    device->setVolume(true, 0);
    // Muted time still counts. The file should last 0.4 + 0.1 + 0.5 seconds, without the 0.7 of
    // the pause.
    seconds += sleepMs(500);
    EXPECT_EQ(device->getLatestAudioSample(true), 0);
    device->close();
    EXPECT_FALSE(device->isStarted());
    EXPECT_NEAR(recorded("voice.m4a"), seconds, 0.1);
    EXPECT_TRUE(errors.empty());
}

TEST_F(AudioRecordDeviceTest, ASecondStartFinishesTheFirstFile) {
    device->start(into("first.mov").get());
    const double seconds = sleepMs(300);
    device->start(into("second.mov").get());
    EXPECT_NEAR(recorded("first.mov"), seconds, 0.1);
    device->close();  // at once
    if (std::filesystem::exists(temporaryFile("second.mov"))) recorded("second.mov");
}

TEST_F(AudioRecordDeviceTest, TellsWhenTheMicrophoneVanishesOrIsMissing) {
    silentAfter = 1;
    device->start(into("short.mov").get());
    ASSERT_TRUE(pumpUntil([&] { return !errors.empty(); }));
    EXPECT_EQ(errors.back(), "start audio capture failed");
    EXPECT_FALSE(device->isStarted());
    EXPECT_NEAR(recorded("short.mov"), 1, 0.1);

    AudioInputQueue::setSource(nullptr);
    // Without a source the queue turns to ALSA, which finds no device in an empty configuration.
    setenv("ALSA_CONFIG_PATH", "/dev/null", 1);
    device->start(into("none.mov").get());
    EXPECT_TRUE(pumpUntil([&] { return errors.size() == 2; }));
    unsetenv("ALSA_CONFIG_PATH");
    EXPECT_FALSE(std::filesystem::exists(temporaryFile("none.mov")));
}

TEST_F(AudioRecordDeviceTest, TellsWhenTheRecordingCantBeWritten) {
    device->start(into("no such folder/voice.mov").get());
    ASSERT_TRUE(pumpUntil([&] { return !errors.empty(); }));
    EXPECT_EQ(errors.back(), "voice.mov: there is no such file or folder");
    EXPECT_FALSE(device->isStarted());

    // What fits is kept, and whole once there is room for the header.
    signal(SIGXFSZ, SIG_IGN);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    // Only the soft limit is lowered. The hard one stays, as an ordinary process couldn't raise it
    // again afterwards.
    const rlimit limit{20000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
    device->start(into("full.mov").get());
    EXPECT_TRUE(pumpUntil([&] { return errors.size() == 2; }));
    // The limit holds for the whole process, and the recovery below needs room to write, so it is
    // lifted first.
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(errors.back(), "full.mov: the file would be larger than it may be here");
    const std::string movie = temporaryFile("full.mov");
    EXPECT_FALSE(UxAudioRecordDevice::validMovFile(movie));
    EXPECT_TRUE(UxAudioRecordDevice::recoveryMovFileFromMeta(movie, movie + ".meta"));
    EXPECT_GT(recorded("full.mov"), 0.4);
}

TEST_F(AudioRecordDeviceTest, PassesOnInterruptions) {
    AudioSession::beginInterruption();
    EXPECT_EQ(interruptions, "") << "nothing is recorded";
    device->start(into("interrupted.mov").get());
    AudioSession::beginInterruption();
    // An end without leave to resume isn't passed on, so the text stays "i" until the end that
    // allows it.
    AudioSession::endInterruption(false);
    EXPECT_EQ(interruptions, "i");
    AudioSession::endInterruption(true);
    EXPECT_EQ(interruptions, "ir");
    device->close();
    AudioSession::beginInterruption();
    EXPECT_EQ(interruptions, "ir");
}
