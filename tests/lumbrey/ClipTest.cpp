/*
 * Checks that a clip's settings reach the film and survive copying, archiving and trimming.
 * Helpers write small pictures, filters and packages to temporary files; make() creates a clip of
 * a given kind, insert() gives it its engine object and remove() takes that out again. The main
 * test runs a table of changes over the kinds they apply to, renders the film with look() and
 * compares the bytes with those of a copy. A copy is filled before it has an engine object, so
 * syncData() follows insert() there. The other tests cover single rules: file lookup, speed
 * curves, camera moves, meshes and coordinates.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <map>

#include "lumbrey/clip/JqPlayerClip.h"
#include "lumbrey/records/Fields.h"
#include "platform/Device.h"
#include "tests/lumbrey/Film.h"
#include "tests/support/Fixtures.h"
#include "tests/support/SlotTemplate.h"
#include "tests/support/TemporaryFile.h"

namespace {

using Kind = JqMediaType;
using Clip = std::shared_ptr<JqPlayerClip>;

// A photo with every brightness from left to right and more red towards its bottom.
std::string photo() {
    // Written once per run; later calls return the same path.
    static const std::string path = [] {
        platform::Image image{60, 48, {}};
        // Red is 4x, at most 236; green and blue lose 3 per row, and max() stops them at 0. At x =
        // 10, y = 47 the pixel is 40, 0, 0, where -101 would otherwise wrap around to 155.
        for (int y = 0; y < image.height; ++y)
            for (int x = 0; x < image.width; ++x)
                for (const int part : {4 * x, 4 * x - 3 * y, 4 * x - 3 * y, 255})
                    image.rgba.push_back(uint8_t(std::max(part, 0)));
        const std::string file = temporaryFile("photo.png");
        platform::writePng(file, image);
        return file;
    }();
    return path;
}

// A package whose only picture covers its whole place: a text, or a colour.
std::string package(const std::string& name, const std::string& material) {
    const std::string folder = temporaryFile(name);
    std::filesystem::create_directories(folder);
    // The temporary stream is closed at the end of the statement, so the file is complete before a
    // clip reads it.
    std::ofstream(folder + "/data.xml")
        << "<root><meshes><mesh/></meshes><materials><material " << material << R"(/></materials>
        <scene duration="4"><screens><screen><object material_id="0" mesh_id="0">
        <transform scale="2,2,1"/></object></screen></screens></scene></root>)";
    // Both descriptions hold the same values, so it makes no difference here which of them a kind
    // of clip reads.
    for (const char* description : {"/config.json", "/sound.json"})
        std::ofstream(folder + description)
            << R"({"duration": 4000, "scale": 0.5, "width": 2, "height": 1})";
    return folder;
}

// As the session does it with packages of the first generation.
template <class Sticker, class Description>
void describe(Sticker& sticker, const JqPlayerClip& clip, const Description& description) {
    // Goes by the names of the setters and fields, so it serves the effect and the subtitle alike.
    // The duration is multiplied by 1000 on its way to the sticker.
    sticker.setEng1EffectDir(clip.clipFilePath());
    sticker.setJsonDuration(description.duration * 1000);
    sticker.setJsonAspect({description.width, description.height});
    sticker.setJsonScale(description.scale);
    sticker.setEng1LocalFx(true);
}

// Writes a filter that turns a colour part v into 1 - v, so 0.2 becomes 0.8, and makes the result
// opaque.
std::string negative() {
    const std::string path = temporaryFile("negative.KzFilter");
    std::ofstream(path) << R"(KzFilter Version 1 Filter Negative { Pass {
        Vertex {
            varying vec2 uv;
            void main() { uv = texcoord0; gl_Position = vec4(position, 1.0); }
        }
        Fragment {
            varying vec2 uv;
            uniform sampler2D _MainTex;
            void main() { gl_FragColor = vec4(1.0 - texture2D(_MainTex, uv).rgb, 1.0); }
        } } })";
    return path;
}

// The picture twice, side by side, as a template of the second or third generation shows it.
std::string twice(int generation) {
    const std::string folder = temporaryFile("twice" + std::to_string(generation));
    std::filesystem::create_directories(folder + (generation == 2 ? "/sharedimages" : "/effect"));
    // The generations differ here in the folder beside the scene and in the slot number that the
    // scene draws; config.json names slot 1 for both.
    const int slot = generation == 2 ? 1000 : 1;
    writeSlotScene(folder + "/1.videofx", {slot, slot});
    writeFile(folder + "/config.json",
              R"({"path": "1.videofx", "duration": 1000, "slotList": [{"slotNum": 1}]})");
    return folder;
}

// Gives the clip its object of the engine.
void insert(Film& film, const Clip& clip) {
    // mediaType decides which pointer is filled, and remove() looks at the same ones. Pictures,
    // videos, music and stickers are opened from the clip's file path, so that has to be set
    // before.
    const auto stickers = film.timeline->getVideoStickerMgr();
    switch (clip->mediaType) {
        case Kind::kImage:
        case Kind::kVideo:
            // The 0 puts the clip at the start of the main track, ahead of what is there already,
            // so the film's first picture shows it.
            clip->setVideoClip(film.main->insertClip(clip->clipFilePath(), 0));
            // A copy brings its own length. Setting 2 here would overwrite the 1.5 of the "length"
            // change before syncData() could pass it on.
            if (clip->mediaType == Kind::kImage && !clip->isCopy) clip->setMinDuration(2);
            break;
        case Kind::kMusic:
            clip->musicClip = film.music->appendClip(clip->clipFilePath());
            break;
        case Kind::kPipImage:
            clip->setOverlayVideoClip(film.pictures->appendClip(clip->clipFilePath()));
            clip->normEffect->setVideoCanvasHeightRatio(1);
            break;
        case Kind::kSticker:
            clip->stickerClip = stickers->addVideoClipSticker(8);
            clip->stickerClip->setFilePath(clip->clipFilePath());
            clip->stickerClip->setVideoCanvasHeightRatio(1);
            break;
        case Kind::kSubtitle:
            clip->subtitleClip = stickers->addSubtitleSticker(13);
            break;
        case Kind::kDynSubtitle:
            clip->dynSubtitleClip = stickers->addDynSubtitleSticker(11);
            break;
        case Kind::kFxSubtitle:
            // The package is read first, as the lines below use the clip's themeEngineType and
            // subtitleData.
            clip->initFXJsonWithFolderPath(
                package("text", R"(shader="texture" texture_id="-100" color="1,1,1,1")"));
            clip->engineSubtitleClip =
                stickers->addEngineSubtitleSticker(12, clip->themeEngineType);
            describe(*clip->engineSubtitleClip, *clip, *clip->subtitleData);
            clip->engineSubtitleClip->setEng1TextFixAspect(2);
            break;
        case Kind::kFx:
            clip->initFXJsonWithFolderPath(package("fx", R"(shader="color" color="0,0,1,0.5")"));
            clip->fxClip = stickers->addEngineSticker(9, clip->themeEngineType);
            describe(*clip->fxClip, *clip, *clip->fxLocalData);
            break;
        case Kind::kMosaic:
            clip->mosaicClip = film.timeline->getVideoEffectMgr()->addWaterMarkRemoveEffect(16);
            break;
        default:
            // FAIL() needs a function that returns void, and it leaves just this one: the caller
            // goes on with a clip that has no engine object.
            FAIL();
    }
}

// Tests the pointers one by one, since a kind fills just its own. The main test shares one film
// between its cases, so a piece left behind would show in the pictures that follow.
void remove(Film& film, const Clip& clip) {
    if (clip->videoClip()) clip->videoClip()->removeFromParent();
    if (clip->overlayVideoClip()) clip->overlayVideoClip()->removeFromParent();
    if (clip->musicClip) clip->musicClip->removeFromParent();
    if (clip->stickerClip) clip->stickerClip->removeFromParent();
    if (clip->engineSubtitleClip) clip->engineSubtitleClip->removeFromParent();
    if (clip->fxClip) clip->fxClip->removeFromParent();
    if (clip->subtitleClip) clip->subtitleClip->removeFromParent();
    if (clip->dynSubtitleClip) clip->dynSubtitleClip->removeFromParent();
    if (clip->mosaicClip) clip->mosaicClip->removeFromParent();
}

// Gives the clip its engine object before the remaining settings, so that these act on something
// in the film. Video and music use red.mp4, cut to 0.2 to 1 s and without a loop; the other kinds
// use the photo.
Clip make(Film& film, int kind) {
    const auto clip = JqPlayerClip::create();
    clip->mediaType = kind;
    const bool isHeard = kind == Kind::kVideo || kind == Kind::kMusic;
    clip->setClipFilePath(isHeard ? fixture("red.mp4") : photo());
    insert(film, clip);
    if (isHeard) {
        clip->setClipTrimin(0.2);
        clip->setClipTrimout(1);
        clip->setAudioLoop(false);
    }
    // Images of the main track, videos and music are done here. The rest get a time, from 0 to 2,
    // and a place on the canvas; the text settings are made even for kinds that show no text.
    if (isHeard || kind == Kind::kImage) return clip;
    clip->setClipInTrackIn(0);
    clip->setClipInTrackOut(2);
    clip->setClipText("Words\nand more");
    clip->setClipPositionToZero({0.5, 0.5});
    clip->setClipSizeToZero({0.4, 0.4});
    clip->setMotion_speed(0.5);
    clip->setMotion_loop(1);
    clip->setTextFontSize(10);
    clip->setTextColor(lumbrey::Color{1, 1, 1, 1});
    return clip;
}

// One key frame that alters scale, position, angle, opacity and contrast together. Its filter
// value is left alone, so the "changing look" row sets it itself.
std::shared_ptr<JqKeyFrameModel> keyFrame() {
    const auto frame = std::make_shared<JqKeyFrameModel>();
    frame->keyFrame_ClipScale = 0.3;
    frame->keyFrame_ClipPosition = {0.2, 0.3};
    frame->keyFrame_ClipRotate = 30;
    frame->keyFrame_opacity = 0.7;
    frame->keyFrame_contrastAdjustVal = 0.3;
    return frame;
}

// For a curve, place is a share of the excerpt that plays: 0 is its start, 1 its end.
std::shared_ptr<JqSpeedModel> speed(double place, double factor) {
    const auto point = std::make_shared<JqSpeedModel>();
    point->currentTime = point->percentTime = place;
    point->speedValue = factor;
    return point;
}

// A row of the table below. make is applied to a fresh clip of each listed kind and has to alter
// the film for all of them, so a kind that a change doesn't affect must not be listed.
struct Change {
    const char* name;
    std::vector<int> kinds;
    std::function<void(JqPlayerClip&)> make;
    bool takesTime = false;  // the first picture doesn't tell
};

const std::vector<int> kPictures = {Kind::kImage, Kind::kPipImage};
const std::vector<int> kMoved = {Kind::kImage, Kind::kPipImage, Kind::kSticker, Kind::kSubtitle};
const std::vector<int> kPlaced = {Kind::kImage, Kind::kPipImage, Kind::kSticker, Kind::kSubtitle,
                                  Kind::kFxSubtitle};
const std::vector<int> kText = {Kind::kSubtitle, Kind::kFxSubtitle};
const std::vector<int> kSounds = {Kind::kVideo, Kind::kMusic};
// Has to be installed at this path on the machine that runs the tests.
const char* const kFont = "/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf";

// Rows run from top to bottom, and one may rely on an earlier one, as "bold text" does on the font
// that "text" loads. When the clip gets a new field with a setter, a row here has to give it
// another value, or CopiesLookLikeTheOriginal reports the field.
const Change kChanges[] = {
    {"place", kPlaced,
     [](auto& c) {
         c.setClipPositionToZero({0.3, 0.2});
         c.setClipSizeToZero({0.3, 0.6});
         c.setClipRotate(30);
         c.setClipAlpha(0.5);
     }},
    {"place",
     {Kind::kMosaic, Kind::kFx},
     [](auto& c) {
         c.setClipPositionToZero({0.3, 0.2});
         c.setClipSizeToZero({0.3, 0.6});
     }},
    {"scale", kPlaced, [](auto& c) { c.setClipScale(0.7); }},
    {"crop", kPictures,
     [](auto& c) {
         c.setClipFlipType(2);
         c.setInClipRect({0.1, 0.2, 0.3, 0.4});
         c.setInClipRotate(20);
     }},
    {"other file", {Kind::kImage}, [](auto& c) { c.setClipFilePath(fixture("still.png")); }},
    {"length", {Kind::kImage}, [](auto& c) { c.setMinDuration(1.5); }, true},
    {"color behind",
     {Kind::kImage},
     [](auto& c) {
         c.setBkColor(lumbrey::Color{1, 0, 0, 1});
     }},
    {"picture behind", {Kind::kImage}, [](auto& c) { c.setBKImageFilePath(fixture("still.png")); }},
    {"blurred picture behind",
     {Kind::kImage},
     [](auto& c) {
         c.setBKImageFilePath(fixture("still.png"));
         c.setBKImageBlurValue(3);
     }},
    {"itself behind", {Kind::kImage}, [](auto& c) { c.setBKBlurValue(2); }},
    {"blend mode", {Kind::kPipImage}, [](auto& c) { c.setOverlayBlendType(3); }},
    {"mask", kPictures,
     [](auto& c) {
         c.setOverlayMaskType(3);
         c.setOverlayMaskShowType(0);
         c.setOverlayMaskCenter({0.4, 0.4});
         c.setOverlayMaskRectSize({0.5, 0.3});
         c.setOverlayMaskGradient(0.2);
         c.setOverlayMaskRotation(0.5);
     }},
    {"inside a mask", kPictures,
     [](auto& c) {
         c.setOverlayMaskType(1);
         c.setOverlayMaskShowType(1);
         c.setOverlayMaskCenter({0.5, 0.5});
         c.setOverlayMaskRectSize({1, 1});
     }},
    {"matte", {Kind::kVideo}, [](auto& c) { c.mattingVideoWithPath(fixture("bars.mp4"), 0, 20); }},
    {"colors", kPictures,
     [](auto& c) {
         c.setContrast(0.1);
         c.setLuminance(0.1);
         c.setSaturation(0.3);
         c.setSharpness(0.8);
         c.setHue(0.3);
         c.setTemperature(0.1);
         c.setHighlight(0.3);
         c.setShadows(0.3);
         c.setVignette(0.3);
     }},
    {"look", {Kind::kImage}, [](auto& c) { c.addClipFilterWithName("sepia"); }},
    {"look from a file",
     {Kind::kImage},
     [](auto& c) {
         c.addClipFilterWithName(negative());
         c.setFilterPower(0.8);
     }},
    {"look of a scene", {Kind::kImage}, [](auto& c) { c.addClipFilterWithName(twice(2)); }},
    {"look of a template", {Kind::kImage}, [](auto& c) { c.addClipFilterWithName(twice(3)); }},
    {"changing look",
     {Kind::kImage},
     [](auto& c) {
         const auto frame = keyFrame();
         frame->keyFrame_filterValue = 0.3;
         c.setKeyFrameArray({frame});
         c.addClipFilterWithName(negative());
     }},
    {"key frame", kMoved, [](auto& c) { c.setKeyFrameArray({keyFrame()}); }},
    {"camera move", {Kind::kImage}, [](auto& c) { c.setPhotoClipAnimation(2); }},
    {"from A to B",
     {Kind::kImage},
     [](auto& c) {
         c.hasAtoB = true;
         c.clipAPositionToZero = {0.1, 0.1};
         c.clipAScale = 0.5;
         c.setAtoBAnimation();
     }},
    {"animation",
     {Kind::kSticker, Kind::kSubtitle},
     [](auto& c) { c.setStickerAnimationType(1, 3, 1); }},
    {"text", kText,
     [](auto& c) {
         c.setClipText("Other\nand longer words");
         c.setTextFontFilePath(kFont);
         c.setTextFontSize(40);
         c.setTextColor(lumbrey::Color{1, 0, 0, 1});
         c.setTextAliginType(3);
         c.setTextKern(9);
         c.setTextItalic(true);
         c.setTextShadow(true);
     }},
    {"bold text", kText,
     [](auto& c) {
         c.setTextFont("DejaVuSansMono");  // known since the last text
         c.setTextBold(true);
         c.setTextGradientColors({{1, 0, 0, 1}, {0, 1, 0, 1}});
         c.setTextStrokeWidth(4);
         c.setTextStrokeColor(lumbrey::Color{0, 0, 1, 1});
     }},
    {"font by name after one from a file", kText,
     [](auto& c) {
         // A file and a name are both given, and the copy must settle on the same font as the
         // original.
         c.setTextFontFilePath(kFont);
         c.setTextFont("DejaVuSerif");
     }},
    {"more lines",
     {Kind::kSubtitle},
     [](auto& c) {
         // make() gave the clip two lines. The text grows to three after the key frame is set, so
         // the frame was set for a shorter text than the one shown.
         c.setKeyFrameArray({keyFrame()});
         c.setClipText("Now\nthere are\nthree");
     }},
    {"wrapped text", kText,
     [](auto& c) {
         c.setClipText("A long text that never fits into one line");
         // Half as wide as the 0.4 that make() sets, so the long line has to wrap.
         c.setClipSizeToZero({0.2, 0.2});
         c.setAutoWarp(true);
     }},
    {"crossing text",
     {Kind::kDynSubtitle},
     [](auto& c) {
         c.setMotion_director(2);
         c.setMotion_speed(3);
         c.setMotion_loop(0);
     }},
    {"other part", kSounds, [](auto& c) { c.setClipTrimin(0.4); }},
    {"volume and speed", kSounds,
     [](auto& c) {
         c.setVolume(0.3);
         c.setSpeed(2);
     }},
    {"mute", kSounds, [](auto& c) { c.setAudioSwtich(false); }},
    {"sound elsewhere", {Kind::kVideo}, [](auto& c) { c.setIsSeperationToMusic(true); }},
    {"fades",
     {Kind::kMusic},
     [](auto& c) {
         c.setAudioFadein(true);
         c.setAudioFadeout(true);
         c.setClipInTrackIn(0.1);
         c.setClipInTrackOut(0.9);
     }},
    {"fades that are off",
     {Kind::kMusic},
     [](auto& c) {
         // Fades that are off leave nothing to hear, so the volume is what makes this row differ
         // from the unchanged clip. A copy that switched the fades on again would then differ from
         // the original.
         c.setVolume(0.3);
         c.setAudioFadein(true);
         c.setAudioFadeInOutFlag(false);
     }},
    {"loop",
     {Kind::kMusic},
     [](auto& c) {
         // The excerpt runs from 0.2 to 0.4, just 0.2 s, while its place in the track reaches to
         // 0.9, so it has to repeat.
         c.setClipTrimout(0.4);
         c.setAudioLoop(true);
         c.setClipInTrackOut(0.9);
     }},
    {"other voice",
     {Kind::kVideo},
     [](auto& c) {
         c.setPitch(5);
         c.setTempo(10);
         c.setRate(10);
         c.setSpeed(1.5);
     }},
    {"steps of speed",
     {Kind::kVideo},
     [](auto& c) {
         c.setMediaSpeedArray({speed(0, 1), speed(0.5, 2), speed(1, 2)});
     }},
    {"curve of speed",
     {Kind::kVideo},
     [](auto& c) {
         c.setMediaCurveSpeedArray({{speed(0, 1), speed(0.5, 3), speed(1, 1)}});
     }},
    {"curve that was drawn over nothing",
     {Kind::kVideo},
     [](auto& c) {
         // In and out meet while the curve is set, so it spans an excerpt of no length; only then
         // does the excerpt get its length back. The copy has to end up with the same curve.
         c.setClipTrimin(c.clipTrimout());
         c.setMediaCurveSpeedArray({{speed(0, 1), speed(1, 3)}});
         c.setClipTrimin(0.2);
     }},
};

// The film's first picture; the whole film where a picture doesn't tell.
std::string look(Film& film, int kind, bool takesTime = false) {
    // Video, music and crossing text are written as a movie, and other kinds when the change says
    // that it takes time.
    const bool isStill =
        !takesTime && kind != Kind::kVideo && kind != Kind::kMusic && kind != Kind::kDynSubtitle;
    const std::string path = temporaryFile(isStill ? "look.jpg" : "look.mp4");
    // The bytes are compared whole, so writing the same film twice has to give the same file.
    film.write(path);
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Those that are set through the engine, by their names.
std::map<std::string, Json::Value> valuesOf(const JqPlayerClip& clip) {
    std::map<std::string, Json::Value> values;
    // Fields without a setter are left out, so they neither count as changed nor get reported as
    // untouched.
    for (const lumbrey::Field& field : clip.fields()) {
        lumbrey::ObjectWriter writer;
        if (field.hasSetter) values[field.name] = field.encode(clip, writer);
    }
    return values;
}

// Whatever the user changes is seen, and a copy looks the same once it is in the film, also from a
// draft: this finds every value that syncData forgets, and every one that no change here touches.
TEST(Clip, CopiesLookLikeTheOriginal) {
    // Starts with the settable fields and loses those that some change alters; what is left at the
    // end is a failure.
    std::map<std::string, Json::Value> untried = valuesOf(*JqPlayerClip::create());
    const auto film = Film::create();
    // Gives the main track one second of something to show while the clip under test lies on
    // another track.
    film->main->appendClip(fixture("still.png"))->setTrackDuration(1'000'000);
    // Looks of unchanged clips, by kind and by whether the change takes time, since a still can't
    // be compared with a movie.
    std::map<std::pair<int, bool>, std::string> looks;
    for (const Change& change : kChanges) {
        for (const int kind : change.kinds) {
            SCOPED_TRACE(std::string(change.name) + " of kind " + std::to_string(kind));
            std::string& untouched = looks[{kind, change.takesTime}];
            const auto see = [&] { return look(*film, kind, change.takesTime); };
            // An empty string means that this look hasn't been rendered yet. The clip used for it
            // is taken out again, so the changed one below starts from the same film.
            if (untouched.empty()) {
                const Clip clip = make(*film, kind);
                untouched = see();
                remove(*film, clip);
            }
            const Clip clip = make(*film, kind);
            // Read after make(), so the values that make() itself sets don't count as touched.
            const auto before = valuesOf(*clip);
            change.make(*clip);
            for (const auto& [name, value] : valuesOf(*clip))
                if (value != before.at(name)) untried.erase(name);
            // Has to be rendered now, while the original is still in the film.
            const std::string changed = see();
            const Clip copy = JqPlayerClip::create();
            // Goes through copy() and then through an archive into a blank clip, so a value lost
            // in either step shows.
            lumbrey::unarchive(lumbrey::archive(*clip->copy()), *copy);
            copy->needUpdateData = true;
            // The original leaves before the copy comes in, or the picture would show both.
            // insert() precedes syncData(), which needs the engine object to hand the values to.
            remove(*film, clip);
            insert(*film, copy);
            copy->syncData();
            const std::string copied = see();
            remove(*film, copy);
            // syncData() has to end the state of being a copy.
            EXPECT_FALSE(copy->isCopy);
            // EXPECT_NE and EXPECT_EQ would print whole files on a failure. This check gives the
            // next one its meaning: if the change weren't visible, a copy that lost it would look
            // right too.
            EXPECT_TRUE(changed != untouched);
            EXPECT_TRUE(copied == changed);
        }
    }
    untried.erase("isCopy");      // as which all comes out of a draft
    untried.erase("voiceShift");  // is heard in a session only
    // Adds a failure per field and goes on, so one run names all that are left.
    for (const auto& [name, value] : untried) ADD_FAILURE() << "no change touches " << name;
}

// Drafts outlive the place of the app's folder, and files lie elsewhere, too.
TEST(Clip, FindsItsFile) {
    const std::string documents = temporaryFile("app/Documents");
    const std::string elsewhere = temporaryFile("take #2.mp4");
    const std::string ofTheSameName = temporaryFile("stick/Documents/films/red.mp4");
    for (const std::string& path : {documents + "/films/red.mp4", elsewhere, ofTheSameName}) {
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        std::filesystem::copy_file(fixture("red.mp4"), path,
                                   std::filesystem::copy_options::overwrite_existing);
    }
    std::string& folder = platform::Device::current().documents;
    // The folder is shared by the whole process and is put back below. Until then there are just
    // EXPECT checks, which don't leave the test when they fail.
    const std::string before = std::exchange(folder, documents);

    // A file that exists as given is kept: take #2.mp4, whose # belongs to its name, and the film
    // on the stick, though the app's folder has one of the same name. Otherwise the part after the
    // last /Documents moves under the present folder, whether or not a file is there, and an
    // ending such as #5 is carried along. Paths without that folder and library addresses stay as
    // they are.
    const std::pair<std::string, std::string> paths[] = {
        {"/old/Documents/app/Documents/films/red.mp4", documents + "/films/red.mp4"},
        {"/old/Documents/films/red.mp4#5", documents + "/films/red.mp4#5"},
        {"/old/Documents/gone.mp4", documents + "/gone.mp4"},
        {"/elsewhere/gone.mp4", "/elsewhere/gone.mp4"},
        {"ipod-library://item/song.m4a", "ipod-library://item/song.m4a"},
        {elsewhere, elsewhere},
        {ofTheSameName, ofTheSameName}};
    for (const auto& [given, found] : paths) {
        const auto clip = JqPlayerClip::create();
        clip->mediaType = Kind::kVideo;
        clip->setClipFilePath(given);
        EXPECT_EQ(clip->clipFilePath(), found);
        // A clip without a readable file keeps its path and has an empty size.
        const bool isThere = given.find("gone") == given.npos && given.find("ipod") == given.npos;
        EXPECT_EQ(clip->getMediaClipSize(), (isThere ? lumbrey::Size{320, 180} : lumbrey::Size()))
            << given;
    }
    folder = before;

    const auto lying = JqPlayerClip::create();
    lying->mediaType = Kind::kVideo;
    lying->setClipFilePath(fixture("rotated.mp4"));
    // The size is that of the film as it is seen, taller than wide. 240 / 320 is exactly 0.75 in
    // binary, so EXPECT_EQ will do for the aspect.
    EXPECT_EQ(lying->getMediaClipSize(), (lumbrey::Size{240, 320}));
    EXPECT_EQ(lying->clipAspect, 0.75);
    EXPECT_TRUE(lying->currentMediaClipNeedReplaceWH());

    // The photo's note says how it was held: to one side, or to the other.
    std::string photo(std::istreambuf_iterator(std::ifstream(fixture("photo.jpg")).rdbuf()), {});
    for (const char way : {6, 8}) {
        // The index fits this one photo; another file could keep the note elsewhere. Both values
        // turn the picture a quarter, so the size is 3000 by 4000 each time.
        photo[31] = way;
        const auto upright = JqPlayerClip::create();
        upright->setClipFilePath(writeFile(temporaryFile("held.jpg"), photo));
        EXPECT_EQ(upright->getMediaClipSize(), (lumbrey::Size{3000, 4000})) << int(way);
    }
}

TEST(Clip, KeepsItsCurveWhenItIsTrimmed) {
    const auto film = Film::create();
    const Clip clip = make(*film, Kind::kVideo);  // plays 0.2 to 1 s
    // Over 0.2 to 1 s these points lie at 0.2, 0.6 and 1.0 s of the file.
    clip->setMediaCurveSpeedArray({{speed(0, 1), speed(0.5, 3), speed(1, 1)}});
    const std::string curve = clip->videoClip()->getVariantSpeed();
    // Must not reach the curve that the clip holds: the copy below still has to give the engine
    // the earlier string.
    clip->mediaCurveSpeedArray()->front()->speedValue = 9;  // the caller's own
    clip->setClipTrimin(0.4);
    clip->setClipTrimout(0.8);
    const auto points = *clip->mediaCurveSpeedArray();
    // The points keep their moments in the file while their shares are reckoned anew over 0.4 to
    // 0.8 s: (0.2 - 0.4) / 0.4 = -0.5, (0.6 - 0.4) / 0.4 = 0.5 and (1.0 - 0.4) / 0.4 = 1.5. Shares
    // below 0 or above 1 are therefore valid.
    EXPECT_NEAR(points[0]->percentTime, -0.5, 1e-9);
    EXPECT_NEAR(points[1]->percentTime, 0.5, 1e-9);
    EXPECT_NEAR(points[2]->percentTime, 1.5, 1e-9);

    const Clip copy = clip->copy();
    insert(*film, copy);
    copy->needUpdateData = true;
    copy->syncData();
    // Trimming changed the shares but not the moments, so the engine gets the same curve as
    // before.
    EXPECT_EQ(copy->videoClip()->getVariantSpeed(), curve);

    // In and out are both 0.8 now, and a share of an excerpt without length can't be turned into a
    // moment and back. The curve set here has to stay the same through a later trim, syncData()
    // and a copy.
    clip->setClipTrimin(0.8);
    clip->setMediaCurveSpeedArray({{speed(0, 1), speed(1, 3)}});
    const std::string overNothing = clip->videoClip()->getVariantSpeed();
    clip->setClipTrimin(0.4);
    clip->syncData();
    EXPECT_EQ(clip->videoClip()->getVariantSpeed(), overNothing);
    const Clip second = clip->copy();
    insert(*film, second);
    second->syncData();
    EXPECT_EQ(second->videoClip()->getVariantSpeed(), overNothing);
}

TEST(Clip, EndsACameraMove) {
    const auto film = Film::create();
    const Clip clip = make(*film, Kind::kImage);
    // Rendered before there is a move, to compare with at the end.
    const std::string still = look(*film, Kind::kImage);
    clip->setPhotoClipAnimation(2);
    // make() gave the image 2 seconds, so the move's last key frame has to go from 2'000'000 to
    // 4'000'000. If the old one stayed, the second check below would find 2'000'000 instead of 0.
    clip->setMinDuration(4);
    // As the results below show, this gives the time of the last position key frame at or before
    // the given one, in microseconds, while the clip's own length is in seconds.
    const auto frameUpTo = [&](int64_t time) {
        return clip->normEffect->findKeyframeTime("position", time, 0);
    };
    EXPECT_EQ(frameUpTo(10'000'000), 4'000'000);
    EXPECT_EQ(frameUpTo(3'999'999), 0);  // none where it ended before
    clip->setPhotoClipAnimation(0);
    // The clip is still 4 seconds long, but its length doesn't show in the first picture, so just
    // a leftover of the move could make a difference.
    EXPECT_EQ(look(*film, Kind::kImage), still);
}

TEST(Clip, CoversWhatAMeshFollows) {
    const auto film = Film::create();
    const Clip clip = make(*film, Kind::kVideo);
    clip->setClipTrimin(0);
    // Taken before the mosaic exists, for the comparison in the last line.
    const auto before = film->picture();
    const Clip mosaic = clip->addAiMosaicItemWithMeshFile(mesh(), "", 0, 1);
    EXPECT_EQ(clip->aiMosaicArray, std::vector<Clip>{mosaic});
    EXPECT_EQ(mosaic->getAiMosaicPosition(0), (lumbrey::Rect{0.25, 0.25, 0.25, 0.5}));
    // The mosaic gets its own time in the track, and its duration is out minus in, 1 - 0 = 1.
    mosaic->setClipInTrackIn(0);
    mosaic->setClipInTrackOut(1);
    EXPECT_EQ(mosaic->duration(), 1);
    EXPECT_TRUE(film->picture().rgba != before.rgba);
}

// A clip at half its size: an item over the canvas's middle half covers it whole.
TEST(Clip, FindsItsCornersInAnotherClip) {
    const auto film = Film::create();
    const Clip clip = make(*film, Kind::kVideo);
    clip->setClipScale(0.5);
    const auto item = JqPlayerClip::create();
    item->setClipPositionToZero({0.5, 0.5});
    item->setClipSizeToZero({0.5, 0.5});
    // The item reaches from 0.25 to 0.75 of the canvas, and so does the clip at half its size.
    // Seen from the clip, 0.25 becomes (0.25 - 0.25) / 0.5 = 0 and 0.75 becomes (0.75 - 0.25) /
    // 0.5 = 1. The corners go around from {0, 0} by way of {1, 0}, and callers may count on that
    // order.
    const auto corners = item->getFxCGRectScreenToVideo(*clip, 16.0 / 9);
    const lumbrey::Point expected[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    // Leaves the test if there aren't four corners, since the loop reads them by index.
    ASSERT_EQ(corners.size(), 4u);
    for (size_t i = 0; i < 4; ++i) {
        EXPECT_NEAR(corners[i].x, expected[i].x, 1e-4);
        EXPECT_NEAR(corners[i].y, expected[i].y, 1e-4);
    }
}

}  // namespace
