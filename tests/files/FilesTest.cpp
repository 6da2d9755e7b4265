// What people own, not only plain MP4: each file plays from its first picture and sound to its
// last, whole and from between two key frames, in its colours and its shape.

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>

#include "kestrom/app/OrielMediaInfo.h"
#include "tests/app/Host.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MadeMedia.h"
#include "tests/support/MediaFile.h"
#include "tests/support/NumberedVideo.h"
#include "tests/support/TemporaryFile.h"

namespace {

constexpr int64_t kSecond = 1000000;
constexpr int kFps = 25;
constexpr int64_t kTrimIn = 1520000, kTrimOut = 2520000;

// All are made from one film of 5 s (tests/support/make-fixtures).
struct Case {
    const char* file;
    double seconds = 5;
    double cut = 0;                         // seconds that an edit took from the beginning
    double pictureFrom = 0, soundFrom = 0;  // where one begins later than the other
    bool everyThirdMissing = false;
    bool silent = false;
    int restFrom = 0, restTo = 0;  // pictures that a screen at rest left out

    int numberAt(double time) const {
        const int last = 5 * kFps - 1;
        const int number = int((time - pictureFrom + cut) * kFps + 0.1);
        const int shown = std::clamp(number, int(cut * kFps), last);
        if (shown >= restFrom && shown < restTo) return restFrom - 1;
        return everyThirdMissing && shown % 3 == 2 ? shown - 1 : shown;
    }
    // The film beeps on each of its seconds.
    std::vector<double> beepsBetween(double start, double end) const {
        std::vector<double> beeps;
        for (int second = int(std::ceil(cut)); second < 5 && !silent; ++second) {
            const double time = second - cut + soundFrom;
            if (time >= start && time < end) beeps.push_back(time - start);
        }
        return beeps;
    }
};

void PrintTo(const Case& c, std::ostream* out) {
    *out << c.file;
}

std::string nameOf(const testing::TestParamInfo<Case>& info) {
    std::string name = info.param.file;
    std::ranges::replace(name, '.', '_');
    return name;
}

std::vector<AVFramePtr> decode(AVMediaType type) {
    return MediaFile(temporaryFile("film.mp4")).decode(type);
}

void exportFilm(UxTimelineContext& context, int width, int height) {
    const auto host = std::make_shared<Host>();
    context.exporterDelegate = host;
    context.getTimeline()->changeVideoSize(width, height);
    const auto settings = ExportSettings::create();
    settings->path = temporaryFile("film.mp4");
    settings->vsetting->width = width;
    settings->vsetting->height = height;
    settings->vsetting->framerate = kFps;
    context.compile(settings);
    ASSERT_TRUE(pumpUntil([&] { return !host->calls.empty(); }));
    ASSERT_EQ(host->calls[0], "export end");
}

// A film of the file as a whole, then of the part between the trim points.
class FilesTest : public testing::TestWithParam<Case> {
protected:
    template <class Track>
    void append(Track& track) {
        const std::string path = fixture(GetParam().file);
        EXPECT_NEAR(double(OrielMediaInfo::init(path, false)->durationMs()),
                    GetParam().seconds * 1000, 90);
        const auto length = int64_t(GetParam().seconds * kSecond);
        track.appendClip(path, 0, length)->setTrackDuration(length);
        track.appendClip(path, kTrimIn, kTrimOut);
    }

    void expectBeeps() const {
        std::vector<double> expected = GetParam().beepsBetween(0, GetParam().seconds);
        for (const double time : GetParam().beepsBetween(kTrimIn / 1e6, kTrimOut / 1e6))
            expected.push_back(GetParam().seconds + time);

        std::vector<double> heard;
        int64_t count = 0, lastLoud = INT64_MIN / 2;
        for (const auto& frame : decode(AVMEDIA_TYPE_AUDIO)) {
            const auto* left = reinterpret_cast<const float*>(frame->data[0]);
            for (int i = 0; i < frame->nb_samples; ++i, ++count) {
                if (std::abs(left[i]) < 0.05F) continue;
                if (count - lastLoud > frame->sample_rate / 4)
                    heard.push_back(double(count) / frame->sample_rate);
                lastLoud = count;
            }
        }
        ASSERT_EQ(heard.size(), expected.size()) << testing::PrintToString(heard);
        for (size_t i = 0; i < heard.size(); ++i) EXPECT_NEAR(heard[i], expected[i], 0.05) << i;
    }

