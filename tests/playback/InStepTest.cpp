#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <iterator>
#include <map>
#include <mutex>
#include <random>
#include <thread>

#include "kestrom/playback/TimelineContext.h"
#include "platform/Layer.h"
#include "tests/support/EventLog.h"
#include "tests/support/Fixtures.h"
#include "tests/support/HeardSound.h"
#include "tests/support/MediaFile.h"
#include "tests/support/NumberedVideo.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;
using namespace std::chrono_literals;

namespace {

constexpr int64_t kSecond = 1000000;
constexpr int64_t kFrame = 40000;
constexpr int kRate = 44100;

using Pictures = std::vector<std::pair<int64_t, int>>;  // times on the timeline, and their numbers

// Reads the number of every picture where it is drawn: on a busy machine, too, each one is compared
// with the moment it was drawn for.
class PictureLog : public EventLog {
public:
    // A frame's position is told just before it is presented.
    void reportTwoArgEvent(int type, int64_t first, int64_t second) override {
        EventLog::reportTwoArgEvent(type, first, second);
        if (type != kPlayPosition) return;
        std::lock_guard lock(mutex_);
        if (position_ >= 0) pictures_.emplace_back(position_, shownNumber());
        position_ = first;
    }
    Pictures take() {
        std::lock_guard lock(mutex_);
        position_ = -1;
        return std::exchange(pictures_, {});
    }
    int shownNumber() const {
        const auto picture = layer->presentedPicture();
        return picture && picture->width > 0 ? numbered_video::readNumber(*picture) : -1;
    }

    const std::shared_ptr<platform::Layer> layer = std::make_shared<platform::Layer>();

private:
    std::mutex mutex_;
    Pictures pictures_;
    int64_t position_ = -1;
};

// Where a tone begins after a pause, in samples.
std::vector<int> onsets(const std::vector<float>& sound, double hertz) {
    constexpr int kWindow = kRate / 100;  // whole periods of both tones
    std::vector<int> found;
    int lastLoud = -kRate;
    for (int i = 0; i + kWindow < int(sound.size()); i += kRate / 1000) {
        if (toneLevel(&sound[size_t(i)], kWindow, hertz, kRate) < 0.06) continue;
        if (i - lastLoud > kRate / 5) found.push_back(i + kWindow / 2);
        lastLoud = i;
    }
    return found;
}

// A part of bars.mp4, or of a film like it: its frames carry their number, and it beeps on each of
// its seconds.
struct Piece {
    const char* what;
    std::string file;
    int64_t in, out;
    int64_t overlap = 0;  // with the piece before
};

// Plays pieces one after the other. A tick on each half second of the timeline tells what time it
// is in the sound.
class InStep : public testing::Test {
protected:
    InStep() {
        context.timeline()->changeTlVideoSize(320, 180);
        context.timeline()->insertAudioTrack(0)->insertClip(fixture("ticks.wav"), 0);
        pictures->layer->setSize({320, 180});
    }
    void showWindow() {
        window->setWindow(pictures->layer);
        window->changeSize({320, 180});
        context.connectWindow(window);
    }

    void append(const Piece& piece) {
        const int64_t start = end - piece.overlap;
        pieces[start] = piece;
        track->insertClip(piece.file, -1, piece.in, piece.out)->setTrackInPoint(start, true);
        end = start + piece.out - piece.in;
    }

    template <class Condition>
    static bool waitUntil(Condition condition) {  // slow machines get their time
        for (int i = 0; i < 10000 && !condition(); ++i) std::this_thread::sleep_for(2ms);
        return condition();
    }
    void playToTheEnd(int64_t from) {
        heard.follow([this] { return context.getPlayPts(); });
        context.seek(from);
        context.play();
        EXPECT_FALSE(pictures->waitForValue("endTlPlay").empty());
        std::vector<float> sound = heard.samples();
        sound.insert(sound.begin(), kRate / 10, 0);
        SCOPED_TRACE("played");
        checkSound(sound, from);
        checkPictures(pictures->take(), from);

        // The clock that the pictures follow says what is heard.
        const std::vector<int> ticks = onsets(sound, 3000);
        std::vector<double> ahead;
        for (const auto& [sample, position] : heard.positions()) {
            for (size_t i = 0; i < ticks.size(); ++i) {
                const double sinceTick = double(sample) / kRate + 0.1 - double(ticks[i]) / kRate;
                if (std::abs(sinceTick) < 0.2)
                    ahead.push_back(double(position) / 1e6 - tickTime(i, from) - sinceTick);
            }
        }
        ASSERT_FALSE(ahead.empty());
        std::sort(ahead.begin(), ahead.end());
        EXPECT_NEAR(ahead[ahead.size() / 2], 0, 0.025);
    }

    static double tickTime(size_t tick, int64_t from) {
        return std::ceil(double(from) / 1e6 - 0.5) + 0.5 + double(tick);
    }

