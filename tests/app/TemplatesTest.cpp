// Templates as apps use them: chosen on the handles, seen in the export.

#include <fstream>

#include "kestrom/effects/FrameMesh.h"
#include "tests/app/Host.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MadeMedia.h"
#include "tests/support/MediaFile.h"
#include "tests/support/PIPFile.h"
#include "tests/support/SlotTemplate.h"
#include "tests/support/TemporaryFile.h"

namespace {

// The stream is a temporary, so data.xml is flushed and closed at the end of that statement,
// before a caller hands the folder on. One mesh is written, and materials are numbered by their
// order in the string, from 0.
std::string writeTheme(const std::string& name, const std::string& materials,
                       const std::string& objects) {
    const std::string folder = temporaryFile(name);
    std::filesystem::create_directories(folder);
    std::ofstream(folder + "/data.xml") << "<root><meshes><mesh/></meshes><materials>" << materials
                                        << "</materials><scene duration='1'><screens><screen>"
                                        << objects << "</screen></screens></scene></root>";
    return folder;
}

// The mesh is number 0, the single one that writeTheme writes. The material is an index into the
// materials given to writeTheme, and the place holds the attributes of the transform.
std::string object(int material, const std::string& place) {
    return "<object mesh_id='0' material_id='" + std::to_string(material) + "'><transform " +
           place + "/></object>";
}

// The colour of a film's frame at a place from 0 to 1, y downwards: the first letter of its name.
char colorAt(const AVFrame& frame, double x, double y) {
    // Planes 1 and 2 are read at half the width and height, as 4:2:0 video stores them. Rows are
    // linesize bytes apart, which can be more than the width. A place must stay below 1, since 1
    // would be a column or row past the end.
    const auto read = [&](int plane, int width, int height) {
        return frame.data[plane][int(y * height) * frame.linesize[plane] + int(x * width)];
    };
    const int blue = read(1, frame.width / 2, frame.height / 2);
    const int red = read(2, frame.width / 2, frame.height / 2);
    // White, grey and black all have both chroma values near 128, so none of the three chroma
    // tests takes them and brightness decides: above 160 is white, anything darker is '?'.
    if (blue > 160) return 'b';
    if (red > 160) return 'r';
    if (blue < 110 && red < 110) return 'g';
    return read(0, frame.width, frame.height) > 160 ? 'w' : '?';
}

char colorAt(const platform::Image& picture, double x, double y) {
    const uint8_t* pixel = &picture.rgba[(size_t(y * picture.height) * size_t(picture.width) +
                                          size_t(x * picture.width)) *
                                         4];
    // A spread below 60 between the channels counts as grey and gives 'w' or '?'. Otherwise the
    // strongest channel names the colour: for 250, 10, 10 the spread is 240 and the first channel
    // is the brightest, hence 'r'. Of equal channels the first one wins.
    const auto [darkest, brightest] = std::minmax({pixel[0], pixel[1], pixel[2]});
    if (brightest - darkest < 60) return darkest > 160 ? 'w' : '?';
    return "rgb"[std::find(pixel, pixel + 3, brightest) - pixel];
}

// Nine rows of sixteen.
template <class ColorAt>
std::string colorsOf(ColorAt colorAt) {
    std::string colors;
    // Samples are taken in the middle of each cell, row by row, so row r starts at letter 16 * r.
    // Letter 16 is at x = 0.5 / 16 and y = 1.5 / 9, which is pixel 10, 30 of a picture of 320 x
    // 180.
    for (int i = 0; i < 9 * 16; ++i) colors += colorAt((i % 16 + 0.5) / 16, (i / 16 + 0.5) / 9);
    return colors;
}

// The frames of a film of 320 x 180 that edit(timeline) puts together.
template <class Edit>
auto exportFrames(const std::string& name, Edit edit) {
    const auto host = std::make_shared<Host>();
    const auto context = UxTimelineContext::create();
    context->exporterDelegate = host;
    context->getTimeline()->changeVideoSize(320, 180);
    // The edit runs on the finished timeline size and before compile. It is an ordinary callable,
    // so a failed ASSERT inside it leaves the edit alone, and the export still goes on with what
    // was put together until then.
    edit(*context->getTimeline());

    const auto settings = ExportSettings::create();
    settings->path = temporaryFile(name);
    settings->vsetting->width = 320, settings->vsetting->height = 180;
    context->compile(settings);
    // The file is complete only once the end of the export was heard, so decoding must not come
    // earlier.
    EXPECT_TRUE(host->waitFor("export end"));
    return MediaFile(settings->path).decode(AVMEDIA_TYPE_VIDEO);
}

}  // namespace

