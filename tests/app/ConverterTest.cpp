/*
 * Runs the media jobs for converting, reversing, recoding, interpolating and drawing waveforms,
 * and judges them by what their delegate hears and by the files they leave. Work goes on in the
 * background, but a delegate is called only while the main queue is pumped, so the tests pump
 * until an end or an error arrives. Descriptions are shared by several jobs that write to the same
 * output, so the jobs run strictly one after another.
 */
#include "kestrom/app/UxAVConverter.h"

#include <gtest/gtest.h>

#include <fstream>
#include <functional>

#include "kestrom/app/UxAVReverser.h"
#include "kestrom/app/UxFFmpegCmdRunner.h"
#include "kestrom/app/UxVideoInterpolator.h"
#include "kestrom/app/UxVideoRecodec.h"
#include "kestrom/app/UxWaveForm.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MediaFile.h"
#include "tests/support/MotionNetwork.h"
#include "tests/support/TemporaryFile.h"

using platform::MainQueue;

namespace {

// Progress is merely counted, while an end or an event also fills last. So last stays empty as
// long as the job runs, and afterwards tells a proper end, "end", from a message.
struct Listener : UxJobCallback {
    void onJobProgress(const std::shared_ptr<UxJobRunner>&, int64_t, int64_t) override { calls++; }
    void onJobEnd(const std::shared_ptr<UxJobRunner>&) override { last = "end", calls++; }
    void onJobEvent(const std::shared_ptr<UxJobRunner>&, bool, const std::string& value) override {
        last = value, calls++;
    }
    // Pumps the main queue itself, since nothing else in these tests would deliver the calls. It
    // returns at once if the outcome has been heard already.
    std::string waitForEnd() {
        while (last.empty()) MainQueue::pump(std::chrono::milliseconds(10));
        return last;
    }
    std::string last;
    int calls = 0;
};

// Uses create of the requested type, so that a caller can fill in the fields which only that type
// has, as slowMotion does. The input path is taken as it is, whereas the output is a name in the
// temporary folder.
template <class Desc = UxJobDesc>
std::shared_ptr<Desc> describe(const std::string& in, const std::string& out) {
    const auto desc = Desc::create();
    desc->inputs.push_back(UxJobInput::create());
    desc->inputs[0]->inFile = in;
    desc->outFile = temporaryFile(out);
    return desc;
}

std::shared_ptr<UxVideoInterpDesc> slowMotion(const std::string& in, const std::string& out) {
    const auto desc = describe<UxVideoInterpDesc>(in, out);
    desc->modelDir = temporaryFile("");
    desc->modelName = steadyMotion(0);
    return desc;
}

}  // namespace

