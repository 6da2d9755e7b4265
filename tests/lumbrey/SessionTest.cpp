/*
 * Edits films through the player manager and checks that its lists of items, the engine's timeline
 * and the exported result still agree. Tests that need pictures or sound go through a Session,
 * which exports the film or draws one picture of it; others only fill and read the lists. A story
 * names what is seen every half second: the clip's letter and the place in its source in tenths of
 * a second, a capital where the clip is silent, a dash for a theme's black picture. Where an edit
 * must leave no trace, the archived film is compared before and after.
 */
#include <bit>

#include "tests/lumbrey/Pictures.h"
#include "tests/lumbrey/Session.h"
#include "tests/support/SlotTemplate.h"

using Kind = JqMediaType;
using Clip = JqFilm::Clip;

namespace {

// Every clip of the engine's main track belongs to an item, at the same place.
void expectNoLostClips(JqPlayerManager& film) {
    const auto track = film.getContext()->getTimeline()->getVideoTrackByIndex(0);
    const JqFilm::Clips items = film.mainTrackVideoArray();
    // The counts come first because the loop reads items by the track's index. A failed ASSERT
    // leaves only this helper, so the calling test goes on.
    ASSERT_EQ(track->getClipCount(), int(items.size()));
    for (int i = 0; i < track->getClipCount(); ++i)
        EXPECT_EQ(track->getClipByIndex(i)->getUUID(), items[i]->clipUUID()) << i;
}

}  // namespace

TEST(Session, HasSevenTracksInTheirOrder) {
    const auto session = Session::create();
    const auto timeline = session->film->getContext()->getTimeline();
    EXPECT_EQ(timeline->getVideoTrackByIndex(0)->getVideoTrackType(), 0);
    EXPECT_EQ(timeline->getVideoTrackByIndex(1)->getVideoTrackType(), 1);
    EXPECT_EQ(timeline->getVideoTrackCount(), 2);
    EXPECT_EQ(timeline->getAudioTrackCount(), 5);
    // Each kind is added once and must land on a track of its own, so a clip on the wrong track
    // shows as a count other than 1. Track 4 is the one that takes changed voices in a later test.
    for (const int kind : {Kind::kMusic, Kind::kSound, Kind::kDub}) {
        session->film->addSoundClipWithPath(Session::media('r'), kind);
        const int track = kind == Kind::kMusic ? 0 : kind == Kind::kSound ? 1 : 2;
        EXPECT_EQ(timeline->getAudioTrackByIndex(track)->getClipCount(), 1) << kind;
    }
}

TEST(Session, KnowsTheListOfEachKind) {
    const auto film = JqPlayerManager::create();
    const Clip header = Session::item(Kind::kImage);
    header->mbCreateByTheme = header->isThemeHeader = true;
    const Clip tail = Session::item(Kind::kImage);
    tail->mbCreateByTheme = true;
    const Clip own = Session::item(Kind::kImage);
    film->videoArray = {own};
    // The tail is stored before the header on purpose: isThemeHeader decides which one comes
    // before the user's clips, not the order in this list.
    film->themeHeadandTailArray = {tail, header};
    EXPECT_EQ(film->getMediaArrayWithClip(tail), film->themeHeadandTailArray);
    EXPECT_EQ(film->getMediaArrayWithClip(own), film->videoArray);
    EXPECT_EQ(film->mainTrackVideoArray(), (JqFilm::Clips{header, own, tail}));

    const Clip mosaic = Session::item(Kind::kMosaic);
    // A mosaic that belongs to a clip is found in that clip's aiMosaicArray, while the film's own
    // list of mosaics stays empty.
    mosaic->isRelateAi = true;
    own->aiMosaicArray = {mosaic};
    EXPECT_EQ(film->getMediaArrayWithClip(mosaic), JqFilm::Clips{mosaic});
    EXPECT_TRUE(film->getMediaArrayWithClipType(Kind::kMosaic).empty());
    // An item in no list gives -1. With one clip in videoArray, index 1 is just past the end and
    // -1 just before the start; both must give an empty clip.
    EXPECT_EQ(film->findIndexClipInArray(Session::item(Kind::kMusic)), -1);
    EXPECT_FALSE(film->getClipFromArray(1, film->videoArray));
    EXPECT_FALSE(film->getClipFromArray(-1, film->videoArray));
}

TEST(Session, DrawsNewItemsOverTheOthers) {
    const auto film = JqPlayerManager::create();
    Clip mosaics[3];
    for (Clip& mosaic : mosaics) {
        mosaic = Session::item(Kind::kMosaic);
        // Comparing addresses singles out the middle mosaic as an ordinary one, so the first and
        // third belong to a clip and the second to the film.
        mosaic->isRelateAi = &mosaic != &mosaics[1];  // in no list until a clip takes it
        film->insertClipAtLast(mosaic);
        // The owning clip is put in only after the first insertion, so that the first mosaic
        // arrives in a film without clips. The stacking order must still be the order of
        // insertion, whichever list holds an item.
        if (film->videoArray.empty()) film->videoArray = {Session::item(Kind::kImage)};
        if (mosaic->isRelateAi) film->videoArray[0]->aiMosaicArray.push_back(mosaic);
    }
    EXPECT_EQ(film->stackedArray, JqFilm::Clips(std::begin(mosaics), std::end(mosaics)));
}

// The same edits, with and without clips that a theme put around the film.
class SessionEdit : public testing::TestWithParam<bool> {};
// The parameter says whether a theme is around the film. The empty first argument leaves the test
// names without a prefix, and the lambda gives them readable endings.
INSTANTIATE_TEST_SUITE_P(, SessionEdit, testing::Bool(),
                         [](const auto& info) { return info.param ? "InATheme" : "Alone"; });

