/*
 * Runs a recoding job whose pictures pass by a network on their way to the encoder. prepare()
 * decides whether the job is worth doing, loads the network and opens the sound. After that
 * encode() takes the film's pictures in turn and encodes the drawn ones before the real one.
 * Encoded film packets arrive in onEncodedDataRecvCB(), which first writes the sound up to their
 * time. What belongs to one run lives in run_, which must exist from prepare() until the base's
 * transcode() has returned.
 */
#include "kestrom/analysis/interpolation/VideoInterpolator.h"

#include <algorithm>
#include <cmath>

#include "kestrom/core/TimeCost.h"

namespace duzevuzuve {
namespace {

constexpr int kHighestFps = 120;
constexpr int kMostParts = 8;  // that the time between two pictures is divided into

VideoEncSetting encSetting(const std::optional<VideoEncSetting>& asked, int fps) {
    VideoEncSetting setting = asked.value_or(plainVideoEncSetting());
    // A caller's own setting keeps its gopsec, whereas the lines below override the caller's
    // values too.
    if (!asked && fps > 60) setting.gopsec = 0.5F;
    setting.hwencoder = false;
    setting.forceIdr = true;
    setting.width = setting.height = 0;  // the film's
    return setting;
}

}  // namespace

VideoInterpolator::VideoInterpolator(const VideoInterpDesc& desc,
                                     std::shared_ptr<EventReporter> reporter,
                                     const std::optional<VideoEncSetting>& setting)
    : VideoRecodecCommon(desc, std::move(reporter), encSetting(setting, desc.interpFps)),
      interpDesc_(desc),
      targetFps_(std::min(desc.interpFps, kHighestFps)) {
    threadName_ = "videoInterp";
}

bool VideoInterpolator::transcode() {
    const TimeCost cost("videoInterp");
    run_.emplace();
    const bool done = prepare() && VideoRecodecCommon::transcode();
    run_.reset();
    return done;
}

bool VideoInterpolator::prepare() {
    input_.checkInput();
    const float fps = input_.info.frameRate;
    // The gain must be at least a fifth of the film's rate. For a target of 60, a film at 50 goes
    // on, as 10 isn't below 10, but one at 51 is refused, as 9 is below 10.2.
    if (float(targetFps_) - fps < fps / 5) {
        av_log(nullptr, AV_LOG_INFO,
               "VideoInterpolator input fps=%f is large enough for %d, no need to interp\n", fps,
               interpDesc_.interpFps);
        return reporter_.fail("discard_interp");
    }
    if (!run_->pictures.load(interpDesc_.modelDir, interpDesc_.modelName))
        return reporter_.fail("rifeLoadError", run_->pictures.error());
    return !mediaInfo_AudioValid(input_.info) || openSound();
}

bool VideoInterpolator::openSound() {
    const AVSampleAttributes format(AV_SAMPLE_FMT_FLTP, std::min(input_.info.sampleRate, 48000),
                                    std::min(input_.info.channels, 2));
    run_->sound = std::make_unique<AACPacketReader>(input_, format, [this] { return isQuit(); });
    if (run_->sound->prepareReader()) run_->sound->readPkt(run_->packet.get(), run_->packetValid);
    // Asked before the reader is dropped, since its error code goes with it: a failed read would
    // otherwise pass for a film without sound.
    const bool holds = soundHolds();
    if (!run_->packetValid) run_->sound.reset();  // none within the range
    return holds;
}

bool VideoInterpolator::soundHolds() {
    return !run_->sound || run_->sound->errorCode() == 0 ||
           reporter_.fail(input_.path + " can't be read to its end");
}

AVSampleAttributes VideoInterpolator::getReaderFormat() {
    const AVSampleAttributes format = VideoRecodecCommon::getReaderFormat();
    outFps_ = targetFps_;
    return format;
}

bool VideoInterpolator::prepareMuxer(const AVStreamParameters& film) {
    std::vector<AVStreamParameters> streams = {film};
    std::vector<std::string> bsfs = {""};
    if (run_->sound) run_->sound->getStreamInfos(streams, bsfs);
    return muxer_->prepare(streams, bsfs);
}

bool VideoInterpolator::transcodeFrames() {
    if (!VideoRecodecCommon::transcodeFrames()) return false;
    // Sound that lasts beyond the last film packet is still waiting; without a limit, the rest of
    // it goes out.
    writeAudioPkts(INT64_MAX);
    return soundHolds();
}

bool VideoInterpolator::encode(AVFrame* frame, int64_t pts) {
    frame->pts = pts;
    if (!run_->pictures.setFrame(frame))
        return reporter_.fail("rifeProcessError", run_->pictures.error());
    // The nearest one: films count in microseconds, which miss their own rates by a little.
    const int64_t slot = std::llround(double(pts) / 1e6 * targetFps_);
    // From 24 to 60 pictures a second, times of 0, 41667 and 83333 fall into slots 0, 3 and 5. The
    // gaps of 3 and 2 call for two drawn pictures, then one.
    const int64_t gap = slot - run_->lastSlot;
    run_->lastSlot = slot;
    // A gap of 0 or 1 draws nothing, and a long pause gets 7 pictures at most. They are encoded
    // before the real one, so that times keep rising.
    return encodeBetween(int(std::clamp<int64_t>(gap, 0, kMostParts))) &&
           VideoRecodecCommon::encode(frame, pts) && soundHolds();
}

bool VideoInterpolator::encodeBetween(int parts) {
    const AVFramePtr picture = newAVFrame();
    for (int i = 1; i < parts; ++i) {
        if (isQuit()) return false;
        if (!run_->pictures.interp(i, parts, picture.get()))
            return reporter_.fail("rifeProcessError", run_->pictures.error());
        if (!VideoRecodecCommon::encode(picture.get(), picture->pts)) return false;
    }
    return true;
}

void VideoInterpolator::onEncodedDataRecvCB(AVPacket* packet) {
    writeAudioPkts(packet->pts);
    VideoRecodecCommon::onEncodedDataRecvCB(packet);
}

void VideoInterpolator::writeAudioPkts(int64_t limit) {
    Run& run = *run_;
    while (run.packetValid && run.packet->pts <= limit && !isQuit()) {
        // Stream 1 is the sound, because prepareMuxer() lists the film first.
        muxer_->write(run.packet.get(), 1);
        run.sound->readPkt(run.packet.get(), run.packetValid);
    }
}

}  // namespace duzevuzuve