// Covers a transition, an effect and a title, all of the first generation, in one export. Each is
// placed where a sample of a few pixels tells whether it was drawn.
TEST(Templates, AreSeenInTheExport) {
    const auto host = std::make_shared<Host>();
    const auto context = UxTimelineContext::create();
    context->exporterDelegate = host;
    const auto timeline = context->getTimeline();
    timeline->changeVideoSize(320, 180);
    const auto track = timeline->appendVideoTrack();
    track->appendClip(fixture("blue.mp4"), 0, 1000000);
    track->appendClip(fixture("lime.mp4"), 0, 1000000);

    // The old clip on the left, the new one on the right.
    const auto transition = track->addEngineTransition(1, 0);
    ASSERT_TRUE(transition);
    // The clips overlap for 0.4 s, which shortens the film from 2 s to 1.6 s. The transition then
    // lasts from 0.6 s to 1 s, or from frame 18 up to frame 30.
    transition->setTransitionDuration(400000);
    // Places run from -1 to 1 with y upwards. An object at x = -0.5 with a width of 1 covers -1 to
    // 0, the left half, and a height of 2 is the whole height. Texture -100 gives the old clip
    // here and -101 the new one.
    transition->setEng1EffectDir(
        writeTheme("join",
                   "<material shader='texture' texture_id='-100' color='1,1,1,1'/>"
                   "<material shader='texture' texture_id='-101' color='1,1,1,1'/>",
                   object(0, "position='-0.5,0,0' scale='1,2,1'") +
                       object(1, "position='0.5,0,0' scale='1,2,1'")));
    // A red bar above everything.
    const auto frame = timeline->getVideoEffectMgr()->addEngineEffect(0, 1);
    // The generation is the second argument here, while addEngineTransition takes it first.
    ASSERT_TRUE(frame);
    // Centred at 0.9 with a height of 0.2, the bar reaches from 0.8 to 1, which is the top tenth
    // of the picture. The samples at y = 0.05 lie in its middle.
    frame->setEng1EffectDir(writeTheme("frame", "<material shader='color' color='1,0,0,1'/>",
                                       object(0, "position='0,0.9,0' scale='2,0.2,1'")));
    const auto title = timeline->getVideoStickerMgr()->addEngineSubtitleSticker(0, 1);
    ASSERT_TRUE(title);
    // In a title, texture -100 is the drawn text. The object is centred at y = -0.5, which is 0.75
    // from the top, and the letters are looked for at 0.76.
    title->setEng1EffectDir(
        writeTheme("title", "<material shader='texture' texture_id='-100' color='1,1,1,1'/>",
                   object(0, "position='0,-0.5,0' scale='1,0.4,1'")));
    title->getTextAttributeConfiger()->setText("Hello");
    // The text must be white, because the letters are found below by counting 'w', a colour that
    // neither the clips nor the bar have.
    title->getTextAttributeConfiger()->setTextColor({1, 1, 1, 1});

    const auto settings = ExportSettings::create();
    settings->path = temporaryFile("templates.mp4");
    settings->vsetting->width = 320, settings->vsetting->height = 180;
    context->compile(settings);
    ASSERT_TRUE(host->waitFor("export end"));

    const auto frames = MediaFile(settings->path).decode(AVMEDIA_TYPE_VIDEO);
    // 1.6 s at 30 frames a second are 48 frames. This is an ASSERT because the loop indexes frames
    // up to 40.
    ASSERT_NEAR(double(frames.size()), 48, 1);
    // Frame 10 lies before the transition, frame 24 in its middle and frame 40 after it. The bar
    // and the title must be there in all three.
    for (const auto& [number, left, right] :
         {std::tuple{10, 'b', 'b'}, {24, 'b', 'g'}, {40, 'g', 'g'}}) {
        const AVFrame& picture = *frames[size_t(number)];
        EXPECT_EQ(colorAt(picture, 0.1, 0.2), left) << number;
        EXPECT_EQ(colorAt(picture, 0.9, 0.2), right) << number;
        EXPECT_EQ(colorAt(picture, 0.5, 0.05), 'r') << number;
        int letters = 0;
        // About a hundred samples, 1.6 pixels apart, cross the line of text. More than ten white
        // ones are asked for, so the exact shape of the letters does not matter.
        for (double x = 0.25; x < 0.75; x += 0.005) letters += colorAt(picture, x, 0.76) == 'w';
        EXPECT_GT(letters, 10) << number;
    }
}

