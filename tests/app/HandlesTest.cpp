/*
 * Checks the handles through which an app edits a timeline, by changing something through one
 * handle and reading it back through the same or another. Each test opens a session of its own,
 * with a context, its timeline and a first video track, so nothing carries over between tests. A
 * handle can outlive the clip, track, effect or sticker it stands for, and then has to take calls
 * and answer with neutral values. The other tests pin down how places, durations, key frames and
 * text sizes follow from the edits. Results are read straight after the calls, without pumping the
 * main queue.
 */
#include "kestrom/app/UxTextLayoutCalculator.h"
#include "tests/app/Host.h"
#include "tests/support/Fixtures.h"

namespace {

constexpr int64_t kSecond = 1000000;

// Each member is made from the one before it, so their order matters.
struct Session {
    const std::shared_ptr<UxTimelineContext> context = UxTimelineContext::create();
    const std::shared_ptr<OrielTimeline> timeline = context->getTimeline();
    const std::shared_ptr<OrielVideoTrack> film = timeline->appendVideoTrack();
};

// What a clip's handle answers when no clip stands behind it: 0 or empty text for what it can't
// know, and 1 for speed, volume and aspect. Times pass through unchanged, as at speed 1.
void expectGone(OrielVideoClip& clip) {
    EXPECT_EQ(clip.getUUID(), 0);
    EXPECT_EQ(clip.getIndex(), 0);
    EXPECT_EQ(clip.getFilePath(), "");
    EXPECT_EQ(clip.getTrackOut(), 0);
    EXPECT_EQ(clip.getSourceDur(), 0);
    EXPECT_EQ(clip.getSpeed(), 1);
    EXPECT_EQ(clip.getVolume(), 1);
    EXPECT_EQ(clip.getRawPtsFromRealPts(7), 7);
    EXPECT_EQ(clip.getVideoAspect(), 1);
    EXPECT_TRUE(clip.isSoftDecode());
    // Changes to a clip that is gone must simply be accepted, also when it is removed a second
    // time.
    clip.setSpeed(2);
    clip.removeFromParent();
}

}  // namespace

TEST(Handles, AnswerWithNothingOnceTheObjectIsGone) {
    Session session;
    const auto clip = session.film->appendClip(fixture("red.mp4"));
    const auto again = session.film->getClipByIndex(0);
    // Each request for a clip makes a new handle, so two pointers can differ and still mean the
    // same clip. The UUID tells whether they do.
    EXPECT_NE(clip, again);
    EXPECT_EQ(clip->getUUID(), again->getUUID());
    const auto norm = clip->getNormEffect();
    // A clip's handle hands out the same effect handle each time, unlike the track with its clips.
    EXPECT_EQ(norm, clip->getNormEffect());
    EXPECT_EQ(norm->getVideoCanvasHeightRatio(), 0.1F);

    // Removing the clip through one handle empties the other as well.
    again->removeFromParent();
    EXPECT_EQ(session.film->getClipCount(), 0);
    expectGone(*clip);
    expectGone(*again);
    expectGone(*std::make_shared<OrielVideoClip>());
    // The first handle keeps the effect handle it once gave out. The second was never asked for
    // one while the clip lived, so it has null to offer.
    EXPECT_EQ(norm, clip->getNormEffect());
    EXPECT_EQ(again->getNormEffect(), nullptr);
    // Was 0.1 while the clip lived. The neutral answers vary with the question: 0 here, -1 for a
    // key frame not found and 1 for a scale.
    EXPECT_EQ(norm->getVideoCanvasHeightRatio(), 0);
    EXPECT_EQ(norm->findKeyframeTime("scale", 0, 0), -1);
    EXPECT_EQ(norm->getTimeScale(0), (UxVec2{1, 1}));
    EXPECT_FALSE(norm->removeAllKeyframe("scale"));

    session.timeline->removeVideoTrack(0);
    EXPECT_EQ(session.film->getVideoTrackType(), -1);
    EXPECT_EQ(session.film->appendClip(fixture("red.mp4")), nullptr);
    // Removing and moving report true even on a track that is gone, so the result doesn't prove
    // that anything changed. Splitting reports false.
    EXPECT_TRUE(session.film->removeClip(0));
    EXPECT_TRUE(session.film->moveClip(0, 1));
    EXPECT_FALSE(session.film->splitClip(0, 1));

    // Releasing the context empties the timeline too, though the session still holds a pointer to
    // it. Seeking and playing must then be harmless.
    session.context->manualRelease();
    EXPECT_EQ(session.timeline->getDuration(), 0);
    EXPECT_EQ(session.timeline->appendAudioTrack(), nullptr);
    EXPECT_FALSE(session.context->isCompiling());
    session.context->seek(1);
    session.context->play();
}

