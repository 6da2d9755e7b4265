#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <thread>

#include "kestrom/jobs/thumbnails/VideoThumbnailManager.h"
#include "tests/support/FileContent.h"
#include "tests/support/Fixtures.h"
#include "tests/support/TemporaryFile.h"
#include "tests/support/ThumbnailFilms.h"

namespace fs = std::filesystem;
using namespace duzevuzuve;
using thumbnail_films::kSeconds;
using thumbnail_films::secondOf;

namespace {

constexpr int kPatience = 20000;  // ms

// Counts the thumbnails that are ready.
struct Listener : EventReporter {
    void reportEvent(const std::string&, const std::string&) override {}
    void reportTwoArgEvent(int type, int64_t, int64_t) override { ready += type == kThumbReady; }
    std::atomic<int> ready = 0;
};

std::string cacheFolder() {
    const std::string folder = temporaryFile("thumbs");
    fs::create_directories(folder);
    return folder;
}

std::unique_ptr<VideoThumbClient> open(const std::string& path,
                                       std::shared_ptr<Listener> listener = nullptr,
                                       KGL::Extent2D size = {90, 90}) {
    if (!listener) listener = std::make_shared<Listener>();
    auto reader =
        VideoThumbnailManager::getInstance().getThumbReader(path, cacheFolder(), 10, size, "");
    return reader ? std::make_unique<VideoThumbClient>(reader, listener) : nullptr;
}

std::vector<int64_t> everySecond() {
    std::vector<int64_t> times;
    for (int64_t second = 0; second < kSeconds; ++second) times.push_back(second * 1000000);
    return times;
}

bool waitFor(const Listener& listener, int ready) {
    for (int ms = 0; listener.ready < ready && ms < kPatience; ms += 5)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    return listener.ready == ready;
}

// Whether the whole process soon does next to nothing. Readers put their decoders away first, which
// takes a different time on each machine.
bool comesToRest() {
    constexpr int kTries = 25;
    for (int i = 0; i < kTries; ++i) {
        const std::clock_t before = std::clock();
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        if (std::clock() - before < CLOCKS_PER_SEC / 100) return true;
    }
    return false;
}

int countReaderThreads() {
    int count = 0;
    for (const auto& thread : fs::directory_iterator("/proc/self/task")) {
        std::string name;
        std::getline(std::ifstream(thread.path() / "comm"), name);
        count += name == "thumbreader";
    }
    return count;
}

}  // namespace

TEST(Thumbnails, ShowTheSecondAskedForAndComeBackFromTheCache) {
    const std::string x264 = "-c:v libx264 -preset ultrafast ";
    const std::string films[] = {
        thumbnail_films::make("plain.mp4", x264 + "-g 25"),
        thumbnail_films::make("reordered.mkv", "-c:v libx264 -g 40 -bf 3"),
        thumbnail_films::make("stream.ts", x264 + "-g 30 -bf 2"),
        thumbnail_films::make("open.mp4", "-c:v libx264 -g 30 -bf 3 -x264-params open-gop=1"),
        thumbnail_films::make("one_key.mp4", x264 + "-g 1000 -sc_threshold 0"),
        thumbnail_films::make("odd.webm", "-c:v libvpx -g 25 -deadline realtime -cpu-used 8",
                              "95x173"),
        thumbnail_films::make("film.ogg", "-c:v libvpx -g 25 -deadline realtime -cpu-used 8"),
        thumbnail_films::make("deep.mp4",
                              "-c:v libx264 -preset ultrafast -g 25 -pix_fmt yuv420p10le"),
        thumbnail_films::make("full_range.mp4",
                              "-vf scale=in_range=limited:out_range=full,format=yuv420p10le " +
                                  x264 + "-g 25 -color_range pc"),
        joinMedia("joined.ts", {thumbnail_films::make("first.ts", x264 + "-t 3"),
                                thumbnail_films::make("second.ts", x264 + "-ss 3")}),
        makeMedia(
            "shrinking.mkv",
            "-i 'concat:" + thumbnail_films::make("large.ts", x264 + "-t 3 -force_key_frames 2.5") +
                "|" +
                thumbnail_films::make("small.ts", x264 + "-ss 3 -s 64x36 -output_ts_offset 3") +
                "' -c copy"),
    };
    for (const std::string& film : films) {
        SCOPED_TRACE(film);
        for (const bool cached : {false, true}) {
            const auto listener = std::make_shared<Listener>();
            const auto client = open(film, listener);
            ASSERT_TRUE(client);
            for (int time = 20; time < kSeconds * 1000; time += 470) {
                const auto thumb =
                    client->getThumb(int64_t{time} * 1000, kPatience, AV_PIX_FMT_NONE);
                EXPECT_EQ(secondOf(thumb), time / 1000) << time << (cached ? " cached" : "");
            }
            client->requestThumb(3000000);
            EXPECT_EQ(listener->ready, 1);  // on this thread
        }
    }
}

