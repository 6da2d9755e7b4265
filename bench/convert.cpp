// Runs conversions beside the ffmpeg tool with the same codec settings, in turn, and the waveform
// of one hour of music beside decoding it once. Prints the engine's time over the tool's.

#include "bench/BenchMedia.h"
#include "kestrom/jobs/convert/AudioConverterWriter.h"
#include "kestrom/jobs/convert/ConvertFFmpegRunners.h"
#include "kestrom/jobs/convert/VideoConverterWriter.h"
#include "kestrom/jobs/waveform/WaveFormContext.h"
#include "tests/support/EventLog.h"

using namespace duzevuzuve;

namespace {

// Builds pairs of callables, an engine job and a tool command for the same work, and hands them to
// bench::compare, which runs them in turn. The inputs are made or found first, so the timed runs
// share them. Both sides write to this path plus an extension, one after the other, so a run
// replaces the output of the one before. A callable that returns false ends the program.
const std::string kOut = bench::kFolder + "/kestrom_bench_out";

// Each call of the result makes a new job, starts its thread and waits for it to end, so the
// measured time spans the whole conversion.
template <class Job, class Desc>
std::function<bool()> job(const std::string& input, const std::string& extension,
                          const Desc& settings) {
    return [=] {
        // A copy for each run: the input is appended below, and a shared description would gain
        // one more with each round.
        const auto desc = std::make_shared<Desc>(settings);
        desc->inputs.emplace_back(input);
        desc->outFile = kOut + extension;
        const auto events = std::make_shared<EventLog>();
        Job job(events, desc);
        job.startThread();
        job.waitThreadExit();
        // Exactly one "notify" event means success; none, or more than one, fails the round.
        return events->values("notify").size() == 1;
    };
}

std::function<bool()> tool(const std::string& arguments) {
    return [=] { return bench::run(bench::kTool + arguments); };
}

// MP3, made of one minute again and again.
std::string music(int minutes) {
    const std::string path =
        bench::kFolder + "/kestrom_bench_" + std::to_string(minutes) + "_minutes.mp3";
    const std::string minute = kOut + ".mp3";
    // The second command runs only if the first one worked. -stream_loop counts repeats after the
    // first pass, so 60 minutes need 59, and -c copy joins them without encoding again.
    const bool made = std::filesystem::exists(path) ||
                      (bench::run(bench::kTool +
                                  "-f lavfi -i anoisesrc=a=0.2:c=pink:d=60 -f lavfi "
                                  "-i sine=440:d=60 -filter_complex amix -ac 2 " +
                                  minute) &&
                       bench::run(bench::kTool + "-stream_loop " + std::to_string(minutes - 1) +
                                  " -i " + minute + " -c copy " + path));
    return made ? path : "";
}

}  // namespace

int main() {
    av_log_set_level(AV_LOG_ERROR);
    const std::string film = bench::film(), song = music(5), hour = music(60);
    if (film.empty() || song.empty() || hour.empty()) return 1;

    CompressDesc small;
    small.vsetting.codecname = "libx264";
    small.vsetting.width = 1280;
    small.vsetting.height = 720;
    small.vsetting.swbitrate = 3000000;
    small.vsetting.profile = "high";
    small.asetting.bitrate = 128000;
    // Differs from small only in its zero size; its counterpart is the tool command without -s.
    CompressDesc same = small;
    same.vsetting.width = same.vsetting.height = 0;
    // Starts with a space because it is put straight after the input path or the size.
    const std::string video =
        " -c:v libx264 -preset superfast -profile:v high -b:v 3000000 -g 30 -bf 2 -refs 1 "
        "-pix_fmt yuv420p -c:a aac -b:a 128000 " +
        kOut + ".mp4";
    const auto toSmall = tool("-i " + film + " -s 1280x720" + video);
    const auto toSame = tool("-i " + film + video);
    bench::compare("1080p to 720p", job<VideoConverterWriter>(film, ".mp4", small), toSmall);
    bench::compare("1080p to 720p, command line", job<AVCompressFFmpegRunner>(film, ".mp4", small),
                   toSmall);
    bench::compare("1080p anew", job<VideoConverterWriter>(film, ".mp4", same), toSame);
    bench::compare("1080p anew, command line", job<AVCompressFFmpegRunner>(film, ".mp4", same),
                   toSame);
    const std::string stream = kOut + ".ts";  // one minute
    // The film has 20 s; one pass and two repeats give the 60 s.
    if (!bench::run(bench::kTool + "-stream_loop 2 -i " + film + " -c copy " + stream)) return 1;
    // With nine rounds the median is the fifth of the sorted times.
    bench::compare("1 min of 1080p, TS to MP4", job<TsToMp4FFmpegRunner>(stream, ".mp4", JobDesc()),
                   tool("-i " + stream + " -c copy " + kOut + ".mp4"), 9);

    AudioCvtDesc sound;
    sound.asetting.bitrate = 128000;
    const auto toAac = tool("-i " + song + " -c:a aac -b:a 128000 " + kOut + ".m4a");
    bench::compare("5 min of MP3 to AAC", job<AudioConverterWriter>(song, ".m4a", sound), toAac);
    bench::compare("5 min of MP3, command line", job<AudioConvertFFmpegRunner>(song, ".m4a", sound),
                   toAac);
    bench::compare(
        "an hour's waveform, decoded once",
        [&] {
            const auto events = std::make_shared<EventLog>();
            WaveFormContext wave(events, hour, "");
            wave.waitThreadExit();
            // A full hour is 3600000000 microseconds, so a result more than 10 s short fails the
            // round.
            return wave.getDuration() > 3590000000;
        },
        tool("-i " + hour + " -f null -"));
}
