#pragma once

#include <sys/resource.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

// What benchmarks compare with: the ffmpeg tool, and a film that gives both some work.
namespace bench {

inline const std::string kFolder = std::filesystem::temp_directory_path().string();
inline const std::string kTool = FFMPEG_TOOLS "/ffmpeg -nostdin -v error -y ";

inline bool run(const std::string& command) {
    return std::system(command.c_str()) == 0;
}

// 1080p30 or 720p30, moving, grainy, and in a film's colours: pure ones would lose their grain on
// the way through RGB. Made once; empty when that fails.
inline std::string film(int height = 1080, int seconds = 20) {
    const std::string length = std::to_string(seconds);
    const std::string path =
        kFolder + "/kestrom_bench_" + std::to_string(height) + "_" + length + ".mp4";
    const std::string size = height == 720 ? "1280:720" : "1920:1080";
    const bool made = std::filesystem::exists(path) ||
                      run(kTool + "-f lavfi -i testsrc2=s=2112x1188:r=30:d=" + length +
                          " -f lavfi -i sine=440:d=" + length +
                          " "
                          "-vf \"format=yuv420p,lutyuv=y=60+val/2:u=64+val/2:v=64+val/2,"
                          "noise=alls=8:allf=t,crop=" +
                          size +
                          ":96+90*sin(t*2):54+50*cos(t*3)\" "
                          "-c:v libx264 -preset veryfast -b:v 12M -g 60 -c:a aac " +
                          path);
    return made ? path : "";
}

// What one side took in each round: seconds, and processor seconds of all its threads.
struct Times {
    // who: RUSAGE_SELF, or RUSAGE_CHILDREN for commands. Ends the program when the work fails.
    void measure(int who, const std::function<bool()>& work) {
        const double processorStart = processorTime(who);
        const auto start = std::chrono::steady_clock::now();
        if (!work()) std::exit(1);
        const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
        wall.push_back(taken.count());
        processor.push_back(processorTime(who) - processorStart);
    }
    static double processorTime(int who) {
        rusage usage;
        getrusage(who, &usage);
        return double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
               double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
    }

    std::vector<double> wall, processor;
};

inline double median(std::vector<double> values) {
    std::ranges::sort(values);
    return values[values.size() / 2];
}

// The medians of some rounds in turn, so that both meet the same machine. On a busy one the
// processor times say more.
inline void compare(const char* name, const std::function<bool()>& engine,
                    const std::function<bool()>& tool, int rounds = 3) {
    Times engineTimes, toolTimes;
    for (int round = 0; round < rounds; ++round) {
        engineTimes.measure(RUSAGE_SELF, engine);
        toolTimes.measure(RUSAGE_CHILDREN, tool);
    }
    const auto print = [](const char* what, double engine, double tool) {
        std::printf("   %s %6.2f s / %6.2f s = %.2f", what, engine, tool, engine / tool);
    };
    std::printf("%-34s", name);
    print("time", median(engineTimes.wall), median(toolTimes.wall));
    print("processor", median(engineTimes.processor), median(toolTimes.processor));
    std::printf("\n");
    std::fflush(stdout);
}

}  // namespace bench
