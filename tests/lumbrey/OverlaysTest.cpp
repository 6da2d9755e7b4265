#include "tests/lumbrey/Packages.h"
#include "tests/lumbrey/Pictures.h"
#include "tests/lumbrey/Session.h"
#include "tests/support/SlotTemplate.h"

using Kind = JqMediaType;
using Clip = JqFilm::Clip;

namespace {

std::string white() {
    return JqPlayerManager::createImgWithColor({1, 1, 1, 1}, {0, 0, 16, 9}, temporaryFile(""));
}

struct Overlay {
    const char* name;
    std::function<Clip(JqPlayerManager&)> add;
    JqFilm::Clips JqFilm::*list;
};

const Overlay kOverlays[] = {
    {"film in the film",
     [](auto& film) { return film.addPIPWithFilePath(Session::media('g'), true); },
     &JqFilm::overlayVideoArray},
    {"photo in the film", [](auto& film) { return film.addPIPWithFilePath(white(), false); },
     &JqFilm::overlayVideoArray},
    {"sticker", [](auto& film) { return film.addStickerWithPath(white(), Kind::kSticker); },
     &JqFilm::stickerArray},
    {"drawing", [](auto& film) { return film.addStickerWithPath(white(), Kind::kDrawing); },
     &JqFilm::drawingStickerArray},
    {"app's watermark",
     [](auto& film) { return film.addStickerWithPath(white(), Kind::kWatermark); },
     &JqFilm::warterMarkArray},
    {"user's watermark",
     [](auto& film) { return film.addStickerWithPath(white(), Kind::kTextWatermark); },
     &JqFilm::customWarterMarkArray},
    {"text", [](auto& film) { return film.addSubTitleWithText("HHHH"); }, &JqFilm::subTitleArray},
    {"text template",
     [](auto& film) { return film.addFxSubtitleWithfxPath(textPackage(), "HHHH", 0); },
     &JqFilm::fxSubTitleArray},
    {"text as watermark",
     [](auto& film) {
         return film.addFxSubtitleWithfxPath(textPackage(), "HHHH", Kind::kTextWatermark);
     },
     &JqFilm::customWarterMarkArray},
    {"effect", [](auto& film) { return film.addFXClipWithFilePath(fxPackage()); },
     &JqFilm::fxArray},
    {"covering effect", [](auto& film) { return film.addMosicaClipWithFilePath(fxPackage()); },
     &JqFilm::mosaicArray},
};

void place(JqPlayerClip& clip, double x, double in, double out) {
    clip.setTextColor(lumbrey::Color{1, 1, 1, 1});
    clip.setClipSizeToZero({0.3, 0.3});
    clip.setClipPositionToZero({x, 0.5});
    clip.setClipInTrackIn(in);
    clip.setClipInTrackOut(out);
}

}  // namespace

// Added, moved, trimmed, copied and removed: the picture follows.
TEST(Overlays, AreSeenWhereAndWhenTheyAre) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    film.insertClipAtLast(Session::clip('r'));
    const auto plain = readFrames(session->exported());
    const auto seen = [&] {
        const auto frames = readFrames(session->exported());
        std::string places;
        for (const size_t frame : {2, 7, 12, 17})
            places += changes(plain.at(frame), frames.at(frame));
        return places;
    };
    for (const Overlay& overlay : kOverlays) {
        SCOPED_TRACE(overlay.name);
        const Clip item = overlay.add(film);
        ASSERT_EQ(film.*overlay.list, JqFilm::Clips{item});
        place(*item, 0.25, 0.5, 1.5);
        const Clip copy = item->copy();
        film.insertClipAtLast(copy);
        place(*copy, 0.75, 0, 1);
        EXPECT_EQ(seen(), "r lr l - ");
        film.removeClip(item);
        EXPECT_EQ(seen(), "r r - - ");
        if (copy->mediaType != Kind::kFx && copy->mediaType != Kind::kMosaic) {
            copy->setTextStrokeWidth(5);
            copy->setTextStrokeColor(lumbrey::Color{0, 1, 0, 1});
            copy->setTextShadow(true);
            copy->setClipAlpha(0);
            EXPECT_EQ(seen(), "- - - - ") << "transparent";
        }
        film.removeClip(copy);
        EXPECT_TRUE((film.*overlay.list).empty());
    }
    EXPECT_EQ(seen(), "- - - - ");
}

