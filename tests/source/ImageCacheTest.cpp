#include "kestrom/source/ImageCache.h"

#include <gtest/gtest.h>

#include "kestrom/core/FFmpegUtils.h"
#include "tests/source/ClipPlayer.h"
#include "tests/support/MadeMedia.h"

using namespace duzevuzuve;

namespace {

ImageCache::ImagePtr grayImage(int side) {
    AVFramePtr frame = newAVFrame();
    avframe_get_video_buffer(frame.get(), side, side, AV_PIX_FMT_GRAY8);
    return std::make_shared<Oriel::UxAVFrameImage>(frame.release());
}

TEST(ImageCache, KeepsWhatWasUsedLast) {
    ImageCache cache;
    cache.put("a", grayImage(10));
    EXPECT_EQ(cache.get("a"), nullptr);  // nothing is kept before a size is set

    cache.setMaxSize(300);
    for (const char* path : {"a", "b", "c"}) cache.put(path, grayImage(10));
    cache.put("huge", grayImage(20));
    EXPECT_NE(cache.get("a"), nullptr);
    cache.put("c", grayImage(10));  // in place of the old one
    cache.put("d", grayImage(10));
    EXPECT_EQ(cache.get("b"), nullptr);
    EXPECT_NE(cache.get("a"), nullptr);
    EXPECT_EQ(cache.getSize(), 300);
    cache.setMaxSize(100);
    EXPECT_NE(cache.get("a"), nullptr);
    cache.clear();
    EXPECT_EQ(cache.getSize(), 0);
}

// Only pictures that take a while to decode are kept, so this one is large.
TEST(ImageCache, HasNoPhotoThatWasSavedAnew) {
    GetImageCache().setMaxSize(INT64_MAX);
    std::vector<int> numbers;
    for (const std::string color : {"white", "black"}) {
        const std::string path =
            makeMedia("photo.jpg", "-f lavfi -i color=" + color + ":s=8000x6000 -frames:v 1");
        numbers.push_back(ClipPlayer(path).numberAt(0));
    }
    EXPECT_NE(numbers[0], numbers[1]);
    GetImageCache().setMaxSize(0);
}

}  // namespace
