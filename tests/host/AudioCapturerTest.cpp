/*
 * Runs the microphone capturer against a source that the test installs in the platform's input
 * queue, then runs both capturers where no device can be opened. In the first test samples go from
 * the source through the queue to the delegate, which checks and counts the bytes. The second
 * expects failure codes and an error text instead.
 */
#include "kestrom/host/AudioCapturer.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <thread>

#include "kestrom/host/VideoCapturer.h"

using namespace duzevuzuve;

TEST(AudioCapturer, DeliversTheMicrophone) {
    struct Listener : AudioCapturerDelegate {
        void AudioCaptureOutputData(const void* data, uint32_t size) override {
            EXPECT_EQ(static_cast<const int16_t*>(data)[size / 2 - 1], 7);
            bytes += size;
        }
        std::atomic<uint32_t> bytes = 0;
    };
    platform::AudioInputQueue::setSource([](int16_t* samples, int frames, int, int channels) {
        std::fill_n(samples, frames * channels, int16_t(7));
        return frames;
    });
    const auto listener = std::make_shared<Listener>();
    AudioCapturer capturer;
    capturer.delegate = listener;
    EXPECT_EQ(capturer.initWithAudioSampleRate(16000, 2), 0);
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(capturer.startCapture(), 0);
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    capturer.stopCapture();
    const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - start;
    // Two channels of 2 bytes make 4 bytes a frame, so 300 ms at 16000 Hz are about 19200 bytes,
    // or 0.3 s.
    const double heard = double(listener->bytes) / (16000 * 4);
    EXPECT_GT(heard, 0.25);
    // The clock runs from before the start until after the stop, so sound delivered faster than
    // real time fails here.
    EXPECT_LE(heard, passed.count());
    // The source is set for the whole process and would otherwise stay in place for later tests.
    platform::AudioInputQueue::setSource(nullptr);
}

TEST(Capturers, TellWhereThereIsNoDevice) {
    // ALSA takes its configuration from this path; an empty one defines no device to open.
    setenv("ALSA_CONFIG_PATH", "/dev/null", 1);
    AudioCapturer microphone;
    EXPECT_LT(microphone.initWithAudioSampleRate(0, 2), 0);
    EXPECT_EQ(microphone.initWithAudioSampleRate(16000, 2), 0);
    EXPECT_LT(microphone.startCapture(), 0);
    unsetenv("ALSA_CONFIG_PATH");

    if (platform::Camera::open(platform::Camera::kFront)) GTEST_SKIP() << "there is a camera";
    std::string error;
    EXPECT_FALSE(VideoCapturer::create({}, &error));
    EXPECT_EQ(error, "VideoCapturer::Get Camera Faild!");
}