TEST_P(SessionEdit, IsWhatTheExportShows) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    // Each theme picture lasts one second, hence two dashes on either side of the story in the run
    // with a theme.
    const auto expect = [&](const std::string& story) {
        expectNoLostClips(film);
        EXPECT_EQ(session->story(), GetParam() ? "- - " + story + "- - " : story);
    };
    if (GetParam()) {
        for (const bool isHeader : {true, false}) {
            const Clip clip =
                Session::item(Kind::kImage, JqPlayerManager::createImgWithColor(
                                                {0, 0, 0, 1}, {0, 0, 16, 9}, temporaryFile("")));
            clip->mbCreateByTheme = true;
            clip->isThemeHeader = isHeader;
            clip->setMinDuration(1);
            film.insertClip(clip, isHeader ? 0 : 1);
        }
    }
    // The theme's header is one clip and also one second long, so this number serves both as an
    // index on the main track and as an offset in time.
    const int header = GetParam();
    const Clip g = Session::clip('g'), b = Session::clip('b'), r = Session::clip('r');
    // In a theme, clips added at the end must land before the tail. The red clip then goes in
    // front of them, right behind the header.
    film.insertClipAtLast(g);
    film.insertClipAtLast(b);
    film.insertClip(r, header);
    expect("r0 r5 r10 r15 g0 g5 g10 g15 b0 b5 b10 b15 ");

    // Red fills the first two seconds, so a cut at 3 falls one second into green: g keeps 0 to 1,
    // and the new clip takes 1 to 2.
    const Clip end = film.splitVideoClip(header + 3, g);
    ASSERT_TRUE(end);
    // The indices count the user's clips alone. The clip at 2 moves to 0 and the others shift: r,
    // g, end, b becomes end, r, g, b, where a plain swap would give end, g, r, b.
    film.exchangeClipAtIndex(0, 2, true);
    EXPECT_EQ(film.videoArray, (JqFilm::Clips{end, r, g, b}));
    expect("g10 g15 r0 r5 r10 r15 g0 g5 b0 b5 b10 b15 ");

    // At double speed red lasts one second, which leaves two samples a whole second of source
    // apart: r0 r10.
    r->setSpeed(2);
    const Clip copy = film.copyClipWith(end);
    film.removeClip(g);
    EXPECT_EQ(film.videoArray, (JqFilm::Clips{end, copy, r, b}));
    expect("g10 g15 g10 g15 r0 r10 b0 b5 b10 b15 ");

    // The green clip returns with the cut it had, so only g0 g5 appear in place of the copy.
    film.replaceClip(copy, g);  // as it was when it left
    b->setClipTrimin(0.5);
    // The blue clip is not in the new list and leaves the film. Its trim of 0.5 must survive that,
    // as the next list brings it back and the story then starts at b5.
    film.setVideoArray({g, Session::clip('r')});
    EXPECT_EQ(b->clipTrimin(), 0.5);
    film.setVideoArray({b, g, film.videoArray[1]});
    expect("b5 b10 b15 g0 g5 r0 r5 r10 r15 ");

    // Inserting a clip that is in the film, or replacing it by itself, must neither double nor
    // move it. The theme's clips are included.
    for (const Clip& clip : film.mainTrackVideoArray()) {  // which are all there already
        film.insertClipAtLast(clip);
        film.replaceClip(clip, clip);
    }
    expect("b5 b10 b15 g0 g5 r0 r5 r10 r15 ");

    // For a moment the end at 0.5 lies before the start at 1. The values must not be lost over
    // that: with the start back at 0, the clip runs from 0 to 0.5 and gives the single sample b0.
    b->setClipTrimin(1);
    b->setClipTrimout(0.5);
    b->setClipTrimin(0);
    expect("b0 g0 g5 r0 r5 r10 r15 ");
}

TEST(Session, CutsAndCopiesWhatAThemeAdded) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    const Clip header = Session::clip('r'), tail = Session::clip('b');
    for (const Clip& clip : {header, tail}) clip->mbCreateByTheme = true;
    header->isThemeHeader = true;
    // The tail comes in first and the clip between them last, so the places have to follow from
    // the theme's flags. The header then covers 0 to 2, green 2 to 4 and the tail 4 to 6.
    for (const Clip& clip : {tail, header, Session::clip('g')}) film.insertClipAtLast(clip);
    ASSERT_TRUE(film.splitVideoClip(1, header));
    ASSERT_TRUE(film.splitVideoClip(5, tail));
    // After the cut, header is only the first half, so its copy is r0 r5 again and goes between
    // the two halves. The same holds for the tail.
    film.copyClipWith(header);
    film.copyClipWith(tail);
    expectNoLostClips(film);
    EXPECT_EQ(session->story(), "r0 r5 r0 r5 r10 r15 g0 g5 g10 g15 b0 b5 b0 b5 b10 b15 ");
}

TEST(Session, RefusesToCutWhereThereIsNoSecondHalf) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    const Clip clip = Session::clip('r');
    const Clip photo = Session::item(
        Kind::kImage,
        JqPlayerManager::createImgWithColor({1, 1, 1, 1}, {0, 0, 16, 9}, temporaryFile("")));
    film.insertClipAtLast(clip);
    film.insertClipAtLast(photo);
    const Clip music = film.addSoundClipWithPath(Session::media('g'), Kind::kMusic);
    // The source lasts two seconds, so music that plays until 5 has to repeat.
    music->setClipInTrackOut(5);
    // The archive is taken before the refused cuts; equal text afterwards shows that none of them
    // changed the film halfway.
    const std::string before = lumbrey::archive(film);
    // The clip ends at 2, so a cut at 1.95 would leave a rest of only 0.05 seconds. The photo runs
    // from 2 to 5, so 3 does lie inside it and is still refused.
    EXPECT_FALSE(film.splitVideoClip(1.95, clip));
    EXPECT_FALSE(film.splitVideoClip(3, photo));
    EXPECT_FALSE(film.splitAudioClip(1, music));  // which plays two and a half times
    // This clip was never put into the film, so there is nothing to cut even though the time is
    // valid.
    EXPECT_FALSE(film.splitVideoClip(1, Session::clip('r')));
    EXPECT_EQ(lumbrey::archive(film), before);
    expectNoLostClips(film);
}

