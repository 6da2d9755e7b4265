// Exports a plain edit, two trimmed clips of 1080p30 with 16 s in all, and does the same edit with
// the ffmpeg tool: the same codec settings, in turn. Prints the engine's time over the tool's.

#include "bench/BenchMedia.h"
#include "kestrom/playback/TimelineContext.h"
#include "tests/support/EventLog.h"

using namespace duzevuzuve;

namespace {

const std::string kSource = bench::film();

bool exportWithEngine() {
    const auto events = std::make_shared<EventLog>();
    TimelineContext context(events);
    context.timeline()->changeTlVideoSize(1920, 1080);
    const auto track = context.timeline()->insertVideoTrack(0, kVideoTrackMain);
    track->insertClip(kSource, -1, 1000000, 9000000);
    track->insertClip(kSource, -1, 10000000, 18000000);

    const auto setting = std::make_shared<ExportSetting>();
    setting->path = bench::kFolder + "/kestrom_bench_engine.mp4";
    setting->vsetting.width = 1920;
    setting->vsetting.height = 1080;
    setting->vsetting.hwencoder = false;
    setting->vsetting.rcmode = kRateConstantQuality;
    setting->vsetting.profile = "high";
    context.compile(setting);
    return events->waitForEnd(600) == "AVMuxerEnd";
}

bool exportWithTool() {
    return bench::run(bench::kTool + "-ss 1 -t 8 -i " + kSource + " -ss 10 -t 8 -i " + kSource +
                      " -filter_complex \"[0:v]scale=1920:1080[a];[1:v]scale=1920:1080[b];"
                      "[a][0:a][b][1:a]concat=n=2:v=1:a=1\" -c:v libx264 -preset superfast -crf 23 "
                      "-profile:v high -g 30 -bf 0 -refs 1 -c:a aac -b:a 128k " +
                      bench::kFolder + "/kestrom_bench_tool.mp4");
}

}  // namespace

int main() {
    av_log_set_level(AV_LOG_ERROR);
    if (kSource.empty()) return 1;
    bench::compare("two clips, 16 s", exportWithEngine, exportWithTool);
}
