// What an edit doesn't touch keeps its picture and sound: films are exported before and after it,
// and compared.

#include <gtest/gtest.h>

#include <functional>

#include "kestrom/effects/EffectFactory.h"
#include "kestrom/effects/PictureEffects.h"
#include "kestrom/playback/TimelineContext.h"
#include "kestrom/timeline/VideoMainTrack.h"
#include "tests/support/EventLog.h"
#include "tests/support/Fixtures.h"
#include "tests/support/HeardSound.h"
#include "tests/support/MediaFile.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;

namespace {

constexpr int64_t kSecond = 1000000;

// The clip before it above, the one after it below.
class Halves : public VideoTransition {
public:
    using VideoTransition::VideoTransition;

protected:
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoTransRenderInfo& info) override {
        // One viewport serves for both clips: it is half as high as the target and moves down by
        // its own height in between. Both pictures can be seen throughout the transition, so a
        // wrong picture on either side shows in the comparison.
        KGL::Viewport half;
        half.width = float(info.target->size.width);
        half.height = float(info.target->size.height) / 2;
        env.graphic->drawUnchanged(info.from, info.target, &half);
        half.y = half.height;
        env.graphic->drawUnchanged(info.to, info.target, &half);
        return {};
    }
};

constexpr int kRate = 44100;

struct Film {
    // Decodes the whole file into memory, so the film remains usable when the next export
    // overwrites that file. Of the sound, only the first channel is kept.
    explicit Film(const std::string& path) : pictures(MediaFile(path).decode(AVMEDIA_TYPE_VIDEO)) {
        for (const AVFramePtr& frame : MediaFile(path).decode(AVMEDIA_TYPE_AUDIO)) {
            const auto* left = reinterpret_cast<const float*>(frame->data[0]);
            sound.insert(sound.end(), left, left + frame->nb_samples);
        }
    }
    // How loud one tone is from that time on.
    double levelAt(double seconds, double hertz) const {
        // 2205 samples are 50 ms, which is 22 periods at 440 Hz and 25, 50 and 100 at 500, 1000
        // and 2000 Hz. With whole periods, one tone doesn't show up in the level of another. Where
        // fewer samples are left, the level is 0.
        constexpr int kCount = kRate / 20;  // whole periods of each tone in the film
        const auto start = size_t(seconds * kRate);
        return start + kCount <= sound.size() ? toneLevel(&sound[start], kCount, hertz, kRate) : 0;
    }

    std::vector<AVFramePtr> pictures;  // 30 fps
    std::vector<float> sound;
};

// The mean difference of the first plane, for pictures of the same size. Rows may be padded
// differently in the two frames, so each one uses its own line size.
double difference(const AVFrame& a, const AVFrame& b) {
    int64_t sum = 0;
    for (int y = 0; y < a.height; ++y)
        for (int x = 0; x < a.width; ++x)
            sum += std::abs(a.data[0][y * a.linesize[0] + x] - b.data[0][y * b.linesize[0] + x]);
    return double(sum) / a.width / a.height;
}

// A part of the film in seconds, and where the edit put it.
struct Part {
    double from;
    double to;
    // Where from lies after the edit, so now - from is the shift of the whole part.
    double now;
};

class Edits : public testing::Test {
protected:
    // The names must be registered before fill() asks for the mask and the transition by them.
    static void SetUpTestSuite() {
        registerPictureEffects();
        EffectFactory<VideoTransition>::add<Halves>("halves");
    }

    Edits() {
        timeline.changeTlVideoSize(320, 180);
        // The music has a track of its own that fill() doesn't touch, so it is added once and
        // plays on through all cases.
        auto music = timeline.insertAudioTrack(-1)->insertClip(fixture("audio_only.m4a"), -1);
        music->setLoop(true);
        fill();
    }

    // red 0 - 2, lime 1.6 - 3.6, blue 3.2 - 5.2, red 5.2 - 6.2, lime 6.2 - 7.2, over looping music
    void fill() {
        // Starts from an empty track, so each case finds the same film whatever the one before it
        // did.
        film->removeAllClips();
        for (const char* name : {"red.mp4", "lime.mp4", "blue.mp4"})
            film->insertClip(fixture(name), -1, 0, 2 * kSecond);
        film->getClipByIndex(0)->setFadeDuration({400000, 300000}, true);
        for (int i : {0, 1}) {
            auto transition = film->getTransitionMgr()->setVideoTransition("halves", i);
            transition->setTransitionDuration(400000);
        }
        auto mask = film->getClipByIndex(2)->QueryVideoClip()->getVideoEffectMgr()->appendEffect(
            0, "maskshape");
        mask->setIntVal("maskshape", 1);
        // This clip gets its length from the set duration and the next one from its trim points,
        // 0.5 to 1.5 seconds. Both last one second, but splitting has to treat them differently.
        film->insertClip(fixture("red.mp4"), -1, 500000)->setTrackDuration(kSecond, true);
        film->insertClip(fixture("lime.mp4"), -1, 500000, 1500000);
    }