TEST(Handles, FindTracksAndClipsByPlace) {
    Session session;
    const auto floating = session.timeline->appendAuxVideoTrack();
    const auto collage = session.timeline->appendVideoCollageTrack();
    // Three tracks exist, at 0 to 2, so a place of 9 is cut to the end, which is 3.
    EXPECT_EQ(session.timeline->insertVideoTrack(9)->getIndex(), 3);
    EXPECT_EQ(floating->getVideoTrackType(), 1);
    EXPECT_EQ(collage->getVideoTrackType(), 2);
    // A target past the end is cut in the same way: the track leaves place 1 and becomes the last
    // of four, at 3.
    EXPECT_TRUE(session.timeline->moveVideoTrack(1, 99));
    EXPECT_EQ(floating->getIndex(), 3);
    // Moving a track to where it already is counts as no move.
    EXPECT_FALSE(session.timeline->moveVideoTrack(1, 1));
    // An index out of range gives a handle with nothing behind it, not null; its type of -1 gives
    // it away.
    ASSERT_NE(session.timeline->getVideoTrackByIndex(9), nullptr);
    EXPECT_EQ(session.timeline->getVideoTrackByIndex(9)->getVideoTrackType(), -1);

    // A search by time on an empty track does give null, unlike one by index.
    EXPECT_EQ(session.film->getClipByTlPoint(0), nullptr);
    session.film->appendClip(fixture("red.mp4"));
    // Put in at place 0, it pushes the red clip to 1. The last argument is where in the source it
    // starts; the end is left at the end of the source.
    const auto blue = session.film->insertClip(fixture("blue.mp4"), 0, kSecond / 2);
    EXPECT_EQ(session.film->getClipByTlPoint(0)->getUUID(), blue->getUUID());
    // A time after the last clip finds the last clip.
    EXPECT_EQ(session.film->getClipByTlPoint(99 * kSecond)->getIndex(), 1);
    EXPECT_EQ(session.film->getClipByIndex(2)->getUUID(), 0);
    EXPECT_EQ(blue->getTrimIn(), kSecond / 2);
    EXPECT_EQ(blue->getTrimOut(), blue->getSourceDur());
    // The time to split at counts from the start of the clip, not of the timeline: the new clip
    // begins one second after the blue one ends.
    EXPECT_TRUE(session.film->splitClip(1, kSecond));
    EXPECT_EQ(session.film->getClipByIndex(2)->getTrackIn(), blue->getTrackOut() + kSecond);

    // Remembers what the track answers while no end is set. Setting it to one second cuts the
    // timeline to that, and putting the old value back lifts the cut.
    const int64_t open = session.film->getTimelineOut(), whole = session.timeline->getDuration();
    session.film->setTimelineOut(kSecond);
    EXPECT_EQ(session.timeline->getDuration(), kSecond);
    session.film->setTimelineOut(open);
    EXPECT_EQ(session.timeline->getDuration(), whole);
}

