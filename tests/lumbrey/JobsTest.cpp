/*
 * Exercises file moving, voice recording, media conversion and the wave view against real files
 * and processes. The voice tests share one process-wide recorder, which their fixture points at
 * temporary files and feeds with a synthetic tone in place of a microphone. Delegates and
 * callbacks are heard while the main queue is pumped, so most tests start a job, pump, then
 * compare a string of logged words that fixes both the events and their order. Several voice tests
 * also need a second process, made by a fork or a death test.
 */
#include <sys/wait.h>
#include <unistd.h>

#include <cmath>
#include <fstream>

#include "lumbrey/jobs/JqAudioConvertManager.h"
#include "lumbrey/jobs/JqAudioRecordManager.h"
#include "lumbrey/jobs/JqConvertManager.h"
#include "lumbrey/utils/JqAudioWaveView.h"
#include "lumbrey/utils/safeMoveFile.h"
#include "platform/AudioInputQueue.h"
#include "platform/AudioSession.h"
#include "tests/lumbrey/Session.h"

namespace fs = std::filesystem;

namespace {

// The unnamed stream closes at the end of its statement, so the file is complete before its path
// is returned. An existing file is truncated, and the folder must already exist because a stream
// creates none.
std::string write(const std::string& name, const std::string& text) {
    const std::string path = temporaryFile(name);
    std::ofstream(path) << text;
    return path;
}

// Gives the first line only, and an empty string for a missing file, so a lost file shows up as
// missing text in a comparison.
std::string read(const std::string& path) {
    std::string text;
    std::getline(std::ifstream(path), text);
    return text;
}

// Gives up after 2000 rounds. The condition is evaluated once more for the result, so it must be
// free of side effects.
bool pumpUntil(const std::function<bool()>& condition) {
    for (int i = 0; i < 2000 && !condition(); ++i)
        platform::MainQueue::pump(std::chrono::milliseconds(5));
    return condition();
}

double length(const std::string& path) {
    // Converting before dividing keeps the fraction: 1950 ms becomes 1.95, not 1.
    return double(OrielMediaInfo::init(path, false)->durationMs()) / 1000;
}

}  // namespace

TEST(SafeMoveFile, LosesNothingWhateverHappens) {
    struct Case {
        const char* source;
        const char* target;
        int code;
    };
    write("new", "new");
    fs::create_directories(temporaryFile("folder/inner"));
    for (const Case& wrong : {Case{"", "old", 1001},
                              {"new", "", 1001},
                              {"missing", "old", 1002},
                              {"folder", "old", 1003},
                              {"new", "folder", 1004},
                              {"new", "old/inside a file", ENOTDIR}}) {
        // Each round starts from a fresh target, so what one case does to it cannot affect the
        // next.
        write("old", "old");
        JqError error;
        // An empty name must reach the function as an empty path; passed through temporaryFile it
        // would no longer test that case.
        const auto path = [](const char* name) { return *name ? temporaryFile(name) : ""; };
        EXPECT_FALSE(safeMoveFile(path(wrong.source), path(wrong.target), &error));
        EXPECT_EQ(error.code, wrong.code) << wrong.source << " to " << wrong.target;
        // A refused move must leave both files alone. Had "new" replaced "old", this would read
        // "new" instead of "oldnew".
        EXPECT_EQ(read(temporaryFile("old")) + read(temporaryFile("new")), "oldnew");
    }
    // Source and target are one file spelled two ways. The move must succeed without deleting it,
    // since the next line still needs it.
    EXPECT_TRUE(safeMoveFile(temporaryFile("new"), temporaryFile("folder/../new")));
    EXPECT_TRUE(safeMoveFile(temporaryFile("new"), temporaryFile("old")));
    EXPECT_EQ(read(temporaryFile("old")), "new");
    EXPECT_FALSE(fs::exists(temporaryFile("new")));

    // Memory is another disk, where there is one.
    if (fs::is_directory("/dev/shm")) {
        const std::string far = "/dev/shm/kestrom_test_" + std::to_string(getpid());
        // A plain rename cannot cross file systems, so here the content has to be copied and the
        // source removed afterwards.
        EXPECT_TRUE(safeMoveFile(temporaryFile("old"), far));
        EXPECT_EQ(read(far), "new");
        EXPECT_FALSE(fs::exists(temporaryFile("old")));
        fs::remove(far);
    }
}