// Gives each test a timeline of 320 x 180 with one collage track, and two ways to look at it:
// exported() and shown(). Both give the 144 letters of colorsOf for the moment 0.5 s, so their
// results can be compared directly.
class Collage : public testing::Test {
protected:
    Collage() {
        context->editorDelegate = host;
        context->exporterDelegate = host;
        context->getTimeline()->changeVideoSize(320, 180);
    }

    // Yields an empty string unless the film has 30 frames, the one second that the clips of these
    // tests last. Frame 15 is the one at 0.5 s.
    std::string exported() {
        const auto settings = ExportSettings::create();
        settings->path = temporaryFile("collage.mp4");
        settings->vsetting->width = 320, settings->vsetting->height = 180;
        context->compile(settings);
        EXPECT_TRUE(host->waitFor("export end"));
        // A remembered "export end" would satisfy the wait of the next export at once, and that
        // would decode an unfinished file.
        host->calls.clear();
        context->stop();
        const auto frames = MediaFile(settings->path).decode(AVMEDIA_TYPE_VIDEO);
        if (frames.size() != 30) return "";
        return colorsOf([&](double x, double y) { return colorAt(*frames[15], x, y); });
    }
    // What the preview shows at that time, once it is that.
    std::string shown(const std::string& expected) {
        // The window has the size of the export, so a cell of colorsOf covers the same part of the
        // picture in both.
        window->resize({320, 180});
        window->enterWindow();
        context->connectWindow(window);
        context->play();
        context->pause();
        context->seekWithForce(500000, true);
        std::string colors;
        // A seek need not show in the first frame captured after it, so frames are asked for again
        // until one matches. After ten seconds the last colours seen are returned, and the
        // caller's comparison then prints them.
        pumpUntil(
            [&] {
                // Each capture has its own number, and the host is waited on for that very number,
                // so a picture of an earlier request is not taken for this one.
                const int request = context->captureFrame();
                if (host->waitFor("frame " + std::to_string(request)) && host->picture)
                    colors =
                        colorsOf([&](double x, double y) { return colorAt(*host->picture, x, y); });
                return colors == expected;
            },
            std::chrono::seconds(10));
        return colors;
    }

    // The order of these members matters: the track is made from the context, so it must be
    // declared after it. All of them exist before the body of the constructor uses them.
    const std::shared_ptr<Host> host = std::make_shared<Host>();
    const std::shared_ptr<UxLiveWindow> window = UxLiveWindow::create();
    const std::shared_ptr<UxTimelineContext> context = UxTimelineContext::create();
    const std::shared_ptr<OrielVideoTrack> track =
        context->getTimeline()->appendVideoCollageTrack();
};

