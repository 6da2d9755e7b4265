/*
 * Renders a timeline's audio into a vector of floats for tests to measure. mixFrom opens a new
 * play period, pulls blocks until the mixer reports the end and leaves them in sound; peakAt reads
 * that buffer, so its times count from the start of the last mix.
 */
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <thread>

#include "kestrom/timeline/AudioSourceMixer.h"
#include "kestrom/timeline/Timeline.h"

namespace duzevuzuve {

// Hears what a timeline would send to an encoder.
class TimelineSound : public testing::Test {
protected:
    static constexpr int kRate = 44100;
    const AVSampleAttributes kFormat{AV_SAMPLE_FMT_FLT, kRate, 2};

    TimelineSound() { timeline->setAudioFormat(kFormat); }

    // Mixes the timeline from a time to its end, as an export does.
    void mixFrom(int64_t start) {
        AudioSourceMixer mixer(kFormat, kFormat);
        // The serial goes up with each mix, and mixer and timeline get the same period before the
        // first block.
        PlayPeriod period{++serial, start};
        mixer.reset(period);
        timeline->seek(period, false);
        sound.clear();
        for (auto status = MixerStatus::kNotReady; status != MixerStatus::kEnd;) {
            AudioCommRenderEnv env = mixer.getBlock(nullptr, timeline->getStreamingStates().get());
            timeline->renderAudio(env);
            PlayPoint out;
            status = mixer.mixSources(out);
            if (status == MixerStatus::kMixed) {
                auto* data = reinterpret_cast<const float*>(mixer.getMixedFrame()->data[0]);
                sound.insert(sound.end(), data, data + mixer.getMixedFrame()->nb_samples * 2);
            } else {
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            }
        }
        timeline->stopAudioRender();
        timeline->stopAllDec();
    }

    // The loudest sample within 10 ms of a time after the start.
    float peakAt(double seconds) const {
        float peak = 0;
        // Samples are interleaved in two channels. For 0.5 s the window starts near frame 21609,
        // float 43218, and spans 882 frames or 20 ms; behind the end of the sound the peak is 0.
        size_t first = size_t(std::max(seconds - 0.01, 0.0) * kRate) * 2;
        for (size_t i = first; i < first + kRate / 50 * 2 && i < sound.size(); ++i) {
            peak = std::max(peak, std::abs(sound[i]));
        }
        return peak;
    }

    std::shared_ptr<Timeline> timeline = Timeline::CreateTimeline(nullptr);
    std::vector<float> sound;
    int serial = 0;
};

}  // namespace duzevuzuve
