// The strip under a timeline, from a 1080p film of 30 minutes: how long the first thumbnail takes,
// beside opening the film and decoding one frame there; and how many come in a second where three
// films are worked at, beside three ffmpeg tools that make the same small film.

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <filesystem>
#include <thread>
#include <vector>

#include "BenchMedia.h"
#include "kestrom/jobs/AVRawFrameReader.h"
#include "kestrom/jobs/thumbnails/VideoThumbnailManager.h"

using namespace duzevuzuve;

namespace {

// Thumbnails asked for per second of film. The fps=10 in runTools repeats this number by hand, so
// change both together or the comparison is no longer of equal work.
constexpr int kRate = 10;
constexpr int kSeconds = 60;  // of each film, for the second part

// One counter serves the clients of all films. The count is atomic because makeThumbnails polls it
// while events may arrive on other threads.
struct Counter : EventReporter {
    void reportEvent(const std::string&, const std::string&) override {}
    void reportTwoArgEvent(int, int64_t, int64_t) override { ++count; }
    std::atomic<int> count = 0;
};

// A film found at the path is taken as it is, so delete it after changing these commands.
// "-stream_loop 89" plays the part 90 times in all: 20 seconds become 30 minutes, without encoding
// again.
std::string longFilm() {
    const std::string path = bench::kFolder + "/kestrom_bench_long.mp4";
    const std::string part = bench::kFolder + "/kestrom_bench_part.mp4";
    const bool made =
        std::filesystem::exists(path) ||
        (!bench::film().empty() &&
         bench::run(bench::kTool + "-i " + bench::film() +
                    " -c:v libx264 -preset veryfast -b:v 4M -g 60 -c:a copy " + part) &&
         bench::run(bench::kTool + "-stream_loop 89 -i " + part + " -c copy " + path));
    return made ? path : "";
}

// Builds a new reader on each call, so the time measured includes opening the film and tearing the
// reader down.
bool decodeFrame(const std::string& film, int64_t time) {
    AVRawFrameReader reader(JobInput(film), {AV_PIX_FMT_NONE, 0, 0, {0, 1}}, {}, {});
    std::shared_ptr<AVFrame> frame;
    return reader.prepareReader({time, INT64_MAX}) && reader.read(frame) && frame;
}

// Removes the cache first, so that no run profits from thumbnails an earlier one left there.
std::shared_ptr<ThumbReader> open(const std::string& film) {
    const std::string cache = film + ".thumb";
    std::filesystem::remove(cache);
    return VideoThumbnailManager::getInstance().getThumbReader(film, "", kRate, {160, 160}, cache);
}

void measureFirst(const std::string& film) {
    bench::Times decoding, thumbnail;
    for (int i = 0; i < 15; ++i) {
        // Spreads the samples from 1 s to 14 * 117 + 1 = 1639 s, inside the 1800 s of the film.
        const int64_t time = (i * 117 + 1) * int64_t{1000000};
        decoding.measure(RUSAGE_SELF, [&] { return decodeFrame(film, time); });
        // Declared outside the lambda, so that the reader's destruction is not timed.
        std::shared_ptr<ThumbReader> reader;
        thumbnail.measure(RUSAGE_SELF, [&] {
            reader = open(film);
            return reader && reader->getThumb(time, 60000, AV_PIX_FMT_RGBA);
        });
    }
    const double frame = bench::median(decoding.wall), thumb = bench::median(thumbnail.wall);
    std::printf("first thumbnail %.1f ms / one frame decoded %.1f ms = %.2f\n", thumb * 1000,
                frame * 1000, thumb / frame);
}

bool makeThumbnails(const std::vector<std::string>& films) {
    const auto counter = std::make_shared<Counter>();
    std::vector<std::unique_ptr<VideoThumbClient>> clients;
    std::vector<int64_t> times;
    // One time in each second, in its last tenth: 0.9 s, 1.9 s and so on to 59.9 s.
    for (int second = 0; second < kSeconds; ++second) times.push_back(second * 1000000 + 900000);
    for (const std::string& film : films) {
        clients.push_back(std::make_unique<VideoThumbClient>(open(film), counter));
        clients.back()->requestThumbs(times);
    }
    // For three films this waits until 180 events are counted; the clients stay alive in the
    // vector meanwhile.
    while (counter->count < int(films.size()) * kSeconds)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return true;
}

// Each command ends in "&", so the tools run side by side, and "wait" holds the shell until they
// are done.
bool runTools(const std::vector<std::string>& films) {
    std::string commands;
    for (const std::string& film : films)
        commands += bench::kTool + "-t " + std::to_string(kSeconds) + " -i " + film +
                    " -an -vf fps=10,crop=1080:1080,scale=160:160:flags=bilinear -c:v libx264 "
                    "-preset ultrafast -crf 27 -g 2 -threads:v 1 " +
                    film + ".small.mp4 & ";
    return bench::run(commands + "wait");
}

}  // namespace

int main() {
    av_log_set_level(AV_LOG_ERROR);
    const std::string film = longFilm();
    if (film.empty()) return 1;
    measureFirst(film);

    std::vector<std::string> films;
    for (const char* name : {"a", "b", "c"}) {
        // Hard links give three paths, and so three cache files, without copying the film.
        films.push_back(film + name + ".mp4");
        if (!std::filesystem::exists(films.back()))
            std::filesystem::create_hard_link(film, films.back());
    }
    std::printf("%d thumbnails of three films\n", 3 * kSeconds * kRate);
    bench::compare(
        "all of them", [&] { return makeThumbnails(films); }, [&] { return runTools(films); });
}