TEST(Session, CutsSoundsWithoutAGap) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    film.insertClipAtLast(Session::clip('r'));
    film.insertClipAtLast(Session::clip('b'));
    for (const int kind : {Kind::kMusic, Kind::kDub, Kind::kSound}) {
        const Clip clip = film.addSoundClipWithPath(Session::media('g'), kind);
        clip->setClipInTrackIn(1);
        clip->setClipInTrackOut(2.5);
        // The sound starts at 1, so a cut at 1.75 is 0.75 seconds into it. That becomes the second
        // part's trim, and both parts must meet at exactly 1.75 and go on repeating.
        const Clip second = film.splitAudioClip(1.75, clip);
        ASSERT_TRUE(second);
        EXPECT_EQ(film.getMediaArrayWithClip(clip), (JqFilm::Clips{clip, second}));
        EXPECT_DOUBLE_EQ(clip->clipInTrackIn(), 1);
        EXPECT_DOUBLE_EQ(clip->clipInTrackOut(), 1.75);
        EXPECT_DOUBLE_EQ(second->clipInTrackIn(), 1.75);
        EXPECT_DOUBLE_EQ(second->clipInTrackOut(), 2.5);
        EXPECT_DOUBLE_EQ(second->clipTrimin(), 0.75);
        EXPECT_TRUE(clip->audioLoop() && second->audioLoop());
    }
    const Clip later = film.addSoundClipWithPath(Session::media('g'), Kind::kMusic);
    // The film is four seconds long. A sound that lies wholly behind it can be cut too, here 0.5
    // seconds after its start.
    later->setClipInTrackIn(5);  // behind the film's end
    const Clip second = film.splitAudioClip(5.5, later);
    ASSERT_TRUE(second);
    EXPECT_DOUBLE_EQ(second->clipTrimin(), 0.5);
    const auto sound = session->sound(session->exported());
    // Measures the level at 800 hertz, the tone of the green clip, over 441 samples at 44100 a
    // second.
    const auto loudness = [&](double second) {  // for a hundredth of a second
        return toneLevel(&sound[size_t(second * 44100)], 441, 800, 44100);
    };
    // Walks over the cut at 1.75 in steps of a hundredth. A gap or an overlap there would move the
    // level away from the one at 1.5, which lies well before the cut.
    for (double time = 1.7; time < 1.9; time += 0.01)
        EXPECT_NEAR(loudness(time), loudness(1.5), 0.02) << time;
}

// What happens over the length of an item goes on behind the cut.
TEST(Session, CutsMovementsAndFades) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    const Clip clip = Session::clip('r');
    film.insertClipAtLast(clip);
    std::vector<std::shared_ptr<JqKeyFrameModel>> frames;
    // The clip moves from 0 to 0.4 and back to 0, while the volume rises evenly from 0 to 1.
    for (const double time : {0, 1, 2}) {
        frames.push_back(std::make_shared<JqKeyFrameModel>());
        frames.back()->keyFrame_Time = time;
        frames.back()->keyFrame_ClipPosition = {time == 1 ? 0.4 : 0.0, 0};
        frames.back()->keyFrame_volume = time / 2;
    }
    clip->setKeyFrameArray(frames);
    const Clip music = film.addSoundClipWithPath(Session::media('g'), Kind::kMusic);
    music->setAudioFadein(true);
    music->setAudioFadeout(true);
    // The picture at 1.5 lies in the later half, which has to look the same once that half is a
    // clip of its own.
    const auto before = session->pictureAt(1.5).rgba;

    // At 0.6 the movement has reached 0.6 * 0.4 = 0.24 and the volume 0.6 / 2 = 0.3. The second
    // clip needs a new key frame with these values at its start; the old ones at 1 and 2 move to
    // 0.4 and 1.4. The first clip keeps its own frames.
    const Clip second = film.splitVideoClip(0.6, clip);
    ASSERT_TRUE(second);
    EXPECT_TRUE(session->pictureAt(1.5).rgba == before);
    EXPECT_EQ(clip->keyFrameArray(), frames);
    ASSERT_EQ(second->keyFrameArray().size(), 3u);
    EXPECT_NEAR(second->keyFrameArray()[0]->keyFrame_ClipPosition.x, 0.24, 1e-9);
    EXPECT_NEAR(second->keyFrameArray()[0]->keyFrame_volume, 0.3, 1e-9);
    EXPECT_NEAR(second->keyFrameArray()[2]->keyFrame_Time, 1.4, 1e-9);

    // The fade in belongs to the beginning and the fade out to the end. Kept on both parts, they
    // would make a dip at the cut.
    const Clip end = film.splitAudioClip(1, music);
    ASSERT_TRUE(end);
    EXPECT_TRUE(music->audioFadein() && !music->audioFadeout());
    EXPECT_TRUE(!end->audioFadein() && end->audioFadeout());
}