// A package says how large a mosaic is, and the user makes it larger or smaller than that.
TEST(Overlays, MosaicsMultiplyTheirPackagesSize) {
    const std::string first =
        writeTemplate(temporaryFile("half1"), color("1,1,1"), "scale='1,2,1'");  // 1 x 2 of 2 x 2
    const char* const place = R"({"duration": 1000, "width": 1, "height": 2, "scale": 0.5})";
    writeText(first + "/sound.json", place);
    const std::string second = temporaryFile("half2"), third = temporaryFile("half3");
    writeText(second + "/sound.json", place);
    writeText(third + "/config.json", R"({"path": "1.videofx", "duration": 3000, "fxType": 3,
        "compositeWidth": 160, "compositeHeight": 90, "frameScale": 0.5, "slotList": []})");
    SceneWriter scene(25);
    const auto shader = scene.addShader(
        "#version 300 es\n"
        "layout(location = 0) in vec3 position; uniform mat4 hlslcc_mtx4x4unity_ObjectToWorld;"
        "void main() { gl_Position = vec4(position, 1) * hlslcc_mtx4x4unity_ObjectToWorld; }",
        "#version 300 es\n"
        "precision mediump float; out vec4 color; void main() { color = vec4(1); }",
        {{"hlslcc_mtx4x4unity_ObjectToWorld", SceneWriter::Matrix4x4}});
    const auto square =
        scene.addMesh({{-1, -1, 0, 0, 0}, {1, -1, 0, 1, 0}, {1, 1, 0, 1, 1}, {-1, 1, 0, 0, 1}},
                      {0, 1, 2, 0, 2, 3});
    const Eigen::Matrix4f asItIs = Eigen::Matrix4f::Identity();
    scene.addFrame(SceneFrame().changeShader(shader, asItIs).drawMesh(square));
    for (const std::string& folder : {second, third}) scene.write(folder + "/1.videofx");

    // Parts of the canvas that are covered when it is lying, upright and square. The first package
    // keeps its sides, the second one those of the canvas.
    const struct {
        std::string package;
        lumbrey::Size covered[3];
    } cases[] = {
        {first, {{0.3, 0.7}, {0.3, 0.23}, {0.3, 0.4}}},
        {second, {{0.6, 0.4}, {0.6, 0.4}, {0.6, 0.4}}},
        {third, {{0.3, 0.2}, {0.3, 0.06}, {0.3, 0.11}}},
    };
    for (const auto& [package, covered] : cases) {
        SCOPED_TRACE(package);
        const auto session = Session::create();
        JqPlayerManager& film = *session->film;
        film.insertClipAtLast(Session::item(
            Kind::kImage,
            JqPlayerManager::createImgWithColor({1, 0, 0, 1}, {0, 0, 64, 64}, temporaryFile(""))));
        film.videoArray[0]->setClipScale(4);
        const Clip mosaic = film.addMosicaClipWithFilePath(package);
        mosaic->setClipSizeToZero({0.6, 0.4});
        const lumbrey::Size* expected = covered;
        for (const lumbrey::Size shape : {lumbrey::Size{160, 90}, {90, 160}, {100, 100}}) {
            film.setTimelineWindowSize(shape);
            const std::string frame = readFrames(session->exported())[5];
            int across = 0, down = 0;
            for (int x = 0; x < 160; ++x) across += colorAt(frame, x, 45) == 'w';
            for (int y = 0; y < 90; ++y) down += colorAt(frame, 80, y) == 'w';
            EXPECT_NEAR(across / 160.0, expected->width, 0.02) << shape.width;
            EXPECT_NEAR(down / 90.0, expected->height, 0.02) << shape.width;
            ++expected;
        }
    }
}