    Film exported() {
        auto setting = std::make_shared<ExportSetting>();
        setting->path = temporaryFile("edited.mp4");
        setting->vsetting.width = 192;
        setting->vsetting.height = 108;
        // The end of the export before is still in the log and would end the wait at once.
        events->clear();
        context.compile(setting);
        EXPECT_EQ(events->waitForEnd(), "AVMuxerEnd");
        context.stop();
        return Film(setting->path);
    }

    // Members are set up in this order, and each needs the one above: the context takes the log,
    // the timeline belongs to the context, and the track is inserted into the timeline.
    std::shared_ptr<EventLog> events = std::make_shared<EventLog>();
    TimelineContext context{events};
    Timeline& timeline = *context.timeline();
    std::shared_ptr<VideoMainTrack> film =
        std::dynamic_pointer_cast<VideoMainTrack>(timeline.insertVideoTrack(-1, kVideoTrackMain));
};

void expectSame(const Film& before, const Film& after, const Part& part) {
    // Compares picture by picture at 30 fps. For the part {5.2, 6.1, 6.2}, pictures 156 to 182 are
    // compared with 186 to 212.
    for (int i = int(std::lround(part.from * 30)); i < int(std::lround(part.to * 30)); ++i) {
        const size_t now = size_t(i + std::lround((part.now - part.from) * 30));
        ASSERT_LT(now, after.pictures.size());
        ASSERT_LT(difference(*before.pictures[size_t(i)], *after.pictures[now]), 3)
            << "picture at " << i / 30.0;
    }
    const double shift = part.now - part.from;
    // Steps by the 50 ms that levelAt() measures and stops while a whole step still fits, so
    // nothing beyond the part is heard.
    for (double t = part.from; t + 0.05 <= part.to; t += 0.05) {
        for (int tone : {500, 1000, 2000})
            ASSERT_NEAR(before.levelAt(t, tone), after.levelAt(t + shift, tone), 0.02)
                << tone << " Hz at " << t;
        // The clips' tones move with the part, but the music stays where it is on the timeline. It
        // is therefore compared at the same time in both films.
        ASSERT_NEAR(before.levelAt(t + shift, 440), after.levelAt(t + shift, 440), 0.02)
            << "music at " << t + shift;
    }
}

}  // namespace

TEST_F(Edits, KeepWhatTheyDontTouch) {
    // The time counts from the start of the clip: one second into clip 1, which starts at 1.6, is
    // 2.6, between its two transitions.
    const auto split = [](VideoMainTrack& film, int index, int64_t t) {
        EXPECT_TRUE(film.splitClip(index, t));
    };
    // As a session takes a split back: the second half grows over the first.
    const auto merge = [](VideoMainTrack& film, int index, int64_t trimIn) {
        // Without the first half, the second one moves up to its index. An earlier trim-in point
        // then brings back the start that was removed.
        film.removeClip(index);
        film.getClipByIndex(index)->setTrimInPoint(trimIn);
    };
    struct {
        const char* name;
        std::function<void(VideoMainTrack&)> edit;
        // Parts that an edit may change are left out. The mask stays with the front half, so 4.2
        // to 5.2 isn't compared there. Moving the last clip forward swaps the two seconds from 5.2
        // and 6.2. Trimming the blue clip from 2 to 1.5 seconds brings all that follows forward by
        // half a second, from 5.2 to 4.7.
        std::vector<Part> untouched;
    } const cases[] = {
        {"split with fades", [&](auto& film) { split(film, 0, kSecond); }, {{0, 7.2, 0}}},
        {"split between transitions", [&](auto& film) { split(film, 1, kSecond); }, {{0, 7.2, 0}}},
        {"split with a mask, which stays in front",
         [&](auto& film) { split(film, 2, kSecond); },
         {{0, 4.2, 0}, {5.2, 7.2, 5.2}}},
        {"split with a set length", [&](auto& film) { split(film, 3, 400000); }, {{0, 7.2, 0}}},
        {"split and back",
         [&](auto& film) {
             split(film, 1, kSecond);
             merge(film, 1, 0);
         },
         {{0, 7.2, 0}}},
        {"split with a set length and back",
         [&](auto& film) {
             // The set length is split as well, so after merging it has to be set to the full
             // second again.
             split(film, 3, 400000);
             merge(film, 3, 500000);
             film.getClipByIndex(3)->setTrackDuration(kSecond, true);
         },
         {{0, 7.2, 0}}},
        {"move",
         [](auto& film) { film.moveClip(4, 3); },
         {{0, 5.2, 0}, {5.2, 6.1, 6.2}, {6.2, 7.1, 5.2}}},  // a film's end fades out
        {"trim",
         [](auto& film) { film.getClipByIndex(2)->setTrimOutPoint(1500000); },
         {{0, 4.6, 0}, {5.2, 7.1, 4.7}}},
    };
    const Film before = exported();
    // 7.2 seconds at 30 fps. The five clips last 8 seconds, and the two transitions overlap them
    // by 0.4 each.
    ASSERT_EQ(before.pictures.size(), 216U);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        fill();
        c.edit(*film);
        const Film after = exported();
        for (const Part& part : c.untouched) expectSame(before, after, part);
    }
}