TEST_F(Collage, ShowsClipsInBoxes) {
    // The boxes are given by centre and size, in units of the layout with the origin in its middle
    // and y upwards. The first, -4 2.25 8 4.5, covers x from -8 to 0 and y from 0 to 4.5: the
    // upper left quarter.
    const std::string layout = temporaryFile("layout");
    std::ofstream(layout) << "width: 16 height: 9 box_count: 4 box: -4 2.25 8 4.5 box: 4 2.25 8 "
                             "4.5 box: -4 -2.25 8 4.5 box: 4 -2.25 8 4.5";
    for (const char* name : {"lime.mp4", "red.mp4", "blue.mp4", "red.mp4"})
        track->appendClip(fixture(name), 0, 1000000);
    // Only a collage track takes a collage; an ordinary video track answers with null.
    EXPECT_FALSE(context->getTimeline()->appendVideoTrack()->setCollageEffect("clzcollage"));
    const auto collage = track->setCollageEffect("clzcollage");
    ASSERT_TRUE(collage);
    // Until a layout is set there are no slots. An unknown slot then has an empty area in the
    // middle of the picture, and picking finds nothing, which is -1.
    EXPECT_EQ(collage->getSlotCount(), 0);
    EXPECT_EQ(collage->getSlotArea(0), (UxVec4{0.5F, 0.5F, 0, 0}));
    EXPECT_EQ(collage->pickSlot({0.2F, 0.2F}, false), -1);

    collage->setClassicCollageFile(layout, false);
    collage->setRotateDegree(1, 30), collage->setScale(1, {1.2F, 1.2F});
    collage->setPosition(2, {0.5F, 0, 0}), collage->setScale(2, {5, 5});
    EXPECT_EQ(collage->getSlotCount(), 4);
    // Areas are left, top, width and height as parts of the picture, with y downwards. Slot 3, the
    // box 4 -2.25 8 4.5, is therefore the lower right quarter.
    EXPECT_EQ(collage->getSlotArea(3), (UxVec4{0.5F, 0.5F, 0.5F, 0.5F}));
    EXPECT_EQ(collage->pickSlot({0.2F, 0.2F}, false), 0);
    EXPECT_EQ(collage->pickSlot({0.2F, 0.2F}, true), 1);

    const std::string colors = exported();
    // Lime fills the eight columns of slot 0 and red begins in column 8. The last two columns are
    // not compared; the film of slot 1 is turned by 30 degrees there.
    EXPECT_EQ(colors.substr(0, 14), "ggggggggrrrrrr");
    // Columns 4 to 15 of the last row. The film of slot 2 is five times as large and moved to the
    // right, yet its blue ends at column 7, because a film is cut off at the edge of its slot.
    EXPECT_EQ(colors.substr(16 * 8 + 4), "bbbbrrrrrrrr");
    EXPECT_EQ(shown(colors), colors);

    // A film that is gone leaves its slot black, and no other.
    context->stop();
    // Clips fill slots by their index, so the missing film must go in at index 0 again to keep the
    // other three where they were.
    track->removeClip(0);
    track->insertClip("/nowhere.mp4", 0, 0, 1000000);
    std::string without = colors;
    // Slot 0 is columns 0 to 7 of rows 0 to 3. Row 4 is sampled at y = 4.5 / 9 = 0.5, right on the
    // edge between the slots, and stays out of the comparison.
    for (int row = 0; row < 4; ++row) without.replace(size_t(row) * 16, 8, "????????");
    EXPECT_EQ(shown(without).substr(0, 16 * 4), without.substr(0, 16 * 4));
}

// Their sound waits for their first picture, and the export for the sound.
TEST_F(Collage, ExportsClipsThatHaveNoSlot) {
    for (const char* name : {"lime.mp4", "red.mp4"}) track->appendClip(fixture(name), 0, 1000000);
    // Without a collage no clip has a slot and nothing is drawn, but the film must still come out
    // with all its 30 frames; exported() would return an empty string otherwise.
    EXPECT_EQ(exported(), std::string(16 * 9, '?')) << "without a collage";
    track->setCollageEffect("clzcollage")
        ->setClassicCollageFile(
            writeFile(temporaryFile("one box"), "width: 16 height: 9 box_count: 1 box: 0 0 16 9"),
            false);
    // One box for two clips: lime fills the whole picture, and red, which has no slot left, must
    // neither show nor hold up the export.
    EXPECT_EQ(exported().substr(0, 16), std::string(16, 'g'));
}

TEST_F(Collage, ShowsClipsInTheHolesOfAPicture) {
    const std::string holes = temporaryFile("holes");
    // The content is not text, so the stream has to be binary.
    std::ofstream(holes, std::ios::binary) << PIPFile::twoHoles().content();
    track->appendClip(fixture("lime.mp4"), 0, 1000000);
    track->appendClip(fixture("blue.mp4"), 0, 1000000);
    const auto collage = track->setCollageEffect("clzcollage");
    // The flag tells the two kinds of file apart: true for a picture with holes, false for a text
    // with boxes.
    collage->setClassicCollageFile(holes, true);
    // Slot 0 gets a film nine times as large and moved as well. Its green must still stay inside
    // its hole, which the '?' around it in row 6 show.
    collage->setScale(0, {9, 9}), collage->setPosition(0, {0, 1, 0});
    EXPECT_EQ(collage->pickSlot({0.8F, 0.2F}, false), 1);
    EXPECT_EQ(collage->pickSlot({0.2F, 0.2F}, false), -1);
    EXPECT_EQ(collage->pickSlot({0.2F, 0.8F}, false), 0);

    const std::string colors = exported();
    // Columns 11 to 15 of row 2, at x from 0.72 to 0.97: blue in the hole of slot 1, then the
    // picture's edge beside it.
    EXPECT_EQ(colors.substr(16 * 2 + 11, 5), "bbbb?");
    EXPECT_EQ(colors.substr(16 * 6, 16), "?gggggg?????????");
    EXPECT_EQ(shown(colors), colors);
}