class VoiceOver : public testing::Test {
protected:
    // Logs each event as a word and a space, so one string comparison catches a missing, repeated
    // or misplaced event.
    struct Host : JqAudioRecordManagerDelegate {
        void onRecDevEventComplete() override { heard += "complete "; }
        void onRecDevEventError(bool, const std::string& message) override {
            heard += message + " ";
        }
        void onRecDevEventInterrupted() override { heard += "interrupted "; }
        void onRecDevEventStartRepair() override { heard += "repair "; }
        std::string heard;
    };

    // The recorder's own choice of file has to be saved here, before the constructor replaces it
    // for each test. The two death tests compare this saved path.
    static void SetUpTestSuite() { ownFile = JqAudioRecordManager::shared()->defaultFilePath; }
    inline static std::string ownFile;

    VoiceOver() {
        // A sine with a peak of 8000 out of 32767, loud enough for the amplitude check. Dividing
        // by the channel count advances the wave by 0.1 per frame, whether mono or stereo.
        platform::AudioInputQueue::setSource([](int16_t* samples, int frames, int, int channels) {
            for (int i = 0; i < frames * channels; ++i)
                samples[i] = int16_t(8000 * std::sin(0.1 * i / channels));
            return frames;
        });
        recorder->defaultFilePath = temporaryFile("voice.m4a");
        recorder->defaultFileMetaPath = temporaryFile("voice.meta");
        recorder->delegate = host;
        recorder->setting = std::make_shared<JqAudioRecordSetting>();
        recorder->setting->filePath = temporaryFile("voices/one.m4a");
    }
    ~VoiceOver() override { platform::AudioInputQueue::setSource(nullptr); }

    // Returns the seconds that it took.
    static double wait(int ms) {
        // A round of pumping can overrun the requested time, so length checks use the measured
        // seconds rather than the nominal ones.
        const auto start = std::chrono::steady_clock::now();
        const auto taken = [&] {
            return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        };
        while (taken() < ms / 1000.0) platform::MainQueue::pump(std::chrono::milliseconds(10));
        return taken();
    }

    // Members are initialised before the constructor body runs, so it can already use both of
    // these.
    const std::shared_ptr<JqAudioRecordManager> recorder = JqAudioRecordManager::shared();
    const std::shared_ptr<Host> host = std::make_shared<Host>();
};

TEST_F(VoiceOver, ComesToItsPathOnce) {
    // Stopping with nothing running must be silent, as any event would appear in the final string.
    recorder->stopRecorder();
    ASSERT_TRUE(recorder->startRecorder());
    EXPECT_FALSE(recorder->startRecorder());
    double recorded = wait(400);
    EXPECT_GT(recorder->getAudioAmplitude(true), 0.1);
    platform::AudioSession::beginInterruption();
    platform::AudioSession::endInterruption(true);
    // Not added to the total: after the interruption nothing may be recorded until resumeRecorder.
    // About 0.4 + 0.3 = 0.7 seconds are expected, and counting this pause would give 1.2, well
    // outside the tolerance.
    wait(500);
    recorder->resumeRecorder();
    recorded += wait(300);
    recorder->stopRecorder();
    wait(50);
    EXPECT_EQ(host->heard, "interrupted complete ");
    EXPECT_NEAR(length(recorder->setting->filePath), recorded, 0.2);
}

TEST_F(VoiceOver, StaysWhereItIsWhenItsPathCantBeWritten) {
    // The parent of this path is a plain file, so no folder can be made there and the finished
    // recording cannot be moved to it.
    recorder->setting->filePath = write("file", "") + "/voice.m4a";
    ASSERT_TRUE(recorder->startRecorder());
    const double recorded = wait(300);
    recorder->stopRecorder();
    wait(50);
    // The system's own words, in the language of the user.
    const std::string reason = std::make_error_code(std::errc::not_a_directory).message() + " ";
    EXPECT_EQ(host->heard, reason);
    EXPECT_NEAR(length(recorder->defaultFilePath), recorded, 0.2);

    recorder->defaultFilePath = temporaryFile("no folder/voice.m4a");
    recorder->startRecorder();
    // Sleeping instead of calling wait leaves the main queue unpumped, which holds the error back
    // until after the stop.
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    recorder->stopRecorder();  // before the error is delivered
    wait(50);
    EXPECT_EQ(host->heard, reason + "voice.m4a: there is no such file or folder ");
}

