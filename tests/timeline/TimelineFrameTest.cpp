/*
 * Draws whole timelines off screen and holds the pictures against frames that the ffmpeg tool
 * decodes from the same fixtures. The tests edit a film through its tracks, clips and effects,
 * then seek or draw on through the fixture's renderer, which waits until the decoders have
 * delivered. Some also count OpenGL calls, through functions that stand in front of the library's
 * own, to see what a frame costs. After each test the number of logged GL errors must be zero.
 */
#include <GLES3/gl32.h>
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/effects/PictureEffects.h"
#include "kestrom/effects/VideoSticker.h"
#include "kestrom/graphics/KGLEnv.h"
#include "kestrom/graphics/MaskShapeAttribute.h"
#include "kestrom/timeline/AudioSourceMixer.h"
#include "kestrom/timeline/CameraClip.h"
#include "kestrom/timeline/VideoMainTrack.h"
#include "tests/support/EventLog.h"
#include "tests/support/MadeMedia.h"
#include "tests/timeline/FrameRenderer.h"

// Counts calls on their way to OpenGL: those that cost time for every pixel, and built programs.
static std::atomic<int> glPasses, glPrograms;

// Defines a function under the library's own name. The dynamic linker finds the one in the program
// first, so calls arrive here, are counted and go on to the next definition, which is looked up
// once, at the first call. Nothing is returned, so this suits void functions only.
#define COUNTED(counter, name, parameters, arguments)                                        \
    extern "C" void name parameters {                                                        \
        ++counter;                                                                           \
        static const auto next = reinterpret_cast<decltype(&name)>(dlsym(RTLD_NEXT, #name)); \
        next arguments;                                                                      \
    }

// Draws through other entry points, such as glDrawArraysInstanced, aren't counted; each would need
// a line of its own here.
COUNTED(glPasses, glDrawArrays, (GLenum mode, GLint first, GLsizei count), (mode, first, count))
COUNTED(glPasses, glDrawElements, (GLenum mode, GLsizei count, GLenum type, const void* indices),
        (mode, count, type, indices))
COUNTED(glPasses, glClear, (GLbitfield mask), (mask))
COUNTED(glPrograms, glLinkProgram, (GLuint program), (program))
COUNTED(glPasses, glBlitFramebuffer,
        (GLint x0, GLint y0, GLint x1, GLint y1, GLint u0, GLint v0, GLint u1, GLint v1,
         GLbitfield mask, GLenum filter),
        (x0, y0, x1, y1, u0, v0, u1, v1, mask, filter))

namespace duzevuzuve {
namespace {

constexpr int64_t kSecond = 1000000;

// The time in the middle of a frame of a 30 fps video.
constexpr int64_t frameTime(int frame) {
    // Frame 30 lasts from 1000000 to 1033333, and this gives 61 * 1000000 / 60 = 1016666, as far
    // from frame 29 as from frame 31.
    return (2 * frame + 1) * kSecond / 60;
}

class TimelineFrameTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        initKGLEnv();
        registerPictureEffects();
        // Looks only at the format string, not at the formatted message, so the words have to
        // stand in the format itself. While this is installed, FFmpeg's other messages are
        // dropped.
        av_log_set_callback([](void*, int, const char* format, va_list) {
            if (strstr(format, "GL error")) ++glErrors;
        });
    }
    // The log callback belongs to the whole process, so it must not outlive this suite.
    static void TearDownTestSuite() { av_log_set_callback(av_log_default_callback); }
    // Reading and resetting in one step leaves the next test with a count of its own.
    void TearDown() override { EXPECT_EQ(glErrors.exchange(0), 0); }

    // The picture is that frame of the fixture, and none of its neighbours.
    static void expectFrame(const Picture& picture, const std::string& name, int frame) {
        // Fetches the frame and one on either side, so it can't be used for the first or the last
        // frame of a fixture: frames[2] must exist. Neighbours often look nearly alike, and a
        // small difference alone wouldn't prove that it is the right one.
        auto frames = referenceFrames(name, frame - 1, 3, 320, 240);
        double own = picture.differenceTo(frames[1]);
        EXPECT_LT(own, 4) << name << " " << frame;
        EXPECT_LT(own, picture.differenceTo(frames[0])) << name << " " << frame;
        EXPECT_LT(own, picture.differenceTo(frames[2])) << name << " " << frame;
    }

    static inline std::atomic<int> glErrors = 0;
    std::shared_ptr<Timeline> timeline = Timeline::CreateTimeline(nullptr);
    std::shared_ptr<VideoTrack> track = timeline->insertVideoTrack(-1, kVideoTrackMain);
    // Declared last so that it is destroyed first: its destructor stops the decoders and frees the
    // GPU resources through the timeline.
    FrameRenderer renderer{timeline, 320, 240};
};

// The largest difference of a single sample in two 4:2:0 frames of equal size, where a mean would
// hide a few bad pixels. Both chroma planes have half the width and height, 160 by 120 for a frame
// of 320 by 240. Rows are found by linesize, since they may be padded.
int worstDifference(const AVFrame& a, const AVFrame& b) {
    int worst = 0;
    for (int plane = 0; plane < 3; ++plane) {
        const int width = plane ? a.width / 2 : a.width, height = plane ? a.height / 2 : a.height;
        for (int y = 0; y < height; ++y) {
            const uint8_t *rowA = a.data[plane] + ptrdiff_t(a.linesize[plane]) * y,
                          *rowB = b.data[plane] + ptrdiff_t(b.linesize[plane]) * y;
            for (int x = 0; x < width; ++x) worst = std::max(worst, std::abs(rowA[x] - rowB[x]));
        }
    }
    return worst;
}

// Shows the clip before it on the left and the one after it on the right.
class SideBySide : public VideoTransition {
public:
    using VideoTransition::VideoTransition;
    // Stays at -1 until a transition has been drawn, so a check for 0.5 fails if that never
    // happens.
    static inline double ratio = -1;

protected:
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoTransRenderInfo& info) override {
        ratio = info.getTransitionRatio();
        KGL::Viewport left, right;
        // On a target 320 wide, both halves are 160 wide and the right one starts at 160. Each
        // clip is squeezed into its half and not cropped.
        left.width = right.width = right.x = info.target->size.width / 2.f;
        left.height = right.height = info.target->size.height;
        env.graphic->drawUnchanged(info.from, info.target, &left);
        env.graphic->drawUnchanged(info.to, info.target, &right);
        return {};
    }
};

TEST_F(TimelineFrameTest, ShowsTheRightFrameAtAnyTime) {
    track->insertClip(fixture("numbers.mp4"), -1, 2 * kSecond, 4 * kSecond);
    track->insertClip(fixture("long_gop.mp4"), -1, 5 * kSecond, 8 * kSecond);
    track->insertClip(fixture("numbers.mp4"), -1, 0, kSecond);

    // The clips take 2, 3 and 1 seconds, so they start at frames 0, 60 and 150. Frame 30 is 30
    // frames into a clip that begins at frame 60 of its source, which gives 90; frame 60 is the
    // start of the second clip, frame 150 of its source.
    expectFrame(renderer.seekTo(frameTime(30)), "numbers.mp4", 90);
    expectFrame(renderer.draw(frameTime(31)), "numbers.mp4", 91);
    expectFrame(renderer.draw(frameTime(60)), "long_gop.mp4", 150);
    expectFrame(renderer.seekTo(frameTime(5 * 30 + 7)), "numbers.mp4", 7);
    EXPECT_EQ(renderer.state.status, MediaRenderStatus::kRendered);
    // The film lasts exactly six seconds, and its end no longer belongs to it.
    renderer.draw(6 * kSecond);
    EXPECT_EQ(renderer.state.status, MediaRenderStatus::kEndOfStream);
}

TEST_F(TimelineFrameTest, ShowsTheRightFrameAfterEdits) {
    track->insertClip(fixture("numbers.mp4"), -1, 0, 4 * kSecond);
    track->insertClip(fixture("long_gop.mp4"), -1, 4 * kSecond, 8 * kSecond);
    expectFrame(renderer.seekTo(frameTime(100)), "numbers.mp4", 100);

    // [0 1 2 3][4 5 6 7] -> [0 1][2 3][4 5 6 7] -> [2 3][4 5 6 7][0 1]
    ASSERT_TRUE(track->splitClip(0, 2 * kSecond));
    // Drawn without a seek: the split changes nothing in what is shown at a time, so playing goes
    // on undisturbed.
    expectFrame(renderer.draw(frameTime(101)), "numbers.mp4", 101);
    ASSERT_TRUE(track->moveClip(0, -1));
    // The film now starts with second 2 of the source, so frame 10 shows 60 + 10 = 70. The part
    // moved to the end starts at 2 + 4 seconds, frame 180, and frame 190 shows its frame 10.
    expectFrame(renderer.seekTo(frameTime(10)), "numbers.mp4", 70);
    expectFrame(renderer.seekTo(frameTime(190)), "numbers.mp4", 10);

    // Twice as fast, the middle clip takes 2 s: [2 3][4567][0 1]
    track->getClipByIndex(1)->setSpeed(2);
    // The time within the clip is halved because the source runs twice as fast: 675000 on the
    // timeline are 1350000 in the source, which from second 4 on leads to frame 160. The last clip
    // moves up to second 4, frame 120.
    expectFrame(renderer.seekTo(2 * kSecond + frameTime(40) / 2), "long_gop.mp4", 160);
    expectFrame(renderer.seekTo(frameTime(130)), "numbers.mp4", 10);
}

TEST_F(TimelineFrameTest, DrawsWhileOtherThreadsEditAndListen) {
    track->insertClip(fixture("numbers.mp4"), -1, 0, 3 * kSecond);
    std::atomic<bool> done = false;
    std::thread listener([&] {
        AVSampleAttributes format(AV_SAMPLE_FMT_FLT, 44100, 2);
        AudioSourceMixer mixer(format, format);
        // Every round is a new play period, as if somebody kept seeking, and the mixer is reset to
        // it before it hands out blocks.
        for (PlayPeriod period{0, 0}; !done; ++period.serial) {
            mixer.reset(period);
            for (int block = 0; block < 100; ++block) {
                AudioCommRenderEnv env =
                    mixer.getBlock(nullptr, timeline->getStreamingStates().get());
                timeline->renderAudio(env);
                PlayPoint out;
                mixer.mixSources(out);
            }
        }
        timeline->stopAudioRender();
    });
    std::thread editor([&] {
        while (!done) {
            // Works behind the first clip only and clears up after itself, so the first three
            // seconds of the film stay the same and can be checked meanwhile.
            auto clip = track->insertClip(fixture("long_gop.mp4"), 1, kSecond, 5 * kSecond);
            clip->setSpeed(2);
            auto* video = clip->QueryVideoClip();
            video->getVideoEffectMgr()->appendEffect(0, "venhance");
            video->getBindEffect("vadjust")->setFloatVal("contrast", 0.5);
            track->splitClip(1, kSecond);
            track->switchTwoClips(1, 2);
            while (track->getClipCount() > 1) track->removeClip(1);
        }
    });
    auto frames = referenceFrames("numbers.mp4", 0, 80, 320, 240);
    for (int frame = 5; frame < 80; frame += 10) {
        // An ASSERT here would leave the test with both threads unjoined, and their destructors
        // would then end the process.
        EXPECT_LT(renderer.seekTo(frameTime(frame)).differenceTo(frames[frame]), 4) << frame;
        renderer.seekTo(3 * kSecond + frameTime(frame));  // whatever is there just now
    }
    // Both loops run until they see this, so it has to be set before the joins.
    done = true;
    editor.join();
    listener.join();
}

TEST_F(TimelineFrameTest, LetsGoOfRemovedClipsAtTheNextFrame) {
    track->insertClip(fixture("numbers.mp4"), -1, 0, 3 * kSecond);
    // Weak, so that the test itself doesn't keep the clip alive.
    std::weak_ptr<Clip> clip = track->getClipByIndex(0);
    renderer.seekTo(0);
    track->removeClip(0);
    EXPECT_FALSE(clip.expired()) << "it may be on show";
    Picture black = renderer.seekTo(0);
    // The renderer held on to the clip that it had shown; drawing the next frame lets go of it.
    EXPECT_TRUE(clip.expired());
    EXPECT_EQ(black.at(160, 120)[0], 0);
    EXPECT_EQ(black.at(160, 120)[3], 255);
}

TEST_F(TimelineFrameTest, JoinsClipsWithTheirTransition) {
    EffectFactory<VideoTransition>::add<SideBySide>("sidebyside");
    track->insertClip(fixture("numbers.mp4"), -1, 0, 3 * kSecond);
    track->insertClip(fixture("long_gop.mp4"), -1, 3 * kSecond, 6 * kSecond);
    auto* main = dynamic_cast<VideoMainTrack*>(track.get());
    main->getTransitionMgr()->setVideoTransition("sidebyside", 0)->setTransitionDuration(kSecond);

    // [0 ... 3 s) and [2 ... 5 s)
    Picture joined = renderer.seekTo(frameTime(75));
    // The clips overlap from second 2 to 3, and the middle of frame 75 is at 2.517 s, which makes
    // a ratio of about 0.517. The second clip is then 0.517 s past second 3 of its source, in
    // frame 105.
    EXPECT_NEAR(SideBySide::ratio, 0.5, 0.02);
    auto half = [](const Picture& picture, int start) {
        Picture part{picture.width / 2, picture.height, {}};
        for (int y = 0; y < picture.height; ++y) {
            const uint8_t* row = picture.at(start, y);
            part.rgba.insert(part.rgba.end(), row, row + part.width * 4);
        }
        return part;
    };
    auto squeezed = [](const char* name, int frame) {
        return referenceFrames(name, frame, 1, 160, 240)[0];
    };
    EXPECT_LT(half(joined, 0).differenceTo(squeezed("numbers.mp4", 75)), 6);
    EXPECT_LT(half(joined, 160).differenceTo(squeezed("long_gop.mp4", 105)), 6);
    // The last frame before the overlap and the first one after it, where each clip must stand
    // alone and fill the picture.
    expectFrame(renderer.seekTo(frameTime(59)), "numbers.mp4", 59);
    expectFrame(renderer.seekTo(frameTime(90)), "long_gop.mp4", 120);

    // A paused preview notices when the transition that it shows has changed.
    for (int index : {0, -1}) {
        main->getTransitionMgr()->removeAllTransition();
        auto transition = main->getTransitionMgr()->setVideoTransition("sidebyside", index);
        transition->setTransitionDuration(kSecond);
        // Frame 75 lies in the overlap and frame 30 before it, so the same kind of change makes
        // only the first of them outdated.
        for (int frame : {75, 30}) {
            renderer.seekTo(frameTime(frame));
            EXPECT_FALSE(renderer.isOutdated(frameTime(frame)));
            transition->setIntVal("angle", frame);
            EXPECT_EQ(renderer.isOutdated(frameTime(frame)), frame == 75) << index;
        }
    }
}

TEST_F(TimelineFrameTest, PausedPreviewsShowChangedLooksAndTransitions) {
    track->insertClip(fixture("red.mp4"), -1, 0, 2 * kSecond);
    const auto blue = track->insertClip(fixture("blue.mp4"), -1, 0, 2 * kSecond);
    const auto transitions = dynamic_cast<VideoMainTrack&>(*track).getTransitionMgr();
    const auto effects = blue->QueryVideoClip()->getVideoEffectMgr();
    const auto trackEffects = dynamic_cast<VideoMainTrack&>(*track).getVideoEffectMgr();
    std::shared_ptr<VideoTransition> transition;
    // The cases build on each other and have to stay in this order: "shorten" changes the
    // transition that "add" has created, and each colour includes the edits before it.
    const struct {
        const char* edit;
        std::function<void()> apply;
        std::array<int, 3> color;
    } cases[] = {
        {"add", [&] { transition = transitions->setVideoTransition("dissolve", 0); }, {64, 0, 191}},
        {"shorten", [&] { transition->setTransitionDuration(kSecond); }, {128, 0, 128}},
        {"replace", [&] { transitions->setVideoTransition("flashblack", 0); }, {0, 0, 128}},
        {"look", [&] { effects->appendEffect(0, "block"); }, {0, 0, 0}},
        {"no look", [&] { effects->removeAllEffect(0); }, {0, 0, 128}},
        {"look of all clips", [&] { trackEffects->appendEffect(0, "block"); }, {0, 0, 0}},
        {"none", [&] { trackEffects->removeAllEffect(0); }, {0, 0, 128}},
        {"remove", [&] { transitions->removeTransition(0); }, {255, 0, 0}},
    };
    // The first dissolve is expected at three quarters, 64 red and 191 blue. Shortened to one
    // second it spans 1 to 2 s, so at 1.5 s both clips have an equal share. Without a transition
    // the red clip, which lasts until 2 s, is alone.
    const int64_t t = 3 * kSecond / 2;
    renderer.seekTo(t);
    renderer.isOutdated(t);  // once, because the clip's own effects are new
    for (const auto& c : cases) {
        SCOPED_TRACE(c.edit);
        c.apply();
        EXPECT_TRUE(renderer.isOutdated(t));
        const Picture shown = renderer.seekTo(t);
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(shown.at(160, 60)[i], c.color[size_t(i)], 6);
        // Once the change has been drawn the preview must come to rest, or it would draw the same
        // picture again and again.
        EXPECT_FALSE(renderer.isOutdated(t));
    }
}

// Fills the frame with one colour.
class ColourSticker : public VideoEffect {
public:
    using VideoEffect::VideoEffect;

protected:
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override {
        env.graphic->getKGLGraphic()->clearRenderTargetColor(info.target, {0, 0, 1, 1});
        return {};
    }
};

TEST_F(TimelineFrameTest, StacksPicturesInPicturesAmongStickers) {
    StickerFactory::add<ColourSticker>("blue");
    track->insertClip(fixture("numbers.mp4"), -1, 0, 3 * kSecond);
    auto overlay = timeline->insertVideoTrack(-1, kVideoTrackPIP);
    overlay->insertClip(fixture("long_gop.mp4"), -1, kSecond, 2 * kSecond);
    auto norm = overlay->getClipByIndex(0)->QueryVideoClip()->getBindEffect("vnorm");
    norm->setFloatVal("vchratio", 1);  // as high as the canvas

    // The overlay starts at second 1 of its source, so frame 10 shows 30 + 10 = 40. It lasts one
    // second; after that the main track is visible again.
    expectFrame(renderer.seekTo(frameTime(10)), "long_gop.mp4", 40);
    expectFrame(renderer.seekTo(frameTime(40)), "numbers.mp4", 40);

    auto blue = timeline->getStickerMgr()->appendEffect(0, "blue");
    // The sticker's blue is 255. The clip's own blue at this point has to stay at 250 or below, or
    // a hidden sticker would count as visible.
    auto isBlue = [&] { return renderer.seekTo(frameTime(10)).at(150, 10)[2] > 250; };
    EXPECT_TRUE(isBlue()) << "stickers lie above pictures of the same height";
    norm->getVideoEffect()->setZValue(1);
    EXPECT_FALSE(isBlue());
    blue->getVideoEffect()->setZValue(2);
    EXPECT_TRUE(isBlue());
}

// Somebody saved another one under its name, which stands upright.
TEST_F(TimelineFrameTest, ShowsAPhotoInTheShapeThatItHasNow) {
    const std::string photo = temporaryFile("edited.jpg");
    const auto save = [&photo](const char* other) {
        // Without overwrite_existing the second save would throw, as would the first if an earlier
        // run had left the file.
        std::filesystem::copy_file(fixture(other), photo,
                                   std::filesystem::copy_options::overwrite_existing);
    };
    save("lying.jpg");
    track->insertClip(photo, -1);
    const auto clip = track->getClipByIndex(0);
    clip->setMinDuration(kSecond);
    clip->QueryVideoClip()->getBindEffect("vnorm")->setIntVal("bgmode", 1);  // black
    track->insertClip(fixture("numbers.mp4"), -1, 0, 4 * kSecond);
    const auto reachesTheSides = [&] {
        const Picture frame = renderer.seekTo(0);
        // Near the left edge at half height: a lying photo covers this point, while an upright one
        // leaves it to the black border.
        const uint8_t* pixel = frame.at(20, 120);
        return pixel[0] + pixel[1] + pixel[2] > 100;
    };
    EXPECT_TRUE(reachesTheSides());
    // Goes on to the video clip, so that the photo is out of sight when its file is replaced and
    // has to be taken up anew afterwards.
    renderer.seekTo(4 * kSecond);
    save("photo.jpg");
    EXPECT_FALSE(reachesTheSides());
}

// Nothing feeds it, so it is black.
TEST_F(TimelineFrameTest, ACameraClipLastsUntilItGetsAnEnd) {
    const auto camera = std::dynamic_pointer_cast<CameraClip>(track->addCameraClip());
    ASSERT_TRUE(camera);
    camera->setCameraSize(320, 240);
    EXPECT_EQ(timeline->getDuration(), kCameraDuration);
    camera->setTrackDuration(kSecond, true);
    track->insertClip(fixture("numbers.mp4"), -1, 0, kSecond);
    // A camera clip refuses to be split, even once it has an end.
    EXPECT_FALSE(track->splitClip(0, kSecond / 2));

    expectFrame(renderer.seekTo(frameTime(40)), "numbers.mp4", 10);
    // All bytes are zero, alpha too. That does no harm, because differenceTo() leaves alpha out.
    const Picture black{320, 240, std::vector<uint8_t>(320 * 240 * 4)};
    EXPECT_EQ(renderer.seekTo(frameTime(10)).differenceTo(black), 0);
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(renderer.isOutdated(frameTime(10))) << "it is live";
}

TEST_F(TimelineFrameTest, AnUnsetMaskCostsNothing) {
    const auto clip = track->insertClip(fixture("numbers.mp4"), -1);
    const auto passes = [&] {
        renderer.seekTo(frameTime(10));
        // The first frame after the seek isn't counted, so what is done just once at the start
        // doesn't spoil the comparison.
        glPasses = 0;
        renderer.draw(frameTime(11));
        return glPasses.load();
    };
    const int without = passes();
    const auto mask = clip->QueryVideoClip()->getVideoEffectMgr()->appendEffect(0, "maskshape");
    EXPECT_EQ(passes(), without);
    mask->setIntVal("maskshape", int(MaskShape::circle));
    EXPECT_GT(passes(), without);
}

// An export encodes an untouched film's pictures as they were decoded, or with another matrix.
// Where something is drawn over them, the rest mustn't change visibly.
TEST_F(TimelineFrameTest, HandsOnUntouchedPictures) {
    // Decoded pictures are handed on only where OpenGL runs in software.
    if (!renderer.graphic.getKGLGraphic()->isSoftware()) GTEST_SKIP() << "a GPU draws them all";
    Yuv420PMediaConverter* const converter = renderer.graphic.getyuv420Converter(320, 240);
    for (const char* matrix : {"smpte170m", "bt709"}) {
        // In a film's colours: of pure ones, neighbours share less on their way through RGB.
        const std::string film =
            makeMedia(std::string(matrix) + ".mp4",
                      "-i " + fixture("numbers.mp4") +
                          " -vf 'lutyuv=y=60+val/2:u=64+val/2:v=64+val/2,noise=alls=8' -t 1 -an "
                          "-colorspace " +
                          matrix);
        // Inserted at the front, so the new film is the one shown at frame 10, ahead of the one
        // from the round before.
        track->insertClip(film, 0);
        renderer.seekTo(frameTime(10));
        KGLRenderTarget* const target = renderer.graphic.getCurrentTarget();
        const auto decoded = target->colorTexture->getPicture();
        ASSERT_TRUE(decoded);
        const AVFramePtr own = converter->getYuvFrame(target);
        // The same address means that the decoded plane was passed on without a copy. That holds
        // for smpte170m; bt709 has to be converted into another buffer.
        EXPECT_EQ(own->data[0] == decoded->getPlaneData(0), matrix[0] == 's');
        // From here on the picture exists as a texture, so the second frame takes the way through
        // RGB. The first one must be fetched before this.
        target->colorTexture->prepareForDrawing();
        const AVFramePtr drawn = converter->getYuvFrame(target);
        EXPECT_LE(worstDifference(*own, *drawn), 2) << matrix;
    }
    const auto clip = track->getClipByIndex(0);
    clip->QueryVideoClip()->getBindEffect("vnorm")->setFloatVal("alpha", 0.5);
    renderer.draw(frameTime(11));
    // Half transparent, the clip is no longer its decoded picture, so there must be none to hand
    // on.
    EXPECT_FALSE(renderer.graphic.getCurrentTarget()->colorTexture->getPicture());
}

TEST_F(TimelineFrameTest, BuildsProgramsBeforeTheyAreNeeded) {
    const auto first = track->insertClip(fixture("numbers.mp4"), -1, 0, 2 * kSecond);
    first->QueryVideoClip()->getBindEffect("vadjust")->setFloatVal("luminance", 0.1);
    const auto clip = track->insertClip(fixture("long_gop.mp4"), -1, 0, 3 * kSecond);
    const auto adjust = clip->QueryVideoClip()->getBindEffect("vadjust");
    adjust->setFloatVal("contrast", 0.2);
    // The hue changes only between two key frames, so the program for it must be built although
    // the value starts at zero.
    adjust->setFloatVal("hue", 0.0, kSecond);
    adjust->setFloatVal("hue", 0.3, 2 * kSecond);
    for (const char* effect : {"venhance", "vcoloradjust", "lomo"}) {
        clip->QueryVideoClip()->getVideoEffectMgr()->appendEffect(0, effect);
    }
    dynamic_cast<VideoMainTrack&>(*track)
        .getTransitionMgr()
        ->setVideoTransition("dissolve", 0)
        ->setTransitionMode(kOverlayPrevious);
    renderer.seekTo(frameTime(30));
    // These frames come before second 2, where the second clip starts, and leave time to prepare
    // its programs and that of the transition.
    for (int frame = 32; frame < 60; frame += 2) renderer.draw(frameTime(frame));

    glPrograms = 0;
    for (int frame = 60; frame < 150; frame += 10) renderer.draw(frameTime(frame));
    EXPECT_EQ(glPrograms, 0);
    // An adjustment that wasn't set before needs a program that nobody could foresee. Exactly one
    // new program also shows that the counter works.
    adjust->setFloatVal("saturation", 0.2);
    renderer.draw(frameTime(149));
    EXPECT_EQ(glPrograms, 1);
}

TEST_F(TimelineFrameTest, ServesEachCaptureOnce) {
    auto events = std::make_shared<EventLog>();
    renderer.reporter = events;
    track->insertClip(fixture("numbers.mp4"), -1, 0, kSecond);
    auto* clip = track->getClipByIndex(0)->QueryVideoClip();
    std::vector<std::string> asked;
    // The list is evaluated from left to right, so the numbers are noted in the order in which the
    // captures were asked for.
    for (int id : {clip->captureFrame(false), clip->captureFrame(true), track->captureFrame()}) {
        asked.push_back(std::to_string(id));
    }
    renderer.seekTo(0);
    // A second frame would report the captures again if the first one hadn't used them up.
    renderer.draw(frameTime(1));
    EXPECT_EQ(events->values("captureFrame"), asked);
}

}  // namespace
}  // namespace duzevuzuve
