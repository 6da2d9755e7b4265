/*
 * Asks a reader for thumbnails of small films and checks how it tells its delegate, what it leaves
 * on disk and how it ends. Requests are answered through the main queue, which runs only when a
 * test pumps it; until then an answer is waiting and can still be cancelled. The tests rely on
 * getThumb to know that a thumbnail is done before anything was heard.
 */
#include "kestrom/app/UxVideoThumbReader.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "tests/app/Host.h"
#include "tests/support/Fixtures.h"
#include "tests/support/TemporaryFile.h"

namespace {

struct Callback : UxVideoThumbCallback {
    void onThumbReady(const std::shared_ptr<UxVideoThumbReader>&, int64_t request,
                      int64_t time) override {
        EXPECT_TRUE(platform::MainQueue::isMainThread());
        ready.emplace_back(request, time);
    }
    std::vector<std::pair<int64_t, int64_t>> ready;
};

std::shared_ptr<UxVideoThumbReader> open(const std::string& name) {
    return UxVideoThumbReader::create(fixture(name), "", 10, {80, 45}, temporaryFile(name));
}

}  // namespace

TEST(ThumbReader, TellsItsDelegateOnTheMainQueue) {
    const auto reader = open("red.mp4");
    const auto callback = std::make_shared<Callback>();
    reader->thumbCallback = callback;
    const int64_t early = reader->requestThumb(500000);
    EXPECT_GT(early, 0);
    // The thumbnail exists, but the queue was not pumped, so its message is still waiting.
    EXPECT_TRUE(reader->getThumb(500000, 20000));
    reader->cancelPengingReqs();  // told already, but not heard yet
    const int64_t late = reader->requestThumbs({0, 1500000});
    EXPECT_GT(late, early);
    EXPECT_TRUE(pumpUntil([&] { return callback->ready.size() == 2; }));
    // One call for several times has a single number, and the cancelled request is not among the
    // answers.
    EXPECT_EQ(callback->ready[0], std::pair(late, int64_t{0}));
    EXPECT_EQ(callback->ready[1], std::pair(late, int64_t{1500000}));

    const auto thumb = reader->getThumb(1500000, 0);
    ASSERT_TRUE(thumb);
    EXPECT_EQ(thumb->width, 80);
    EXPECT_EQ(thumb->height, 48);
    EXPECT_GT(thumb->rgba[0], 200);
    EXPECT_LT(thumb->rgba[1], 50);

    const auto sound = open("sound.wav");
    // A file without pictures takes no requests, which the number 0 tells.
    EXPECT_EQ(sound->requestThumb(0), 0);
    EXPECT_EQ(sound->requestThumbs({0}), 0);
    EXPECT_FALSE(sound->getThumb(0, 1000));
}

TEST(ThumbReader, KeepsNothingInTheFilmItself) {
    namespace fs = std::filesystem;
    const std::string film = temporaryFile("only_copy.mp4"), link = temporaryFile("link.mp4");
    fs::copy(fixture("red.mp4"), film);
    fs::create_symlink(film, link);
    // The cache path is once the film and once a link to it; neither may be written to.
    for (const std::string& cache : {film, link})
        EXPECT_TRUE(UxVideoThumbReader::create(film, temporaryFile(""), 10, {80, 45}, cache)
                        ->getThumb(500000, 20000));
    EXPECT_EQ(fs::file_size(film), fs::file_size(fixture("red.mp4")));
}

TEST(ThumbReader, EndsWithItsOwnerAlthoughSomethingIsStillToBeTold) {
    auto reader = open("red.mp4");
    const auto callback = std::make_shared<Callback>();
    reader->thumbCallback = callback;
    reader->requestThumb(500000);
    EXPECT_TRUE(reader->getThumb(500000, 20000));
    const std::weak_ptr<UxVideoThumbReader> ended = reader;
    reader.reset();
    // The waiting message must not own the reader. The callback is still alive, so an empty list
    // proves that nobody called it.
    EXPECT_TRUE(ended.expired());
    platform::MainQueue::pump();
    EXPECT_TRUE(callback->ready.empty());
}
