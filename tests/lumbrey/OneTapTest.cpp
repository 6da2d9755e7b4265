#include <fstream>

#include "tests/lumbrey/Packages.h"
#include "tests/lumbrey/Pictures.h"

using Kind = JqMediaType;
using Clip = JqFilm::Clip;

namespace {

struct Host : JqPlayerManagerAnalyseDelegate, JqPlayerManagerVideoMattingDelegate {
    void jqplayerAnalyseProgress(double fraction) override { progress = fraction; }
    void jqplayerAnalyseError() override { ++errors; }
    void jqplayerVideoMattingEnd(bool alpha) override { ended += alpha ? "alpha " : "matting "; }
    void jqplayerVideoMattingError(bool) override { ++errors; }
    double progress = 0;
    int errors = 0;
    std::string ended;
};

// Four scenes of six seconds. The second one is sharp, with a colour on the left.
std::string longFilm(char name) {
    const std::string colour = name == 'r' ? "red" : "lime";
    const std::string scene = "testsrc2=s=160x90:r=30:d=6";
    return makeMedia(std::string("long") + name + ".mp4",
                     "-f lavfi -i \"" + scene + ",gblur=8[a];" + scene + ",drawbox=0:0:40:90:" +
                         colour + ":fill[b];color=black:s=160x90:r=30:d=6[c];" + scene +
                         ",gblur=8[d];[a][b][c][d]concat=n=4\" -preset ultrafast");
}

// A film that opens, but whose pictures can't be decoded.
std::string damagedFilm() {
    std::ifstream file(longFilm('g'), std::ios::binary);
    std::string bytes(std::istreambuf_iterator<char>(file), {});
    const size_t pictures = bytes.find("mdat") + 4, index = bytes.find("moov") - 4;
    std::fill(bytes.begin() + pictures, bytes.begin() + index, '\xAA');
    const std::string path = temporaryFile("damaged.mp4");
    std::ofstream(path, std::ios::binary) << bytes;
    return path;
}

}  // namespace

TEST(OneTapFilm, KeepsTheBestMoments) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    const auto host = std::make_shared<Host>();
    film.analyseVideoDelegate = host;
    const std::string broken = temporaryFile("broken.mp4");
    std::filesystem::copy(longFilm('g'), broken);
    for (const char name : {'r', 'g', 'r'})
        film.insertClipAtLast(Session::item(Kind::kVideo, longFilm(name)));
    film.insertClipAtLast(Session::clip('r'));
    film.insertClipAtLast(Session::item(Kind::kVideo, broken));
    std::ofstream(broken) << "no film any more";
    for (const std::string& path : {damagedFilm(), temporaryFile("nowhere.mp4")})
        film.insertClipAtLast(Session::item(Kind::kVideo, path));
    const Clip kept = film.videoArray[3];
    const Clip gone = film.videoArray[2];

    int films = 0;
    film.jqplayerAnalyseCompleteBlock = [&](const JqFilm::Clips& clips) {
        EXPECT_EQ(clips, film.videoArray);
        film.setVideoArray(clips);
        ++films;
    };
    film.oneClickMovieProduction(film.videoArray, false);
    film.removeClip(gone);
    ASSERT_TRUE(session->waitFor([&] { return films > 0; }));
    EXPECT_EQ(host->errors, 3) << "those that can't be read leave";
    EXPECT_GT(host->progress, 0.5);

    ASSERT_EQ(film.videoArray.size(), 3U);
    EXPECT_EQ(film.videoArray[2], kept);
    for (const int i : {0, 1}) {
        const JqPlayerClip& clip = *film.videoArray[i];
        EXPECT_EQ(clip.clipFilePath(), longFilm("rg"[i]));
        EXPECT_GE(clip.clipTrimin(), 5.6);
        EXPECT_LE(clip.clipTrimout(), 12.4);
    }
    EXPECT_EQ(film.getContext()->getTimeline()->getVideoTrackByIndex(0)->getClipCount(), 3);
    const std::string colors = colorsAt(readFrames(session->exported()), 20, 45);
    EXPECT_EQ(colors.substr(0, 4), "rrrr");
    EXPECT_EQ(colors.substr(colors.size() - 6), "ggrrrr");

    film.oneClickMovieProduction(film.videoArray, true);  // nothing is long enough any more
    EXPECT_TRUE(session->waitFor([&] { return films > 1; }));
    EXPECT_EQ(film.videoArray.size(), 3U);
}