// A config names the scene, the music and the slots, with times in milliseconds. The test follows
// each slot through its time in the export, then in the preview, and at last swaps the config for
// another one on the same template.
TEST(Templates, PlayAWholeFilmFromAFolder) {
    const std::string folder = temporaryFile("film");
    std::filesystem::create_directories(folder);
    // The four slots stand side by side, each a quarter of the width: the film, the film with
    // alpha, the plain colour and the text.
    writeSlotScene(folder + "/1.videofx", {1, 2, 3, 80000});
    writeSlotText(folder + "/text.json", "HHH");
    // Green, with a white alpha on its left.
    std::filesystem::copy(
        makeMedia(
            "film with alpha.mp4",
            "-f lavfi -i color=white:s=80x64:r=25:d=3 -f lavfi -i color=lime:s=80x64:r=25:d=3 "
            "-filter_complex hstack -c:v libx264 -pix_fmt yuv420p"),
        folder + "/alpha.mp4", std::filesystem::copy_options::overwrite_existing);
    // The music is the sound of this film. Without overwrite_existing, copy throws when the target
    // is already there.
    std::filesystem::copy(fixture("red.mp4"), folder + "/song.mp4",
                          std::filesystem::copy_options::overwrite_existing);
    // Slot 1 has no type and shows the clip of the track. Slot 2 is seen from 0.5 s to 1.5 s, slot
    // 3 from 1 s to 2 s and the text up to 1 s. The music ends after its first second, and its
    // path is looked up in the folder despite the leading slash.
    const std::string config = writeFile(folder + "/config.json", R"({
        "compositeWidth": 320, "compositeHeight": 180, "duration": 2000, "path": "1.videofx",
        "music": {"path": "/song.mp4", "trimEndTime": 1000, "playMode": 1},
        "slotList": [
            {"slotNum": 1, "endTime": 2000},
            {"slotNum": 2, "type": "builtin", "mediaSource": "alpha.mp4", "layoutmode": "lramp4",
             "startTime": 500, "endTime": 1500},
            {"slotNum": 3, "type": "solid", "startTime": 1000, "endTime": 2000},
            {"slotNum": 80000, "type": "text", "mediaSource": "text.json", "endTime": 1000}]})");

    const auto host = std::make_shared<Host>();
    const auto context = UxTimelineContext::create();
    context->editorDelegate = host;
    context->exporterDelegate = host;
    const auto timeline = context->getTimeline();
    timeline->changeVideoSize(320, 180);
    const auto track = timeline->appendVideoTrack();
    track->appendClip(fixture("blue.mp4"), 0, 2000000);
    // With the clip silent, all that listen() hears comes from the music of the template.
    track->setVolume(0);
    const auto film = track->addEngVideoTemplate(3);
    ASSERT_TRUE(film);
    film->setEng3ConfigPath(config);
    // The config gives slot 3 no colour, so the red expected below comes from this call.
    film->setEng3SolidSlotColor(3, {1, 0, 0, 1});

    // The three pictures, and whether there is a text.
    const auto look = [](auto& picture) {
        std::string seen;
        for (const double x : {0.125, 0.375, 0.625}) seen += colorAt(picture, x, 0.15);
        int letters = 0;
        for (double x = 0.76; x < 1; x += 0.005) letters += colorAt(picture, x, 0.5) == 'w';
        return seen + (letters > 5 ? "w" : "?");
    };
    const auto settings = ExportSettings::create();
    settings->path = temporaryFile("film.mp4");
    settings->vsetting->width = 320, settings->vsetting->height = 180;
    // Old calls are dropped first, or the wait would end with the previous export. Each run writes
    // to the same path, so listen() hears the latest one.
    const auto play = [&] {
        host->calls.clear();
        context->compile(settings);
        EXPECT_TRUE(host->waitFor("export end"));
        return MediaFile(settings->path).decode(AVMEDIA_TYPE_VIDEO);
    };
    // How loud each half second is.
    const auto listen = [&] {
        std::vector<double> loud(4);
        for (const auto& frame : MediaFile(settings->path).decode(AVMEDIA_TYPE_AUDIO)) {
            // Times are in microseconds here. A first frame can begin before 0 and then counts for
            // the first half second, and sound from 2 s on is left out. A frame at 700000 goes to
            // loud[1].
            const size_t half = size_t(std::max<int64_t>(frame->pts, 0) / 500000);
            const auto* samples = reinterpret_cast<const float*>(frame->data[0]);
            for (int i = 0; i < frame->nb_samples && half < 4; ++i)
                loud[half] = std::max<double>(loud[half], std::abs(samples[i]));
        }
        return loud;
    };

    auto frames = play();
    ASSERT_EQ(frames.size(), 60U);
    // The numbers are the last and first frames around each change: 0.5 s is frame 15, 1 s is
    // frame 30 and 1.5 s is frame 45. A slot that came or went one frame off would be noticed.
    for (const auto& [number, expected] : {std::pair{0, "b??w"},
                                           {14, "b??w"},
                                           {15, "bg?w"},
                                           {29, "bg?w"},
                                           {30, "bgr?"},
                                           {44, "bgr?"},
                                           {45, "b?r?"},
                                           {59, "b?r?"}})
        EXPECT_EQ(look(*frames[size_t(number)]), expected) << number;
    std::vector<double> loud = listen();
    // The music is heard in the first second and must not start over: the last half second is
    // silent. The half second right after its end is not compared.
    EXPECT_GT(loud[0], 0.05);
    EXPECT_GT(loud[1], 0.05);
    EXPECT_LT(loud[3], 0.01);

    // The same in the preview, wherever it is sought to; and with another clip while it plays.
    context->stop();
    const auto window = UxLiveWindow::create();
    window->resize({320, 180});
    window->enterWindow();
    context->connectWindow(window);
    context->play();
    // Compares only as many letters as are expected. While the film plays, the other slots come
    // and go, so only the first letter can be waited for; after the pause all four are.
    const auto shows = [&](const std::string& expected) {
        std::string seen;
        pumpUntil(
            [&] {
                const int request = context->captureFrame();
                if (host->waitFor("frame " + std::to_string(request)) && host->picture)
                    seen = look(*host->picture);
                return seen.starts_with(expected);
            },
            std::chrono::seconds(10));
        return seen.substr(0, expected.size());
    };
    EXPECT_EQ(shows("b"), "b");
    track->getClipByIndex(0)->setFilePath(fixture("lime.mp4"));
    EXPECT_EQ(shows("g"), "g");
    track->getClipByIndex(0)->setFilePath(fixture("blue.mp4"));
    context->pause();
    // The seeks jump forward and back, so nothing may depend on the moments being played in order.
    // At 700000, which is 0.7 s, slot 2 and the text are both there.
    for (const auto& [t, expected] :
         {std::pair{700000, "bg?w"}, {1700000, "b?r?"}, {200000, "b??w"}, {1200000, "bgr?"}}) {
        context->seekWithForce(t, true);
        EXPECT_EQ(shows(expected), expected) << t;
    }
    track->getClipByIndex(0)->setFilePath(fixture("lime.mp4"));
    context->stop();

    // Another template in its place leaves no title and no music of the first.
    writeSlotScene(folder + "/2.videofx", {3});
    const std::string second = writeFile(folder + "/second.json", R"({
        "duration": 2000, "path": "2.videofx", "slotList": [{"slotNum": 3, "endTime": 2000}]})");
    film->setEng3ConfigPath(second);
    frames = play();
    ASSERT_EQ(frames.size(), 60U);
    EXPECT_EQ(look(*frames[20]), "ggg?");
    loud = listen();
    EXPECT_LT(*std::max_element(loud.begin(), loud.end()), 0.01);
}