// An item that leaves takes all of itself along: put back, the film is the same.
TEST(Session, PutsBackWhatWasRemoved) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    const Clip clip = Session::clip('r');
    clip->setClipTrimin(0.5);
    clip->setClipTrimout(1.5);
    film.insertClipAtLast(clip);
    EXPECT_DOUBLE_EQ(film.timelineDuration(), 1);
    // At half its size the clip leaves its green background visible, so a background lost on the
    // way shows in the picture.
    clip->setBkColor(lumbrey::Color{0, 1, 0, 1});
    clip->setClipScale(0.5);

    const std::string white =
        JqPlayerManager::createImgWithColor({1, 1, 1, 1}, {0, 0, 16, 9}, temporaryFile(""));
    JqFilm::Clips items{clip};
    for (const int kind : {Kind::kMusic, Kind::kDub, Kind::kSound, Kind::kSticker, Kind::kSubtitle,
                           Kind::kDynSubtitle, Kind::kPipVideo, Kind::kPipImage, Kind::kDrawing,
                           Kind::kMosaic, Kind::kWatermark, Kind::kImageWatermark}) {
        // These choices rest on the numeric order of the kinds: up to kSound they get a file with
        // sound, from kWatermark on a picture. A kind added to the list has to fit that order.
        const bool hasFilm = kind <= Kind::kSound || kind == Kind::kPipVideo;
        const bool hasPicture = kind == Kind::kPipImage || kind == Kind::kSticker ||
                                kind == Kind::kDrawing || kind >= Kind::kWatermark;
        const Clip item = Session::item(kind, hasFilm      ? Session::media('g')
                                              : hasPicture ? white
                                                           : "");
        film.insertClipAtLast(item);
        // Each item shows from 0.25 to 0.75, inside the film's one second, so the picture at 0.5
        // holds all those that can be seen.
        item->setClipInTrackIn(0.25);
        item->setClipInTrackOut(0.75);
        item->setClipSizeToZero({0.2, 0.1});
        // The kind's number gives each item a place of its own, so that one that fails to return
        // is not simply hidden under another.
        item->setClipPositionToZero({0.04 * kind, 0.1});
        items.push_back(item);
        EXPECT_GE(film.findIndexClipInArray(item), 0) << kind;
    }
    const auto shown = [&] {
        for (const Clip& item : items) {
            EXPECT_DOUBLE_EQ(item->clipInTrackIn(), item == clip ? 0 : 0.25) << item->mediaType;
            EXPECT_DOUBLE_EQ(item->clipInTrackOut(), item == clip ? 1 : 0.75) << item->mediaType;
        }
        return session->pictureAt(0.5).rgba;
    };
    const auto picture = shown();
    const std::string before = lumbrey::archive(film);
    // The main clip leaves first, while the other items still lie over it. They return in the same
    // order, which the stacking depends on.
    for (const Clip& item : items) film.removeClip(item);
    EXPECT_EQ(film.timelineDuration(), 0);
    for (const Clip& item : items) film.insertClipAtLast(item);
    // Comparing inside EXPECT_TRUE keeps a failure from printing the whole draft, and below it the
    // whole picture.
    EXPECT_TRUE(lumbrey::archive(film) == before);
    EXPECT_TRUE(shown() == picture);
}

TEST(Session, SoundsAreAsBeforeAfterARecording) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    for (const char name : {'r', 'g'}) film.insertClipAtLast(Session::clip(name));
    // This clip is silent by the user's choice, which a recording must not undo. The switch for
    // the whole film still reads as on, since the other clip can be heard.
    film.videoArray[0]->setAudioSwtich(false);
    EXPECT_TRUE(film.videoAudioSwtich());
    // Switching off twice must not take the silence of the first call for the state to return to.
    // After switching on, red is silent as before and green is heard again.
    for (int i = 0; i < 2; ++i) film.setRecordingAudioSwtich(false);
    EXPECT_FALSE(film.videoAudioSwtich());
    EXPECT_EQ(session->story(), "R0 R5 R10 R15 G0 G5 G10 G15 ");
    for (int i = 0; i < 2; ++i) film.setRecordingAudioSwtich(true);
    EXPECT_EQ(session->story(), "R0 R5 R10 R15 g0 g5 g10 g15 ");
}

// The blue clip's tone in place of the green one's.
TEST(Session, AChangedVoiceStaysWithItsClip) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    const Clip r = Session::clip('r'), g = Session::clip('g');
    for (const Clip& clip : {r, g}) film.insertClipAtLast(clip);
    g->audioChangeFile = Session::media('b');
    // The second call must renew the voice and not add another, so the track for voices still
    // holds one clip.
    for (int i = 0; i < 2; ++i) film.videoAudioChange();
    const auto voices = film.getContext()->getTimeline()->getAudioTrackByIndex(4);
    EXPECT_EQ(voices->getClipCount(), 1);
    // Keeps a tenth of a second away from both borders and demands the blue clip's 1200 hertz
    // while the green clip's own 800 is gone.
    const auto heardFrom = [&](double begin, double end) {
        const auto sound = session->sound(session->exported());
        for (double time = begin + 0.1; time < end - 0.1; time += 0.2) {
            EXPECT_GT(Session::tone(sound, time, 1200), 0.02) << time;
            EXPECT_LT(Session::tone(sound, time, 800), 0.01) << time;
        }
    };
    heardFrom(2, 4);
    // Red now lasts one second, so green begins at 1 instead of 2 and its voice has to move with
    // it. The main queue gets a turn before the export.
    r->setClipTrimout(1);
    platform::MainQueue::pump(std::chrono::milliseconds(50));
    heardFrom(1, 3);
    // Green is cut in its middle, and red goes from the front to the end. Both halves of green
    // then fill 0 to 2, and each has to bring its part of the voice.
    film.splitVideoClip(2, g);
    film.removeClip(r);
    film.insertClipAtLast(r);
    heardFrom(0, 2);
    // Both halves carry the voice's file, so it is cleared on every clip. The next call then gives
    // the clips their own sound back, which the small letters show.
    for (const Clip& clip : film.videoArray) clip->audioChangeFile.clear();
    film.videoAudioChange();
    EXPECT_EQ(session->story(), "g0 g5 g10 g15 r0 r5 ");
}

TEST(Session, AChangedVoiceRunsOnThroughACut) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    for (const char name : {'r', 'g'}) film.insertClipAtLast(Session::clip(name));
    for (const Clip& clip : film.videoArray) clip->audioChangeFile = Session::media('b');
    film.videoAudioChange();
    film.splitVideoClip(1, film.videoArray[0]);
    const auto sound = session->sound(session->exported());
    // 0.95 is just before the cut at 1. A voice that faded or stopped at the cut would be weaker
    // there than in the middle of the clip.
    EXPECT_NEAR(Session::tone(sound, 0.95, 1200), Session::tone(sound, 0.5, 1200), 0.002);
}