TEST(Handles, ChangeSpeedVolumeAndFades) {
    Session session;
    const auto clip = session.film->appendClip(fixture("red.mp4"));
    const int64_t length = clip->getRealDur();
    clip->setSpeed(2);
    EXPECT_EQ(clip->getSpeed(), 2);
    // Twice the speed halves the time on the track.
    EXPECT_EQ(clip->getRealDur(), length / 2);
    // Changing the tone must leave the speed alone.
    clip->setTone(24, 150, 0);
    EXPECT_EQ(clip->getSpeed(), 2);
    clip->setFadeDur(5, true);
    // The flag picks one of two separate fades, so the 7 here doesn't replace the 5 above.
    clip->setFadeDur(7, false);
    EXPECT_EQ(clip->getFadeDur(true), 5);
    clip->setVolume(0.5);
    // The track's volume is kept apart from the clip's, which still answers 0.5.
    session.film->setVolume(0.25);
    EXPECT_EQ(clip->getVolume(), 0.5);
    EXPECT_EQ(clip->getVideoType(), 0);
    EXPECT_EQ(clip->getVideoAspect(), 320.0F / 180);

    const auto turned = session.film->appendClip(fixture("rotated.mp4"));
    // Accepts a quarter turn either way, 90 or 270 degrees.
    EXPECT_EQ(turned->getRawRotation() % 180, 90);
    // The aspect is that of the picture after turning: 3 to 4, where the stored picture is 4 to 3.
    EXPECT_EQ(turned->getVideoAspect(), 0.75F);
    EXPECT_EQ(session.film->appendClip(fixture("still.jpg"))->getVideoType(), 1);
}

TEST(Effects, KeepValuesAndKeyFrames) {
    Session session;
    const auto clip = session.film->appendClip(fixture("red.mp4"));
    const auto norm = clip->getNormEffect();
    norm->setRotateDegree(90);
    // The angle is the first of four values; the last is -1.
    EXPECT_EQ(norm->getVec4Val("rotate"), (UxVec4{90, 0, 0, -1}));
    norm->setPosition({0.5, 0.25, 0});
    EXPECT_EQ(norm->getPosition(), (UxVec3{0.5, 0.25, 0}));
    norm->setScaleAtTime({1, 1}, kSecond);
    norm->setScaleAtTime({3, 3}, 3 * kSecond);
    // Halfway between the key frames at 1 and 3 seconds this gives the earlier one's value, not
    // the mean of {2, 2}.
    EXPECT_EQ(norm->getVec2ValAtTime("scale", 2 * kSecond), (UxVec2{1, 1}));
    // Time and result are in seconds. With flags 0 the search goes back from the time, with 2 it
    // goes forward: from 2 they find 1 and 3. Where nothing lies in that direction, the nearest
    // key frame is found, so 0 gives 1 and 4 gives 3 with both flags.
    for (const auto& [time, flags, found] :
         {std::tuple{2, 0, 1}, {2, 2, 3}, {0, 0, 1}, {0, 2, 1}, {4, 0, 3}, {4, 2, 3}})
        EXPECT_EQ(norm->findKeyframeTime("scale", time * kSecond, flags), found * kSecond);
    norm->removeAllScale();
    EXPECT_FALSE(norm->hasKeyframeList("scale"));
    norm->setBackGroundImage("a.png");
    EXPECT_EQ(norm->getBackGroundImage(), "a.png");
    clip->getAdjustEffect()->setContrast(0.25);
    EXPECT_EQ(clip->getAdjustEffect()->getFloatVal("contrast"), 0.25);
    EXPECT_EQ(clip->getAdjustEffect()->getName(), "vadjust");
}

