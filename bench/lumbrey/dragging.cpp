// What a session adds to the way from a seek to the new picture.
#include "bench/BenchMedia.h"
#include "kestrom/app/KestromEnvironment.h"
#include "lumbrey/session/JqPlayerManager.h"
#include "platform/MainQueue.h"

namespace {

// With 60 samples the median below is times[30], the upper of the two middle ones.
constexpr int kSeeks = 60;

// The median time in milliseconds until the view shows another picture.
double measure(const platform::View& view, const std::function<void(double)>& seek) {
    std::vector<double> times;
    for (int i = 0; i < kSeeks; ++i) {
        // Read before the seek, so that a picture shown during the call itself is counted as well.
        const uint64_t before = view.layer()->presentedCount();
        const auto start = std::chrono::steady_clock::now();
        // The steps of 7 modulo 18 jump back and forth, and the tenths vary the place: 1.0, 8.1,
        // 15.2, 4.3 and so on. The results stay between 1 and 18.9, so the film has to be longer
        // than that.
        seek(1 + i * 7 % 18 + 0.1 * (i % 10));
        while (view.layer()->presentedCount() == before)
            platform::MainQueue::pump(std::chrono::milliseconds(1));
        times.push_back(
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start)
                .count());
        // A rest of 100 ms with the queue still running, so that work left over from this seek
        // does not fall into the next measurement.
        const auto rest = std::chrono::steady_clock::now() + std::chrono::milliseconds(100);
        while (std::chrono::steady_clock::now() < rest)
            platform::MainQueue::pump(std::chrono::milliseconds(5));
    }
    std::ranges::sort(times);
    return times[times.size() / 2];
}

}  // namespace

int main() {
    const std::string path = bench::film(720);
    if (path.empty()) return 1;
    const auto host = std::make_shared<platform::View>();
    host->enterWindow();
    host->resize({1280, 720});

    // Declared outside the block, which ends the bare engine's window and context before the
    // session is made.
    double engine = 0;
    {
        KestromEnvironment::initEnv();
        const auto context = UxTimelineContext::create();
        context->getTimeline()->changeVideoSize(1280, 720);
        context->getTimeline()->appendVideoTrack()->appendClip(path);
        const auto window = UxLiveWindow::create();
        host->addSubview(window);
        context->connectWindow(window);
        // The engine is given whole millionths: 18.5 becomes 18500000. The session takes the
        // number as it is.
        engine = measure(*window, [&](double time) { context->seek(int64_t(time * 1e6)); });
        // Disconnects the window while it and the context both still exist.
        context->connectWindow(nullptr);
    }
    const auto session = JqPlayerManager::create();
    KestromEnvironment::setLogLevel(3);
    const auto clip = JqPlayerClip::create();
    clip->mediaType = JqMediaType::kVideo;
    clip->setClipFilePath(path);
    session->insertClipAtLast(clip);
    session->setPrepareView(host);
    const double own = measure(*session->window(), [&](double time) { session->playerSeek(time); });
    std::printf("from a seek to the new picture: engine %.1f ms, session %.1f ms\n", engine, own);
}