// A voice that is higher in its second half: 1000, then 1500 hertz.
TEST(Session, AChangedVoicePlaysWhatBelongsToThePictures) {
    const auto session = Session::create();
    const Clip clip = Session::clip('r');
    session->film->insertClipAtLast(clip);
    // In ffmpeg, gte(t,1) is 0 before the first second and 1 from then on, which lifts the pitch
    // from 1000 to 1500. The factor 0.2 is the level that the checks compare with.
    clip->audioChangeFile = makeMedia(
        "voice.wav", "-f lavfi -i \"aevalsrc='0.2*sin(2*PI*t*(1000+500*gte(t,1)))':d=2\"");
    session->film->videoAudioChange();
    const auto expectTone = [&](double time, double hertz, double level) {
        EXPECT_NEAR(Session::tone(session->sound(session->exported()), time, hertz), level, 0.02)
            << time;
    };
    // The clip plays twice as fast: 0.3 in the film is 0.6 in the source, still the low tone, and
    // 0.6 is 1.2, already the high one.
    clip->setTempo(100);
    expectTone(0.3, 1000, 0.2);
    expectTone(0.6, 1500, 0.2);
    clip->setTempo(0);

    const auto frame = std::make_shared<JqKeyFrameModel>();
    // A single key frame holds for the whole clip, so the voice drops from 0.2 to 0.1.
    frame->keyFrame_volume = 0.5;
    clip->setKeyFrameArray({frame});
    // Only the second with the high tone is left, so after reversing, 1500 hertz must be heard
    // near both ends of the clip.
    clip->setClipTrimin(1);
    bool isReversed = false;
    clip->reverseVideoClipWithOutputStr(temporaryFile("voice.mp4"), [&](int status, double) {
        // The flag only ever gets set, so a later status can't take it back before the wait sees
        // it.
        isReversed |= status == JqPlayerClip::kFinished;
    });
    clip->startReverseVideoClip();
    EXPECT_TRUE(session->waitFor([&] { return isReversed; }));
    expectTone(0.2, 1500, 0.1);
    expectTone(0.8, 1500, 0.1);

    // The first second returns. The voice still runs forwards while the pictures run backwards:
    // low, then high. The cut at 1 falls on the change, so a part that started its voice at the
    // wrong place would give the wrong tone.
    clip->setClipTrimout(2);
    session->film->splitVideoClip(1, clip);
    expectTone(0.5, 1000, 0.1);
    expectTone(1.5, 1500, 0.1);
}

TEST(Session, MusicEndsWithTheFilm) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    for (int i = 0; i < 3; ++i) film.insertClipAtLast(Session::clip('r'));
    const auto addMusic = [&](double in, double out) {
        const Clip music = film.addSoundClipWithPath(Session::media('b'), Kind::kMusic);
        music->setClipInTrackIn(in);
        music->setClipInTrackOut(out);
        return music;
    };
    const Clip first = addMusic(0, 3);
    // The music ends at 3, before the given 4, and must not be stretched. With 2.5 it is shortened
    // to that time.
    film.reloadMusicTrack(4);
    EXPECT_DOUBLE_EQ(first->clipInTrackOut(), 3);
    film.reloadMusicTrack(2.5);
    EXPECT_DOUBLE_EQ(first->clipInTrackOut(), 2.5);
    const Clip second = addMusic(2.5, 4.5);
    // This one begins at 4.5, behind the new end at 4, and is removed. The one from 2.5 to 4.5
    // only reaches over that end and is cut to 4.
    addMusic(4.5, 6);
    film.reloadMusicTrack(4);
    EXPECT_EQ(film.musicArray, (JqFilm::Clips{first, second}));
    EXPECT_DOUBLE_EQ(second->clipInTrackOut(), 4);

    // The three clips end at 6 and the new picture is added behind them. It gives way to the
    // music: with the music's end at 4 nothing of it is needed, and with 7 one second is.
    film.addEmptyClipWithColor({0, 0, 1, 1}, 3, temporaryFile(""));
    film.syncMusicTime();
    EXPECT_DOUBLE_EQ(film.timelineDuration(), 6) << "the music ends before the photo begins";
    second->setClipInTrackOut(7);
    film.syncMusicTime();
    EXPECT_DOUBLE_EQ(film.timelineDuration(), 7);
}

TEST(Session, TransitionsFollowTheirClips) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    const Clip r = Session::clip('r'), g = Session::clip('g'), b = Session::clip('b');
    for (const Clip& clip : {r, g, b}) film.insertClipAtLast(clip);
    const auto track = film.getContext()->getTimeline()->getVideoTrackByIndex(0);
    // The transitions are put together by hand. Each joins the clip at its index to the next one,
    // and preUUID ties the item to the clip before it.
    for (const int index : {0, 1}) {
        const Clip transition = Session::item(Kind::kTransition);
        transition->transitionClip = track->addEngineTransition(1, index);
        transition->transitionClip->setTransitionDuration(200000);
        transition->clipTransitionIndex = index;
        transition->preUUID = film.videoArray[index]->clipUUID();
        film.transitionArray.push_back(transition);
    }
    const Clip first = film.transitionArray[0], second = film.transitionArray[1];

    // The list becomes r, half, g, b. The transition to green now comes after the new half, since
    // r ends in the cut, and both transitions move up by one index.
    const Clip half = film.splitVideoClip(1, r);
    EXPECT_FALSE(film.getTransitionClip(r));
    EXPECT_EQ(film.getTransitionClip(half), first);
    EXPECT_EQ(first->clipTransitionIndex, 1);
    EXPECT_EQ(second->clipTransitionIndex, 2);
    EXPECT_TRUE(film.hasTransiontionAtClip(g, true));
    // Without r the list is half, g, b, and after the exchange g, half, b. The second transition
    // goes to index 0 with green; removing green then takes it away and leaves the first one at 0.
    film.removeClip(r);
    film.exchangeClipAtIndex(0, 1, true);
    EXPECT_EQ(film.getTransitionClip(g), second);
    EXPECT_EQ(second->clipTransitionIndex, 0);
    film.removeClip(g);
    EXPECT_EQ(film.transitionArray, JqFilm::Clips{first});
    EXPECT_EQ(first->clipTransitionIndex, 0);
}

