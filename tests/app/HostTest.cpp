// What an app does with the engine, from the first clip to the finished file.

#include "tests/app/Host.h"

#include "kestrom/app/KestromEnvironment.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/source/ImageCache.h"
#include "tests/support/Fixtures.h"
#include "tests/support/HeardSound.h"
#include "tests/support/MediaFile.h"
#include "tests/support/NumberedVideo.h"
#include "tests/support/TemporaryFile.h"

namespace {

constexpr int64_t kSecond = 1000000;

// What tells one frame of the test films from another: which clip it is from and its number there.
// The initial values match no real frame.
struct Look {
    char colour = '?';  // r, g or b
    int number = -1;
    bool operator==(const Look&) const = default;
};

std::ostream& operator<<(std::ostream& out, const Look& look) {
    return out << look.colour << look.number;
}

// The wide margins leave room for what lossy coding does to a colour. Anything in between is '?'.
char nameColour(int r, int g, int b) {
    return r > 200 && g < 60 && b < 60   ? 'r'
           : r < 60 && g > 200 && b < 60 ? 'g'
           : r < 60 && g < 60 && b > 200 ? 'b'
                                         : '?';
}

Look lookOf(const platform::Image& picture) {
    const auto pixel = [&](int x, int y) {
        // Four bytes to a pixel, with rows that follow each other without padding.
        return &picture.rgba[4 * size_t(y * picture.width + x)];
    };
    // Reads the colour near the top, away from the squares in the middle row. In a picture of 320
    // by 180 that is the pixel at 160, 30.
    const uint8_t* top = pixel(picture.width / 2, picture.height / 6);
    Look look{nameColour(top[0], top[1], top[2]), 0};
    for (int bit = 0; bit < numbered_video::kBits; ++bit) {
        // The middle of the bit's square. The squares share the width evenly and the lowest bit is
        // on the left: were there eight in 320 pixels, they would be read at 20, 60, 100 and so
        // on.
        const int x = (2 * bit + 1) * picture.width / (2 * numbered_video::kBits);
        const uint8_t* square = pixel(x, picture.height / 2);
        // The darkest part of the colour is near 0 or 130 in a dark square, above that in a light
        // one.
        if (std::min({square[0], square[1], square[2]}) > 60) look.number |= 1 << bit;
    }
    return look;
}

Look lookOf(const AVFrame& frame) {
    const int x = frame.width / 2, y = frame.height / 6;
    // The two colour planes have half the width and height, so both coordinates are halved: 160,
    // 30 is read at 80, 15. Red stands out by a high second value, blue by a high first one and
    // green by two low ones.
    const int u = frame.data[1][y / 2 * frame.linesize[1] + x / 2];
    const int v = frame.data[2][y / 2 * frame.linesize[2] + x / 2];
    return {v > 180              ? 'r'
            : u > 180            ? 'b'
            : u < 100 && v < 100 ? 'g'
                                 : '?',
            numbered_video::readNumber(frame)};
}

// Which of the three tones sounds in the tenth of a second from that time on; 0 for none.
int toneAt(const std::vector<AVFramePtr>& sound, double seconds) {
    // Joins the frames first, because the stretch to be measured can lie across several of them.
    std::vector<float> samples;
    const int rate = sound.front()->sample_rate;
    for (const AVFramePtr& frame : sound) {
        const auto* data = reinterpret_cast<const float*>(frame->data[0]);
        samples.insert(samples.end(), data, data + frame->nb_samples);
    }
    // At 48000 samples a second, a tenth is 4800.
    const size_t start = size_t(seconds * rate), count = size_t(rate) / 10;
    // Sound that ends too early counts as no tone, so the caller's comparison fails instead of
    // reading past the end.
    if (start + count > samples.size()) return 0;
    int loudest = 0;
    // A tone has to rise above this to count, which keeps near silence at 0. Each louder one then
    // raises the bar for the rest.
    double most = 0.05;
    for (int tone : {500, 1000, 2000}) {
        const double amplitude = toneLevel(&samples[start], int(count), tone, rate);
        if (amplitude > most) most = amplitude, loudest = tone;
    }
    return loudest;
}

// A film of six seconds: red, green and blue for two seconds each. The times and frame numbers in
// the tests rest on this.
class HostTest : public testing::Test {
protected:
    HostTest() {
        context->editorDelegate = host;
        context->exporterDelegate = host;
        context->getTimeline()->changeVideoSize(320, 180);
        for (const char* name : {"red.mp4", "lime.mp4", "blue.mp4"})
            film->appendClip(fixture(name), 0, 2 * kSecond);
    }

