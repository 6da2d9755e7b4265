#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <fstream>

#include "kestrom/core/AVPtr.h"
#include "kestrom/jobs/thumbnails/VideoThumbCacher.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MadeMedia.h"
#include "tests/support/Sleep.h"
#include "tests/support/TemporaryFile.h"

namespace fs = std::filesystem;
using namespace duzevuzuve;

namespace {

// The cache file of a film of 8 s with a key frame a second.
class ThumbnailCache : public testing::Test {
protected:
    std::unique_ptr<VideoThumbCacher> open(KGL::Extent2D size = {32, 32}) {
        const auto demuxer = AVDemuxer::createDemuxer(film_);
        EXPECT_GE(demuxer->prepare(kDemuxBoth), 0);
        return std::make_unique<VideoThumbCacher>(film_, path_, size, *demuxer);
    }

    static std::shared_ptr<VideoFragThumbData> fragment(const AVTimeRange& range) {
        auto data = std::make_shared<VideoFragThumbData>();
        data->range = range;
        data->width = data->height = 16;
        data->frameRate = 10;
        data->metadata = {{"colspace", "bt709"}};
        for (int i = 0; i < 3; ++i) {
            data->packets.emplace_back(av_packet_alloc(), AVPacketDeleter());
            av_new_packet(data->packets[i].get(), 1000 + i);
            std::fill_n(data->packets[i]->data, 1000 + i, uint8_t(range.getStartUs() / 1000000));
            data->packets[i]->pts = range.getStartUs() + i * 100000;
            data->packets[i]->flags = i == 0 ? AV_PKT_FLAG_KEY : 0;
        }
        return data;
    }
    static void store(VideoThumbCacher& cache, int64_t second) {
        cache.cachePacketThumb(fragment(cache.findRange(second * 1000000)));
    }
    // Whether the fragment of that second is there as it was stored.
    static bool has(VideoThumbCacher& cache, int64_t second) {
        const AVTimeRange range = cache.findRange(second * 1000000);
        const auto found = cache.getPacketThumb(range);
        EXPECT_EQ(found != nullptr, cache.hasCachedRange(range));
        const auto expected = fragment(range);
        for (int i = 0; found && i < 3; ++i) {
            const AVPacket &is = *found->packets[i], &was = *expected->packets[i];
            EXPECT_EQ(is.pts, was.pts);
            EXPECT_EQ(is.flags, was.flags);
            EXPECT_EQ(std::string(is.data, is.data + is.size),
                      std::string(was.data, was.data + was.size));
        }
        return found && found->packets.size() == 3 && found->metadata == expected->metadata;
    }

    std::string film_ = fixture("closed_gop_h264.mp4");
    const std::string path_ = temporaryFile("cache.thumb");
};

}  // namespace

TEST_F(ThumbnailCache, KeepsEarlierFragmentsWhereverAWriteBreaksOff) {
    fs::remove(path_);
    auto cache = open();
    EXPECT_EQ(cache->findRange(-5), AVTimeRange(0, 1000000));
    EXPECT_EQ(cache->findRange(2999999), AVTimeRange(2000000, 3000000));
    EXPECT_EQ(cache->findRange(30000000), AVTimeRange(7000000, INT64_MAX));
    store(*cache, 4);
    store(*cache, 0);
    cache.reset();
    const auto whole = fs::file_size(path_);
    cache = open();
    store(*cache, 5);
    cache.reset();
    std::ifstream in(path_, std::ios::binary);
    const std::string content((std::istreambuf_iterator<char>(in)), {});

    for (size_t size = whole + 1; size < content.size(); size += size < whole + 60 ? 1 : 487)
        for (const bool sized : {false, true}) {  // the size is written last
            SCOPED_TRACE(size);
            std::string left = content.substr(0, size);
            if (!sized) left.replace(whole, 4, 4, '\0').resize(size);
            std::ofstream(path_, std::ios::binary) << left;
            cache = open();
            EXPECT_TRUE(has(*cache, 0) && has(*cache, 4));
            EXPECT_FALSE(has(*cache, 5));
            store(*cache, 5);
            store(*cache, 7);
            cache.reset();
            cache = open();
            EXPECT_TRUE(has(*cache, 0) && has(*cache, 4) && has(*cache, 5) && has(*cache, 7));
        }
}

TEST_F(ThumbnailCache, UndoesAWriteThatFails) {
    fs::remove(path_);
    auto cache = open();
    store(*cache, 0);
    cache->flushWriteThumbs();
    const auto size = fs::file_size(path_);

    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    const rlimit full{size + 2000, limit.rlim_max};
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    store(*cache, 2);
    cache->flushWriteThumbs();
    setrlimit(RLIMIT_FSIZE, &limit);
    std::signal(SIGXFSZ, handler);

    EXPECT_EQ(fs::file_size(path_), size);
    EXPECT_TRUE(has(*cache, 2));  // from memory, until there is room
    cache.reset();
    cache = open();
    EXPECT_TRUE(has(*cache, 0) && has(*cache, 2));
}

TEST_F(ThumbnailCache, GivesNothingForAnotherFilmOrShape) {
    fs::remove(path_);
    const std::string other = temporaryFile("older.mp4");
    fs::copy(film_, other);
    film_ = temporaryFile("replaced.mp4");
    fs::copy(other, film_);
    auto cache = open();
    store(*cache, 0);
    cache.reset();
    EXPECT_FALSE(has(*open({32, 18}), 0));
    EXPECT_TRUE(has(*open(), 0));
    fs::rename(other, film_);  // an older one
    EXPECT_FALSE(has(*open(), 0));
}

// A film whose mode was changed counts as another one, for which nothing more is written.
TEST_F(ThumbnailCache, KeepsWhatItCantWriteButNotWithoutEnd) {
    fs::remove(path_);
    film_ = makeMedia("long.mp4", "-f lavfi -i color=s=32x32:r=1:d=1200 -c:v libx264 -g 1");
    const auto cache = open();
    sleepMs(20);  // more than a tick of the file system's clock
    fs::permissions(film_, fs::perms::owner_read);
    for (int second = 0; second < 1200; ++second) store(*cache, second);
    EXPECT_FALSE(has(*cache, 0));
    for (int second = 200; second < 1200; ++second) EXPECT_TRUE(has(*cache, second)) << second;
}

TEST_F(ThumbnailCache, JoinsOnlyFragmentsWithoutAKeyFrameBetween) {
    fs::remove(path_);
    film_ = makeMedia("keys.mp4",
                      "-f lavfi -i color=s=32x32:r=1:d=90 -c:v libx264 -bf 0 -g 50 "
                      "-force_key_frames 20,40");
    const auto cache = open();
    const auto groupOf = [&](int64_t second) {
        return cache->findGroup(cache->findRange(second * 1000000));
    };
    EXPECT_EQ(groupOf(5), AVTimeRange(0, 20000000));
    EXPECT_EQ(groupOf(25), AVTimeRange(20000000, 40000000));
    EXPECT_EQ(groupOf(65), groupOf(41));
    EXPECT_EQ(groupOf(65).getStartUs(), 40000000);
}
