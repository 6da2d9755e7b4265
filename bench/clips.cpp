// How long it takes to give 100 clips their media: what a person waits for when a project opens.
#include <chrono>
#include <cstdio>
#include <memory>
#include <vector>

#include "kestrom/source/ChangeableMediaSource.h"

using namespace duzevuzuve;

// Times 100 media sources being created and given the same video path, all through one shared
// manager. The manager is built before the clock starts, so its own cost stays out of the result.
int main(int argc, char** argv) {
    if (argc < 2) {
        std::fprintf(stderr, "usage: %s VIDEO\n", argv[0]);
        return 1;
    }
    av_log_set_level(AV_LOG_ERROR);
    const auto manager = std::make_shared<SourceManager>(std::make_shared<StreamingStates>(),
                                                         std::make_shared<CustomTaskThread>(false));
    // Declared outside the loop so that all sources live until main returns; destroying them is
    // not part of the time.
    std::vector<std::unique_ptr<ChangeableMediaSource>> clips;
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 100; ++i) {
        clips.push_back(std::make_unique<ChangeableMediaSource>(manager));
        clips.back()->setSrcPath(argv[1], kSourceNone);
    }
    const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
    std::printf("100 clips opened in %.1f ms\n", time.count());
}