TEST(Session, MosaicsThatFollowAPersonStayWithTheirFilm) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    const Clip clip = Session::item(Kind::kVideo, fixture("red.mp4"));
    film.insertClipAtLast(clip);
    // The plain picture is the reference that shows whether the mosaic covers anything at 0.8 at
    // all.
    const auto plain = session->pictureAt(0.8).rgba;
    const Clip mosaic = clip->addAiMosaicItemWithMeshFile(mesh(), "", 0.5, 1);
    mosaic->setClipSizeToZero({0.2, 0.1});
    const auto covered = session->pictureAt(0.8).rgba;
    EXPECT_TRUE(covered != plain);
    // The mosaic runs from 0.5 to 1, so the cut at 0.6 goes through it and 0.8 falls into the
    // second part. That part needs a mosaic of its own with equal values: sharing one would let a
    // change to one clip reach the other.
    const Clip second = film.splitVideoClip(0.6, clip);
    EXPECT_NE(second->aiMosaicArray, clip->aiMosaicArray);
    EXPECT_EQ(lumbrey::archive(*second->aiMosaicArray[0]), lumbrey::archive(*mosaic));
    EXPECT_TRUE(session->pictureAt(0.8).rgba == covered);
    // The mosaic has to leave and return along with its clip, without being inserted by itself.
    film.removeClip(second);
    film.insertClipAtLast(second);
    EXPECT_TRUE(session->pictureAt(0.8).rgba == covered);
}

// What moves through a film is hidden in both directions: here the left mark in the first second,
// and the right one in the next.
TEST(Session, MosaicsCoverTheSameBackwards) {
    // Twenty frames, ten a second, with two white squares of 16 pixels on green at 40 and 104 from
    // the left. Both can be seen in every frame until something covers them.
    const std::string marks =
        makeMedia("marks.mp4",
                  "-f lavfi -i color=lime:s=160x90:r=10:d=2,drawbox=40:37:16:16:white:fill,"
                  "drawbox=104:37:16:16:white:fill -g 5 -crf 10");
    std::vector<uint32_t> words{0x73656d6f, 0, 1, 4, 160, 90};
    for (uint32_t time = 0; time < 2000; time += 100) {
        // The covered area leaves four pixels around a mark: 36 to 60 over the one at 40 to 56,
        // and 100 to 124 over the one at 104 to 120. It changes sides at 1000.
        const float left = time < 1000 ? 36 : 100, right = left + 24, top = 33, bottom = 57;
        // The sum is the record's length in bytes and must match what is appended: these four
        // words, four sides, three more words, and four corners of two numbers each, 76 in all.
        words.insert(words.end(), {16 + 16 + 12 + 32, 0, time, 1});
        for (const float side : {left, right, top, bottom})
            words.push_back(std::bit_cast<uint32_t>(side));
        words.insert(words.end(), {0, 4, 0});
        // The corners go round the area from the top left, each with x before y.
        for (const float place : {left, top, right, top, right, bottom, left, bottom})
            words.push_back(std::bit_cast<uint32_t>(place));
    }
    const std::string path = temporaryFile("moving.mesh");
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(words.data()), long(words.size() * 4));

    const auto session = Session::create();
    const Clip clip = Session::item(Kind::kVideo, marks);
    session->film->insertClipAtLast(clip);
    // Of each frame: the marks that are seen.
    const auto seen = [](Session& session) {
        std::string marks;
        for (const std::string& frame : readFrames(session.exported())) {
            // Looks at the middle of each mark: 40 + 8 and 104 + 8 across, 37 + 8 down. A mark
            // under the mosaic is no longer white there.
            const bool left = colorAt(frame, 48, 45) == 'w', right = colorAt(frame, 112, 45) == 'w';
            marks += left && right ? 'b' : left ? 'l' : right ? 'r' : '-';
        }
        return marks;
    };
    // The left mark is hidden first, so ten frames show only the right one and then ten only the
    // left. Backwards, the last frame comes first and the order turns round.
    const std::string forwards = "rrrrrrrrrrllllllllll", backwards = "llllllllllrrrrrrrrrr";
    const Clip mosaic = clip->addAiMosaicItemWithMeshFile(path, "", 0, 2);
    EXPECT_EQ(seen(*session), forwards);
    bool isReversed = false;
    clip->reverseVideoClipWithOutputStr(temporaryFile("marks_back.mp4"), [&](int status, double) {
        isReversed = status == JqPlayerClip::kFinished;
    });
    clip->startReverseVideoClip();
    ASSERT_TRUE(session->waitFor([&] { return isReversed; }));
    EXPECT_EQ(seen(*session), backwards);
    const auto again = Session::create();
    // A copied film has to build the mosaic on its reversed clip anew. Its reports must go to the
    // new session, which waits for the export.
    again->film = session->film->mutableCopy();
    again->film->playExportDelegate = again;
    EXPECT_EQ(seen(*again), backwards);

    // One that is only wanted at the beginning, and then one that was made of the reversed film.
    mosaic->setClipInTrackOut(0.5);
    EXPECT_EQ(seen(*session), "lllllbbbbbbbbbbbbbbb");
    clip->restoreReverseVideoClip();
    EXPECT_EQ(seen(*session), "bbbbbbbbbbbbbbblllll");
    // This call switches between the two directions, so the clip runs backwards again.
    clip->restoreReverseVideoClip();
    session->film->removeClip(mosaic);
    // Made for the reversed clip, the mesh counts its times along the film as it is shown, which
    // gives the pattern of the forward film. Turning the clip round must then turn the mosaic too.
    clip->addAiMosaicItemWithMeshFile(path, "", 0, 2);
    EXPECT_EQ(seen(*session), forwards);
    clip->restoreReverseVideoClip();
    EXPECT_EQ(seen(*session), backwards);
}