// Its only key frame is the first one, and a picture lasts 8 s: it is divided all the same, and
// what lies on the way to a thumbnail is kept.
TEST(Thumbnails, DivideFilmsWithoutKeyFrames) {
    const std::string film = thumbnail_films::make(
        "slow.mp4", "-vf fps=1,setpts=8*PTS -vsync vfr -c:v libx264 -g 1000 -sc_threshold 0");
    const auto listener = std::make_shared<Listener>();
    const auto client = open(film, listener);
    for (const int second : {45, 3, 21, 30, 39, 59, 63, 60})
        EXPECT_EQ(secondOf(client->getThumb(second * 1000000LL, kPatience, AV_PIX_FMT_NONE)),
                  second / 8)
            << second;
    client->requestThumbs({5000000, 25000000});
    EXPECT_EQ(listener->ready, 2);  // on this thread
}

TEST(Thumbnails, ShowEveryKindOfPictureUprightAndInItsColours) {
    struct Case {
        const char* name;
        KGL::Extent2D size;
        std::vector<uint32_t> colours;  // across the upper part; 0 where something moves
    };
    const std::vector<uint32_t> four{0xBFBFBF, 0xB33326, 0x338C33, 0x1A66B3};
    const std::vector<uint32_t> bars{0xFF0000, 0, 0, 0x0000FF, 0, 0x00FFFF};
    const Case cases[] = {
        {"film.mp4", {160, 92}, four},      {"upright.mov", {160, 92}, four},
        {"hlg.mov", {160, 92}, four},       {"pq.mp4", {160, 92}, four},
        {"wide.ts", {160, 92}, four},       {"film.mp4", {92, 160}, {0xB33326, 0x338C33}},
        {"lying.jpg", {160, 120}, bars},    {"photo.jpg", {120, 160}, {0x00FF00}},
        {"animated.gif", {160, 120}, bars}, {"animated.png", {160, 120}, bars},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        const auto client = open(fixture(each.name), nullptr, each.size);
        const auto thumb = client->getThumb(500000, kPatience, AV_PIX_FMT_RGBA);
        ASSERT_TRUE(thumb);
        EXPECT_EQ(thumb->width, int(each.size.width));
        EXPECT_EQ(thumb->height, int(each.size.height));
        const int parts = int(each.colours.size());
        for (int i = 0; i < parts; ++i) {
            if (each.colours[i] == 0) continue;
            const uint8_t* pixel = thumb->data[0] + thumb->height / 5 * thumb->linesize[0] +
                                   (2 * i + 1) * thumb->width / (2 * parts) * 4;
            for (int c = 0; c < 3; ++c)
                EXPECT_NEAR(pixel[c], int(each.colours[i] >> (16 - 8 * c) & 255), 30) << i;
        }
    }
    // Web sites serve other pictures under the names of GIFs, and one frame may be damaged.
    std::string headless = contentOf(fixture("animated.gif"));
    constexpr size_t kCodeSize = 18;  // of the first frame, behind its control block's beginning
    headless[headless.find("\x21\xF9\x04") + kCodeSize] = 15;
    int number = 0;
    for (const std::string& content :
         {contentOf(fixture("animated.webp")), contentOf(fixture("still.png")), headless}) {
        const std::string name = "picture" + std::to_string(++number) + ".gif";
        const auto client = open(writeFile(temporaryFile(name), content));
        ASSERT_TRUE(client) << number;
        EXPECT_TRUE(client->getThumb(500000, kPatience, AV_PIX_FMT_RGBA)) << number;
    }
    const std::string damaged =
        writeFile(temporaryFile("damaged.png"), contentOf(fixture("animated.png")).substr(0, 60));
    for (int i = 0; i < 2; ++i) {  // before it was tried, and after
        const auto answers = std::make_shared<Listener>();
        const auto client = open(damaged, answers);
        client->requestThumb(0);
        EXPECT_TRUE(waitFor(*answers, 1)) << "it is answered all the same";
        EXPECT_FALSE(client->getThumb(0, 0, AV_PIX_FMT_RGBA));
    }
    EXPECT_FALSE(open(fixture("sound.wav")));
    EXPECT_FALSE(open(temporaryFile("missing.mp4")));
}

