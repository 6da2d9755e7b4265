// Where items go when the film's shape changes, and what packages are asked for.
#include "platform/Device.h"
#include "tests/lumbrey/Session.h"

using Kind = JqMediaType;
using Clip = JqFilm::Clip;
using lumbrey::Rect;

TEST(SessionLayout, MakesThePreviewSuitTheClips) {
    // The room is a square of 400 unless a case gives another. Positions may differ by rounding,
    // sizes must be exact.
    const auto expect = [](double width, double height, Rect expected,
                           Rect room = {0, 0, 400, 400}) {
        const Clip clip = Session::item(Kind::kVideo);
        clip->clipInfoWidth = width;
        clip->clipInfoHeight = height;
        const Rect rect = JqPlayerManager::createPreviewViewRect(room, {clip});
        EXPECT_NEAR(rect.x, expected.x, 1e-4) << width;
        EXPECT_NEAR(rect.y, expected.y, 1e-4) << width;
        EXPECT_EQ(rect.width, expected.width) << width;
        EXPECT_EQ(rect.height, expected.height) << width;
    };
    // At full width 16:9 is 400 * 9 / 16 = 225 high, which leaves 87.5 above and below.
    expect(1920, 1080, {0, 87.5, 400, 225});
    expect(1080, 1920, {87.5, 0, 225, 400});
    // Far wider than 16:9, yet it gets the same place: the preview doesn't follow extreme shapes.
    // Without a known size it fills the room.
    expect(4000, 100, {0, 87.5, 400, 225});
    expect(0, 0, {0, 0, 400, 400});
    // Here the height is the limit: 90 * 16 / 9 = 160 wide, with 120 left on either side.
    expect(1920, 1080, {120, 0, 160, 90}, {0, 0, 400, 90});
    expect(1080, 1920, {0, 120, 90, 160}, {0, 0, 90, 400});
}

TEST(SessionLayout, FitsWatermarksToAnotherCanvas) {
    const auto film = JqPlayerManager::create();
    KestromEnvironment::setLogLevel(3);
    const Clip text = Session::item(Kind::kTextWatermark);
    text->gravity = 9;
    text->subtitleData = std::make_shared<JqFxEffectSubtitleParserData>();
    text->subtitleData->scale = 0.2F;
    text->subtitleData->width = 100;
    text->subtitleData->height = 50;
    const Clip picture = Session::item(Kind::kImageWatermark);
    picture->setClipSizeToZero({0.25, 0.25});
    // Differs from the text in its gravity, so that one keeps its corner and this one its place.
    const Clip free = text->copy();  // in no corner
    free->subtitleData = text->subtitleData;
    free->gravity = 0;
    const lumbrey::Point place{0.85, 0.3};
    for (const Clip& item : {picture, free}) item->setClipPositionToZero(place);
    film->customWarterMarkArray = {text, picture, free};
    // The same canvas twice must not change anything the second time, and an empty one must leave
    // the values of the last real canvas.
    for (const lumbrey::Size canvas : {lumbrey::Size{500, 1000}, {1000, 500}, {1000, 500}, {0, 0}})
        film->changeCustomWaterMarkRect(canvas);
    // Text and canvas are both 2:1, so width and height are the same share, 0.2. In its corner the
    // centre then lies half of that from the edge: 1 - 0.1 = 0.9.
    EXPECT_NEAR(text->clipSizeToZero().height, 0.2, 1e-6);
    EXPECT_NEAR(text->clipPositionToZero().x, 0.9, 1e-6);
    EXPECT_NEAR(text->clipPositionToZero().y, 0.9, 1e-6);
    EXPECT_NEAR(free->clipSizeToZero().height, 0.2, 1e-6);
    for (const Clip& item : {picture, free}) EXPECT_EQ(item->clipPositionToZero(), place);
}

TEST(SessionLayout, FindsWhatIsSeenAtATime) {
    JqFilm film;
    const auto add = [](JqFilm::Clips& list, int kind, double in, double out) {
        const Clip clip = Session::item(kind);
        clip->setClipInTrackIn(in);
        clip->setClipInTrackOut(out);
        list.push_back(clip);
        return clip;
    };
    // The later sticker goes in first, so the search can't rely on the order of the list.
    const Clip late = add(film.stickerArray, Kind::kSticker, 5, 6);
    const Clip early = add(film.stickerArray, Kind::kSticker, 1.1, 4);
    const Clip mosaic = add(film.mosaicArray, Kind::kMosaic, 0, 4);
    EXPECT_EQ(film.findNearestObjAfterTime(0, Kind::kSticker), early);
    // A sticker that begins exactly at the given time isn't after it, so the next one is found.
    EXPECT_EQ(film.findNearestObjAfterTime(1.1, Kind::kSticker), late);
    EXPECT_FALSE(film.findNearestObjAfterTime(5, Kind::kSticker));
    // The end belongs to a clip: both of these end at 4 and are still found there.
    EXPECT_EQ(film.findClipsInStickerAndSubtitleArrayWithTime(4), (JqFilm::Clips{early, mosaic}));
    // The mosaic comes twice, so whoever walks through this list must expect the same clip again.
    EXPECT_EQ(film.allOverlayData(), (JqFilm::Clips{late, early, mosaic, mosaic}));
}