// The user may choose a film in place of a photo, or a picture in the picture for the main track.
TEST(Session, ItemsMayBecomeAnotherKind) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    const std::string blue =
        JqPlayerManager::createImgWithColor({0, 0, 1, 1}, {0, 0, 16, 9}, temporaryFile(""));
    const Clip clip = Session::item(Kind::kImage, blue);
    film.insertClipAtLast(clip);
    // Changes kind and file, and returns the new length. Each time a copy of the film must be as
    // long as the film itself, so no length of the former kind may be left behind.
    const auto become = [&](int kind, const std::string& path) {
        clip->mediaType = kind;
        clip->setClipFilePath(path);
        const double length = clip->duration();
        EXPECT_EQ(film.mutableCopy()->timelineDuration(), film.timelineDuration());
        return length;
    };
    EXPECT_EQ(become(Kind::kVideo, Session::media('g')), 2);
    EXPECT_EQ(session->story(), "g0 g5 g10 g15 ");
    // The photo gets the usual three seconds back rather than the two of the film it replaces.
    // Once the user has set a length, a new picture keeps it.
    EXPECT_EQ(become(Kind::kImage, blue), 3);
    clip->setMinDuration(1);
    EXPECT_EQ(become(Kind::kImage, fixture("still.png")), 1) << "the user's own length";

    const Clip over = film.addPIPWithFilePath(Session::media('r'), true);
    // It leaves while it is still a picture in the picture, because the list that holds an item
    // goes by its kind.
    film.removeClip(over);
    over->mediaType = Kind::kVideo;
    over->setClipPositionToZero({0, 0});
    over->setClipScale(0.5);
    film.insertClip(over, 0);
    // At half size in the middle, the picture doesn't reach the point 10, 10, so only the black
    // behind it may show there. The scale must survive the change of kind.
    EXPECT_EQ(colorAt(readFrames(session->exported())[5], 10, 10), 'k');
}

// Buttons for what isn't there any more.
TEST(Session, DoesNothingWithNobody) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    const Clip clip = Session::clip('r');
    film.insertClipAtLast(clip);
    const std::string before = lumbrey::archive(film);
    // The film has no transitions, so this is an empty clip, just what a button gets when its item
    // is gone.
    const Clip nobody = film.getTransitionClip(clip);
    EXPECT_FALSE(film.getTransitionClip(nobody) || film.hasTransiontionAtClip(nobody, true));
    film.adjustTransitionDuration(1, nobody);
    film.removeTransitionClip(nobody);
    film.initTransEngineWithClip(nobody, 0);
    film.insertClip(nobody, 0);
    film.replaceClip(nobody, clip);
    film.replaceClip(clip, nobody);
    film.removeClip(nobody);
    // The layer is worked out from empty clips as well, so both calls have to cope with nobody.
    film.stackClip(nobody, film.placeInLayer(nobody, nobody));
    film.changeAudioSwitch(nobody, false);
    film.updateSingleClipData(nullptr, nobody);
    film.setPrepareView(nullptr);
    film.analyseAudioWith(nullptr);
    EXPECT_FALSE(film.copyClipWith(nobody) || film.splitVideoClip(1, nobody));
    EXPECT_EQ(lumbrey::archive(film), before);
}

// A film from the cloud arrives after its clip, at the place that was foreseen for it.
TEST(Session, PlaysAFileThatComesLater) {
    const auto session = Session::create();
    const std::string path = temporaryFile("late.mp4");
    const Clip clip = Session::item(Kind::kVideo, path);
    session->film->insertClipAtLast(clip);
    std::filesystem::copy_file(Session::media('g'), path);
    // The path is the same as before, but the file behind it exists only now. Setting it again
    // must load the file instead of stopping because nothing changed.
    clip->setClipFilePath(path);
    EXPECT_EQ(session->story(), "g0 g5 g10 g15 ");
}

TEST(Session, ATemplatesValuesAreForNewItemsOnly) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    film.insertClipAtLast(Session::clip('r'));
    const std::string folder = temporaryFile("template");
    std::filesystem::create_directories(folder);
    std::ofstream(folder + "/data.xml") << "<root/>";
    // Gives the text an alignment of 3 when it is first inserted; the sound file gives the effect
    // its volume. Both are only starting values.
    std::ofstream(folder + "/config.json")
        << R"({"textAlign": 3, "textWidth": 2, "textHeight": 1})";
    std::ofstream(folder + "/sound.json") << R"({"sounds": [{"file": "sound.mp4"}]})";
    std::filesystem::copy_file(Session::media('g'), folder + "/sound.mp4");

    const Clip text = Session::item(Kind::kFxSubtitle, folder);
    const Clip effect = Session::item(Kind::kFx, folder);
    for (const Clip& item : {text, effect}) film.insertClipAtLast(item);
    EXPECT_EQ(text->textAliginType(), 3);
    ASSERT_EQ(effect->paramAdjustArray.size(), 1u);
    const auto volume = effect->paramAdjustArray[0];
    EXPECT_EQ(volume->adjustName, "Volume");

    // From here on the values are the user's. Removing and inserting loads the folder again, which
    // must bring back neither 3 nor the first volume.
    text->setTextAliginType(1);
    volume->adjustValue = 0.25;
    for (const Clip& item : {text, effect}) {
        film.removeClip(item);
        film.insertClipAtLast(item);
    }
    EXPECT_EQ(text->textAliginType(), 1);
    // Compares the pointers: the adjustment must be the same object, and the sound made anew must
    // already play at its 0.25.
    EXPECT_EQ(effect->paramAdjustArray[0], volume);
    EXPECT_EQ(effect->audioClip->getVolume(), 0.25);
}