TEST(Effects, LiveInNumberedQueues) {
    Session session;
    const auto manager = session.timeline->getVideoEffectMgr();
    EXPECT_EQ(manager, session.timeline->getVideoEffectMgr());
    std::vector<std::shared_ptr<UxVideoEnhanceEffect>> effects;
    for (int i = 0; i < 3; ++i) effects.push_back(manager->addEnhanceEffect(5));
    EXPECT_EQ(effects[2]->getIndex(), 2);
    // Past the end of a queue there is null, not an empty handle as with clips and tracks.
    EXPECT_EQ(manager->getEffectByIndex(5, 3), nullptr);
    EXPECT_EQ(manager->getEffectByIndex(5, 1)->getUUID(), effects[1]->getUUID());
    // Removing at a place that holds nothing still reports true.
    EXPECT_TRUE(manager->removeEffect(5, 9));
    // The others move up, so the last goes from 2 to 1. Moving it to 0 below then pushes the
    // middle one from 0 to 1.
    effects[0]->removeFromParent();
    EXPECT_EQ(effects[2]->getIndex(), 1);
    effects[2]->moveTo(0);
    EXPECT_EQ(effects[1]->getIndex(), 1);
    effects[2]->setInOutPoint(1, 2);
    EXPECT_EQ(effects[2]->getOutPoint(), 2);
    EXPECT_TRUE(manager->removeAllEffect(5));
    EXPECT_EQ(manager->getEffectCount(5), 0);
    // Emptying the queue also empties the handles the app still holds.
    EXPECT_EQ(effects[2]->getUUID(), 0);

    const auto volume = session.film->getAudioEffectMgr()->addVolumeEffect(0);
    volume->setVolumeAtTime(0.5, kSecond);
    // After the last key frame its value stays in force.
    EXPECT_EQ(volume->getFloatValAtTime("volume", 2 * kSecond), 0.5);
}

TEST(Stickers, MeasureTheirText) {
    Session session;
    const auto stickers = session.timeline->getVideoStickerMgr();
    const auto caption = stickers->addSubtitleSticker(1);
    const auto look = caption->getTextAttributeConfiger();
    EXPECT_EQ(look, caption->getTextAttributeConfiger());
    look->setText("one\nand two");
    look->setTextBold(true);
    // Two lines of 0.1 make 0.2. A height of 0.005 would make 0.01, but it isn't taken and the
    // size stays as it was.
    for (const float height : {0.1f, 0.005f}) {
        caption->setTextNormLineHeight(height);
        EXPECT_NEAR(caption->getTextNormSize().y, 0.2, 1e-6);
    }
    caption->setTextNormLineHeight(0.25);

    // Measures text without any sticker. For the same text, weight and line height it has to agree
    // exactly with the caption.
    UxTextLayoutCalculator calculator;
    calculator.setText("one\nand two");
    calculator.setTextBold(true);
    calculator.lineHeight = 0.25;
    EXPECT_EQ(calculator.getTextNormSize(), caption->getTextNormSize());
    UxVec2 size;
    EXPECT_EQ(calculator.getAutoWrapText(1, {1, 1}, nullptr), "one\nand two");
    // At twice the scale the second line no longer fits and is broken after the space, which stays
    // at the end of its line. Three lines of 0.25 then give the height of 0.75, to which the scale
    // isn't applied.
    EXPECT_EQ(calculator.getAutoWrapText(1, {2, 2}, &size), "one\nand \ntwo");
    EXPECT_EQ(size.y, 0.75);

    stickers->removeAllEffect(1);
    EXPECT_EQ(caption->getTextNormSize(), UxVec2());
    // The text handle outlives its sticker and must still take calls.
    look->setText("gone");
}

TEST(Stickers, KeepTheSegmentsOfAProgressBar) {
    Session session;
    const auto bar = session.timeline->getVideoStickerMgr()->addVideoSegProgSticker(0);
    bar->addSegment("one", 0, kSecond);
    // Starts with no label and other times, both of which are then changed by index.
    bar->addSegment("", kSecond, 3 * kSecond);
    bar->updateSegmentLabel(1, "two");
    bar->updateSegmentTime(1, 2 * kSecond, 4 * kSecond);
    EXPECT_EQ(bar->getSegmentLabel(1), "two");
    // The flag asks for the start if true and for the end if false.
    EXPECT_EQ(bar->getSegmentTime(1, true), 2 * kSecond);
    EXPECT_EQ(bar->getSegmentTime(1, false), 4 * kSecond);
    // Indices on both sides of the range get 0 or an empty label.
    EXPECT_EQ(bar->getSegmentTime(2, true), 0);
    EXPECT_EQ(bar->getSegmentLabel(-1), "");
    bar->removeSegment(0);
    EXPECT_EQ(bar->getSegmentCount(), 1);
}

