// Looks through one minute of 1080p for its best moments, without a network, beside the ffmpeg tool
// that only decodes it, in turn. Prints the engine's time over the tool's.

#include "bench/BenchMedia.h"
#include "kestrom/analysis/moments/VideoAnalyserMgr.h"
#include "tests/support/EventLog.h"

using namespace duzevuzuve;

int main() {
    av_log_set_level(AV_LOG_ERROR);
    const std::string film = bench::film();
    const std::string minute = bench::kFolder + "/kestrom_bench_minute.mp4";
    if (film.empty() ||
        !bench::run(bench::kTool + "-stream_loop 2 -i " + film + " -c copy " + minute))
        return 1;
    const auto analyse = [&] {
        const auto events = std::make_shared<EventLog>();
        VideoAnalyserMgr job(events, "", true);
        JobDesc desc;
        desc.inputs.emplace_back(minute);
        job.startAnalyse({desc}, 10, 15);
        job.waitThreadExit();
        return events->values("notify").size() == 1 && !job.findBestSegments(0, 1, 5000000).empty();
    };
    bench::compare("best moments over decoding", analyse, [&] {
        return bench::run(bench::kTool + "-i " + minute + " -map 0:v -f null -");
    });
}