// One of the third generation: the film's picture in a place of its own, or a text.
TEST(Session, TemplatesLookTheSameWhenTheyComeBack) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    film.insertClipAtLast(Session::item(Kind::kImage, fixture("still.png")));
    const std::string folder = temporaryFile("third");
    std::filesystem::create_directories(folder);
    writeSlotScene(folder + "/1.videofx", {1, 80000});
    writeSlotText(folder + "/text.json", "HHH");
    // One uniform is marked for the user, which gives an effect or mosaic exactly one adjustment.
    writeFile(folder + "/params.json",
              R"({"effects": [{"uniforms": [{"name": "dark", "userParams": true, "index": 0}]}]})");
    writeFile(folder + "/config.json", R"({"path": "1.videofx", "duration": 3000, "fxType": 3,
        "compositeWidth": 160, "compositeHeight": 90, "effectData": "params.json", "slotList": [
        {"slotNum": 1, "endTime": 3000},
        {"slotNum": 80000, "type": "text", "mediaSource": "text.json", "endTime": 3000}]})");
    const auto shown = [&] { return session->pictureAt(1).rgba; };

    for (const int kind : {Kind::kFx, Kind::kMosaic, Kind::kFxSubtitle}) {
        SCOPED_TRACE(kind);
        // Taken anew for each kind, as the reference for the film without the item.
        const auto plain = shown();
        const Clip item = Session::item(kind, folder);
        film.insertClipAtLast(item);
        item->setClipInTrackIn(0);
        item->setClipInTrackOut(3);
        const auto untouched = shown();
        EXPECT_TRUE(untouched != plain);
        // A text has no adjustment to move, so it is changed and then emptied. Empty values mean
        // the template's own text and colour again, not an empty text.
        if (kind == Kind::kFxSubtitle) {
            item->setTextColor({});
            item->setClipText("Words");
            item->setClipText({});
            EXPECT_TRUE(shown() == untouched);  // the template's own again
        } else {
            ASSERT_EQ(item->paramAdjustArray.size(), 1U);
            item->paramAdjustArray[0]->adjustValue = 0.5;
            item->fxAdjustParamWithParamModel(*item->paramAdjustArray[0]);
            EXPECT_TRUE(shown() != untouched);
            item->fxAdjustRestParam();
            EXPECT_TRUE(shown() == untouched);
            EXPECT_EQ(item->paramAdjustArray[0]->adjustValue, 0) << "as a draft keeps it";
            // The value is set once more after the reset, so that the copy below has something
            // other than the template's default to carry over.
            item->paramAdjustArray[0]->adjustValue = 0.5;
            item->fxAdjustParamWithParamModel(*item->paramAdjustArray[0]);
        }
        const auto changed = shown();
        // The copy is made before the original leaves and must look the same without it, including
        // the changed value. It is removed at the end so that the next kind starts from the plain
        // film.
        const Clip copy = item->copy();
        film.removeClip(item);
        EXPECT_TRUE(shown() == plain);
        film.insertClipAtLast(copy);
        EXPECT_TRUE(shown() == changed);
        film.removeClip(copy);
    }
}

TEST(Session, HearsTheMusicOfATemplateOnce) {
    const auto session = Session::create();
    session->film->insertClipAtLast(Session::clip('r'));
    const std::string folder = temporaryFile("musical");
    std::filesystem::create_directories(folder);
    std::filesystem::copy_file(Session::media('g'), folder + "/song.mp4");
    std::ofstream(folder + "/config.json")
        << R"({"duration": 2000, "music": {"path": "/song.mp4"}})";
    const Clip effect = Session::item(Kind::kFx, folder);
    const auto loudness = [&] {
        return Session::tone(Session::sound(session->exported()), 1, 800);
    };
    session->film->insertClipAtLast(effect);
    // The song's level by itself is the measure. Heard twice, it would be far beyond the tenth
    // that is allowed.
    const double once = Session::tone(Session::sound(Session::media('g')), 1, 800);
    EXPECT_NEAR(loudness(), once, once / 10);
    // Inserting the effect again must not leave the sound of the first time in the film.
    session->film->removeClip(effect);
    session->film->insertClipAtLast(effect);
    EXPECT_NEAR(loudness(), once, once / 10);
    // With the effect's own sound turned down, next to nothing may be left; a second copy of the
    // song elsewhere would still be heard.
    effect->audioClip->setVolume(0);
    EXPECT_LT(loudness(), once / 100);
}

TEST(Session, GivesPhotosATime) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    const std::string blue =
        JqPlayerManager::createImgWithColor({0, 0, 1, 1}, {0, 0, 16, 9}, temporaryFile(""));
    const Clip photo = Session::item(Kind::kImage, blue);
    // Set before the photo is in the film, so inserting and copying both have to keep it.
    photo->setOverlayMaskType(2);
    film.setVideoArray({photo});
    // A photo has no length of its own and gets three seconds; with its copy the film lasts six.
    EXPECT_DOUBLE_EQ(film.timelineDuration(), 3);
    const Clip copy = film.copyClipWith(photo);
    EXPECT_DOUBLE_EQ(film.timelineDuration(), 6);
    EXPECT_EQ(photo->overlayMaskType(), 2);
    EXPECT_EQ(copy->overlayMaskType(), 2);

    const Clip over = film.addPIPWithFilePath(blue, false);
    over->setClipInTrackIn(0.5);
    film.removeClip(over);
    film.insertClipAtLast(over);
    // The end is left empty and has to follow from the start and the usual length: 0.5 + 3 = 3.5.
    // A length of 2 then moves it to 2.5.
    over->setCustomTrackTimes({0.5, {}});  // as undo does
    EXPECT_EQ(over->clipInTrackOut(), 3.5);
    over->setMinDuration(2);
    EXPECT_EQ(over->clipInTrackOut(), 2.5);
    // An end that is set outright wins over the length of 2, although only half a second is left.
    over->setClipInTrackOut(1);
    EXPECT_EQ(over->clipInTrackOut(), 1);
}
