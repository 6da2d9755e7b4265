#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <functional>
#include <iterator>
#include <limits>
#include <map>
#include <mutex>
#include <optional>
#include <random>
#include <set>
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
        // While the clock waits for a picture, only the last one counts.
        if (position_ >= 0 && position_ != first) pictures_.emplace_back(position_, shownNumber());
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
        const auto clip = track->insertClip(piece.file, -1, piece.in, piece.out);
        if (piece.overlap > 0) clip->setTrackInPoint(start, true);
        end = start + piece.out - piece.in;
    }

    template <class Condition>
    static bool waitUntil(Condition condition) {  // slow machines get their time
        for (int i = 0; i < 10000 && !condition(); ++i) std::this_thread::sleep_for(2ms);
        return condition();
    }
    // Begins with silence, so that the first tone begins after it.
    static constexpr int kLead = kRate / 10;
    std::vector<float> heardSound() const {
        std::vector<float> sound = heard.samples();
        sound.insert(sound.begin(), kLead, 0);
        return sound;
    }

    void playToTheEnd(int64_t from) {
        heard.follow([this] { return context.getPlayPts(); });
        context.seek(from);
        context.play();
        EXPECT_FALSE(pictures->waitForValue("endTlPlay", 60).empty());
        EXPECT_LT(heard.missingSeconds(), 0.5);
        const std::vector<float> sound = heardSound();
        SCOPED_TRACE("played");
        checkSound(sound, from);
        checkPictures(pictures->take(), from, kBusyShare);

        // The clock that the pictures follow says what is heard.
        const std::vector<int> ticks = onsets(sound, 3000);
        std::vector<double> ahead;
        for (const auto& [sample, position] : heard.positions()) {
            for (size_t i = 0; i < ticks.size(); ++i) {
                const double sinceTick = double(int(sample) + kLead - ticks[i]) / kRate;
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
        EXPECT_LE(farthestOff(sound, from, from), 0.01);
    }
    // How far, in seconds, a beep behind that time lies from where its clip has it. Infinite when
    // there are more or fewer than there should be.
    double farthestOff(const std::vector<float>& sound, int64_t from, int64_t behind) const {
        std::vector<double> due;
        for (int i = 0; const auto clip = track->getClipByIndex(i); ++i) {
            const auto& media = clip->getMediaSource();
            const AVTimeRange part =
                media.getSettingAttr().getTrimRange(media.getRawAttribute().duration);
            for (int64_t beep = (part.getStartUs() / kSecond + 1) * kSecond; beep < part.getEndUs();
                 beep += kSecond) {
                const int64_t time = clip->getTrackRange().getStartUs() + beep - part.getStartUs();
                if (time > behind) due.push_back(double(time) / 1e6);
            }
        }
        std::sort(due.begin(), due.end());

        const std::vector<int> ticks = onsets(sound, 3000);
        std::vector<double> heardAt;
        for (const int beep : onsets(sound, 1000)) {
            const auto next = std::ranges::upper_bound(ticks, beep + kRate / 2);  // the nearest
            const size_t tick = size_t(std::max<ptrdiff_t>(next - ticks.begin() - 1, 0));
            if (tick >= ticks.size()) continue;
            const double time = tickTime(tick, from) + double(beep - ticks[tick]) / kRate;
            if (time > double(behind) / 1e6) heardAt.push_back(time);
        }
        if (due.empty() || heardAt.size() != due.size())
            return std::numeric_limits<double>::infinity();
        double farthest = 0;
        for (size_t i = 0; i < due.size(); ++i)
            farthest = std::max(farthest, std::abs(heardAt[i] - due[i]));
        return farthest;
    }

    // Of the pictures that are played, a busy machine may show some late.
    static constexpr double kBusyShare = 0.05;
    void checkPictures(const Pictures& shown, int64_t from, double mostWrong) const {
        int wrong = 0;
        std::string firstWrong;
        for (const auto& [time, number] : shown) {
            const auto& [start, piece] = *--pieces.upper_bound(time);
            const int64_t due = (piece.in + time - start) / kFrame;
            if (std::abs(number - due) <= 1 || wrong++ > 0) continue;
            firstWrong =
                piece.what + (": " + std::to_string(number)) + " instead of " + std::to_string(due);
        }
        EXPECT_LE(wrong, mostWrong * double(shown.size())) << firstWrong;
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

// The moment of the media that is due at a time of the timeline, and how fast it plays there. None
// right at a cut, where either neighbour may be seen.
struct Due {
    int64_t time;
    double speed;
};
std::optional<Due> dueAt(const Track& track, int64_t time) {
    constexpr int64_t kNear = 60000;
    const auto clip = track.getClipByTimelinePosition(time);
    const AVTimeRange range = clip ? clip->getTrackRange() : AVTimeRange(0, 0);
    if (time < range.getStartUs() + kNear || time > range.getEndUs() - kNear) return {};
    const SourceSettingAttribute settings = clip->getMediaSource().getSettingAttr();
    const double speed = settings.tone.tempo() * settings.tone.rate();
    const double played = double(time - range.getStartUs()) * speed;
    return Due{settings.trimRange.getStartUs() + int64_t(played), speed};
}

bool pictureFits(const std::optional<Due>& due, int number) {
    return !due || std::abs(number - double(due->time) / kFrame) < 2 * std::max(due->speed, 1.0);
}

// The tone of scale.mp4 tells the tenth of a second; where it is stretched, the steps blur.
constexpr int kToneWindow = kRate / 50;
bool soundFits(const std::optional<Due>& due, const float* sound) {
    int loudest = 0;
    double most = 0;
    for (int tone = 0; tone < 10; ++tone) {
        const double level = toneLevel(sound, kToneWindow, 600 + 200 * tone, kRate);
        if (level > most) most = level, loudest = tone;
    }
    if (!due) return true;
    const double off = std::remainder(double(due->time) / 100000 - loudest - 0.5, 10);
    return most > 0.01 && std::abs(off) < 1 + 0.3 * due->speed;
}

}  // namespace

TEST_F(InStep, WhateverAFilmIsMadeOf) {
    const std::vector<Piece> all{
        {"a plain film", bars, 300000, 1300000},
        {"sound that begins late", fixture("quiet_start.mp4"), 300000, 1400000},
        {"a hole in the sound", fixture("hole.mkv"), 1700000, 3300000},
        {"a damaged spot", scratchedFilm(), 1800000, 3200000},
        {"the first half of a split", bars, 3700000, 4600000},
        {"the second half", bars, 4600000, 5300000},
        {"a slow clip that overlaps it", fixture("far_key.mp4"), 10450000, 11800000, 500000},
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
    checkPictures(exported, 0, 0);
    EXPECT_NEAR(onsets(sound, 3000).at(0), kRate / 2, kRate / 100);
}

// The play point gets to the cut before the decoder does.
TEST_F(InStep, AClipWhoseFirstPictureComesLate) {
    append({"before", bars, 300000, 1300000});
    append({"slow", fixture("far_key.mp4"), 9800000, 11700000});
    showWindow();
    playToTheEnd(900000);
}

TEST_F(InStep, AFilmThatGrowsAtItsEnd) {
    append({"the film", bars, 300000, 1300000});
    showWindow();
    heard.follow([this] { return context.getPlayPts(); });
    context.play();
    ASSERT_TRUE(waitUntil([&] { return context.getPlayPts() > 800000; }));
    append({"appended near the end", bars, 5300000, 6300000});
    ASSERT_FALSE(pictures->waitForValue("endTlPlay", 60).empty());
    append({"appended at the end", bars, 8300000, 9200000});
    ASSERT_TRUE(waitUntil([&] { return context.getPlayPts() >= end - 30000; }));
    std::this_thread::sleep_for(100ms);
    context.pause();
    append({"appended after a pause", bars, 14700000, 15400000});
    context.play();
    ASSERT_TRUE(waitUntil([&] { return context.getPlayPts() >= end - 30000; }));
    std::this_thread::sleep_for(100ms);
    checkSound(heardSound(), 0);
    checkPictures(pictures->take(), 0, kBusyShare);
}

TEST_F(InStep, AFilmThatShrinksToThePlayPoint) {
    append({"the film", bars, 0, 19 * kSecond});
    showWindow();
    constexpr int64_t kSoon = 60000;
    for (const int64_t left : {100000, -500000}) {
        SCOPED_TRACE(left);
        int64_t late = kSecond;
        for (int i = 0; i < 3 && late > kSoon; ++i) {  // a busy machine gets further tries
            track->getClipByIndex(0)->setTrimOutPoint(19 * kSecond);
            context.seek(kSecond);
            context.play();
            ASSERT_TRUE(waitUntil([&] { return context.getPlayPts() > 1400000; }));
            pictures->clear();
            const auto start = std::chrono::steady_clock::now();
            track->getClipByIndex(0)->setTrimOutPoint(context.getPlayPts() + left);
            ASSERT_FALSE(pictures->waitForValue("endTlPlay").empty());
            const auto taken = std::chrono::steady_clock::now() - start;
            late = taken / 1us - std::max<int64_t>(left, 0);
        }
        EXPECT_LE(late, kSoon);
    }
}

// The next clip's sound begins at its new place. What waited to be heard was made for the old one.
TEST_F(InStep, TheClipBehindAnEdit) {
    const struct {
        const char* name;
        std::function<void(Clip&, int64_t)> make;  // at that time
    } edits[] = {
        {"faster", [](Clip& clip, int64_t) { clip.setSpeed(1.5); }},
        {"slower", [](Clip& clip, int64_t) { clip.setSpeed(0.8); }},
        {"trimmed at its start", [](Clip& clip, int64_t) { clip.setTrimInPoint(1350000); }},
        {"trimmed at its end", [](Clip& clip, int64_t) { clip.setTrimOutPoint(1750000); }},
        {"about to end", [](Clip& clip, int64_t time) { clip.setTrimOutPoint(1250000 + time); }},
        {"moved", [](Clip& clip, int64_t) { clip.setTrackInPoint(400000, true); }},
        {"removed", [](Clip& clip, int64_t) { clip.removeFromParent(); }},
    };
    showWindow();
    for (const auto& edit : edits) {
        SCOPED_TRACE(edit.name);
        double off = 1;
        for (int i = 0; i < 3 && off > 0.01; ++i) {  // a busy machine gets further tries
            track->removeAllClips();
            const auto first = track->insertClip(bars, -1, 1150000, 1950000);  // between beeps
            const auto second = track->insertClip(bars, -1, 5950000, 7300000);
            const size_t before = heard.samples().size();
            pictures->clear();
            context.seek(0);
            context.play();
            ASSERT_TRUE(waitUntil([&] { return context.getPlayPts() > 300000; }));
            const int64_t edited = context.getPlayPts();
            edit.make(*first, edited);
            ASSERT_FALSE(pictures->waitForValue("endTlPlay", 60).empty());
            std::vector<float> sound = heard.samples();
            sound.erase(sound.begin(), sound.begin() + ptrdiff_t(before));
            sound.insert(sound.begin(), kLead, 0);
            off = farthestOff(sound, 0,
                              std::max(edited + 120000, second->getTrackRange().getStartUs()));
        }
        EXPECT_LE(off, 0.01);
    }
}

// The sound waits for no pictures while there is no window, or nothing is drawn in it.
TEST_F(InStep, SoundWithoutPictures) {
    append({"one", bars, 300000, 1300000});
    append({"another", bars, 5300000, 6300000});
    append({"a third", bars, 8300000, 9200000});
    context.play();
    ASSERT_TRUE(waitUntil([&] { return context.getPlayPts() > 500000; }));
    showWindow();
    ASSERT_TRUE(waitUntil([&] { return context.getPlayPts() > 1300000; }));
    context.videoRenderDriver().previewDevice().changeSettings(
        [](PreviewSettings& settings) { settings.pauseDraw = true; });
    ASSERT_FALSE(pictures->waitForValue("endTlPlay", 60).empty());
    checkSound(heardSound(), 0);
}

// A paused preview shows what an edit brings under the play point, and rests.
TEST_F(InStep, APausedPreview) {
    append({"the film", bars, 0, 9000000});
    showWindow();
    ASSERT_TRUE(pictures->waitForNumbers(kSeekComplete, context.seek(4001000)));
    EXPECT_EQ(pictures->shownNumber(), 100);
    track->insertClip(bars, 0, 0, 1700000);
    EXPECT_TRUE(waitUntil([&] { return pictures->shownNumber() == 57; }));
    track->removeClip(0);
    EXPECT_TRUE(waitUntil([&] { return pictures->shownNumber() == 100; }));

    // The window keeps its picture until the first one of another clip is there.
    track->insertClip(fixture("far_key.mp4"), 0, 5000000, 11000000);
    std::set<int> shown;
    EXPECT_TRUE(waitUntil([&] {
        const int number = pictures->shownNumber();
        shown.insert(number);
        return number == 225;
    }));
    EXPECT_EQ(shown, (std::set{100, 225}));
    track->removeClip(0);

    // A seek that nobody sees the end of doesn't keep it busy, nor does the end of the film.
    context.seek(2000000);
    context.stop();
    const auto load = [] {  // of one core
        std::this_thread::sleep_for(200ms);
        const clock_t before = clock();
        std::this_thread::sleep_for(1s);
        return double(clock() - before) / CLOCKS_PER_SEC;
    };
    context.play();
    ASSERT_TRUE(waitUntil([&] { return context.getPlayPts() > 300000; }));
    const double hardlyAnything = load() / 3;  // drawing the same picture takes twice that
    context.pause();
    EXPECT_LT(load(), hardlyAnything);
    context.seek(8800000);
    context.play();
    ASSERT_FALSE(pictures->waitForValue("endTlPlay", 60).empty());
    EXPECT_LT(load(), hardlyAnything);
    context.stop();
    EXPECT_LT(load(), hardlyAnything);
}

// Nobody seeks: picture and sound find their places by themselves.
TEST_F(InStep, RandomEditsWhileItPlays) {
    std::mt19937 random(5);
    const auto below = [&](int64_t limit) { return int64_t(random() % uint64_t(limit)); };
    const auto insert = [&](int index) {
        const int64_t in = below(16 * kSecond);
        track->insertClip(fixture("scale.mp4"), index, in, in + kSecond + below(2 * kSecond));
    };
    const auto place = [&] { return int(below(track->getClipCount())); };
    const auto clip = [&] { return track->getClipByIndex(place()); };
    const std::vector<std::function<void()>> edits{
        [&] { insert(place()); },
        [&] { track->removeClip(place()); },
        [&] { track->moveClip(place(), place()); },
        [&] { track->splitClip(place(), 100000 + below(kSecond)); },
        [&] { clip()->setSpeed(below(2) ? 0.5 : 2); },
        [&] { clip()->setTrimInPoint(below(kSecond)); },
    };

    for (int i = 0; i < 4; ++i) insert(-1);
    showWindow();
    heard.follow([this] { return context.getPlayPts(); });
    context.play();
    ASSERT_TRUE(waitUntil([&] { return context.getPlayPts() > 300000; }));
    int slow = 0;
    for (int i = 0; i < 12; ++i) {
        edits[i % edits.size()]();
        while (context.timeline()->getDuration() < context.getPlayPts() + 3 * kSecond) insert(-1);
        const int64_t edited = context.getPlayPts();
        const size_t before = heard.positions().size();
        pictures->take();
        ASSERT_TRUE(waitUntil([&] { return context.getPlayPts() > edited + 500000; }));

        int64_t lastWrong = edited;
        for (const auto& [time, number] : pictures->take())
            if (!pictureFits(dueAt(*track, time), number)) lastWrong = std::max(lastWrong, time);
        const std::vector<float> sound = heard.samples();
        const auto positions = heard.positions();
        for (size_t p = before; p < positions.size(); ++p) {
            const auto& [sample, time] = positions[p];
            if (sample + kToneWindow > sound.size()) break;
            if (!soundFits(dueAt(*track, time), &sound[sample]))
                lastWrong = std::max(lastWrong, time);
        }
        if (lastWrong > edited + 300000) ++slow;
    }
    EXPECT_LE(slow, 1);  // a busy machine may need longer for one
}
