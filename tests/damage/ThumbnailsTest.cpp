#include <gtest/gtest.h>

#include "kestrom/jobs/thumbnails/VideoThumbnailManager.h"
#include "tests/damage/Damage.h"
#include "tests/support/ThumbnailFilms.h"

using namespace duzevuzuve;
using thumbnail_films::kSeconds;

namespace {

struct Nobody : EventReporter {
    void reportEvent(const std::string&, const std::string&) override {}
    void reportTwoArgEvent(int, int64_t, int64_t) override {}
};

// How many thumbnails of a film show the right second, of one a second.
int countRight(const std::string& film, const std::string& cache) {
    const auto reader =
        VideoThumbnailManager::getInstance().getThumbReader(film, "", 10, {90, 90}, cache);
    int right = 0;
    for (int second = 0; reader && second < kSeconds; ++second)
        right += second == thumbnail_films::secondOf(
                               reader->getThumb(second * 1000000 + 500000, 20000, AV_PIX_FMT_NONE));
    return right;
}

}  // namespace

TEST(Damaged, ThumbnailCaches) {
    const std::string film =
        thumbnail_films::make("film.mp4", "-c:v libx264 -preset ultrafast -g 25");
    const std::string cache = temporaryFile("film.thumb");
    // The engine starts only in processes of their own.
    tryDamaged({film}, 1, [&](const Paths&) { EXPECT_EQ(countRight(film, cache), kSeconds); });
    tryDamaged({cache}, 40, [&](const Paths& copies) {
        // Rarely wrong bits make another picture that decodes as well.
        EXPECT_GE(countRight(film, copies[0]), kSeconds - 1);
        EXPECT_GE(countRight(film, copies[0]), kSeconds - 1);  // healed or filled again
    });
}
