// Putting a film of 200 items away and opening it again. At most 50 ms and 1 s are wanted, besides
// the time to look into its media once.
#include <filesystem>

#include "bench/BenchMedia.h"
#include "kestrom/app/KestromEnvironment.h"
#include "kestrom/app/OrielMediaInfo.h"
#include "lumbrey/session/JqPlayerManager.h"

namespace {

// Wall time, as the limits above are about how long one waits, disk included.
double milliseconds(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start)
        .count();
}

}  // namespace

int main() {
    const std::string path = bench::film(720);
    if (path.empty()) return 1;
    const auto film = JqPlayerManager::create();
    KestromEnvironment::setLogLevel(3);
    film->setTimelineWindowSize({1280, 720});
    for (int i = 0; i < 200; ++i) {
        const auto item = JqPlayerClip::create();
        // The kinds take turns, 50 of each: item 0 is a video, 1 a subtitle, 2 a sticker, 3 music,
        // 4 a video again.
        item->mediaType = i % 4 == 0   ? JqMediaType::kVideo
                          : i % 4 == 1 ? JqMediaType::kSubtitle
                          : i % 4 == 2 ? JqMediaType::kSticker
                                       : JqMediaType::kMusic;
        // Subtitles have no file. They get a text instead, once they are in the film.
        if (i % 4 != 1) item->setClipFilePath(path);
        film->insertClipAtLast(item);
        if (i % 4 == 1) item->setClipText("A title");
        // Videos get no track times here. The others start 0.1 apart and last 1, so they overlap
        // heavily: item 199 runs from 19.9 to 20.9.
        if (i % 4 != 0) item->setClipInTrackIn(i * 0.1), item->setClipInTrackOut(i * 0.1 + 1);
    }

    const std::string draft = std::filesystem::temp_directory_path() / "bench.draft";
    // Each round prints its own line, so a slower first one can be told from the rest.
    for (int i = 0; i < 3; ++i) {
        const double save = milliseconds([&] { film->saveDraft(draft); });
        const double open = milliseconds([&] { JqPlayerManager::openDraft(draft); });
        // The probe is the allowance that the limit for opening leaves out.
        const double probe = milliseconds([&] { OrielMediaInfo::init(path, false); });
        std::printf("200 items: save %.1f ms, open %.0f ms; to look into one file: %.1f ms\n", save,
                    open, probe);
    }
    std::filesystem::remove(draft);
}