    void openWindow() {
        window->resize({320, 180});
        window->enterWindow();
        context->connectWindow(window);
    }
    // Captures until the preview shows that frame.
    bool shows(const Look& expected) {
        Look shown;
        const bool found = pumpUntil(
            [&] {
                // Asks for a new picture on each try, as the preview may not have caught up yet.
                // Waiting for the request's own number keeps an answer to an earlier one from
                // being taken for it.
                const int request = context->captureFrame();
                if (host->waitFor("frame " + std::to_string(request)) && host->picture)
                    shown = lookOf(*host->picture);
                return shown == expected;
            },
            std::chrono::seconds(10));
        // Repeats the comparison so that a failure prints the frame last seen.
        EXPECT_EQ(shown, expected);
        return found;
    }

    std::shared_ptr<ExportSettings> settings(const std::string& name) {
        auto made = ExportSettings::create();
        made->path = temporaryFile(name);
        made->vsetting->width = 320;
        made->vsetting->height = 180;
        return made;
    }
    // Compares the whole film, frame by frame, with the clips' colours in that order.
    void expectFilm(const std::string& path, const std::string& colours) {
        MediaFile file(path);
        const auto frames = file.decode(AVMEDIA_TYPE_VIDEO);
        // Two seconds at 30 frames a second make 60 frames for each clip.
        ASSERT_EQ(frames.size(), 60 * colours.size());
        // Frame 75, for example, has to be number 15 of the second clip. A frame dropped, doubled
        // or out of order shows at once.
        for (size_t i = 0; i < frames.size(); ++i)
            ASSERT_EQ(lookOf(*frames[i]), (Look{colours[i / 60], int(i % 60)})) << i;
        const auto sound = MediaFile(path).decode(AVMEDIA_TYPE_AUDIO);
        ASSERT_FALSE(sound.empty());
        for (size_t i = 0; i < colours.size(); ++i) {
            const int tone = colours[i] == 'r' ? 500 : colours[i] == 'g' ? 1000 : 2000;
            // Listens near the start, in the middle and near the end of each clip. The last
            // stretch runs from 1.8 to 1.9 seconds and so stays clear of the next clip.
            for (double within : {0.1, 1.0, 1.8})
                EXPECT_EQ(toneAt(sound, 2 * double(i) + within), tone) << i << " + " << within;
        }
    }

    const std::shared_ptr<Host> host = std::make_shared<Host>();
    const std::shared_ptr<UxTimelineContext> context = UxTimelineContext::create();
    const std::shared_ptr<OrielVideoTrack> film = context->getTimeline()->appendVideoTrack();
    const std::shared_ptr<UxLiveWindow> window = UxLiveWindow::create();
};

}  // namespace

TEST_F(HostTest, CapturesPicturesThatHideWhatLiesBehind) {
    film->getClipByIndex(0)->getVideoEffectMgr()->addBuiltInEffect(0, "billboard");
    openWindow();
    context->seek(kSecond);
    ASSERT_TRUE(host->waitFor("frame " + std::to_string(context->captureFrame())));
    ASSERT_TRUE(host->picture);
    // The fourth byte is the opacity of the first pixel, which must be full whatever the effect
    // drew.
    EXPECT_EQ(host->picture->rgba[3], 255);
}

TEST_F(HostTest, SeeksAndCapturesWhatThePreviewShows) {
    openWindow();
    EXPECT_TRUE(host->waitFor("duration 6000000"));
    context->seek(2 * kSecond + kSecond / 2);
    // Half a second into the green clip, at 30 frames a second, is its frame 15.
    EXPECT_TRUE(shows({'g', 15}));
    // A fast drag ends where it ended, however many of its seeks were shown.
    for (int64_t t = 0; t <= 5 * kSecond; t += kSecond / 10) context->seek(t);
    // The position is the one asked for at once, before the preview has got there.
    EXPECT_EQ(context->getPlayPts(), 5 * kSecond);
    EXPECT_TRUE(
        pumpUntil([&] { return host->positions.back() == std::pair(6 * kSecond, 5 * kSecond); }));
    EXPECT_TRUE(shows({'b', 30}));

    // Picks a point near the top, where the clip's plain colour is. The values run from 0 to 1,
    // and the third is blue.
    const int request = context->captureColor({0.5, 0.1});
    EXPECT_TRUE(host->waitFor("color " + std::to_string(request)));
    EXPECT_NEAR(host->color.z, 1, 0.05);
    EXPECT_NEAR(host->color.x + host->color.y, 0, 0.05);
}