TEST_F(VoiceOver, SurvivesAKill) {
    // Starts as true so that the false expected below proves the answer was given. Nothing is
    // pumped in between, so it must come before repareRecorder returns.
    bool repaired = true;
    const auto answer = [&](bool success) { repaired = success; };
    recorder->repareRecorder(temporaryFile("repaired.m4a"), answer);
    EXPECT_FALSE(repaired) << "nothing was recorded";

    // The child inherits the configured recorder and the tone, but logs to its own copy of the
    // host. The parent's host therefore hears only the repair.
    const pid_t child = fork();
    if (child == 0) {
        recorder->startRecorder();
        // A signal can end pause, and the child must never return into the test runner.
        for (;;) pause();
    }
    wait(1500);
    kill(child, SIGKILL);
    // Reaps the child and makes sure it is gone before its files are repaired.
    waitpid(child, nullptr, 0);
    recorder->repareRecorder(temporaryFile("repaired.m4a"), answer);
    EXPECT_TRUE(repaired);
    EXPECT_EQ(host->heard, "repair ");
    // Far less than the 1.5 seconds waited is accepted, because sound not yet written at the kill
    // is lost.
    EXPECT_GT(length(temporaryFile("repaired.m4a")), 0.4);
}

// Two windows of an editor, each a process, record at the same time.
TEST_F(VoiceOver, HasAFileThatNoOtherProcessHas) {
    // This style runs the test program anew, so SetUpTestSuite picks a file again. A mere fork
    // would copy ownFile and the two would always match.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    setenv("OTHER_VOICE", ownFile.c_str(), 0);  // the new process keeps what this one has set
    EXPECT_EXIT(std::_Exit(ownFile == getenv("OTHER_VOICE") ? 1 : 0), testing::ExitedWithCode(0),
                "");
    GTEST_FLAG_SET(death_test_style, "fast");
}

// The second of two windows crashed. The next start finds its recording, though the first folder is
// free by now.
TEST_F(VoiceOver, IsFoundInTheFolderOfASecondWindow) {
    const std::string folder = "crash/voice-" + std::to_string(getuid()) + "-2";
    fs::create_directories(temporaryFile(folder));
    write(folder + "/audiorecord.meta", "half");
    setenv("LOST_VOICE", write(folder + "/audiorecord.m4a", "half").c_str(), 0);
    const char* const before = getenv("TMPDIR");
    // Copied to a string because the setenv below may invalidate the pointer from getenv.
    const std::string usual = before ? before : "/tmp";
    setenv("TMPDIR", temporaryFile("crash").c_str(), 1);
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // The reverse of the previous test: the new process exits with 0 only if it chose the lost
    // recording as its own file.
    EXPECT_EXIT(std::_Exit(ownFile == getenv("LOST_VOICE") ? 0 : 1), testing::ExitedWithCode(0),
                "");
    GTEST_FLAG_SET(death_test_style, "fast");
    // Later tests look up the temporary folder too, so the change must not outlast this one.
    setenv("TMPDIR", usual.c_str(), 1);
}

TEST(Conversion, TellsItsEndOnce) {
    const auto converter = JqAudioConvertManager::init();
    KestromEnvironment::setLogLevel(3);
    converter->setting = std::make_shared<JqAudioRecordSetting>();
    converter->setting->samplerate = 22050;
    std::string heard;
    const auto hear = [&](bool converted) { heard += converted ? "yes " : "no "; };
    const std::string output = temporaryFile("sound.mp3");
    // The callback starts another job on the same converter, which must therefore be free again by
    // the time it reports its end. The missing input makes that job answer "no".
    converter->startAVConv(output, Session::media('r'), [&](bool converted) {
        hear(converted);
        converter->startAVConv(temporaryFile("no.mp3"), temporaryFile("missing"), hear);
    });
    converter->startAVConv(output, Session::media('g'), hear);
    EXPECT_EQ(heard, "no ") << "one at a time";
    // "no yes " has 7 characters, so more than 7 means the nested job has answered as well.
    EXPECT_TRUE(pumpUntil([&] { return heard.size() > 7; }));
    EXPECT_EQ(heard, "no yes no ");
    EXPECT_NEAR(length(output), 2, 0.1);
    EXPECT_EQ(OrielMediaInfo::init(output, false)->sampleRate(), 22050);
}

