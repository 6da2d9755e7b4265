// How fast the engine decodes a 4K H.264 film beside the ffmpeg tool, both with all their threads.
// The tool also has to start and to write frames to nowhere; the engine also has to count them.

#include <sys/resource.h>
#include <sys/wait.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <string>

#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"
#include "kestrom/media/demux/AVDemuxer.h"

using namespace duzevuzuve;

namespace {

// Decodes one 4K film five times in the engine and five times with the ffmpeg tool, in turn, and
// prints frame rates, processor time for a frame and the ratios. measure keeps the lowest wall and
// processor times in a Cost, which starts high so that the first round replaces it. The engine's
// path is demuxer to decoder to Counter, and the count it returns serves for both sides' figures.
struct Cost {
    double wall = 1e9;
    double cpu = 1e9;
};

double cpuSeconds(int who) {
    rusage usage{};
    // The counters cover all threads of the process. For children they grow only once a child has
    // been waited for, which std::system does before it returns.
    getrusage(who, &usage);
    return double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
           double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
}

// The processor counters run on for the life of the process, so the difference is what counts.
// Both minimums are kept apart and may come from different rounds.
void measure(Cost& best, int who, const std::function<void()>& decode) {
    const double cpu = cpuSeconds(who);
    const auto start = std::chrono::steady_clock::now();
    decode();
    const std::chrono::duration<double> wall = std::chrono::steady_clock::now() - start;
    best.wall = std::min(best.wall, wall.count());
    best.cpu = std::min(best.cpu, cpuSeconds(who) - cpu);
}

struct Counter : AVDecodedDataReceiver {
    // The frame is neither kept nor copied, so receiving adds next to nothing to the decoding
    // time.
    void onDecodedDataRecvCB(AVFrame*) override { frames++; }
    int frames = 0;
};

int decodeInEngine(const std::string& path) {
    Counter counter;
    const auto demuxer = AVDemuxer::createDemuxer(path);
    FFmpegAVStreamDecoder decoder;
    if (demuxer->prepare(kDemuxVideo) < 0 || !decoder.open(demuxer->getAVStreamParameters(false)))
        return 0;
    const AVPacketPtr packet = newAVPacket();
    // One packet serves for the whole film: it is released after each decode, before the next read
    // fills it again.
    for (; demuxer->read(packet.get(), false); av_packet_unref(packet.get()))
        decoder.decodePushRecv(packet.get(), &counter);
    // A decoder holds frames back for reordering and for its threads. Without this step the last
    // ones would not be counted.
    decoder.decodeEOF(&counter);
    return counter.frames;
}

}  // namespace

int main() {
    av_log_set_level(AV_LOG_ERROR);
    const std::string film = std::filesystem::temp_directory_path() / "kestrom_bench_4k.mp4";
    const std::string ffmpeg = FFMPEG_TOOLS "/ffmpeg -v error -nostdin -y ";
    // An existing film is reused; otherwise a non-zero exit of the tool ends the program.
    if (!std::filesystem::exists(film) &&
        std::system((ffmpeg +
                     "-f lavfi -i testsrc2=s=3840x2160:r=30:d=10,noise=alls=8 -c:v libx264 "
                     "-preset veryfast -b:v 40M -pix_fmt yuv420p " +
                     film)
                        .c_str()))
        return 1;

    Cost engine;
    Cost program;
    int frames = 0;
    for (int round = 0; round < 5; round++) {
        measure(engine, RUSAGE_SELF, [&] { frames = decodeInEngine(film); });
        measure(program, RUSAGE_CHILDREN, [&] {
            if (std::system((ffmpeg + "-i " + film + " -map 0:v -f null -").c_str())) std::exit(1);
        });
    }
    std::printf("%d frames of 3840x2160\n", frames);
    std::printf("engine %.0f fps, %.1f ms cpu a frame\n", frames / engine.wall,
                engine.cpu * 1e3 / frames);
    std::printf("ffmpeg %.0f fps, %.1f ms cpu a frame\n", frames / program.wall,
                program.cpu * 1e3 / frames);
    // Speed divides the tool's time by the engine's, so above 1 the engine is faster: 2 s against
    // 1 s prints 2.00. For cpu it is the other way round, and below 1 the engine uses less.
    std::printf("engine / ffmpeg: speed %.2f, cpu %.2f\n", program.wall / engine.wall,
                engine.cpu / program.cpu);
}