// An effect that shows the film twice, not itself in the second one.
TEST(Templates, StickersShowWhatLiesBelowThem) {
    const auto frames = exportFrames("again.mp4", [](OrielTimeline& timeline) {
        timeline.appendVideoTrack()->appendClip(makeMedia(
            "halves.mp4", "-f lavfi -i color=red:s=320x180:d=0.4,drawbox=160:0:160:180:blue:fill"));
        const auto sticker = timeline.getVideoStickerMgr()->addEngineSticker(0, 2);
        // If this fails, only the lambda is left, and the film is exported without the sticker.
        ASSERT_TRUE(sticker);
        // Both slots have number 1, so each half shows the whole film, red on its left and blue on
        // its right. That gives red, blue, red, blue; a second half that already contained the
        // first would give other colours.
        sticker->setEng23VideoFxFile(writeSlotScene(temporaryFile("again.videofx"), {1, 1}));
    });
    for (const auto& frame : frames) {
        std::string seen;
        for (const double x : {0.1, 0.4, 0.6, 0.9}) seen += colorAt(*frame, x, 0.5);
        EXPECT_EQ(seen, "rbrb");
    }
}

TEST(Templates, OfTheSecondAndThirdGenerationAreSeenInTheExport) {
    const auto host = std::make_shared<Host>();
    const auto context = UxTimelineContext::create();
    context->exporterDelegate = host;
    const auto timeline = context->getTimeline();
    timeline->changeVideoSize(320, 180);
    const auto track = timeline->appendVideoTrack();
    for (const char* clip : {"blue.mp4", "lime.mp4", "red.mp4"})
        track->appendClip(fixture(clip), 0, 1000000);

    // Both clips side by side.
    const auto second = track->addEngineTransition(2, 0), third = track->addEngineTransition(3, 1);
    ASSERT_TRUE(second && third);
    second->setTransitionDuration(400000), third->setTransitionDuration(400000);
    // In the second generation the numbers 1 and 2 are the old and the new clip.
    second->setEng23VideoFxFile(writeSlotScene(temporaryFile("second.videofx"), {1, 2}));
    third->setEng23VideoFxFile(writeSlotScene(temporaryFile("third.videofx"), {7, 8}));
    // The numbers 7 and 8 mean nothing by themselves. The order of the settings binds them: the
    // first one gets the old clip and the second one the new.
    std::vector<EESlotSetting> slots(2);
    slots[0].num = 7, slots[1].num = 8;
    third->setEng3Slots(slots);

    // The film on the left, an animation on the right: red and white by turns of 0.4 s.
    const auto frame = timeline->getVideoEffectMgr()->addEngineEffect(0, 2);
    ASSERT_TRUE(frame);
    // Four columns, the first three with the film and the last with slot 222. Samples at 0.05 and
    // 0.2 both fall into the first column, at a fifth and four fifths of the film's width.
    frame->setEng23VideoFxFile(writeSlotScene(temporaryFile("frame.videofx"), {1, 1, 1, 222}));
    frame->setEng2Webp(
        makeMedia("turns.webp",
                  "-filter_complex 'color=red:s=64x64:r=10:d=0.4[a];color=white:s=64x64:r=10:d=0.4"
                  "[b];[a][b]concat' -c:v libwebp_anim -lossless 1 -loop 0"),
        true);

    const auto settings = ExportSettings::create();
    settings->path = temporaryFile("generations.mp4");
    settings->vsetting->width = 320, settings->vsetting->height = 180;
    context->compile(settings);
    ASSERT_TRUE(host->waitFor("export end"));
    const auto frames = MediaFile(settings->path).decode(AVMEDIA_TYPE_VIDEO);
    ASSERT_NEAR(double(frames.size()), 66, 1);  // 0.8 s are seen twice at once
    // The film's left and right side, then the animation.
    for (const auto& [number, expected] :
         {std::tuple{6, "bbr"}, {15, "bbw"}, {25, "bgr"}, {33, "ggr"}, {42, "grw"}, {63, "rrw"}}) {
        const AVFrame& picture = *frames[size_t(number)];
        const std::string seen{colorAt(picture, 0.05, 0.15), colorAt(picture, 0.2, 0.15),
                               colorAt(picture, 0.9, 0.5)};
        EXPECT_EQ(seen, expected) << number;
    }
}

