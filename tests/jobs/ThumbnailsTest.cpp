#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>

#include "kestrom/jobs/thumbnails/VideoThumbnailManager.h"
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

}  // namespace

TEST(Thumbnails, ShowTheSecondAskedForAndComeBackFromTheCache) {
    const std::string x264 = "-c:v libx264 -preset ultrafast ";
    const std::string films[] = {
        thumbnail_films::make("plain.mp4", x264 + "-g 25"),
        thumbnail_films::make("reordered.mkv", "-c:v libx264 -g 40 -bf 3"),
        thumbnail_films::make("stream.ts", x264 + "-g 30 -bf 2"),
        thumbnail_films::make("open.mp4", "-c:v libx264 -g 30 -bf 3 -x264-params open-gop=1"),
        thumbnail_films::make("one_key.mp4", x264 + "-g 1000 -sc_threshold 0"),
        thumbnail_films::make("odd.webm", "-c:v libvpx -g 25 -deadline realtime", "95x173"),
        thumbnail_films::make("deep.mp4",
                              "-c:v libx264 -preset ultrafast -g 25 -pix_fmt yuv420p10le"),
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