TEST(Converters, TellTheirDelegateHowTheyEnd) {
    const auto film = describe(fixture("bframes.ts"), "film.mp4");
    const auto hevc = describe(fixture("open_gop_hevc.mp4"), "hevc.mp4");
    const auto sound = describe(fixture("sound.wav"), "sound.mp3");
    const auto looped = describe(fixture("sound.wav"), "looped.mp4");
    const auto reversed = describe(fixture("film.mp4"), "reversed.mp4");
    const auto ready = describe(fixture("film.mp4"), "ready.mp4");
    const auto slow = slowMotion(fixture("film.mp4"), "slow.mp4");
    const auto settings = UxVideoEncSetting::create();
    // The jobs are built from plain pointers before the first one runs, and the descriptions live
    // until the end of the test. Where jobs share an output, each replaces the file of the one
    // before, so the lengths checked after the loop are those of the last writer: for film.mp4,
    // the video converter without settings.
    const std::shared_ptr<UxJobRunner> jobs[] = {
        UxFFmpegCmdRunner::initTs2Mp4(film.get()),
        UxFFmpegCmdRunner::initAudioConverter(sound.get(), nullptr),
        UxFFmpegCmdRunner::initAudioConverter(film.get(), nullptr, nullptr),
        UxAVConverter::initAudioConverter(sound.get(), UxAudioEncSetting::create().get()),
        UxAVConverter::initVideoConverter(film.get(), nullptr, settings.get()),
        UxAVConverter::initVideoConverter(film.get(), nullptr, nullptr),
        UxAVConverter::initVideoConverter(hevc.get(), nullptr, nullptr),
        UxAVConverter::initVideoRelooper(looped.get(), film->inputs[0].get()),
        UxAVReverser::init(reversed.get(), nullptr),
        UxAVReverser::init(reversed.get(), settings.get()),
        UxVideoRecodec::initWithAlphaExtract(ready.get()),
        UxVideoRecodec::init(ready.get(), nullptr),
        UxVideoRecodec::init(ready.get(), UxVideoRecodec::getDefaultEncSetting().get()),
        UxVideoInterpolator::init(slow.get(), nullptr),
        UxVideoInterpolator::init(slow.get(), settings.get()),
    };
    for (const auto& job : jobs) {
        const auto listener = std::make_shared<Listener>();
        // The delegate is set before the start, so that no call can be missed.
        job->cbDelegate = listener;
        EXPECT_TRUE(job->startJob());
        EXPECT_EQ(listener->waitForEnd(), "end");
        // The end alone would make one call, so something must have been reported before it.
        EXPECT_GT(listener->calls, 1);
    }
    EXPECT_NEAR(MediaFile(film->outFile).seconds(AVMEDIA_TYPE_VIDEO), 4, 0.1);
    EXPECT_NEAR(MediaFile(sound->outFile).seconds(AVMEDIA_TYPE_AUDIO), 3, 0.1);
    // The sound sets the length here: it stays at 3 seconds although the film given with it lasts
    // 4.
    EXPECT_NEAR(MediaFile(looped->outFile).seconds(AVMEDIA_TYPE_AUDIO), 3, 0.1);
    EXPECT_NEAR(MediaFile(reversed->outFile).seconds(AVMEDIA_TYPE_VIDEO), 5, 0.1);
    EXPECT_NEAR(MediaFile(ready->outFile).seconds(AVMEDIA_TYPE_VIDEO), 5, 0.1);
    EXPECT_NEAR(MediaFile(slow->outFile).seconds(AVMEDIA_TYPE_VIDEO), 5, 0.1);

    // A null description or an unusable range still yields a runner. The refusal comes from
    // startJob, which returns false, so callers have to look at its result.
    reversed->inputs[0]->trimOut = 50'000;
    EXPECT_FALSE(UxAVReverser::init(reversed.get(), nullptr)->startJob());
    EXPECT_FALSE(UxAVReverser::init(nullptr, nullptr)->startJob());
}

// The text is the app's user's, the film that it names may be anybody's.
TEST(Converters, TakeNoPlaylistForTheFilmThatItNames) {
    const auto playlist = describe(temporaryFile("playlist.mp4"), "out.mp4");
    // The input is named .mp4 but holds an HLS playlist. It points to a film that the test above
    // converts without trouble, so a job that fails here does so because of the playlist and not
    // because of the film.
    const auto sound = describe(playlist->inputs[0]->inFile, "out.m4a");
    std::ofstream(playlist->inputs[0]->inFile)
        << "#EXTM3U\n#EXT-X-TARGETDURATION:4\n#EXTINF:4,\nfile://" << fixture("bframes.ts")
        << "\n#EXT-X-ENDLIST\n";
    const auto settings = UxVideoEncSetting::create();
    const std::shared_ptr<UxJobRunner> jobs[] = {
        UxFFmpegCmdRunner::initTs2Mp4(playlist.get()),
        UxFFmpegCmdRunner::initAudioConverter(sound.get(), nullptr),
        UxFFmpegCmdRunner::initAudioConverter(playlist.get(), nullptr, nullptr),
        UxAVConverter::initVideoConverter(playlist.get(), nullptr, settings.get()),
        UxAVReverser::init(playlist.get(), settings.get()),
        UxVideoRecodec::init(playlist.get(), settings.get()),
    };
    for (const auto& job : jobs) {
        const auto listener = std::make_shared<Listener>();
        job->cbDelegate = listener;
        // A job may refuse at once or report an error later. Both are accepted, as long as it
        // never ends properly and leaves no output that can be opened.
        if (job->startJob()) {
            EXPECT_NE(listener->waitForEnd(), "end") << &job - jobs;
        }
        EXPECT_FALSE(MediaFile(playlist->outFile).opened() || MediaFile(sound->outFile).opened());
    }
}