// Though somebody still looks at the old one, and keeps its thumbnails for the next time.
TEST(Thumbnails, ShowWhatWasSavedAnew) {
    const auto colourOf = [](const std::string& path) -> std::string {
        const auto thumb = open(path)->getThumb(0, kPatience, AV_PIX_FMT_RGBA);
        if (!thumb) return "none";
        const uint8_t* pixel = thumb->data[0] + thumb->height / 5 * thumb->linesize[0];
        return pixel[0] > pixel[2] ? "red" : "blue";
    };
    for (const std::string ending : {".jpg", ".mp4"}) {
        SCOPED_TRACE(ending);
        const std::string path = temporaryFile("saved" + ending);
        const auto save = [&](const std::string& colour) {
            fs::rename(
                makeMedia(colour + ending, "-i " + fixture(colour + ".mp4") + " -an -frames:v 1"),
                path);
        };
        save("red");
        auto old = open(path);
        EXPECT_EQ(colourOf(path), "red");
        save("blue");
        EXPECT_EQ(colourOf(path), "blue");
        old.reset();
        EXPECT_EQ(colourOf(path), "blue") << "from the cache";
    }
}

TEST(Thumbnails, FollowAFastScroll) {
    const std::string film =
        thumbnail_films::make("scrolled.mp4", "-c:v libx264 -preset ultrafast -g 25");
    std::vector<std::unique_ptr<VideoThumbClient>> clips;
    std::vector<std::shared_ptr<Listener>> listeners;
    for (int i = 0; i < 100; ++i) {
        const std::string copy = temporaryFile("scrolled" + std::to_string(i) + ".mp4");
        fs::create_hard_link(film, copy);
        listeners.push_back(std::make_shared<Listener>());
        clips.push_back(open(copy, listeners.back()));
        clips.back()->requestThumbs(everySecond());
        if (i >= 3) clips[i - 3]->cancelPendingRequest();  // out of sight
    }
    int early = 0;
    for (int i = 0; i < 97; ++i) early += listeners[i]->ready;
    for (int i = 97; i < 100; ++i) EXPECT_TRUE(waitFor(*listeners[i], kSeconds)) << i;
    int late = -early;
    for (int i = 0; i < 97; ++i) late += listeners[i]->ready;
    EXPECT_LE(late, 3);  // the fragments that were worked at

    EXPECT_TRUE(comesToRest());
    clips.clear();
    // The system lists a thread for a moment after its end.
    for (int ms = 0; countReaderThreads() > 0 && ms < 1000; ms += 5)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_EQ(countReaderThreads(), 0);
}

// Its one fragment takes seconds: the pictures are large, and are decoded by one thread.
TEST(Thumbnails, LeaveWorkThatIsNoLongerWanted) {
    const std::string film = makeMedia(
        "large.mov", "-f lavfi -i color=s=4096x2304:r=10:d=19,format=rgb24 -c:v qtrle -g 1000");
    const auto listener = std::make_shared<Listener>();
    const auto clip = open(film, listener);
    clip->requestThumb(0);
    ASSERT_TRUE(waitFor(*listener, 1));
    clip->cancelPendingRequest();
    EXPECT_TRUE(comesToRest());
    clip->requestThumb(18500000);
    EXPECT_EQ(listener->ready, 1);
    EXPECT_TRUE(clip->getThumb(0, kPatience, AV_PIX_FMT_NONE));  // begun again
}

TEST(Thumbnails, ServeSeveralClientsOfOneFile) {
    const std::string film =
        thumbnail_films::make("shared.mp4", "-c:v libx264 -preset ultrafast -g 25");
    const auto first = std::make_shared<Listener>(), second = std::make_shared<Listener>();
    const auto one = open(film, first);
    auto other = open(film, second);
    EXPECT_GT(one->requestThumbs(everySecond()), 0);
    EXPECT_GT(other->requestThumbs({7000000}), 0);  // takes nothing from the first one
    EXPECT_EQ(other->requestThumbs({}), 0);
    EXPECT_TRUE(waitFor(*second, 1));
    other.reset();
    EXPECT_TRUE(waitFor(*first, kSeconds));
    one->requestThumb(1000000);
    EXPECT_EQ(first->ready, kSeconds + 1);
}