    const std::shared_ptr<UxTimelineContext> context_ = UxTimelineContext::create();
};

class Films : public FilesTest {};
class Sounds : public FilesTest {};

// Whether the four colours fill the picture's top from edge to edge.
void expectColours(const AVFrame& frame) {
    struct Place {
        int x, red, green, blue;
    };
    for (const Place& place : {Place{8, 191, 191, 191}, Place{120, 179, 51, 38},
                               Place{200, 51, 140, 51}, Place{312, 26, 102, 179}}) {
        constexpr int kRow = 12;
        const auto chroma = [&](int plane) {
            return frame.data[plane][kRow / 2 * frame.linesize[plane] + place.x / 2] - 128;
        };
        const double y = 1.164 * (frame.data[0][kRow * frame.linesize[0] + place.x] - 16);
        const double blue = chroma(1), red = chroma(2);
        EXPECT_NEAR(y + 1.596 * red, place.red, 14) << place.x;
        EXPECT_NEAR(y - 0.392 * blue - 0.813 * red, place.green, 14) << place.x;
        EXPECT_NEAR(y + 2.017 * blue, place.blue, 14) << place.x;
    }
}

}  // namespace

TEST_P(Films, PlayFromTheFirstPictureToTheLast) {
    append(*context_->getTimeline()->appendVideoTrack());
    exportFilm(*context_, 320, 180);
    const auto frames = decode(AVMEDIA_TYPE_VIDEO);
    const int whole = int(GetParam().seconds * kFps);
    ASSERT_EQ(frames.size(), size_t(whole + kFps));
    std::vector<int> shown, expected;
    for (int i = 0; i < int(frames.size()); ++i) {
        const double time = i < whole ? double(i) / kFps : kTrimIn / 1e6 + double(i - whole) / kFps;
        shown.push_back(numbered_video::readNumber(*frames[i]));
        expected.push_back(GetParam().numberAt(time));
    }
    EXPECT_EQ(shown, expected);
    expectColours(*frames[0]);
    expectColours(*frames[whole - 1]);
    expectBeeps();
}

TEST_P(Sounds, PlayFromTheFirstBeepToTheLast) {
    const auto timeline = context_->getTimeline();
    timeline->appendVideoTrack()->appendClip(fixture("still.png"))->setTrackDuration(6 * kSecond);
    append(*timeline->appendAudioTrack());
    exportFilm(*context_, 320, 180);
    expectBeeps();
}

// The same picture, however it is stored.
TEST(Photos, HaveTheirColoursAndSharpEdges) {
    std::vector<AVFramePtr> shown;
    for (const char* file : {"still.png", "fine.png", "still.bmp"}) {
        const auto context = UxTimelineContext::create();
        context->getTimeline()
            ->appendVideoTrack()
            ->appendClip(fixture(file))
            ->setTrackDuration(kSecond / 5);
        exportFilm(*context, 320, 240);
        shown.push_back(std::move(decode(AVMEDIA_TYPE_VIDEO).back()));
    }
    for (const auto& frame : shown) {
        int64_t difference = 0;
        for (int y = 0; y < 240; ++y)
            for (int x = 0; x < 320; ++x)
                difference += std::abs(frame->data[0][y * frame->linesize[0] + x] -
                                       shown[0]->data[0][y * shown[0]->linesize[0] + x]);
        EXPECT_LT(difference, 320 * 240 / 2);
    }
}

int64_t bytesRead() {
    std::ifstream io("/proc/self/io");
    std::string name;
    int64_t count = 0;
    io >> name >> count;
    return count;
}

