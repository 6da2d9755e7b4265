/*
 * Checks how tracks place their clips in time and how the timeline's length follows from that.
 * Tests fill a track with clips of whole seconds, edit it and compare the layout as text: in "0-4
 * 3-7" a transition makes two clips overlap for a second. The fixture gives each test a fresh
 * timeline with an empty main video track, and tests add picture-in-picture, collage or audio
 * tracks where they need them.
 */
#include <gtest/gtest.h>

#include "kestrom/effects/EffectFactory.h"
#include "kestrom/timeline/AudioClip.h"
#include "kestrom/timeline/Timeline.h"
#include "kestrom/timeline/VideoMainTrack.h"
#include "tests/support/EventLog.h"
#include "tests/support/Fixtures.h"

namespace duzevuzuve {
namespace {

constexpr int64_t kSecond = 1000000;

class TestTransition : public VideoTransition {
public:
    using VideoTransition::VideoTransition;

protected:
    // Returns an empty state and draws nothing, as the tests look only at the place and length of
    // a transition.
    MediaRenderState doRender(VideoCommRenderEnv&, VideoTransRenderInfo&) override { return {}; }
};

class TrackTest : public testing::Test {
protected:
    // Transitions are made by name, so the type has to be registered under "test" before a test
    // asks for it. Once for the whole suite is enough.
    static void SetUpTestSuite() { EffectFactory<VideoTransition>::add<TestTransition>("test"); }

    // Clips of the given seconds, named by the digits.
    void fill(Track& track, const std::string& seconds) {
        // One digit makes one clip, so lengths go from 1 to 9 seconds; "262" appends clips of 2, 6
        // and 2 s.
        for (char c : seconds) {
            track.insertClip(fixture("numbers.mp4"), -1, 0, (c - '0') * kSecond);
        }
    }

    // "0-4 4-6": the seconds where each clip starts and ends.
    static std::string ranges(const Track& track) {
        std::string text;
        // Ends at the first index that has no clip. On the way it checks that each clip's own
        // index agrees with its place, so every layout comparison covers the numbering too.
        for (int i = 0; auto clip = track.getClipByIndex(i); ++i) {
            EXPECT_EQ(clip->getIndex(), i);
            AVTimeRange range = clip->getTrackRange();
            text += (i ? " " : "") + number(range.getStartUs()) + "-" + number(range.getEndUs());
        }
        return text;
    }

    static std::string number(int64_t us) {
        if (us == kUnboundedEnd) return "end";
        std::string text = std::to_string(us / kSecond);
        // Cuts down to tenths without rounding: 4500000 gives 4 and 500000 / 100000 = 5, so "4.5",
        // but 2050000 would give "2.0".
        return us % kSecond ? text + "." + std::to_string(us % kSecond / 100000) : text;
    }