    void checkSound(const std::vector<float>& sound, int64_t from) const {
        const std::vector<int> ticks = onsets(sound, 3000);
        const std::vector<int> beeps = onsets(sound, 1000);
        std::vector<double> due;
        for (const auto& [start, piece] : pieces) {
            for (int64_t beep = (piece.in / kSecond + 1) * kSecond; beep < piece.out;
                 beep += kSecond) {
                const int64_t time = start + beep - piece.in;
                if (time > from) due.push_back(double(time) / 1e6);
            }
        }
        std::sort(due.begin(), due.end());
        ASSERT_EQ(beeps.size(), due.size());
        for (size_t i = 0; i < due.size(); ++i) {
            size_t tick = 0;
            while (tick + 1 < ticks.size() && tickTime(tick + 1, from) < due[i] + 0.5) ++tick;
            ASSERT_LT(tick, ticks.size());
            EXPECT_NEAR(tickTime(tick, from) + double(beeps[i] - ticks[tick]) / kRate, due[i],
                        0.01);
        }
    }

    void checkPictures(const Pictures& shown, int64_t from) const {
        int wrong = 0;
        std::string firstWrong;
        for (const auto& [time, number] : shown) {
            const auto& [start, piece] = *--pieces.upper_bound(time);
            const int64_t due = (piece.in + time - start) / kFrame;
            if (std::abs(number - due) <= 1 || wrong++ > 0) continue;
            firstWrong =
                piece.what + (": " + std::to_string(number)) + " instead of " + std::to_string(due);
        }
        EXPECT_LE(wrong, int(shown.size()) / 20) << firstWrong;  // a busy machine's share
        EXPECT_GT(shown.size(), size_t((end - from) / kFrame / 4));
    }

    HeardSound heard;
    std::shared_ptr<PictureLog> pictures = std::make_shared<PictureLog>();
    std::shared_ptr<LiveWindow> window = std::make_shared<LiveWindow>();
    TimelineContext context{pictures};
    std::shared_ptr<VideoTrack> track = context.timeline()->insertVideoTrack(0, kVideoTrackMain);
    std::map<int64_t, Piece> pieces;  // by their start on the timeline
    int64_t end = 0;

    const std::string bars = fixture("bars.mp4");
};

// bars.mp4 with 0.4 s of rubbish in its sound.
std::string scratchedFilm() {
    const std::string path = temporaryFile("scratched.mp4");
    std::ifstream file(fixture("bars.mp4"), std::ios::binary);
    std::string bytes(std::istreambuf_iterator<char>(file), {});
    MediaFile film(fixture("bars.mp4"));
    const AVStream* sound = film.stream(AVMEDIA_TYPE_AUDIO);
    std::mt19937 random(3);
    film.readPackets([&](const AVPacket& packet) {
        const double time = double(packet.pts) * av_q2d(sound->time_base);
        if (packet.stream_index != sound->index || time < 2.3 || time > 2.7) return;
        for (int i = 0; i < packet.size; ++i) bytes[size_t(packet.pos + i)] = char(random());
    });
    std::ofstream(path, std::ios::binary) << bytes;
    return path;
}

}  // namespace

TEST_F(InStep, WhateverAFilmIsMadeOf) {
    const std::vector<Piece> all{
        {"a plain film", bars, 300000, 1300000},
        {"sound that begins late", fixture("late_sound.mp4"), 300000, 1400000},
        {"a hole in the sound", fixture("hole.mkv"), 1700000, 3300000},
        {"a damaged spot", scratchedFilm(), 1800000, 3200000},
        {"the first half of a split", bars, 3700000, 4600000},
        {"the second half", bars, 4600000, 5300000},
        {"a clip that overlaps the last one", bars, 11450000, 12800000, 500000},
        {"the end", bars, 7500000, 8500000},
    };
    for (const Piece& piece : all) append(piece);
    showWindow();
    playToTheEnd(0);

    heard.follow(nullptr);
    const auto asked = std::make_shared<ExportSetting>();
    asked->path = temporaryFile("in_step.mp4");
    asked->vsetting.width = 320;
    asked->vsetting.height = 180;
    asked->vsetting.framerate = 25;
    context.compile(asked);
    ASSERT_EQ(pictures->waitForEnd(), "AVMuxerEnd");
    context.stop();
    std::vector<float> sound;
    for (const auto& frame : MediaFile(asked->path).decode(AVMEDIA_TYPE_AUDIO)) {
        const auto* left = reinterpret_cast<const float*>(frame->data[0]);
        sound.insert(sound.end(), left, left + frame->nb_samples);
    }
    Pictures exported;
    for (const auto& frame : MediaFile(asked->path).decode(AVMEDIA_TYPE_VIDEO))
        exported.emplace_back(int64_t(exported.size()) * kFrame,
                              numbered_video::readNumber(*frame));
    SCOPED_TRACE("exported");
    checkSound(sound, 0);
    checkPictures(exported, 0);
    EXPECT_NEAR(onsets(sound, 3000).at(0), kRate / 2, kRate / 100);
}

// The play point gets to the cut before the decoder does.
TEST_F(InStep, AClipWhoseFirstPictureComesLate) {
    append({"before", bars, 300000, 1300000});
    append({"slow", fixture("far_key.mp4"), 9800000, 11700000});
    showWindow();
    playToTheEnd(900000);
}