TEST(Converters, SayNothingMoreOnceStopped) {
    const auto desc = describe(fixture("bars.mp4"), "stopped.mp4");
    const auto slow = slowMotion(fixture("bars.mp4"), "stopped.mp4");
    const std::shared_ptr<UxJobRunner> jobs[] = {
        UxFFmpegCmdRunner::initAudioConverter(desc.get(), nullptr, nullptr),
        UxAVConverter::initVideoConverter(desc.get(), nullptr, nullptr),
        UxAVReverser::init(desc.get(), nullptr),
        UxVideoRecodec::init(desc.get(), nullptr),
        UxVideoInterpolator::init(slow.get(), nullptr),
    };
    for (const auto& job : jobs)
        for (const int ms : {0, 30, 1000}) {  // the last one is complete by then, but not yet heard
            const auto listener = std::make_shared<Listener>();
            job->cbDelegate = listener;
            // The same runner is started three times, each time with a new listener, so a stopped
            // job must also be able to start again.
            EXPECT_TRUE(job->startJob());
            std::this_thread::sleep_for(std::chrono::milliseconds(ms));
            job->stopJob();
            // The queue is pumped only after the stop. Calls that the job had queued before, such
            // as the end of one completed within the second, would be heard here if stopJob didn't
            // withdraw them.
            MainQueue::pump();
            EXPECT_EQ(listener->calls, 0) << ms;
        }
}

TEST(WaveForms, AreReadyAtOnceWhenTheCacheKnowsThem) {
    struct Listener : UxWaveFormCallback {
        void onWaveInited(const std::shared_ptr<UxWaveForm>&) override { heard += "ready "; }
        void onWaveError(const std::shared_ptr<UxWaveForm>&, const std::string&) override {
            heard += "error ";
        }
        std::string heard;
    };
    const auto listener = std::make_shared<Listener>();
    const auto wave = UxWaveForm::create();
    wave->cbDelegate = listener;
    EXPECT_EQ(wave->getDuration() + wave->getMaxValue(), 0);
    const std::string cache = temporaryFile("");
    wave->startInit(fixture("sound.wav"), cache);
    while (listener->heard.empty()) MainQueue::pump(std::chrono::milliseconds(10));
    EXPECT_TRUE(wave->isInited());
    int16_t points[30];
    // The range of 3000000 microseconds is the whole sound, so each of the 30 points stands for a
    // tenth of a second.
    EXPECT_EQ(wave->seekAndGetSampleData(0, 3'000'000, points, 30), 30);

    wave->startInit(fixture("bars.mp4"), cache);  // replaced before it is heard of
    wave->startInit(fixture("sound.wav"), cache);
    // Nothing has been pumped since the start, so the wave must have come from the cache that the
    // first run filled. The listener still hears of it only through the queue.
    EXPECT_TRUE(wave->isInited());
    MainQueue::pump();
    wave->startInit("missing.mp3", cache);
    // Looks for the error itself, because heard already holds the earlier calls and is no longer
    // empty.
    while (listener->heard.find("error") == std::string::npos)
        MainQueue::pump(std::chrono::milliseconds(10));
    EXPECT_FALSE(wave->isInited());
    // There are two calls for the sound and one for the missing file. The film's start, replaced
    // at once by the next, must leave no trace.
    EXPECT_EQ(listener->heard, "ready ready error ");
}