TEST(Stickers, PlayMediaOfTheirOwn) {
    Session session;
    const auto clip = session.film->appendClip(fixture("red.mp4"), kSecond / 2);
    const auto sticker = session.timeline->getVideoStickerMgr()->addVideoClipSticker(0);
    EXPECT_EQ(sticker->getRealDuration(), 0);
    sticker->setFilePath(fixture("animated.gif"));
    EXPECT_EQ(sticker->getRealDuration(), kSecond);
    EXPECT_EQ(sticker->getRawWidth(), 320);
    EXPECT_EQ(sticker->getVideoAspect(), 4.0F / 3);
    // A start below zero and an end of 0 are accepted, and the end becomes the whole length of the
    // source, one second.
    sticker->setTrimRange(-5, 0);
    EXPECT_EQ(sticker->getTrimOut(), kSecond);
    sticker->setTrimIn(kSecond / 4);
    sticker->setVolume(0.5);
    EXPECT_EQ(sticker->getAdjustEffect(), sticker->getAdjustEffect());
    EXPECT_EQ(sticker->getEnhanceEffect()->getName(), "venhance");
    EXPECT_NE(sticker->getAudioEffectMgr()->addVolumeEffect(0), nullptr);

    // The two exchange their files together with the trimming. The clip now plays the one-second
    // picture from 0.25 on, which leaves 0.75 seconds of timeline, and the sticker takes over the
    // start at 0.5.
    clip->swapMediaInfo(*sticker);
    EXPECT_EQ(clip->getFilePath(), fixture("animated.gif"));
    EXPECT_EQ(clip->getTrimIn(), kSecond / 4);
    EXPECT_EQ(session.timeline->getDuration(), kSecond * 3 / 4);
    EXPECT_EQ(sticker->getFilePath(), fixture("red.mp4"));
    EXPECT_EQ(sticker->getTrimIn(), kSecond / 2);
    clip->swapMediaInfo(*clip->getNormEffect());  // has no media
    EXPECT_EQ(clip->getFilePath(), fixture("animated.gif"));

    sticker->removeFromParent();
    sticker->setFilePath("x.mp4");
    // The 0.5 set earlier is gone with the sticker, and the neutral 1 comes back.
    EXPECT_EQ(sticker->getVolume(), 1);
    EXPECT_EQ(sticker->getVideoAspect(), 1);
}

TEST(Effects, ShowOnlyAPartOfAClip) {
    Session session;
    const auto clip = session.film->appendClip(fixture("red.mp4"));
    const auto manager = clip->getVideoPreNormEffectMgr();
    const auto mosaic = manager->addAdvanceMosaicEffect(0);
    // A missing file of meshes raises nothing here. The mosaic answers with an area that differs
    // from the one it gives once it is removed.
    mosaic->setMeshConfig("missing.mesh", false);
    EXPECT_EQ(mosaic->getMosaicArea(0), (UxVec4{-1, -1, 0, 0}));
    const auto cover = mosaic->createDefaultMosAic();
    EXPECT_EQ(cover->getName(), "wmremove");
    mosaic->createDefaultMosAic();
    EXPECT_EQ(cover->getName(), "");  // there is one cover at a time

    const auto mask = manager->addMaskShapeEffect(0);
    mask->setMaskReversal(true);
    mask->setMaskRotation(30);
    mask->setMaskRotationAtTime(60, kSecond);
    // Drops the 60 degrees set for one second. The plain angle of 30 was kept beside the key
    // frames and holds again.
    mask->removeAllBlendMaskerKeyFrames();
    EXPECT_EQ(mask->getFloatValAtTime("maskangle", kSecond), 30);
    const auto matting = manager->addVideoMattingEffect(0);
    matting->setMattingConfig("missing.mp4", kSecond);
    matting->setMattingConfig("");

    // The mosaic, the mask and the matting all lie in queue 0, so this removes the three at once.
    manager->removeAllEffect(0);
    EXPECT_EQ(mosaic->getMosaicArea(0), UxVec4());
    EXPECT_EQ(mosaic->createDefaultMosAic(), nullptr);
    matting->setMattingConfig("gone.mp4");
}

