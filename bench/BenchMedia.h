#pragma once

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <string>

// What benchmarks compare with: the ffmpeg tool, and a film that gives both some work.
namespace bench {

inline const std::string kFolder = std::filesystem::temp_directory_path().string();
inline const std::string kTool = FFMPEG_TOOLS "/ffmpeg -nostdin -v error -y ";

inline bool run(const std::string& command) {
    return std::system(command.c_str()) == 0;
}

// 20 s of 1080p30, moving, grainy, and in a film's colours: pure ones would lose their grain on the
// way through RGB. Made once; empty when that fails.
inline std::string film() {
    const std::string path = kFolder + "/kestrom_bench_edit.mp4";
    const bool made = std::filesystem::exists(path) ||
                      run(kTool +
                          "-f lavfi -i testsrc2=s=2112x1188:r=30:d=20 -f lavfi -i sine=440:d=20 "
                          "-vf \"format=yuv420p,lutyuv=y=60+val/2:u=64+val/2:v=64+val/2,"
                          "noise=alls=8:allf=t,crop=1920:1080:96+90*sin(t*2):54+50*cos(t*3)\" "
                          "-c:v libx264 -preset veryfast -b:v 12M -g 60 -c:a aac " +
                          path);
    return made ? path : "";
}

// Ends the program when the work fails.
inline double seconds(const std::function<bool()>& work) {
    const auto start = std::chrono::steady_clock::now();
    if (!work()) std::exit(1);
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The best of three rounds in turn, so that both meet the same machine.
inline void compare(const char* name, const std::function<bool()>& engine,
                    const std::function<bool()>& tool) {
    double engineTime = 1e9, toolTime = 1e9;
    for (int round = 0; round < 3; ++round) {
        engineTime = std::min(engineTime, seconds(engine));
        toolTime = std::min(toolTime, seconds(tool));
    }
    std::printf("%-34s engine %6.2f s   tool %6.2f s   ratio %.2f\n", name, engineTime, toolTime,
                engineTime / toolTime);
}

}  // namespace bench
