// Time from a seek to the first right picture in a 1080p film with a key frame every 10 s, beside
// what decoding from that key frame takes by itself, and from small steps behind it. And the time
// to give 100 clips their media.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <random>
#include <string>
#include <thread>
#include <vector>

#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "kestrom/source/ChangeableMediaSource.h"

using namespace duzevuzuve;

namespace {

using Clock = std::chrono::steady_clock;

double millisecondsSince(Clock::time_point start) {
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

// Decodes until the last frame at or before the target has come out.
class PlainDecoding : public AVDecodedDataReceiver {
public:
    explicit PlainDecoding(const std::string& path) : demuxer_(AVDemuxer::createDemuxer(path)) {
        demuxer_->prepare(kDemuxVideo);
        decoder_.open(demuxer_->getAVStreamParameters(false));
    }

    // Feeds packets from where the demuxer lands until the callback meets a frame at or past the
    // target. Frames come out in order of time, so those before it are decoded by then. If the
    // film ends first, the time up to there is returned.
    double seek(int64_t target) {
        const auto start = Clock::now();
        target_ = target;
        reached_ = false;
        // Without this, a frame left from the previous target could come out first and, if later
        // than the new one, end the loop at once.
        decoder_.flush();
        demuxer_->seekToUs(target);
        const AVPacketPtr packet = newAVPacket();
        while (!reached_ && demuxer_->read(packet.get(), false)) {
            decoder_.decodePushRecv(packet.get(), this);
            av_packet_unref(packet.get());
        }
        return millisecondsSince(start);
    }

private:
    void onDecodedDataRecvCB(AVFrame* frame) override { reached_ |= frame->pts >= target_; }
    bool onDecoderCallerExit() override { return reached_; }

    std::shared_ptr<AVDemuxer> demuxer_;
    FFmpegAVStreamDecoder decoder_;
    int64_t target_ = 0;
    bool reached_ = false;
};

// Sorts its own copy, so the caller's list stays as it was. With 50 values the median is index 25,
// the upper of the two middle ones; the list must not be empty.
void print(const char* what, std::vector<double> times) {
    std::sort(times.begin(), times.end());
    std::printf("%-28s median %7.1f ms   worst %7.1f ms\n", what, times[times.size() / 2],
                times.back());
}

}  // namespace

int main() {
    av_log_set_level(AV_LOG_ERROR);
    const std::string film = std::filesystem::temp_directory_path() / "kestrom_bench_1080p.mp4";
    // Made once and kept for later runs. At 30 frames a second -g 300 gives a key frame every 10
    // s, and -sc_threshold 0 stops x264 from adding more at changes of scene.
    if (!std::filesystem::exists(film) &&
        std::system((FFMPEG_TOOLS
                     "/ffmpeg -v error -nostdin -f lavfi -i testsrc2=s=1920x1080:r=30:d=60"
                     " -vf noise=alls=8:allf=t -pix_fmt yuv420p -c:v libx264"
                     " -preset veryfast -g 300 -sc_threshold 0 -bf 2 -b:v 8M " +
                     film)
                        .c_str())) {
        return 1;
    }
    const auto states = std::make_shared<StreamingStates>();
    states->setStatus(kStreamingPreview);
    const auto manager =
        std::make_shared<SourceManager>(states, std::make_shared<CustomTaskThread>(false));
    manager->changeCanvasSize({1920, 1080});
    ChangeableMediaSource source(manager);
    source.setSrcPath(film, kSourceVideo);
    source.setParentRange(0, kUnboundedEnd);
    const auto length = source.getRealDuration();
    if (length <= 0) return 1;

    PlainDecoding plain(film);
    SourceVideoRenderTarget target;
    PlayPeriod period;
    // The new period marks which seek a picture belongs to; waitForPicture compares against it.
    const auto seek = [&](int64_t time) {
        period.startNewPeriod(time);
        source.seek(period, false);
    };
    // Asks again after at least 0.2 ms, which is also the least it can return. The target still
    // holds the picture of the previous seek, so an image alone isn't enough: it must belong to
    // the current period.
    const auto waitForPicture = [&] {
        const auto start = Clock::now();
        do {
            std::this_thread::sleep_for(std::chrono::microseconds(200));
            source.getVideoRender(&target)->updateVideoTargetWithAutoCtl(
                PlayPeriod2PlayPoint(period), target);
        } while (!target.samePeriod(period) || !target.image());
        return millisecondsSince(start);
    };

    std::mt19937 random(1);
    std::vector<double> engine;
    std::vector<double> hasty;
    std::vector<double> step;
    std::vector<double> decoding;
    for (int i = 0; i < 50; ++i) {
        // Stays 100000 µs, three frames, before the end, so that plain decoding still finds a
        // frame at or past the target.
        const int64_t time = random() % (length - 100000);
        seek(time);
        engine.push_back(waitForPicture());
        decoding.push_back(plain.seek(time));
        // Counted from time, not from the last step: one frame on, one on, two on, one back, two
        // back. 4 * 100000 / 3 gives 133333 µs.
        for (const int64_t frames : {1, 2, 4, 3, 1}) {
            seek(time + frames * 100000 / 3);
            step.push_back(waitForPicture());
        }
        // Five seeks get 10 ms each, then the first target comes again, so hasty can be set
        // against engine target by target.
        for (int before = 0; before < 5; ++before) {
            seek(random() % (length - 100000));
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        seek(time);
        hasty.push_back(waitForPicture());
    }
    const auto opening = Clock::now();
    // Lives until main returns, so closing the clips isn't in the time.
    std::vector<std::unique_ptr<ChangeableMediaSource>> clips(100);
    for (auto& clip : clips) {
        clip = std::make_unique<ChangeableMediaSource>(manager);
        clip->setSrcPath(film, kSourceNone);
    }
    std::printf("100 clips opened in %.0f ms\n", millisecondsSince(opening));
    print("seek to first right picture", engine);
    print("the same after 5 others", hasty);
    print("a step of some frames", step);
    print("decoding from the key frame", decoding);
}