TEST(Effects, JoinClipsByTransitions) {
    Session session;
    for (const char* name : {"red.mp4", "blue.mp4"}) {
        session.film->appendClip(fixture(name), 0, 2 * kSecond);
    }
    // Names are matched with their case. A refused transition is a handle with UUID 0, whereas a
    // track that takes no transitions gives null.
    EXPECT_EQ(session.film->addBuiltInTransition("Dissolve", 0)->getUUID(), 0);
    EXPECT_EQ(session.film->addBuiltInTransition("dissolve", 2)->getUUID(), 0);
    EXPECT_EQ(session.timeline->appendAuxVideoTrack()->addBuiltInTransition("dissolve", 0),
              nullptr);
    // None of the refused attempts changed the length of two clips of two seconds.
    EXPECT_EQ(session.timeline->getDuration(), 4 * kSecond);

    const auto transition = session.film->addBuiltInTransition("dissolve", 0);
    EXPECT_EQ(transition->getName(), "dissolve");
    EXPECT_EQ(transition->getBindClipIndex(), 0);
    EXPECT_EQ(transition->getTransitionDuration(), 2 * kSecond);
    // The clips overlap for as long as the transition lasts: 2 + 2 - 1 = 3 seconds.
    transition->setTransitionDuration(kSecond);
    EXPECT_EQ(session.timeline->getDuration(), 3 * kSecond);
    transition->setTransitionMode(2);  // the first clip plays on
    EXPECT_EQ(session.timeline->getDuration(), 4 * kSecond);
    // An unknown mode is ignored and the last one stays.
    transition->setTransitionMode(7);
    EXPECT_EQ(transition->getTransitionMode(), 2);

    session.film->removeTransition(0);
    // Without a transition the clips simply follow each other, 2 + 2 seconds.
    EXPECT_EQ(session.timeline->getDuration(), 4 * kSecond);
    EXPECT_EQ(transition->getTransitionDuration(), 0);
    EXPECT_EQ(transition->getTransitionMode(), 4);
    EXPECT_EQ(transition->getBindClipIndex(), -1);
}

TEST(Effects, GoByName) {
    Session session;
    const auto manager = session.timeline->getVideoEffectMgr();
    for (const std::string& name : UxVideoEffectManager::getLookNames()) {
        const auto look = manager->addBuiltInEffect(1, name);
        ASSERT_NE(look, nullptr) << name;
        EXPECT_EQ(look->getName(), name);
    }
    // Each listed name added one effect, so the list has to hold 40 names. Adding or dropping a
    // look means changing this number.
    EXPECT_EQ(manager->getEffectCount(1), 40);
    // A name has to match exactly. Another case, a leading space or the name of a transition gives
    // null, and nothing enters the queue.
    for (const char* name : {"", "Sepia", " sepia", "dissolve"}) {
        EXPECT_EQ(manager->addBuiltInEffect(2, name), nullptr) << name;
    }
    EXPECT_EQ(manager->getEffectCount(2), 0);

    EXPECT_EQ(manager->addWaterMarkRemoveEffect(2)->getName(), "wmremove");
    EXPECT_EQ(manager->addColorAdjustEffect(2)->getName(), "vcoloradjust");
    const auto camera = manager->addMoveZoomEffect(2);
    camera->setEndZoom(2.5);
    // The zoom is kept as its difference from 1: 2.5 - 1 = 1.5.
    EXPECT_EQ(camera->getFloatVal("zoomdelta"), 1.5);
}