TEST(Overlays, SoundAndMoveForAsLongAsTheyAreSeen) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    for (int i = 0; i < 2; ++i) film.insertClipAtLast(Session::clip('r'));
    for (const int kind : {Kind::kFx, Kind::kMosaic}) {
        SCOPED_TRACE(kind);
        const Clip item = kind == Kind::kFx ? film.addFXClipWithFilePath(fxPackage())
                                            : film.addMosicaClipWithFilePath(fxPackage());
        item->setClipInTrackIn(1);
        item->setClipInTrackOut(2);
        const auto heard = [&](double time) {
            return Session::tone(Session::sound(session->exported()), time, 800);
        };
        EXPECT_LT(heard(0.5), 0.01);
        EXPECT_LT(heard(2.5), 0.01);
        const double loudness = heard(1.5);
        EXPECT_GT(loudness, 0.05);
        item->setVolume(0.5);
        EXPECT_NEAR(heard(1.5), loudness / 2, loudness / 20);
        film.removeClip(item);
    }
    const std::string blinking = makeMedia(
        "blink.gif",
        "-f lavfi -i color=white:s=40x40:r=10:d=0.5 -f lavfi -i color=lime:s=40x40:r=10:d=0.5 "
        "-filter_complex concat");
    for (const int kind : {Kind::kSticker, Kind::kDrawing}) {
        const Clip item = film.addStickerWithPath(blinking, kind);
        EXPECT_EQ(colorsAt(readFrames(session->exported()), 80, 45), "wgwgwgwg") << kind;
        film.removeClip(item);
    }
}

// As the manual shows it.
TEST(Overlays, StayAsTheyAreInKeyFrames) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    film.insertClipAtLast(Session::clip('r'));
    for (const auto& [scale, part] : {std::pair(0.0, 0.0), {0.7, 0.0}, {0.0, 0.3}})  // 0: not set
        for (const Clip& item : {film.addSubTitleWithText("One\nand two"),
                                 film.addStickerWithPath(white(), Kind::kSticker)}) {
            if (scale > 0) item->setClipScale(scale);
            if (part > 0) item->setClipSizeToZero({part, part});
            const auto before = readFrames(session->exported());
            const bool isCaption = item->mediaType == Kind::kSubtitle;
            const double size = item->clipSizeToZero().height;
            const bool isScaled = isCaption && size == item->clipScale();
            const auto frame = std::make_shared<JqKeyFrameModel>();
            frame->keyFrame_ClipPosition = item->clipPositionToZero();
            frame->keyFrame_ClipScale = isScaled ? 0.1 * item->textlineCount * size : size;
            item->setKeyFrameArray({frame});
            EXPECT_TRUE(readFrames(session->exported()) == before)
                << item->mediaType << ' ' << scale << ' ' << part;
            film.removeClip(item);
        }
}

TEST(Overlays, AreDrawnInTheOrderOfTheirLists) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    const Clip over = film.addStickerWithPath(white(), Kind::kSticker);
    const Clip under = Session::item(Kind::kSticker, white());
    under->setClipRotate(90);
    film.insertClip(under, 0);
    EXPECT_LT(under->stickerClip->getIndex(), over->stickerClip->getIndex());

    const auto opened = film.mutableCopy();
    EXPECT_EQ(opened->stickerArray[0]->clipRotate(), 90);
    EXPECT_EQ(opened->stickerArray[0]->stickerClip->getIndex(), 0);

    // These share a layer.
    const Clip effect = film.addFXClipWithFilePath(fxPackage());
    const Clip mosaic = film.addMosicaClipWithFilePath(fxPackage());
    EXPECT_LT(effect->fxClip->getIndex(), mosaic->fxClip->getIndex());
    film.stackClip(mosaic, 0);
    EXPECT_LT(mosaic->fxClip->getIndex(), effect->fxClip->getIndex());
}

