// Exports a plain edit, two trimmed clips of 1080p30 with 16 s in all, and does the same edit with
// the ffmpeg tool: the same codec settings, in turn. Prints the engine's time over the tool's.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <string>

#include "kestrom/playback/TimelineContext.h"
#include "tests/support/EventLog.h"

using namespace duzevuzuve;

namespace {

const std::string kFolder = std::filesystem::temp_directory_path().string();
const std::string kSource = kFolder + "/kestrom_bench_edit.mp4";
const std::string kTool = FFMPEG_TOOLS "/ffmpeg -nostdin -v error -y ";

bool run(const std::string& command) {
    return std::system(command.c_str()) == 0;
}

// Moving, grainy, and in a film's colours: pure ones would lose their grain on the way through RGB.
bool makeSource() {
    return std::filesystem::exists(kSource) ||
           run(kTool +
               "-f lavfi -i testsrc2=s=2112x1188:r=30:d=20 -f lavfi -i sine=440:d=20 "
               "-vf \"format=yuv420p,lutyuv=y=60+val/2:u=64+val/2:v=64+val/2,"
               "noise=alls=8:allf=t,crop=1920:1080:96+90*sin(t*2):54+50*cos(t*3)\" "
               "-c:v libx264 -preset veryfast -b:v 12M -g 60 -c:a aac " +
               kSource);
}

bool exportWithEngine() {
    const auto events = std::make_shared<EventLog>();
    TimelineContext context(events);
    context.timeline()->changeTlVideoSize(1920, 1080);
    const auto track = context.timeline()->insertVideoTrack(0, kVideoTrackMain);
    track->insertClip(kSource, -1, 1000000, 9000000);
    track->insertClip(kSource, -1, 10000000, 18000000);

    const auto setting = std::make_shared<ExportSetting>();
    setting->path = kFolder + "/kestrom_bench_engine.mp4";
    setting->vsetting.width = 1920;
    setting->vsetting.height = 1080;
    setting->vsetting.hwencoder = false;
    setting->vsetting.rcmode = kRateConstantQuality;
    setting->vsetting.profile = "high";
    context.compile(setting);
    return events->waitForEnd(600) == "AVMuxerEnd";
}

bool exportWithTool() {
    return run(kTool + "-ss 1 -t 8 -i " + kSource + " -ss 10 -t 8 -i " + kSource +
               " -filter_complex \"[0:v]scale=1920:1080[a];[1:v]scale=1920:1080[b];"
               "[a][0:a][b][1:a]concat=n=2:v=1:a=1\" -c:v libx264 -preset superfast -crf 23 "
               "-profile:v high -g 30 -bf 0 -refs 1 -c:a aac -b:a 128k " +
               kFolder + "/kestrom_bench_tool.mp4");
}

double seconds(const std::function<bool()>& work) {
    const auto start = std::chrono::steady_clock::now();
    if (!work()) std::exit(1);
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

}  // namespace

int main() {
    av_log_set_level(AV_LOG_ERROR);
    if (!makeSource()) return 1;
    double engine = 1e9;
    double tool = 1e9;
    for (int round = 0; round < 3; ++round) {
        engine = std::min(engine, seconds(exportWithEngine));
        tool = std::min(tool, seconds(exportWithTool));
    }
    std::printf("engine %.2f s   tool %.2f s   ratio %.2f\n", engine, tool, engine / tool);
}