    // Members are initialized in this order: the timeline needs the event log, and the track needs
    // the timeline.
    std::shared_ptr<EventLog> events = std::make_shared<EventLog>();
    std::shared_ptr<Timeline> timeline = Timeline::CreateTimeline(events);
    std::shared_ptr<VideoMainTrack> track =
        std::dynamic_pointer_cast<VideoMainTrack>(timeline->insertVideoTrack(-1, kVideoTrackMain));
};

TEST_F(TrackTest, LaysOutClipsAfterEveryEdit) {
    fill(*track, "1234");
    EXPECT_EQ(ranges(*track), "0-1 1-3 3-6 6-10");
    // The edits build on each other, so each layout depends on the rows above it. Clips of 1, 2, 3
    // and 4 s become 2, 3, 4, 1, then 1, 3, 4, 2 and, after the removal, 1, 4, 2. Split times
    // count from the clip's start: 3 s into the clip at 1-5 cuts at 4.
    struct {
        const char* name;
        std::function<bool()> edit;
        bool made;
        const char* after;
    } const edits[] = {
        {"move first to the end", [&] { return track->moveClip(0, -1); }, true, "0-2 2-5 5-9 9-10"},
        {"switch ends", [&] { return track->switchTwoClips(0, 3); }, true, "0-1 1-4 4-8 8-10"},
        {"switch with itself", [&] { return track->switchTwoClips(1, 1); }, false,
         "0-1 1-4 4-8 8-10"},
        {"remove", [&] { return track->removeClip(1); }, true, "0-1 1-5 5-7"},
        {"remove what isn't there", [&] { return track->removeClip(3); }, false, "0-1 1-5 5-7"},
        {"split", [&] { return track->splitClip(1, 3 * kSecond); }, true, "0-1 1-4 4-5 5-7"},
        {"split too near the end", [&] { return track->splitClip(0, 950000); }, false,
         "0-1 1-4 4-5 5-7"},
        {"speed up",
         [&] {
             track->getClipByIndex(1)->setSpeed(2);
             return true;
         },
         true, "0-1 1-2.5 2.5-3.5 3.5-5.5"},
    };
    for (auto& e : edits) {
        SCOPED_TRACE(e.name);
        EXPECT_EQ(e.edit(), e.made);
        // Checked after refused edits as well, which must leave the layout as it was.
        EXPECT_EQ(ranges(*track), e.after);
        EXPECT_EQ(timeline->getDuration(), track->getDuration());
    }
    // The log holds values as text, in microseconds; the last reported length is that of the
    // sped-up layout.
    EXPECT_EQ(events->values("chgTlDur").back(), "5500000");
    track->removeAllClips();
    EXPECT_EQ(timeline->getDuration(), 0);
}

TEST_F(TrackTest, OverlapsClipsByTheirTransitions) {
    fill(*track, "444");
    for (int i : {0, 1}) {
        auto transition = track->getTransitionMgr()->setVideoTransition("test", i);
        transition->setTransitionDuration(kSecond);
        // In this mode both clips grow by half the transition at their joint, and the total stays
        // 12 s. The middle clip gets 0.5 s at either end: 4-8 becomes 3.5-8.5.
        transition->setTransitionMode(kOverlayHalfEach);
    }
    EXPECT_EQ(ranges(*track), "0-4.5 3.5-8.5 7.5-12");
    auto second = track->getClipByIndex(1);
    // Three ranges of one clip: the track range takes in both transitions whole, the clip range
    // leaves them out, and the playing range is the clip's own 4 s without the added halves.
    EXPECT_EQ(second->getTrackClipRange(), AVTimeRange(4500000, 7500000));
    EXPECT_EQ(second->getPlayingRange(), AVTimeRange(4 * kSecond, 8 * kSecond));
    auto range = track->getTransitionMgr()->getTransition(1)->getRange().getRange();
    EXPECT_EQ(range, AVTimeRange(7500000, 8500000));

    // A removed clip takes its transition with it; one without a clip after it has no length.
    track->removeClip(1);
    EXPECT_EQ(ranges(*track), "0-4.5 3.5-8");
    track->removeClip(1);
    EXPECT_EQ(ranges(*track), "0-4");

    // No clip has index 5. In the next line the clip exists, but nothing is registered under the
    // name.
    EXPECT_EQ(track->getTransitionMgr()->setVideoTransition("test", 5), nullptr);
    EXPECT_EQ(track->getTransitionMgr()->setVideoTransition("unknown", 0), nullptr);
}

TEST_F(TrackTest, DefaultTransitionFillsTheGaps) {
    fill(*track, "44");
    // Index -1 sets the default for joints without a transition of their own. It shapes the
    // layout, yet hasTransition, asked this way, doesn't report it for the clip.
    track->getTransitionMgr()->setVideoTransition("test", -1)->setTransitionDuration(kSecond);
    EXPECT_EQ(ranges(*track), "0-4 3-7");
    EXPECT_FALSE(track->hasTransition(track->getClipUUidByIndex(0), false));
}

TEST_F(TrackTest, KeepsClipsWhereTheUserPutThem) {
    fill(*track, "442");
    auto second = track->getClipByIndex(1);
    // A custom in point leaves a gap behind the clip before it, and the clips after it follow on
    // from its new end.
    second->setTrackInPoint(10 * kSecond, true);
    EXPECT_EQ(ranges(*track), "0-4 10-14 14-16");
    // The first part of a split clip stays where it is.
    EXPECT_TRUE(track->splitClip(1, kSecond));
    EXPECT_EQ(ranges(*track), "0-4 10-11 11-14 14-16");
    // The split kept this object as the first part, so the new length applies to 10-11, and the
    // second part moves on by a second.
    second->setTrackDuration(2 * kSecond, true);
    EXPECT_EQ(ranges(*track), "0-4 10-12 12-15 15-17");
    // Drops both the custom start and the custom length: the clip goes back to 4 and to its own 1
    // s.
    second->disableCustomTrackRange();
    EXPECT_EQ(ranges(*track), "0-4 4-5 5-8 8-10");

    // A time behind the last clip finds the last clip, not null.
    EXPECT_EQ(track->getClipByTimelinePosition(99 * kSecond)->getIndex(), 3);
}

// Both halves together are as long as the clip was, whatever set its length.
TEST_F(TrackTest, SplitsAClipWithoutMovingTheOthers) {
    // The middle clip starts at 2 and is always cut 3 s into its time on the track, so its first
    // half is 3 s long and the second gets what remains. At speed 1.5 its 6 s last 4, which leaves
    // 1 s; with a least length of 7 s, 4 s are left.
    struct {
        const char* name;
        std::function<void(Clip&)> prepare;
        const char* before;
        const char* after;
    } const cases[] = {
        {"own length", [](Clip&) {}, "0-2 2-8 8-10", "0-2 2-5 5-8 8-10"},
        {"shortened", [](Clip& c) { c.setTrackDuration(4 * kSecond, true); }, "0-2 2-6 6-8",
         "0-2 2-5 5-6 6-8"},
        {"lengthened", [](Clip& c) { c.setTrackDuration(8 * kSecond, true); }, "0-2 2-10 10-12",
         "0-2 2-5 5-10 10-12"},
        {"least length", [](Clip& c) { c.setMinDuration(7 * kSecond); }, "0-2 2-9 9-11",
         "0-2 2-5 5-9 9-11"},
        {"placed", [](Clip& c) { c.setTrackInPoint(4 * kSecond, true); }, "0-2 4-10 10-12",
         "0-2 4-7 7-10 10-12"},
        {"faster", [](Clip& c) { c.setSpeed(1.5); }, "0-2 2-6 6-8", "0-2 2-5 5-6 6-8"},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Starts anew, so that no length, place or speed set for one case reaches the next.
        track->removeAllClips();
        fill(*track, "262");
        c.prepare(*track->getClipByIndex(1));
        EXPECT_EQ(ranges(*track), c.before);
        EXPECT_TRUE(track->splitClip(1, 3 * kSecond));
        EXPECT_EQ(ranges(*track), c.after);
    }
}

TEST_F(TrackTest, SplitsWhatBelongsToEitherEnd) {
    fill(*track, "444");
    auto transitions = track->getTransitionMgr();
    for (int i : {0, 1}) transitions->setVideoTransition("test", i)->setTransitionDuration(kSecond);
    auto behind = transitions->getTransition(1);
    auto first = track->getClipByIndex(1);
    first->setFadeDuration({500000, 300000}, true);
    first->QueryVideoClip()->setOutAspect(1);
    EXPECT_EQ(ranges(*track), "0-4 3-7 6-10");
    // Clip 1 lasts 4 s and shares its first and last second with its neighbours. It can't be cut
    // at 0.9 s, within the first transition, or at 3.1 s, within the last.
    for (int64_t t : {900000, 3100000}) {
        EXPECT_FALSE(track->splitClip(1, t)) << "within a transition";
    }

    ASSERT_TRUE(track->splitClip(1, 2 * kSecond));
    EXPECT_EQ(ranges(*track), "0-4 3-5 5-7 6-10");
    auto second = track->getClipByIndex(2);
    // The cut itself gets no transition. The one that led to the third clip moves on to the second
    // half, as the same object under the new index.
    EXPECT_EQ(transitions->getTransition(1), nullptr);
    EXPECT_EQ(transitions->getTransition(2), behind);
    EXPECT_EQ(behind->getBoundClip(), second);
    auto fadeOf = [](Clip& clip) {
        auto fade = clip.getMediaSource().getFadeDur();
        return std::pair(fade.fadeIn, fade.fadeOut);
    };
    // The fade-in stays with the first half and the fade-out goes to the second; both sides of the
    // cut get 0.
    EXPECT_EQ(fadeOf(*first), std::pair(int64_t(500000), int64_t(0)));
    EXPECT_EQ(fadeOf(*second), std::pair(int64_t(0), int64_t(300000)));
    EXPECT_EQ(second->QueryVideoClip()->getOutAspect(), 1);

    // The way back: the second half takes the first one's place.
    track->removeClip(1);
    // With its trim back at the start of the media, the second half covers the full 4 s again, and
    // its transition returns to index 1.
    second->setTrimInPoint(0);
    EXPECT_EQ(ranges(*track), "0-4 3-7 6-10");
    EXPECT_EQ(transitions->getTransition(1), behind);
}

// A still of 4 s that the user set, and a transition: they overlap within those 4 s.
TEST_F(TrackTest, PlacesTheTransitionOfAClipWithALengthOfItsOwn) {
    track->insertClip(fixture("still.jpg"), -1)->setTrackDuration(4 * kSecond, true);
    fill(*track, "4");
    auto transition = track->getTransitionMgr()->setVideoTransition("test", 0);
    transition->setTransitionDuration(kSecond);
    EXPECT_EQ(ranges(*track), "0-4 3-7");
    EXPECT_EQ(transition->getRange().getRange(), AVTimeRange(3 * kSecond, 4 * kSecond));
    auto still = track->getClipByIndex(0);
    // The clip range stops where the transition starts, while the playing range keeps all 4 s:
    // here the next clip moves forward and the still doesn't grow.
    EXPECT_EQ(still->getTrackClipRange(), AVTimeRange(0, 3 * kSecond));
    EXPECT_EQ(still->getPlayingRange(), AVTimeRange(0, 4 * kSecond));
}

TEST_F(TrackTest, MapsClipTimeToSourceTime) {
    fill(*track, "4");
    auto clip = track->getClipByIndex(0);
    clip->setPlayingPoint(200000, kSecond);
    // Playback begins 200000 into the clip. Times before that stay at source time 0, 500000 maps
    // to 500000 - 200000 = 300000, and the negative time comes back as -1.
    for (auto [t, source] : {std::pair(150000, 0), {500000, 300000}, {-1, -1}}) {
        EXPECT_EQ(clip->clipTimeToSourceTime(t), source);
    }
    EXPECT_EQ(clip->sourceTimeToClipTime(300000), 500000);
}

TEST_F(TrackTest, GivesItsVolumeToClipsWithoutOne) {
    fill(*track, "11");
    auto clip = track->getClipByIndex(0);
    clip->setVolume(0.8f, true);
    track->setVolume(0.5);
    // A clip's own volume wins over the track's, even if the track's is set later.
    EXPECT_EQ(clip->getMediaSource().getVolume(), 0.8f);
    EXPECT_EQ(track->getClipByIndex(1)->getMediaSource().getVolume(), 0.5f);
    clip->disableCustomVolume();
    EXPECT_EQ(clip->getMediaSource().getVolume(), 0.5f);
}

TEST_F(TrackTest, DurationFollowsTheBaseTracks) {
    auto pip = timeline->insertVideoTrack(-1, kVideoTrackPIP);
    fill(*pip, "5");
    // The main track is still empty, so the picture-in-picture track sets the length. Once the
    // main track has clips, its 3 s count instead.
    EXPECT_EQ(timeline->getDuration(), 5 * kSecond);
    fill(*track, "3");
    EXPECT_EQ(timeline->getDuration(), 3 * kSecond);
    EXPECT_EQ(pip->getDuration(), 3 * kSecond) << "cut at the timeline's end";

    auto music = timeline->insertAudioTrack(-1);
    fill(*music, "9");
    EXPECT_EQ(timeline->getDuration(), 3 * kSecond);
    track->setTimelineInPoint(kSecond);
    track->setTimelineOutPoint(8 * kSecond);
    // The track's out point decides, not the end of its clips, which would be 1 + 3 = 4 s.
    EXPECT_EQ(timeline->getDuration(), 8 * kSecond);
    timeline->clear(false, true);
    EXPECT_EQ(timeline->getDuration(), 9 * kSecond) << "audio counts without video tracks";
}

TEST_F(TrackTest, LastAudioClipLoopsToTheEnd) {
    auto music = timeline->insertAudioTrack(-1);
    fill(*music, "22");
    auto last = music->getClipByIndex(1);
    last->setLoop(true);
    // Without an out point on the track, the looping clip has no end. With one, it ends there, and
    // it follows when the out point moves.
    EXPECT_EQ(ranges(*music), "0-2 2-end");
    for (int end : {7, 9}) {
        music->setTimelineOutPoint(end * kSecond);
        EXPECT_EQ(ranges(*music), "0-2 2-" + std::to_string(end));
    }
    // A clip that loops to the end of its track can't be split and gives null.
    EXPECT_EQ(last->split(kSecond), nullptr);
}

TEST_F(TrackTest, CollageClipsPlaySideBySide) {
    auto collage = timeline->insertVideoTrack(-1, kVideoTrackCollage);
    fill(*collage, "354");
    // All start at 0 and last as long as the longest, 5 s. A later start shortens a clip from the
    // front and leaves its end in place.
    EXPECT_EQ(ranges(*collage), "0-5 0-5 0-5");
    collage->getClipByIndex(0)->setTrackInPoint(2 * kSecond, true);
    EXPECT_EQ(ranges(*collage), "2-5 0-5 0-5");
    collage->setTimelineInPoint(kSecond);
    // The track starts at 1 and its clips take 5 s, so the timeline ends at 6.
    EXPECT_EQ(timeline->getDuration(), 6 * kSecond);
}

class CountingTrack : public AudioTrack {
public:
    using AudioTrack::AudioTrack;
    mutable int laidOut = 0;

protected:
    // Used as a probe: laidOut counts the times the layout asks for a clip's transition. It is
    // mutable because this method is const.
    TransitionInfo getTransitionInfo(uint32_t) const override {
        ++laidOut;
        return {0};
    }
};

TEST_F(TrackTest, LaysOutOnlyWhatAnEditTouches) {
    auto counting = std::make_shared<CountingTrack>(timeline);
    for (int i = 0; i < 500; ++i) {
        counting->insertClip(AudioClip::CreateAudioClip(timeline, counting), -1);
    }
    // At most two per insert makes 1000 for 500 clips; laying out the whole track each time would
    // take 1 + 2 + ... + 500 = 125250.
    EXPECT_LE(counting->laidOut, 1000) << "the new clip and the one before it";
    counting->laidOut = 0;
    counting->getClipByIndex(490)->setSpeed(2);
    // Clips 490 to 499 are ten, and one more is allowed for the clip before them.
    EXPECT_LE(counting->laidOut, 11);
}

TEST_F(TrackTest, MovesTracks) {
    timeline->insertVideoTrack(-1, kVideoTrackPIP);
    timeline->insertVideoTrack(0, kVideoTrackCollage);
    // The collage track went in at index 0 and pushed the main track to 1.
    EXPECT_EQ(track->getIndex(), 1);
    // A target past the end means the last place: the order becomes main, picture-in-picture,
    // collage. A move to the same place returns false.
    EXPECT_TRUE(timeline->moveVideoTrack(0, 7));
    EXPECT_FALSE(timeline->moveVideoTrack(0, 0));
    EXPECT_EQ(track->getIndex(), 0);
    EXPECT_EQ(timeline->getVideoTrackByIndex(2)->getVideoTrackType(), kVideoTrackCollage);
    EXPECT_FALSE(timeline->removeVideoTrack(3));
}

}  // namespace
}  // namespace duzevuzuve