TEST(Templates, FillTheirSlotsAsTheHostSays) {
    // One second of red, one of green.
    const std::string turns =
        makeMedia("turns.mp4",
                  "-filter_complex "
                  "'color=red:s=64x64:r=30:d=1[a];color=lime:s=64x64:r=30:d=1[b];[a][b]concat'");
    // Dark grey above an alpha of the same value: white, if it was multiplied.
    const std::string stacked =
        makeMedia("stacked.png", "-f lavfi -i color=0x404040:s=64x64,format=rgb24 -frames:v 1");
    // Each setting finds its slot by num, and these match the numbers in the scene below. Slot 0
    // keeps its defaults and shows the film of the track.
    std::vector<EESlotSetting> slots(6);
    for (int i = 0; i < 6; ++i) slots[i].num = i;
    slots[1].setColor({0, 1, 0, 1});
    // Slot 1 is seen only from 1 s to 2 s, so it is green in the middle one of the three frames.
    slots[1].setTime(1000000, 2000000);
    for (const int i : {2, 3, 4}) slots[i].setMaterialString(turns);
    // Slots 2, 3 and 4 share a film of 2 s in an effect of 3 s. At 2.5 s slot 2 holds its last
    // picture, green, while slot 3 has started over and is red. Slot 4 begins 1 s into the film,
    // so it is green from the start.
    slots[3].loop = true;
    slots[4].layerIn = 1000000;
    slots[5].setMaterialString(stacked);
    slots[5].layoutmode = "tbamp4";
    slots[5].premultied = true;

    const auto frames = exportFrames("slots.mp4", [&](OrielTimeline& timeline) {
        const auto track = timeline.appendVideoTrack();
        for (int i = 0; i < 3; ++i) track->appendClip(fixture("blue.mp4"), 0, 1000000);
        const auto effect = timeline.getVideoEffectMgr()->addEngineEffect(0, 3);
        effect->setEng23VideoFxFile(
            writeSlotScene(temporaryFile("slots.videofx"), {0, 1, 2, 3, 4, 5}));
        // The effect has to last as long as the three clips together, or the frame at 2.5 s would
        // not show its slots.
        effect->setJsonDuration(3000000);
        effect->setEng3Slots(slots);
    });
    ASSERT_EQ(frames.size(), 90U);
    for (const auto& [number, expected] :
         {std::pair{15, "b?rrgw"}, {45, "bggggw"}, {75, "b?grgw"}}) {
        std::string seen;
        for (int i = 0; i < 6; ++i) seen += colorAt(*frames[size_t(number)], (i + 0.5) / 6, 0.5);
        EXPECT_EQ(seen, expected) << number;
    }
}

