#include "kestrom/analysis/moments/VideoAnalyser.h"

#include <algorithm>

namespace duzevuzuve {

// All work at the same time, each with a thread.
struct VideoAnalyser::Detectors {
    Detectors(VideoClipFeatures& features, VideoOrientation orientation)
        : scenes(std::make_unique<SceneDetector>(features)),
          blur(std::make_unique<BlurDetector>(features)),
          objects(orientation) {}

    void finish(VideoClipFeatures& features, const std::function<bool()>& cancel) {
        objects->sendFrame(nullptr, cancel);
        scenes.finish();
        blur.finish();
        objects->waitComplete(cancel);
        features.visualObjects = objects->visualObjects();
    }

    ThreadDetector scenes;
    ThreadDetector blur;
    YoloObjDetTaskMgr objects;
};

VideoAnalyser::VideoAnalyser(const JobInput& input, int step, int odStep,
                             std::function<bool()> cancel)
    : VideoHandlerCommon(input), step_(step), odStep_(odStep), cancel_(std::move(cancel)) {
    minFps_ = maxFps_ = 30;
    maxWidth_ = maxHeight_ = 640;
    snapSize_ = false;
    useHwDecoder_ = !YoloObjDetTaskRunner::usingGPU();
}

// Frames come in their own size: only those that are looked at are scaled.
AVSampleAttributes VideoAnalyser::getReaderFormat() {
    AVSampleAttributes format = VideoHandlerCommon::getReaderFormat();
    format.width = format.height = 0;
    format.format = AV_PIX_FMT_NONE;
    return format;
}

std::string VideoAnalyser::analyze(const std::function<void(int64_t)>& onProgress) {
    if (!openReader(cancel_)) return input_.path + " open reader failed";
    if (!reader_->prepareReader()) return input_.path + " prepare read failed";
    features_->width = input_.info.width;
    features_->height = input_.info.height;

    Detectors detectors(*features_, VideoOrientation(input_.info.rotation));
    const bool complete = readFrames(detectors, onProgress);
    if (cancel_()) return {};
    detectors.finish(*features_, cancel_);
    updateRates();
    features_->updateTotalSceneScore();
    features_->printFeatures();
    return complete || cancel_() ? "" : input_.path + " read frame failed";
}

bool VideoAnalyser::readFrames(Detectors& detectors,
                               const std::function<void(int64_t)>& onProgress) {
    constexpr int64_t kPause = 1000000;
    const int64_t start = input_.trim.getStartUs();
    int64_t reported = start;
    int64_t before = -1;
    std::shared_ptr<AVFrame> frame, next;
    reader_->read(frame, true);
    while (frame && !cancel_()) {
        reader_->read(next, true);
        if (frame->pts - reported >= kPause) {
            reported = frame->pts;
            onProgress(reported - start);
        }
        // Where it lies among 30 frames a second: a film with fewer isn't measured less often.
        const int64_t number = av_rescale(frame->pts - start, maxFps_, 1000000);
        const auto isDue = [&](int step) {
            return (number + step) / step > (before + step) / step;
        };
        if (!examine(frame.get(), isDue(step_), isDue(odStep_), !next, detectors)) return false;
        before = number;
        frame = std::move(next);
    }
    return reader_->errorCode() == 0;
}

// False when the frame can't be converted. The last one is measured in any case, so that the scores
// reach to the film's end; but it is too close to the one before to tell a new scene.
bool VideoAnalyser::examine(AVFrame* frame, bool measured, bool searched, bool last,
                            Detectors& detectors) {
    if (!measured && !searched && !last) return true;
    const AVFrame* scaled = doFrameScale(frame);
    if (!scaled) return false;
    if (measured) detectors.scenes.sendFrame(scaled);
    if (measured || last) detectors.blur.sendFrame(scaled);
    if (searched || last) detectors.objects->sendFrame(scaled, cancel_);
    return true;
}

// As the packets tell: headers may not.
void VideoAnalyser::updateRates() {
    const AVRawFrameReader::Statistics& packets = reader_->statistics();
    if (packets.packetCount < 2) return;
    const double seconds =
        double(std::max<int64_t>(packets.maxPts - packets.minPts, 1000000)) / 1e6;
    features_->frameRate = std::max((packets.packetCount - 1) / seconds, 1.0);
    features_->bitRate = int64_t(std::max(double(packets.bits) / seconds, 256000.0));
}

}  // namespace duzevuzuve