// The next seek needn't wait for a time-out because nobody heard of the last one's end.
TEST_F(HostTest, SeeksAtOnceWithoutAListener) {
    using Clock = std::chrono::steady_clock;
    // The fixture has set a listener, which this test must do without. It therefore looks at what
    // the window's layer presents.
    context->editorDelegate.reset();
    openWindow();
    const auto shows = [&](int colour) {  // 0 red, 1 green, 2 blue
        const auto picture = window->layer()->presentedPicture();
        return picture && picture->height > 0 &&
               picture->rowFromTop(picture->height / 10)[picture->width / 2 * 4 + colour] > 200;
    };
    Clock::duration quickest = std::chrono::hours(1);
    for (int i = 0; i < 7; ++i) {
        const auto start = Clock::now();
        // Goes to 1, 3 and 5 seconds in turn, the middles of the three clips, so each seek has to
        // bring a new colour.
        context->seek((2 * (i % 3) + 1) * kSecond);
        ASSERT_TRUE(pumpUntil([&] { return shows(i % 3); }));
        // The first round also includes the start-up and isn't counted. Taking the quickest of the
        // others keeps a busy machine from failing the test.
        if (i > 0) quickest = std::min(quickest, Clock::now() - start);
        // Lets the last seek come to rest, so that the next one is measured by itself.
        const auto rest = Clock::now() + std::chrono::milliseconds(50);
        pumpUntil([&] { return Clock::now() > rest; });
    }
    EXPECT_LT(quickest, std::chrono::milliseconds(200));
}

TEST_F(HostTest, DrawsOnlyIntoTheConnectedView) {
    std::array<std::shared_ptr<UxLiveWindow>, 2> views;
    // Keeps the layers alive after their views, so the plain pointer to the connected one stays
    // valid and late drawing into a dropped view can still be counted.
    std::vector<std::shared_ptr<platform::Layer>> layers;  // also of views that are gone
    const auto connect = [&](size_t i) {
        if (!views[i]) {
            views[i] = UxLiveWindow::create();
            views[i]->resize({160, 90});
            views[i]->enterWindow();
            layers.push_back(views[i]->layer());
        }
        context->connectWindow(views[i]);
        return views[i]->layer().get();
    };

    // At the film's end, nothing new would be drawn.
    for (int i = 0; i < 30; ++i) film->appendClip(fixture("red.mp4"), 0, 2 * kSecond);
    // A fixed seed gives the same steps in each run, so a failing step can be repeated.
    std::minstd_rand random(7);
    context->play();
    platform::Layer* connected = connect(0);
    for (int step = 0; step < 100; ++step) {
        const size_t i = random() % 2;
        // Has to be known before the view is dropped: losing the connected one leaves none
        // connected.
        const bool owned = views[i] && connected == views[i]->layer().get();
        switch (random() % 4) {
            case 0:
                context->connectWindow(nullptr);
                connected = nullptr;
                break;
            case 1:
                if (owned) connected = nullptr;
                // Odd steps release the view explicitly, even ones just let go of the pointer.
                // Both must end the drawing.
                if (views[i] && step % 2) views[i]->manualRelease();
                views[i] = nullptr;
                break;
            // Two of the four numbers lead here, so connecting comes up about half the time.
            default:
                connected = connect(i);
        }
        // Counted after the change, so that from here on only the connected layer may gain
        // pictures.
        std::vector<uint64_t> before;
        for (const auto& layer : layers) before.push_back(layer->presentedCount());
        if (connected) {
            const uint64_t shown = connected->presentedCount();
            // Waiting for a new picture proves that this view is drawn into, and gives a wrong one
            // time to show.
            ASSERT_TRUE(pumpUntil([&] { return connected->presentedCount() > shown; })) << step;
        }
        for (size_t layer = 0; layer < layers.size(); ++layer) {
            if (layers[layer].get() == connected) continue;
            ASSERT_EQ(layers[layer]->presentedCount(), before[layer]) << step;
        }
    }
}

TEST_F(HostTest, PlaysToTheEndOfATimelineThatIsEditedMeanwhile) {
    openWindow();
    context->play();
    EXPECT_TRUE(context->isPlaying());
    const auto reached = [&](int64_t time) {
        return pumpUntil(
            [&] { return !host->positions.empty() && host->positions.back().second >= time; });
    };
    ASSERT_TRUE(reached(kSecond / 2));
    // Takes out the green clip while the red one plays. Six seconds become four, and blue now
    // starts at 2.
    film->removeClip(1);
    EXPECT_TRUE(host->waitFor("duration 4000000"));
    ASSERT_TRUE(reached(2 * kSecond + kSecond / 2));
    context->pause();
    EXPECT_FALSE(context->isPlaying());
    // One second into the blue clip at its new place, hence its frame 30.
    context->seek(3 * kSecond);
    EXPECT_TRUE(shows({'b', 30}));
    context->play();
    EXPECT_TRUE(host->waitFor("end of timeline"));
    EXPECT_EQ(host->positions.back().first, 4 * kSecond);
}