TEST(Overlays, TransitionsFollowTheirClips) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    for (const char name : {'r', 'g', 'b'}) film.insertClipAtLast(Session::clip(name));
    const auto package = [](const char* name, const char* rgb) {
        const std::string folder = writeTemplate(temporaryFile(name), color(rgb));
        writeText(folder + "/config.json", R"({"duration": 500})");
        return folder;
    };
    const auto seen = [&] { return colorsAt(readFrames(session->exported()), 20, 45); };
    EXPECT_FALSE(film.addTransition(package("white", "1,1,1"), 3));
    film.addTransition(package("white", "1,1,1"), 0);
    EXPECT_EQ(seen(), "rrrwgggbbbb");
    const Clip transition = film.addTransition(package("yellow", "1,1,0"), 0);
    EXPECT_EQ(film.transitionArray, JqFilm::Clips{transition});
    film.adjustTransitionDuration(1, transition);
    EXPECT_EQ(seen(), "rryyggbbbb");
    EXPECT_EQ(film.getTransitionClip(film.videoArray[0]), transition);

    film.exchangeClipAtIndex(1, 0, true);
    EXPECT_EQ(film.getTransitionClip(film.videoArray[1]), transition);
    EXPECT_EQ(seen(), "ggggrryybb");
    film.removeTransitionClip(transition);
    EXPECT_EQ(seen(), "ggggrrrrbbbb");
    EXPECT_EQ(transition->duration(), 1) << "it may come back";

    const std::string endless = package("endless", "1,1,1");
    writeText(endless + "/config.json", R"({"duration": 1e300})");
    EXPECT_EQ(film.addTransition(endless, 0)->duration(), 0);
    EXPECT_EQ(seen(), "ggggrrrrbbbb");

    // The third template engine is told what a package shows: here both clips, side by side.
    const std::string both = temporaryFile("both");
    std::filesystem::create_directories(both);
    writeSlotScene(both + "/1.videofx", {1, 2});
    writeText(both + "/config.json", R"({"duration": 1000, "userSlotNum": 2, "slotList": [
        {"slotNum": 1, "type": "user", "endTime": 1000},
        {"slotNum": 2, "type": "user", "endTime": 1000}]})");
    film.addTransition(both, 0);
    const std::string joined = readFrames(session->exported()).at(15);
    EXPECT_EQ(colorAt(joined, 20, 45), 'g');
    EXPECT_EQ(colorAt(joined, 100, 45), 'r');
}

TEST(Overlays, CameraMovesLastAsLongAsTheirPhotos) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    const Clip photo = Session::item(Kind::kImage, white());
    for (const Clip& clip : {photo, Session::clip('g')}) film.insertClipAtLast(clip);
    photo->setPhotoClipAnimation(2);
    const auto lasting = [&] {
        const int64_t end = photo->normEffect->findKeyframeTime("scale", INT64_MAX, 0);
        EXPECT_EQ(end, std::llround(photo->duration() * 1e6));
        return end;
    };
    const int64_t alone = lasting();
    const std::string join = writeTemplate(temporaryFile("join"), color("0.2,0.7,0.4"));
    writeText(join + "/config.json", R"({"duration": 400})");
    film.addTransition(join, 0);
    EXPECT_NE(lasting(), alone);
    film.removeClip(film.videoArray[1]);
    EXPECT_EQ(lasting(), alone);
}

TEST(Overlays, KnowThePackageTheyAreFrom) {
    const std::pair<const char*, int> paths[] = {
        {"/a/1234/fx", 1234}, {"1234/fx", 1234}, {"/a/b/fx", 0}, {"fx", 0}, {"/fx", 0}, {"", 0}};
    for (const auto& [path, number] : paths)
        EXPECT_EQ(JqPlayerManager::findMediaIDWithPath(path), number) << path;
}
