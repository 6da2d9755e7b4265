#include "kestrom/fftools/FFmpegTool.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <future>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "kestrom/core/FFmpeg.h"
#include "tests/support/Fixtures.h"
#include "tests/support/TemporaryFile.h"

namespace fs = std::filesystem;

namespace {

using Events = std::vector<std::string>;

std::vector<std::string> words(const std::string& line) {
    std::istringstream stream(line);
    return {std::istream_iterator<std::string>(stream), {}};
}

std::string content(const fs::path& file) {
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

class FFmpegTool : public testing::Test {
protected:
    void SetUp() override {
        folder_ = temporaryFile("tool");
        fs::remove_all(folder_);
        fs::create_directory(folder_);
    }
    void TearDown() override { fs::remove_all(folder_); }

    std::string path(const std::string& name) const { return folder_ / name; }

    // Returns the run's events. `stopAfter`: passes of the loop until the run is told to stop.
    Events run(const std::string& line, int stopAfter = INT_MAX) {
        struct Watch {
            video_edit_callbacks callbacks;
            Events events;
            int64_t progress = 0;
            int passesLeft;
        } watch{.passesLeft = stopAfter};
        watch.callbacks = {
            .opaque = &watch,
            .event_cb =
                [](void* opaque, AVDictionary* event) {
                    const auto watch = static_cast<Watch*>(opaque);
                    EXPECT_EQ(watch->callbacks.running, 1);
                    watch->events.push_back(av_dict_get(event, "error", nullptr, 0)->value);
                },
            .progress_cb =
                [](void* opaque, int64_t time) {
                    const auto watch = static_cast<Watch*>(opaque);
                    EXPECT_GE(time, watch->progress);
                    watch->progress = time;
                },
            .abort_cb =
                [](void* opaque) { return int(static_cast<Watch*>(opaque)->passesLeft-- <= 0); },
        };
        std::vector<std::string> texts = words("ffmpeg " + line);
        std::vector<char*> arguments;
        for (std::string& text : texts) arguments.push_back(text.data());
        EXPECT_EQ(video_edit_with_cb(int(arguments.size()), arguments.data(), &watch.callbacks), 0);
        EXPECT_EQ(watch.callbacks.running, 0);
        progress_ = watch.progress;
        return watch.events;
    }

    fs::path folder_;
    int64_t progress_ = 0;  // Of the last run.
};

// The file's packets of one kind, and its first stream of that kind.
struct Packets {
    Packets(const std::string& file, AVMediaType kind) {
        if (avformat_open_input(&format, file.c_str(), nullptr, nullptr) < 0) return;
        avformat_find_stream_info(format, nullptr);
        const int index = av_find_best_stream(format, kind, -1, -1, nullptr, 0);
        if (index < 0) return;
        stream = format->streams[index];
        AVPacket packet{};
        for (; av_read_frame(format, &packet) >= 0; av_packet_unref(&packet))
            if (packet.stream_index == index) pts.push_back(packet.pts);
    }
    ~Packets() { avformat_close_input(&format); }

    AVFormatContext* format = nullptr;
    AVStream* stream = nullptr;
    std::vector<int64_t> pts;
};

}  // namespace

TEST_F(FFmpegTool, ReportsWhatFailed) {
    const std::string numbers = " -i " + fixture("numbers.mp4") + " ";
    const std::string out = path("out.mp4");
    const std::string stopped = ":Immediate exit requested";
    const struct {
        std::string line;
        Events events;
    } cases[] = {
        {"-d", {"parse_options:no input/output files"}},
        {numbers, {"parse_options:no output files"}},
        {"-i missing.mp4 " + out,
         {"open_input:No such file or directory", "parse_options:No such file or directory"}},
        {numbers + "/missing/out.mp4",
         {"avio_open2:/missing/out.mp4:No such file or directory",
          "parse_options:No such file or directory"}},
        {numbers + path("out.what"),
         {"oformat_alloc:" + path("out.what") + ":Invalid argument",
          "parse_options:Invalid argument"}},
        {numbers + "-map 5 " + out, {"parse_options" + stopped}},
        {numbers + "-n " + out, {"parse_options" + stopped}},
        {numbers + "-t", {"parse_options:Invalid argument"}},
        {"-timelimit 1" + numbers + out, {"parse_options:Operation not permitted"}},
        {"-ss 5 -to 5" + numbers + out, {"parse_options" + stopped}},
        {numbers + "-ss 9 -to 5 -vn " + path("late.wav"),
         {"para_check:-to value smaller than -ss, invalid -to"}},
        {numbers + "-vf nothing " + out, {"transcode" + stopped}},
        {numbers + "-t 1 -vn -c:a aac " + path("out.webm"),
         {"init_output_stream:Invalid argument", "transcode:Invalid argument"}},
        {numbers + "-t 1 -vn -f s16le /dev/full", {"transcode:No space left on device"}},
        {"-version", {}},
    };
    for (const auto& [line, events] : cases) EXPECT_EQ(run(line), events) << line;
    EXPECT_NEAR(double(Packets(path("late.wav"), AVMEDIA_TYPE_AUDIO).format->duration), 1e6, 1e5);

    // Samples that the encoder rejects, in the two frames that overlap there: the others are
    // written.
    const Events events =
        run(numbers + "-t 1 -vn -af aeval='if(between(n,22050,22060),0/0,val(0))':c=same " +
            path("hole.m4a"));
    EXPECT_EQ(events, Events(2, "audio_encode:Invalid argument"));
    EXPECT_GT(Packets(path("hole.m4a"), AVMEDIA_TYPE_AUDIO).pts.size(), 40u);
}

TEST_F(FFmpegTool, RunsLeaveNothingBehind) {
    const std::string video = " -i " + fixture("numbers.mp4") + " ";
    const std::string music = " -i " + fixture("audio_only.m4a") + " ";
    const std::map<std::string, std::string> good = {
        {"scaled.mp4", video + "-t 0.4 -vf scale=160:120 -preset ultrafast"},
        {"copied.mkv",
         " -i " + fixture("many_keys.mp4") + " -t 2 -c copy -map_metadata -1 -fflags +bitexact"},
        {"sound.wav", music + "-ss 1 -t 1"},
    };
    const std::function<void()> others[] = {
        [&] { EXPECT_FALSE(run("-i missing.mp4 " + path("x.mp4")).empty()); },
        [&] { EXPECT_FALSE(run(video + "-b:nonsense 1 " + path("x.mp4")).empty()); },
        [&] { EXPECT_TRUE(run(video + path("x.mp4"), 30).empty()); },
        [&] { EXPECT_FALSE(run(video + "/missing/x.mp4").empty()); },
        [&] { EXPECT_FALSE(run("-n -v quiet -benchmark" + video + path("x.mp4")).empty()); },
        [&] { EXPECT_TRUE(run("-vsync vfr -copyts -vol 9" + music + path("x.wav")).empty()); },
        [&] { EXPECT_FALSE(run(video + "-filter_complex [7:v]null " + path("x.mp4")).empty()); },
    };

    std::map<std::string, std::string> expected;
    for (const auto& [name, line] : good) {
        const std::string command =
            tool("ffmpeg") + " -nostdin -v error -y" + line + " " + path(name);
        ASSERT_EQ(std::system(command.c_str()), 0);
        expected[name] = content(path(name));
    }

    const auto openFiles = [] {
        return std::distance(fs::directory_iterator("/proc/self/fd"), fs::directory_iterator());
    };
    const auto filesBefore = openFiles();
    const int levelBefore = av_log_get_level();
    int runs = 0;
    while (runs < 200)
        for (const auto& other : others) {
            other();
            const auto& [name, line] = *std::next(good.begin(), runs / 2 % good.size());
            EXPECT_EQ(run(line + " " + path(name)), Events());
            ASSERT_TRUE(content(path(name)) == expected[name]) << name << " after run " << runs;
            runs += 2;
        }
    EXPECT_EQ(openFiles(), filesBefore);
    EXPECT_EQ(av_log_get_level(), levelBefore);
}

TEST_F(FFmpegTool, FinishesFilesWhenStopped) {
    EXPECT_EQ(
        run("-stream_loop -1 -i " + fixture("numbers.mp4") + " -c copy " + path("out.mp4"), 500),
        Events());
    const Packets written(path("out.mp4"), AVMEDIA_TYPE_VIDEO);
    EXPECT_GT(written.pts.size(), 100u);
    EXPECT_NEAR(double(progress_), double(written.format->duration), 5e5);
}

TEST_F(FFmpegTool, RunsOneCommandAtATime) {
    std::vector<std::future<Events>> runs;
    std::mutex progress;  // run() leaves it in the fixture.
    for (int i = 0; i < 4; ++i)
        runs.push_back(std::async(std::launch::async, [&, i] {
            const std::string input = i % 2 ? "missing.wav" : fixture("sound.wav");
            return run("-i " + input + " " + path(std::to_string(i) + ".wav"));
        }));
    for (int i = 0; i < 4; ++i) EXPECT_EQ(runs[i].get().size(), i % 2 ? 2u : 0u);
    EXPECT_EQ(content(path("0.wav")), content(path("2.wav")));
}

TEST_F(FFmpegTool, NeverWritesOntoItsInput) {
    const std::string source = path("source.mp4");
    fs::copy(fixture("upright.mp4"), source);
    fs::create_symlink(source, path("link.mp4"));
    fs::create_hard_link(source, path("hard.mp4"));
    for (const std::string& name : {source, "file:" + source, path("../tool/source.mp4"),
                                    path("link.mp4"), path("hard.mp4")}) {
        EXPECT_EQ(run("-i " + source + " -c copy " + name).size(), 1u) << name;
        EXPECT_EQ(content(source), content(fixture("upright.mp4"))) << name;
    }
}

TEST_F(FFmpegTool, KeepsTheReadersNotesToItself) {
    ASSERT_EQ(run("-i " + fixture("upright.mp4") + " -c copy " + path("out.mkv")), Events());
    EXPECT_EQ(content(path("out.mkv")).find("MOV_S_"), std::string::npos);
}

TEST_F(FFmpegTool, LoopsCopiedMusicWithoutAGap) {
    ASSERT_EQ(run("-i " + fixture("audio_only.m4a") + " " + path("music.mp3")), Events());
    for (const std::string& input :
         {"-i " + fixture("audio_only.m4a"), "-ss 1 -i " + fixture("audio_only.m4a"),
          "-i " + path("music.mp3")}) {
        const std::string out = path("looped.mp4");
        ASSERT_EQ(run("-stream_loop -1 " + input + " -c copy -t 20 " + out), Events()) << input;
        const std::vector<int64_t> pts = Packets(out, AVMEDIA_TYPE_AUDIO).pts;
        ASSERT_GT(pts.size(), 700u);
        for (size_t i = 1; i < pts.size(); ++i)
            ASSERT_EQ(pts[i] - pts[i - 1], pts[1] - pts[0]) << input << ", packet " << i;
    }
}

TEST_F(FFmpegTool, TrimsCopiedMusicAtTheNearestPacket) {
    // Packets of 1024 samples at 44.1 kHz: the 44th begins at 1.0217 s.
    const std::string input = " -i " + fixture("audio_only.m4a") + " -c copy ";
    for (const auto& [start, early] : {std::pair{"1.0267", -220.5}, {"1.0367", 363.0}}) {
        const std::string out = path("cut.mp4");
        ASSERT_EQ(run(std::string("-ss ") + start + " -t 1" + input + out), Events());
        const Packets written(out, AVMEDIA_TYPE_AUDIO);
        EXPECT_NEAR(double(written.pts.at(0)), early, 45) << start;  // MP4 keeps the start in ms
        EXPECT_LE(written.pts.back(), 44100);
    }
}

TEST_F(FFmpegTool, TurnsThePictureAsAsked) {
    const std::string out = path("out.mov");
    for (const std::string codec : {"copy", "mpeg4"})
        for (const auto& [angle, readBack] : {std::pair{"90", "90"}, {"-90", "270"}}) {
            ASSERT_EQ(run("-i " + fixture("rotated.mp4") + " -an -t 0.2 -c " + codec +
                          " -metadata:s:v rotate=" + angle + " " + out),
                      Events());
            const Packets written(out, AVMEDIA_TYPE_VIDEO);
            EXPECT_STREQ(av_dict_get(written.stream->metadata, "rotate", nullptr, 0)->value,
                         readBack)
                << codec;
        }
}

// The second pass reads the numbers that the first one wrote, whatever the user's locale.
TEST_F(FFmpegTool, EncodesInTwoPasses) {
    for (const std::string& pass :
         {"libx264 -passlogfile " + path("x264") + " -pass ",
          "libx265 -x265-params log-level=error:stats=" + path("x265") + ":pass="}) {
        const std::string line =
            "-y -i " + fixture("numbers.mp4") + " -t 1 -an -b:v 300k -c:v " + pass;
        for (const std::string number : {"1 ", "2 "})
            EXPECT_EQ(run(line + number + path("out.mp4")), Events()) << line << number;
        EXPECT_FALSE(Packets(path("out.mp4"), AVMEDIA_TYPE_VIDEO).pts.empty()) << line;
    }
}