TEST_F(HostTest, ExportsAbortsAndExportsAgain) {
    const auto first = settings("first.mp4");
    context->compile(first);
    EXPECT_TRUE(context->isCompiling());
    ASSERT_TRUE(host->waitFor("export end"));
    expectFilm(first->path, "rgb");
    // The last report has to be the full length, not some step before it.
    EXPECT_EQ(host->exported.back(), (std::pair{6 * kSecond, 6 * kSecond}));

    // Finished, it holds the context until it is taken back.
    context->play();
    context->compile(settings("ignored.mp4"));
    EXPECT_TRUE(
        host->waitFor("export error the last export is still open: call abortExport first"));
    // Counts as compiling even after its end. The refused second export didn't change that, and
    // playing stayed refused too.
    EXPECT_TRUE(context->isCompiling());
    EXPECT_FALSE(context->isPlaying());
    context->abortExport();  // says nothing: the listener knows how it ended

    // The lines of the first export would otherwise satisfy the waits below.
    host->calls.clear();
    host->exported.clear();
    context->compile(settings("second.mp4"));
    // Waits for a first report of progress, so that the abort below hits an export that is really
    // running.
    EXPECT_TRUE(pumpUntil([&] { return !host->exported.empty(); }));
    context->compile(settings("ignored.mp4"));  // a double tap, of which the listener hears nothing
    // Gives an error about the double tap time to arrive; the comparison at the end would find it.
    platform::MainQueue::pump(std::chrono::milliseconds(50));
    context->abortExport();
    EXPECT_FALSE(context->isCompiling());
    // Puts red last, so the third film has to run green, blue, red.
    film->moveClip(0, 2);
    const auto third = settings("third.mp4");
    context->compile(third);
    ASSERT_TRUE(host->waitFor("export end"));
    expectFilm(third->path, "gbr");
    EXPECT_EQ(host->calls, (std::vector<std::string>{"export abort", "export end"}));
}

// An export needs the memory of the picture cache for itself.
TEST_F(HostTest, GivesThePictureCacheItsSizeBack) {
    UxTimelineContext::setImageCacheSize(1000000);
    // Puts in a small picture and looks whether anything stayed. With no room in the cache, its
    // size remains 0.
    const auto keepsPictures = [] {
        AVFramePtr frame = newAVFrame();
        avframe_get_video_buffer(frame.get(), 16, 16, AV_PIX_FMT_RGBA);
        // The image takes over the frame, so the smart pointer has to give it up here.
        duzevuzuve::GetImageCache().put("picture",
                                        std::make_shared<Oriel::UxAVFrameImage>(frame.release()));
        return duzevuzuve::GetImageCache().getSize() > 0;
    };
    // Both ways to end an export must give the cache its size back.
    for (const auto end : {&UxTimelineContext::abortExport, &UxTimelineContext::stop}) {
        context->compile(settings("cache.mp4"));
        EXPECT_FALSE(keepsPictures());
        (*context.*end)();
        EXPECT_TRUE(keepsPictures());
    }
    // The size belongs to the whole process, so it is set to 0 again for the tests that follow.
    UxTimelineContext::setImageCacheSize(0);
}

TEST_F(HostTest, HearsOfEachExportsFirstErrorOnly) {
    const auto unwritable = ExportSettings::create();
    unwritable->path = "/nowhere/film.mp4";
    unwritable->vsetting->width = 320;
    unwritable->vsetting->height = 180;
    // The second round shows that a new export reports its first error again.
    for (int i = 0; i < 2; ++i) {
        platform::MainQueue::pump();
        // Drops what the last round still had to deliver, so the first line heard belongs to this
        // export.
        host->calls.clear();
        context->compile(unwritable);
        ASSERT_TRUE(pumpUntil([&] { return !host->calls.empty(); }));
        EXPECT_TRUE(host->calls[0].starts_with("export error")) << host->calls[0];
        context->onUxEvent("error", "another one");
        context->play();  // refused, and no reason to forget the error
        // Ends the failed export, or the next one would be refused because this is still open.
        context->stop();
    }
    context->compile(settings("never.mp4"));
    host->calls.clear();
    // An error that begins like this reaches the listener by a call of its own, not as a plain
    // export error.
    context->onUxEvent("error", "hwVencodeError 1");
    context->onUxEvent("error", "late");
    EXPECT_TRUE(host->waitFor("device encoder error"));
    context->abortExport();
    // With no export open, the same kind of event goes to the editor's listener. Waiting for it
    // also gives stray calls from the export time to arrive before they are counted.
    context->onUxEvent("error", "no export");
    EXPECT_TRUE(host->waitFor("editor error no export"));
    EXPECT_EQ(host->count("export abort") + host->count("export error late"), 0);

    unwritable->path.clear();
    context->compile(unwritable);
    // An export without a path never opens, so there is nothing to take back, and the error still
    // arrives through the queue.
    EXPECT_FALSE(context->isCompiling());
    EXPECT_TRUE(host->waitFor("export error there is no path to export to"));
}