// Each cover would fill the frame with red; the tracked region is the upper left quarter.
TEST(Templates, CoverWhatAMosaicTracks) {
    const std::string region = temporaryFile("quarter.mesh");
    {
        // The block ends the writer, and with it the writing, before the mosaic reads the file.
        mesh::FrameMeshWriter writer(region);
        writer.writeHeader(false, false, 320, 180);
        for (const int ms : {0, 100, 200}) {
            // The rect holds left, right, top and bottom, and the mesh is the same quarter as a
            // polygon. The frames at 0, 100 and 200 ms span the whole clip of 0.2 s.
            writer.writeFrame({.time = ms,
                               .rect = {0, 160, 0, 90},
                               .meshes = {{false, {{0, 0}, {160, 0}, {160, 90}, {0, 90}}}}});
        }
    }
    const std::string scene = writeSlotScene(temporaryFile("cover.videofx"), {222});
    // One way to make a red cover for each generation, at the index generation - 1. All of them
    // are larger than the region or fill the frame, so only the tracking can keep the rest blue.
    const std::function<void(UxEngineSticker&)> generations[] = {
        [](auto& cover) {
            cover.setEng1EffectDir(writeTheme("cover", "<material shader='color' color='1,0,0,1'/>",
                                              object(0, "scale='4,4,1'")));
        },
        [&](auto& cover) {
            cover.setEng23VideoFxFile(scene);
            cover.setEng2Webp(
                makeMedia("red.webp",
                          "-f lavfi -i color=red:s=64x64:r=10:d=0.4,noise=alls=9:allf=t -c:v "
                          "libwebp_anim"),
                true);
        },
        [&](auto& cover) {
            EESlotSetting red;
            red.num = 222;
            red.setColor({1, 0, 0, 1});
            cover.setEng23VideoFxFile(scene);
            cover.setEng3Slots({red});
        },
    };
    for (const int generation : {1, 2, 3}) {
        const auto frames = exportFrames("mosaic.mp4", [&](OrielTimeline& timeline) {
            const auto clip =
                timeline.appendVideoTrack()->appendClip(fixture("blue.mp4"), 0, 200000);
            const auto mosaic = clip->getVideoPreNormEffectMgr()->addAdvanceMosaicEffect(0);
            mosaic->setMeshConfig(region, false);
            // There are three generations; a fourth gives null.
            EXPECT_FALSE(mosaic->createEngineMosAic(4));
            const auto cover = mosaic->createEngineMosAic(generation);
            ASSERT_TRUE(cover);
            EXPECT_EQ(cover->getEngineType(), generation);
            generations[generation - 1](*cover);
        });
        ASSERT_EQ(frames.size(), 6U);
        for (const auto& frame : frames) {
            // One sample in each quarter, close to the middle, so a cover that reached only a
            // little too far would be noticed. Only the first may be red.
            const std::string seen{colorAt(*frame, 0.4, 0.25), colorAt(*frame, 0.6, 0.25),
                                   colorAt(*frame, 0.4, 0.75), colorAt(*frame, 0.6, 0.75)};
            EXPECT_EQ(seen, "rbbb") << generation;
        }
    }
}
