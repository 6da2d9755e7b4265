// Reverses 21 s of 1080p60 beside the ffmpeg tool, which decodes and encodes the same film forwards
// with the same codec settings. Prints the engine's time over the tool's, and its peak memory.

#include "bench/BenchMedia.h"
#include "kestrom/jobs/reverse/AVReverser.h"
#include "platform/Memory.h"
#include "tests/support/EventLog.h"

using namespace duzevuzuve;

namespace {

// The reverser and the tool both write to this path, one after the other.
const std::string kOut = bench::kFolder + "/kestrom_bench_reversed.mp4";

std::string smoothFilm() {
    const std::string path = bench::kFolder + "/kestrom_bench_1080p60.mp4", slow = bench::film();
    // The film is kept between runs and made only if it is not there yet.
    const bool made = std::filesystem::exists(path) ||
                      (!slow.empty() && bench::run(bench::kTool + "-stream_loop 2 -i " + slow +
                                                   " -an -vf setpts=PTS/2 -r 60 -t 21 -c:v libx264 "
                                                   "-preset veryfast -b:v 16M -g 60 " +
                                                   path));
    return made ? path : "";
}

bool reverse(const std::string& film, const VideoEncSetting& setting, const std::string& folder) {
    JobDesc desc;
    desc.inputs.emplace_back(film);
    desc.outFile = kOut;
    desc.tmpDir = folder;
    const auto events = std::make_shared<EventLog>();
    AVReverser job(desc, events, setting);
    if (!job.startReverser()) return false;
    // The job works on a thread of its own, so the events are read only after it has ended.
    // Exactly one "notify" counts as success.
    job.waitThreadExit();
    return events->values("notify").size() == 1;
}

}  // namespace

int main() {
    av_log_set_level(AV_LOG_ERROR);
    platform::shareMemoryPools();  // as the engine does when it starts
    const std::string film = smoothFilm();
    if (film.empty()) return 1;
    // An empty folder gives the rows named "one part", a real one those named "two parts".
    for (const std::string& folder : {std::string(), bench::kFolder})
        for (const int seconds : {1, 5}) {
            VideoEncSetting setting = plainVideoEncSetting();
            setting.gopsec = float(seconds);
            // This copy serves only to learn the bitrate for 1080p60, which is then handed to the
            // tool. The reverser gets the setting without a size.
            VideoEncSetting sized = setting;
            sized.width = 1920, sized.height = 1080, sized.framerate = 60;
            sized.checkBitrate();
            const std::string forwards =
                bench::kTool + "-i " + film +
                " -an -c:v libx264 -preset superfast -profile:v baseline -refs 1 -bf 0 "
                "-x264-params rc-lookahead=0:sync-lookahead=0:mbtree=0 -b:v " +
                std::to_string(sized.hwbitrate) + " -g " + std::to_string(60 * seconds) + " " +
                kOut;
            const std::string name = "key frame each " + std::to_string(seconds) + " s, " +
                                     (folder.empty() ? "one part" : "two parts");
            bench::compare(
                name.c_str(), [&] { return reverse(film, setting, folder); },
                [&] { return bench::run(forwards); });
            // Linux gives the peak in KB. It is the highest since the program began, so a later
            // row cannot show less than an earlier one, and child processes are not in it.
            rusage usage;
            getrusage(RUSAGE_SELF, &usage);
            std::printf("    peak memory so far: %ld MB\n", usage.ru_maxrss / 1024);
        }
}