TEST(Conversion, TellsWhyItFailed) {
    struct Host : JqMediaConverterDelegate {
        void conversionDidStart() override { heard += "start "; }
        void conversionDidCancel() override { heard += "cancel "; }
        void conversionDidCompleteWithSuccess(bool success,
                                              const std::optional<JqError>& error) override {
            heard += success ? "end " : "error ";
            // Success allows no error or one without a description; failure requires an error that
            // has one.
            EXPECT_EQ(success, !error || error->localizedDescription.empty());
            if (error) cause = error->underlyingError;
        }
        std::string heard, cause;
    };
    const auto host = std::make_shared<Host>();
    const auto run = [&](const std::string& input, bool cancel) {
        const auto converter = JqConvertManager::initVideoConverterWithInputPath(
            input, temporaryFile("film.mov"), UxAudioEncSetting::create(),
            JqConvertManager::defaultVideoSettingsForResolution({160, 90}));
        converter->delegate = host;
        host->heard.clear();
        if (!converter->startConversion()) return std::string("refused");
        EXPECT_FALSE(converter->startConversion());
        if (cancel) converter->cancelConversion();
        pumpUntil([&] { return !converter->isConverting(); });
        // Keeps listening for a moment after the end, so that a surplus event would spoil the
        // returned string.
        platform::MainQueue::pump(std::chrono::milliseconds(50));
        return host->heard;
    };
    EXPECT_EQ(run(Session::media('r'), false), "start end ");
    EXPECT_NEAR(length(temporaryFile("film.mov")), 2, 0.1);
    EXPECT_EQ(run(Session::media('r'), true), "start cancel ");
    const std::string text = write("text.mp4", "no film");
    EXPECT_EQ(run(text, false), "start error ");
    EXPECT_EQ(host->cause, text + ": this is no film and no sound, or it is damaged");
    // A folder is turned down at the start, with no events, whereas the text file above starts and
    // then fails.
    EXPECT_EQ(run(fs::temp_directory_path(), false), "refused");
}

TEST(Conversion, WritesTheStreamsOfItsKind) {
    struct Host : JqMediaConverterDelegate {
        void conversionDidProgress(float now) override { progress = now; }
        float progress = 0;
    };
    using Manager = JqConvertManager;
    const std::string input = Session::media('r');
    const auto audio = [&](const std::string& format) {
        return Manager::initAudioConverterWithInputPath(
            input, temporaryFile("converted." + format),
            Manager::defaultAudioSettingsForFormat(format));
    };
    // Each text is the audio codec, the channel count and the video codec. Files with sound alone
    // end in a space because the last part is empty.
    const std::pair<std::shared_ptr<Manager>, const char*> conversions[] = {
        {audio("mp3"), "mp3 2 "},
        {audio("wav"), "pcm_s16le 2 "},
        {audio("m4a"), "aac 1 "},
        {audio("mp4"), "aac 1 "},
        {Manager::initVideoConverterWithInputPath(input, temporaryFile("both.mp4"), {}, {}),
         "aac 1 h264"},
    };
    for (const auto& [converter, streams] : conversions) {
        const std::string output = converter->jobDescriptor().outFile;
        SCOPED_TRACE(output);
        const auto host = std::make_shared<Host>();
        converter->delegate = host;
        ASSERT_TRUE(converter->startConversion());
        converter->totalDuration = 2'000'000;
        ASSERT_TRUE(pumpUntil([&] { return !converter->isConverting(); }));
        EXPECT_GT(host->progress, 0.9);
        const auto file = OrielMediaInfo::init(output, false);
        EXPECT_EQ(file->getCodecName(true) + " " + std::to_string(file->channels()) + " " +
                      file->getCodecName(false),
                  streams);
        EXPECT_GT(Session::tone(Session::sound(output), 1.8, 400), 0.05);
    }
    // The ending is matched whatever its case, and only on the file name: a dot in a folder's name
    // does not count.
    EXPECT_TRUE(Manager::isFileSupported("/films/Sea.MOV"));
    EXPECT_FALSE(Manager::isFileSupported("/films.mov/sea"));
}

TEST(WaveView, IsTallestInItsMiddle) {
    const auto bars = JqAudioWaveView::makeBars(10);
    ASSERT_EQ(bars.size(), 10u);
    for (int i = 0; i < 10; ++i) {
        // Heights are checked as ranges: 144 to 240 for bar 5, 48 to 144 for bars 3 and 7, and 0
        // to 48 for the rest. The ranges meet only at their ends, so no bar can exceed bar 5.
        const int low = i == 5 ? 72 : i == 3 || i == 7 ? 24 : 0;
        EXPECT_GE(bars[i].height, 2 * low) << i;
        EXPECT_LE(bars[i].height, 2 * (low == 72 ? 120 : low + (low ? 48 : 24))) << i;
    }
    JqAudioWaveView view;
    view.lineCont = 10;
    view.lineColor = {1, 0, 0, 1};
    view.resize({40, 200});
    const auto picture = view.layer()->presentedPicture();
    // Four bytes make a pixel, and the first is red, the line colour. Row 98 lies near the middle
    // of the 200 rows; pixel 19 must be lit and pixel 21 must be in a gap.
    EXPECT_EQ(picture->rowFromTop(98)[19 * 4], 255) << "the fifth bar";
    EXPECT_EQ(picture->rowFromTop(98)[21 * 4], 0);
}
