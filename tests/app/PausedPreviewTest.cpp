// What an edit changes is seen at once, also while the film stands still.

#include <functional>

#include "platform/Layer.h"
#include "tests/app/Host.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MadeMedia.h"

namespace {

// Checks that a paused preview redraws itself after an edit. For each edit, one scene is edited
// first and then sought, which gives the expected picture, and a second scene is sought first and
// then edited with no further seek. The second must come to look like the first within a few
// seconds. Scenes are rebuilt for every edit, since edits aren't undone.
constexpr int64_t kSecond = 1000000;
using Clock = std::chrono::steady_clock;
using Picture = std::shared_ptr<const platform::LayerPicture>;

// Two clips with a look that comes later, under a picture that sways and a caption. The window is
// wider than the film.
struct Scene {
    // Runs after the member initializers below, so numbers.mp4 becomes the track's second clip and
    // the made film stays at index 0.
    Scene() {
        const auto timeline = context->getTimeline();
        timeline->changeVideoSize(400, 300);
        track->appendClip(fixture("numbers.mp4"), 0, 3 * kSecond);
        // Later than the 1 s that seek() shows, so the look is out of sight until an edit moves it
        // there.
        look->setInOutPoint(2 * kSecond, 3 * kSecond);
        sticker->setFilePath(fixture("still.png"));
        sticker->setVideoCanvasHeightRatio(0.5F);
        sticker->setAnimateInfo(1, 16, kSecond, 1.3F);
        caption->getTextAttributeConfiger()->setText("At sea");
        caption->setScale({2, 2});
        window->resize({320, 180});
        window->enterWindow();
        // Comes last, when the window has its size and the timeline its contents.
        context->connectWindow(window);
    }
    static std::string film() {
        // Encoded once and shared by all scenes, since two are built for every edit.
        static const std::string made =
            makeMedia("fine.mp4", "-f lavfi -i testsrc2=s=1280x960:r=25:d=3 -preset ultrafast");
        return made;
    }

    Picture shown() const { return window->layer()->presentedPicture(); }
    // The picture of a seek, when nothing more is drawn.
    Picture seek() const {
        context->seekWithForce(kSecond, true);
        EXPECT_TRUE(pumpUntil([&] { return shown() != nullptr; }));
        Picture last;
        // Drawing may take several rounds, so a picture counts as final when no other has replaced
        // it for 300 ms. Pictures are compared by pointer, and holding last keeps its address from
        // being used again for a new one.
        do {
            last = shown();
            const auto rest = Clock::now() + std::chrono::milliseconds(300);
            pumpUntil([&] { return last != shown() || Clock::now() > rest; });
        } while (last != shown());
        return last;
    }

    // Members are initialized in this order, and those below need it: the track comes from the
    // context, the clip from the track and the look from the clip.
    const std::shared_ptr<UxTimelineContext> context = UxTimelineContext::create();
    const std::shared_ptr<OrielVideoTrack> track = context->getTimeline()->appendVideoTrack();
    const std::shared_ptr<OrielVideoClip> clip = track->appendClip(film(), 0, 3 * kSecond);
    const std::shared_ptr<UxEngineFilter> look =
        clip->getVideoEffectMgr()->addBuiltInEffect(0, "sepia");
    const std::shared_ptr<UxVideoClipSticker> sticker =
        context->getTimeline()->getVideoStickerMgr()->addVideoClipSticker(0);
    const std::shared_ptr<UxSubtitleSticker> caption =
        context->getTimeline()->getVideoStickerMgr()->addSubtitleSticker(0);
    const std::shared_ptr<UxLiveWindow> window = UxLiveWindow::create();
};

// An edit as data: the name goes into the failure trace, and the function is applied to both
// scenes, so it must not depend on whether a seek came before.
struct Edit {
    const char* name;
    std::function<void(Scene&)> make;
};

const Edit kEdits[] = {
    {"background",
     [](Scene& s) {
         s.context->setBackgroundColor({0, 1, 0, 1});
     }},
    {"larger window",
     [](Scene& s) {
         // The picture has to be drawn again at the new size, since one of another size counts as
         // wholly different.
         s.window->resize({1280, 720});
     }},
    {"caption mode", [](Scene& s) { s.context->setSubtileMode(true); }},
    {"canvas", [](Scene& s) { s.context->getTimeline()->changeVideoSize(300, 300); }},
    {"aspect", [](Scene& s) { s.clip->setOutApsect(1); }},
    {"trim", [](Scene& s) { s.clip->setTrimIn(kSecond); }},
    {"speed", [](Scene& s) { s.clip->setSpeed(2); }},
    {"other file", [](Scene& s) { s.clip->setFilePath(fixture("still.jpg")); }},
    {"colours", [](Scene& s) { s.clip->getAdjustEffect()->setLuminance(0.3F); }},
    {"placing",
     [](Scene& s) {
         s.clip->getNormEffect()->setScale({0.5F, 0.5F});
     }},
    {"order", [](Scene& s) { s.track->switchTwoClips(0, 1); }},
    {"removal", [](Scene& s) { s.track->removeClip(0); }},
    {"transition",
     [](Scene& s) {
         // Moves the cut from 3 s to 1.5 s, close to the time shown, so that the transition can
         // reach it.
         s.clip->setTrimOut(kSecond + kSecond / 2);
         s.track->addBuiltInTransition("dissolve", 0)->setTransitionDuration(kSecond);
     }},
    {"look", [](Scene& s) { s.track->getVideoEffectMgr()->addBuiltInEffect(0, "emboss"); }},
    {"look's time", [](Scene& s) { s.look->setInOutPoint(0, 2 * kSecond); }},
    {"look's time from its clip", [](Scene& s) { s.look->setClipRangeMode(true); }},
    {"sticker's animation", [](Scene& s) { s.sticker->setAnimateInfo(1, 18, kSecond, 1.3F); }},
    {"sticker's place",
     [](Scene& s) {
         s.sticker->setPosition({0.5F, 0.5F, 0});
     }},
    {"sticker off", [](Scene& s) { s.sticker->setEnable(false); }},
    {"text", [](Scene& s) { s.caption->getTextAttributeConfiger()->setText("Ashore again"); }},
};

// Mean difference per byte, from 0 to 255. A missing picture or one of another size gives 255, so
// waiting for a small value also waits for the right size.
double difference(const Picture& a, const Picture& b) {
    if (!a || !b || a->rgba.size() != b->rgba.size()) return 255;
    double sum = 0;
    for (size_t i = 0; i < a->rgba.size(); ++i) sum += std::abs(a->rgba[i] - b->rgba[i]);
    return sum / double(a->rgba.size());
}

}  // namespace

TEST(PausedPreview, ShowsEveryEditAsASeekWould) {
    for (const Edit& edit : kEdits) {
        SCOPED_TRACE(edit.name);
        Scene edited;
        // Before any seek, so this scene never shows the unedited film.
        edit.make(edited);
        const Picture expected = edited.seek();

        Scene still;
        // Guards the test itself: if the edit made no visible change at 1 s, the wait below would
        // pass without a redraw. This bound of 0.5 lies above the 0.2 accepted there, so an
        // unchanged picture can't satisfy both.
        EXPECT_GT(difference(still.seek(), expected), 0.5) << "it can't be seen";
        edit.make(still);
        // seek() returned only after the drawing had settled, so a change from here on comes from
        // the edit.
        EXPECT_TRUE(pumpUntil([&] { return difference(still.shown(), expected) < 0.2; },
                              std::chrono::seconds(5)))
            << difference(still.shown(), expected);
    }
}
