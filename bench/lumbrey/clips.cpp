// What it costs to put clips into a film, and to read them from a draft: the time should grow with
// their number, and each file be looked into once.
#include "bench/BenchMedia.h"
#include "kestrom/app/KestromEnvironment.h"
#include "kestrom/app/OrielMediaInfo.h"
#include "kestrom/app/UxTimelineContext.h"
#include "lumbrey/clip/JqPlayerClip.h"

namespace {

// Wall time, so waiting for the disk or for other threads counts too.
double seconds(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

std::shared_ptr<JqPlayerClip> makeClip(const std::string& path) {
    auto clip = JqPlayerClip::create();
    clip->mediaType = JqMediaType::kVideo;
    clip->setClipFilePath(path);
    return clip;
}

// Each call starts with a fresh timeline, made before the clock starts, so earlier counts do not
// slow later ones.
double insert(const std::string& path, int count) {
    const auto context = UxTimelineContext::create();
    const auto track = context->getTimeline()->appendVideoTrack();
    return seconds([&] {
        for (int i = 0; i < count; ++i) {
            const auto clip = makeClip(path);
            // The ranges differ but are equally long: clip 3 gets 30'000 to 1'030'000.
            clip->setVideoClip(track->appendClip(path, i * 10'000, i * 10'000 + 1'000'000));
            clip->syncData();
        }
    });
}

}  // namespace

int main() {
    const std::string path = bench::film(720);
    if (path.empty()) return 1;
    KestromEnvironment::initEnv();
    KestromEnvironment::setLogLevel(3);

    // A warm-up whose time is dropped, so that costs of first use do not fall on the row for 50
    // clips.
    insert(path, 10);
    // The count doubles each time. If the time grows with the number of clips, the column "ms
    // each" stays level.
    for (const int count : {50, 100, 200, 400}) {
        const double taken = insert(path, count);
        std::printf("insert %3d clips: %6.1f ms, %.2f ms each\n", count, taken * 1e3,
                    taken * 1e3 / count);
    }

    JqPlayerClip draft;
    // All 100 clips name the same file, so a single look into it could serve them all. That is why
    // the read is printed beside one probe.
    for (int i = 0; i < 100; ++i) draft.aiMosaicArray.push_back(makeClip(path));
    std::string text;
    const double write = seconds([&] { text = lumbrey::archive(draft); });
    const double read = seconds([&] { lumbrey::unarchive(text, draft); });
    const double probe = seconds([&] { OrielMediaInfo::init(path, false); });
    std::printf(
        "a draft of 100 clips: write %.1f ms, read %.1f ms; to look into its file: %.1f ms\n",
        write * 1e3, read * 1e3, probe * 1e3);
}