TEST(OneTapFilm, MakesFilmsReadyForMatting) {
    const auto session = Session::create();
    const auto host = std::make_shared<Host>();
    session->film->playVideoMattingDelegate = host;
    const std::string output = temporaryFile("matting.mp4");
    session->film->videoMattingRecodeWith(Session::media('r'), output, 0.5, 1.5);
    ASSERT_TRUE(session->waitFor([&] { return !host->ended.empty(); }));
    EXPECT_EQ(host->ended, "matting ");
    EXPECT_NEAR(double(readFrames(output).size()), 10, 1);

    host->ended.clear();
    const std::string dense = makeMedia("dense.mp4", "-f lavfi -i testsrc2=s=160x90:r=10:d=1 -g 2");
    session->film->videoAlphaRecodeWith(dense, output);
    EXPECT_EQ(host->ended, "alpha ") << "it is ready";
    session->film->videoAlphaRecodeWith(Session::media('r'), output);
    ASSERT_TRUE(session->waitFor([&] { return host->ended == "alpha alpha "; }));
}

TEST(NarratedFilm, ShowsEachPictureForItsTime) {
    const auto picture = [](const char* name, lumbrey::Color color) {
        const std::string path = temporaryFile(name);
        platform::writePng(path, JqPlayerManager::imageWithColor(color, {0, 0, 160, 90}));
        return path;
    };
    const std::string json = temporaryFile("narrated.json");
    std::ofstream(json) << R"({"speech": ")" << Session::media('r') << R"(", "sentences": [
        {"image": ")" << picture("red.png", {1, 0, 0, 1})
                        << R"(", "image_dur": 1500,
         "sub_sentences": [
            {"sub_text": "A day at the sea, with all that belongs to it: the wind, the waves, the sand, the gulls", "sub_range": [0, 700]},
            {"sub_text": "and home again", "sub_range": [700, 1500]}]},
        {"image": ")" << picture("blue.png", {0, 0, 1, 1})
                        << R"(", "image_dur": 1000}]})";
    const auto session = Session::create();
    session->film = JqPlayerManager::creatAIComposeManagerWithJsonPath(json);
    session->film->playExportDelegate = session;
    JqPlayerManager& film = *session->film;
    film.setTimelineWindowSize({160, 90});
    EXPECT_TRUE(film.isAiITG);
    EXPECT_EQ(film.musicArray.size(), 1U);
    EXPECT_EQ(colorsAt(readFrames(session->exported()), 80, 45), "rrrbb");

    ASSERT_EQ(film.aiAutoWarpTextModelArray.size(), 2U);
    const JqAiAtuoVideoTextModel& caption = *film.aiAutoWarpTextModelArray[1];
    EXPECT_DOUBLE_EQ(caption.start, 0.7);
    EXPECT_DOUBLE_EQ(caption.duration, 0.8);
    const auto lines = [&] {
        film.updateAITextAutoWrap();
        const std::string& text = film.aiAutoWarpTextModelArray[0]->text;
        return std::ranges::count(text, '\n') + 1;
    };
    const auto lying = lines();
    EXPECT_GT(lying, 1);
    film.setTimelineWindowSize({90, 160});
    EXPECT_GT(lines(), lying);

    EXPECT_TRUE(JqPlayerManager::creatAIComposeManagerWithJsonPath("/nowhere")->videoArray.empty());
}