// Not the whole file, which may be as large as a disk.
TEST(Facts, CostLittleToRead) {
    const std::string photo = temporaryFile("photo.jpg");
    std::filesystem::copy_file(fixture("photo.jpg"), photo);
    std::filesystem::resize_file(photo, 5000000);
    for (const std::string& path : {photo, fixture("prores.mov"), fixture("film.dv")}) {
        const int64_t before = bytesRead();
        EXPECT_GT(OrielMediaInfo::init(path, false)->width(), 0);
        EXPECT_LT(bytesRead() - before, 300000) << path;
    }
}

// Nothing in these tells their length, which follows from looking into a few places.
TEST(Facts, CostLittleToReadWithoutAHeader) {
    std::ifstream speech(fixture("film.amr"), std::ios::binary);
    const std::string content(std::istreambuf_iterator<char>(speech), {});
    const std::string talk = temporaryFile("long.amr");
    std::ofstream out(talk, std::ios::binary);
    constexpr int kHeader = 6, kTimes = 1500;
    out << content.substr(0, kHeader);
    for (int i = 0; i < kTimes; ++i) out << content.substr(kHeader);
    out.close();

    const std::pair<std::string, double> files[] = {
        {talk, 5.04 * kTimes},
        {makeMedia("long.ac3", "-f lavfi -i sine=d=240 -ar 44100 -ac 2 -c:a ac3 -b:a 448k"), 240},
        {makeMedia("long.m2v",
                   "-f lavfi -i testsrc2=s=640x360:r=25:d=25 -c:v mpeg2video -q:v 2 -bf 2"),
         25},
        {makeMedia("refused.h264",
                   "-f lavfi -i testsrc2=s=640x360:r=25:d=25 -c:v libx264 "
                   "-preset ultrafast -qp 4"),
         0},
    };
    for (const auto& [path, seconds] : files) {
        const int64_t before = bytesRead();
        EXPECT_NEAR(double(OrielMediaInfo::init(path, false)->durationMs()), seconds * 1000, 80)
            << path;
        EXPECT_LT(bytesRead() - before, 10000000) << path;
        EXPECT_GT(std::filesystem::file_size(path), 11000000) << path;
    }
}

INSTANTIATE_TEST_SUITE_P(
    People, Films,
    testing::Values(Case{"film.mp4"}, Case{"film"}, Case{"trimmed.mov", 4, 1}, Case{"film.mkv"},
                    Case{"live.mkv"}, Case{"film.webm"}, Case{"live.webm"}, Case{"film.ogg"},
                    Case{"film.ts"}, Case{"film.mts"}, Case{"film.mpg"}, Case{"sparse.mpg"},
                    Case{"film.vob"}, Case{"film.flv"}, Case{"film.avi"}, Case{"film.dv"},
                    Case{"film.3gp"}, Case{"prores.mov"}, Case{"open_gop.mp4"},
                    Case{"open_gop.mkv"}, Case{"fine.mp4"},
                    Case{.file = "uneven.mp4", .everyThirdMissing = true},
                    Case{.file = "at_rest.mp4", .restFrom = 12, .restTo = 100},
                    Case{.file = "at_rest.mkv", .restFrom = 12, .restTo = 100},
                    Case{.file = "bare.mpg", .silent = true}, Case{"interlaced.ts"},
                    Case{"upright.mov"}, Case{"wide.ts"}, Case{"cinema.mp4"}, Case{"hlg.mov"},
                    Case{"pq.mp4"}, Case{"cut.mp4"}, Case{"cut.mkv"}, Case{"joined.ts"},
                    Case{"joined.mpg"}, Case{"joined.ogg"},
                    Case{.file = "late_picture.mp4", .seconds = 6, .pictureFrom = 1},
                    Case{.file = "delayed_sound.mp4", .soundFrom = 1},
                    Case{.file = "late_sound.flv", .seconds = 7, .soundFrom = 2}),
    nameOf);

INSTANTIATE_TEST_SUITE_P(People, Sounds,
                         testing::Values(Case{"film.aac"}, Case{"film.mp3"}, Case{"song.ogg"},
                                         Case{"film.flac"}, Case{"film.wav"}, Case{"film.amr"},
                                         Case{"sound.ts"}, Case{"joined.opus"}),
                         nameOf);
