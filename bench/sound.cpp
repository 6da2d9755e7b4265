// How long a block of sound takes with six tracks of changed voices, against its playing time.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include "kestrom/timeline/AudioSourceMixer.h"
#include "kestrom/timeline/Timeline.h"

using namespace duzevuzuve;

namespace {

constexpr int64_t kDuration = 20'000'000;
const AVSampleAttributes kFormat(AV_SAMPLE_FMT_FLT, 44100, 2);

std::shared_ptr<Timeline> makeTimeline(const char* media) {
    auto timeline = Timeline::CreateTimeline(nullptr);
    timeline->setAudioFormat(kFormat);
    // As in an export: this thread decodes and changes the voices too.
    timeline->getStreamingStates()->setStatus(kStreamingCompiling);
    timeline->insertVideoTrack(-1, kVideoTrackMain)->setTimelineOutPoint(kDuration);
    for (const double semitones : {-8, -5, -2, 3, 6, 9}) {
        const auto clip = timeline->insertAudioTrack(-1)->insertClip(media, -1);
        clip->setLoop(true);
        clip->setTone({VoiceToneParameter::pitchConvert(semitones), 1, 1});
    }
    return timeline;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 2) {
        std::fprintf(stderr, "usage: %s MEDIA\n", argv[0]);
        return 1;
    }
    av_log_set_level(AV_LOG_ERROR);
    const auto timeline = makeTimeline(argv[1]);
    AudioSourceMixer mixer(kFormat, kFormat);
    // The best of several passes, block by block: what else the machine does isn't counted, nor is
    // the opening of the files.
    std::vector<double> times(size_t(kDuration / mixer.getOneMixDuration()), 1e9);
    for (int pass = 0; pass < 5; ++pass) {
        const PlayPeriod period{pass, 0};
        mixer.reset(period);
        timeline->seek(period, false);
        for (double& best : times) {
            const auto start = std::chrono::steady_clock::now();
            PlayPoint out;
            do {
                AudioCommRenderEnv env =
                    mixer.getBlock(nullptr, timeline->getStreamingStates().get());
                timeline->renderAudio(env);
            } while (mixer.mixSources(out) != MixerStatus::kMixed);
            const std::chrono::duration<double, std::milli> time =
                std::chrono::steady_clock::now() - start;
            best = std::min(best, time.count());
        }
    }
    timeline->stopAudioRender();
    timeline->stopAllDec();

    std::sort(times.begin(), times.end());
    std::printf("%zu blocks of %.1f ms: median %.2f ms, worst %.2f ms\n", times.size(),
                double(mixer.getOneMixDuration()) / 1000, times[times.size() / 2], times.back());
}