TEST(SessionLayout, NamesLanguagesAndShapesAsPackagesDo) {
    // A reference to the device that the whole process shares. The languages have to be put back,
    // or later tests would run with the last one set here.
    auto& languages = platform::Device::current().languages;
    const auto before = languages;
    // Simplified Chinese is written with an underscore, traditional with a hyphen. A region
    // without a script, as in zh-CN, counts as simplified.
    const std::pair<const char*, const char*> kCodes[] = {
        {"en-US", "en"},           {"de", "de"}, {"zh-Hans-CN", "zh_Hans"}, {"zh-CN", "zh_Hans"},
        {"zh-Hant-TW", "zh-Hant"}, {"", ""}};
    for (const auto& [language, code] : kCodes) {
        languages = {language};
        EXPECT_EQ(JqPlayerManager::getLanguageCode(), code);
        EXPECT_EQ(JqPlayerManager::currentLanguageIszhCN(), std::string(code) == "zh_Hans");
    }
    languages = before;
    // The names put the height first: 0.5625 is 9 / 16 and is called 16-9. Near values match, as
    // 1.34 does for 4 / 3, while 0.6 is near none of them and becomes 1-1.
    const std::pair<float, const char*> kShapes[] = {
        {0.5625F, "16-9"}, {1, "1-1"}, {1.34F, "3-4"}, {0.6F, "1-1"}, {1.78F, "9-16"}};
    for (const auto& [aspect, name] : kShapes)
        EXPECT_EQ(JqPlayerManager::getScaleFilesWithAspect(aspect), name);
    EXPECT_EQ(JqPlayerManager::getThemeTypeSize(2), 0.75F);
    EXPECT_EQ(JqPlayerManager::getThemeTypeSize(6), 0);
}

TEST(SessionLayout, WritesTextsAsPictures) {
    auto& documents = platform::Device::current().documents;
    // The pictures are written below the documents folder, so it is swapped for a temporary one
    // before initEnv runs, and put back at the end.
    const std::string before = std::exchange(documents, temporaryFile("documents"));
    KestromEnvironment::initEnv();
    JqPIPTextDataEffect look;
    look.text_color = "#ff0000";
    look.text_bg_color = "#0000ff";
    const auto write = [&] {
        return JqPlayerManager::createTextImageWithSize({100, 50}, look, "Tea");
    };
    const std::string path = write();
    EXPECT_TRUE(path.starts_with(documents + "/Overlays/"));
    // The same text gets a new file each time, so a picture already in use isn't overwritten.
    EXPECT_NE(write(), path);
    const auto picture = platform::readImage(path);
    ASSERT_TRUE(picture);
    // 100 wide was asked for: the picture has five pixels for each unit.
    EXPECT_EQ(picture->width, 500);
    EXPECT_EQ(picture->rgba[2], 255);
    int red = 0;
    // The background has no red, so pixels with much of it belong to the letters.
    for (size_t i = 0; i < picture->rgba.size(); i += 4) red += picture->rgba[i] > 200;
    EXPECT_GT(red, 1000);
    // This is no folder, so nothing can be created below it, and the failure shows as an empty
    // path.
    documents = "/dev/null";
    EXPECT_EQ(write(), "");
    documents = before;
}

TEST(SessionLayout, ReadsTextsInAnyUnicode) {
    const auto read = [](const std::string& bytes) {
        const std::string path = temporaryFile("unicode.txt");
        std::ofstream(path, std::ios::binary) << bytes;
        return JqPlayerManager::pathTranslatetoJsonWithPath(path);
    };
    using namespace std::string_literals;
    EXPECT_EQ(read("{\"é\"}"), "{\"é\"}");
    EXPECT_EQ(read("\xEF\xBB\xBFé"), "é");
    // The suffix keeps the zero bytes, which would end a plain literal. After the mark FF FE the
    // low byte comes first: E9 00 is é and 41 00 is A. After FE FF the high byte does.
    EXPECT_EQ(read("\xFF\xFE\xE9\0A\0"s), "éA");
    EXPECT_EQ(read("\xFE\xFF\0\xE9\0A"s), "éA");
    EXPECT_EQ(JqPlayerManager::pathTranslatetoJsonWithPath("/no such file"), "");
}
