/*
 * Follows objects through a film on a thread of its own and keeps the outcome for callers on other
 * threads. The thread loads the models, chooses the frames, sends each decoded one through the
 * tracker and at last groups the detections into instances. Results are built privately and then
 * published as a whole behind a mutex, and the getters work on the pointer they took, so they
 * don't see half a result. Pictures aren't kept: getFrameImage() decodes them again with a second
 * reader, which has its own mutex.
 */
#include "kestrom/analysis/objects/VideoInstanceExtractor.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <opencv2/imgproc.hpp>

namespace duzevuzuve {
namespace {

constexpr int kShortestIntervalMs = 30;

cv::Mat avFrameToMat(const std::shared_ptr<AVFrame>& frame) {
    if (!frame) return {};
    // Expects RGB24, which openReader() asks for. The conversion writes to new memory, so the
    // result outlives the frame.
    const cv::Mat rgb(frame->height, frame->width, CV_8UC3, frame->data[0],
                      static_cast<size_t>(frame->linesize[0]));
    cv::Mat result;
    cv::cvtColor(rgb, result, cv::COLOR_RGB2BGR);
    return result;
}

// How many frames a second the tracker sees: at least one, or it would forget
// at once what it can't see.
int trackerFrameRate(int intervalMs) {
    const int interval = intervalMs > 0 ? intervalMs : kShortestIntervalMs;
    // An interval of 100 ms gives 10, one of 0 counts as 30 ms and gives 33, and 5000 ms would
    // round to 0 without the lower bound.
    return std::max(1, static_cast<int>(std::lround(1000.0 / interval)));
}

// The value in the ascending list that is nearest to this one; the lower of two.
int nearest(const std::vector<int>& list, int value) {
    const auto above = std::lower_bound(list.begin(), list.end(), value);
    if (above == list.end()) return list.back();
    if (above == list.begin() || *above - value < value - above[-1]) return *above;
    return above[-1];
}

template <class List>
bool has(const List& list, int index) {
    return index >= 0 && static_cast<size_t>(index) < list.size();
}

}  // namespace

VideoInstanceExtractor::VideoInstanceExtractor(const JobInput& input,
                                               const VideoInstanceExtractionConfig& config,
                                               std::shared_ptr<EventReporter> reporter)
    : input_(input), config_(config), reporter_(std::move(reporter)) {
    threadName_ = "VideoInstanceExtractor";
}

VideoInstanceExtractor::~VideoInstanceExtractor() {
    // Done here and not left to the base class: the loop uses members of this class, which are
    // gone once a base destructor runs.
    releaseHandleThread();
}

void VideoInstanceExtractor::threadLoopInternal() {
    // Until extract() succeeds the getters find these empty lists, and nothing of an earlier run.
    publish(std::make_shared<Results>());
    bool complete = false;
    try {
        complete = extract();
    } catch (const std::exception& problem) {  // no memory, or a picture that OpenCV refuses
        av_log(nullptr, AV_LOG_ERROR, "[VideoInstanceExtractor] %s\n", problem.what());
    }
    if (!reporter_) return;
    // Asked first, because extract() may return false just because it was cancelled, and that
    // isn't an error.
    if (isQuit()) {
        reporter_->reportEvent("notify", "cancelled");
    } else if (complete) {
        reporter_->reportEvent("notify", "complete");
    } else {
        reporter_->reportEvent("error", "extraction_failed");
    }
}

bool VideoInstanceExtractor::extract() {
    const auto tracker = loadModels();
    if (!tracker) return false;

    // Filled only after the reader is open, as choosing frames needs the reader and the reader
    // needs the callback. The callback therefore refers to it, and it must be ready before
    // extractVideoFrames() starts.
    std::vector<int> returned;
    bool networkRan = false;  // on any frame: else finding nothing says nothing about the film
    const auto results = std::make_shared<Results>();
    // Refers to local variables, so it must not be used after extract() has returned.
    const FrameExtractionCallback callback = {
        .cancel = [this] { return isQuit(); },
        .onFrame =
            [&](const ExtractedFrame& frame, size_t position, size_t count) {
                FrameTrackingResult result = {frame.frameIndex, frame.timestamp};
                // The tracker gets every tracked frame, also those that aren't returned, because
                // it follows objects from one frame to the next. 0 means success.
                if (tracker->detect_and_track(avFrameToMat(frame.frame), result.objects) == 0) {
                    networkRan = true;
                } else {
                    av_log(nullptr, AV_LOG_WARNING,
                           "[VideoInstanceExtractor] Detection failed for frame %d\n",
                           frame.frameIndex);
                }
                // Needs returned in ascending order. A chosen frame is kept even if its detection
                // failed, so that it still has an index and a time.
                if (std::binary_search(returned.begin(), returned.end(), frame.frameIndex)) {
                    results->frames.push_back(std::move(result));
                }
                if (reporter_) {
                    reporter_->reportTwoArgEvent(kExportPosition, static_cast<int64_t>(position),
                                                 static_cast<int64_t>(count));
                }
            }};
    const auto reader = openReader(callback);
    if (!reader) return false;
    // The config is in milliseconds, calculateFrameIndices() gets seconds: 0 becomes 30 ms and
    // then 0.03.
    const int interval = std::max(config_.trackingIntervalMs, kShortestIntervalMs);
    const std::vector<int> tracked = calculateFrameIndices(
        *reader, input_.trim, FrameExtractionStrategy::fixedInterval, interval / 1000.0, INT_MAX);
    returned = chooseReturned(*reader, tracked);
    if (!extractVideoFrames(*reader, tracked, callback)) return false;
    if (!networkRan || results->frames.empty()) return false;
    // Only the returned frames count here, so an object seen just in the frames between them is no
    // instance.
    results->instances = convertToInstanceResults(results->frames);
    av_log(nullptr, AV_LOG_INFO,
           "[VideoInstanceExtractor] %zu frames tracked, %zu returned, %zu instances\n",
           tracked.size(), results->frames.size(), results->instances.size());
    // Comes last: from here on other threads may read the lists without a lock, so they must not
    // change any more.
    publish(results);
    return true;
}

// Null when one of them can't be used.
std::unique_ptr<YOLO11_Track> VideoInstanceExtractor::loadModels() const {
    const VideoInstanceExtractionConfig& config = config_;
    if (config.yoloParamPath.empty() || config.yoloModelPath.empty() ||
        config.reidParamPath.empty() || config.reidModelPath.empty()) {
        av_log(nullptr, AV_LOG_ERROR, "[VideoInstanceExtractor] Model paths not configured\n");
        return nullptr;
    }
    auto tracker = std::make_unique<YOLO11_Track>();
    // load() answers 0 for success, load_botsort() true.
    if (tracker->load(config.yoloParamPath.c_str(), config.yoloModelPath.c_str(), config.useGPU) !=
        0) {
        av_log(nullptr, AV_LOG_ERROR, "[VideoInstanceExtractor] Failed to load YOLO model\n");
        return nullptr;
    }
    if (!tracker->load_botsort(config.reidParamPath, config.reidModelPath,
                               trackerFrameRate(config.trackingIntervalMs))) {
        av_log(nullptr, AV_LOG_ERROR, "[VideoInstanceExtractor] Failed to load BoTSORT\n");
        return nullptr;
    }
    // 0 or less leaves the tracker's own size.
    if (config.detectionTargetSize > 0) tracker->set_det_target_size(config.detectionTargetSize);
    tracker->set_convert_to_rgb(config.convertToRGB);
    return tracker;
}

// Both readers are opened with the same size, so boxes and masks found by the tracker fit the
// pictures of getFrameImage() without scaling.
std::shared_ptr<VideoFrameReader> VideoInstanceExtractor::openReader(
    const FrameExtractionCallback& callback) const {
    return createVideoFrameReader(
        input_, {config_.extractionWidth, config_.extractionHeight, AV_PIX_FMT_RGB24}, callback);
}

// Which of the tracked frames are kept.
std::vector<int> VideoInstanceExtractor::chooseReturned(const VideoFrameReader& reader,
                                                        const std::vector<int>& tracked) const {
    // No interval of its own means that all tracked frames are returned.
    if (config_.returnIntervalMs <= 0 || tracked.empty()) return tracked;
    const int interval =
        std::max({config_.returnIntervalMs, config_.trackingIntervalMs, kShortestIntervalMs});
    // A negative maximum stands for no limit.
    const int most = config_.returnMaxFrames >= 0 ? config_.returnMaxFrames : INT_MAX;
    std::vector<int> result = calculateFrameIndices(
        reader, input_.trim, FrameExtractionStrategy::fixedInterval, interval / 1000.0, most);
    // Only tracked frames reach the callback, so an index between them would find no match there.
    // With 6 and 9 tracked, 7 becomes 6.
    for (int& index : result) index = nearest(tracked, index);
    // 5 and 7 would both become 6. Equal ones are neighbours in an ascending list, so unique()
    // finds them all.
    result.erase(std::unique(result.begin(), result.end()), result.end());
    return result;
}

std::shared_ptr<const VideoInstanceExtractor::Results> VideoInstanceExtractor::results() const {
    // Guards only the copying of the pointer. The caller's copy keeps the lists alive even if
    // publish() replaces them meanwhile.
    std::lock_guard lock(resultsMutex_);
    return results_;
}

void VideoInstanceExtractor::publish(std::shared_ptr<const Results> results) {
    std::lock_guard lock(resultsMutex_);
    results_ = std::move(results);
}

int VideoInstanceExtractor::getFrameCount() const {
    return static_cast<int>(results()->frames.size());
}

int VideoInstanceExtractor::getInstanceCount() const {
    return static_cast<int>(results()->instances.size());
}

int32_t VideoInstanceExtractor::getFrameIndex(int frame) const {
    const auto results = this->results();
    // Wrong indices, negative ones included, give -1 here, INT64_MIN for a time and an empty name,
    // so callers can ask without checking first.
    return has(results->frames, frame) ? results->frames[frame].frameIndex : -1;
}

int64_t VideoInstanceExtractor::getFrameTime(int frame) const {
    const auto results = this->results();
    return has(results->frames, frame) ? results->frames[frame].frameTime : INT64_MIN;
}

std::string VideoInstanceExtractor::getInstanceName(int instance) const {
    const auto results = this->results();
    return has(results->instances, instance) ? results->instances[instance].getName() : "";
}

bool VideoInstanceExtractor::frameHasInstance(int frame, int instance, TrackedObject* out) const {
    const auto results = this->results();
    if (!has(results->instances, instance)) {
        av_log(nullptr, AV_LOG_ERROR, "[frameHasInstance] Invalid instance_index=%d (count=%zu)\n",
               instance, results->instances.size());
        return false;
    }
    if (!has(results->frames, frame)) {
        av_log(nullptr, AV_LOG_ERROR, "[frameHasInstance] Invalid findex=%d (count=%zu)\n", frame,
               results->frames.size());
        return false;
    }
    for (const TrackedObject& object : results->frames[frame].objects) {
        // The instance's position comes from sorting by size and has nothing to do with the
        // tracker, so the two are matched by track id.
        if (object.track_id != results->instances[instance].track_id) continue;
        // Written only when the object is found; out may be null if just the answer is wanted.
        if (out) *out = object;
        return true;
    }
    return false;
}

cv::Mat VideoInstanceExtractor::getFrameImage(int frame) {
    const auto results = this->results();
    if (!has(results->frames, frame)) return {};
    const FrameTrackingResult& found = results->frames[frame];
    // Held during the reading too, since all callers share one reader.
    std::lock_guard lock(imagesMutex_);
    // Opened at the first request and kept for the next ones. If it can't be opened, the image is
    // empty and the next call tries again.
    if (!images_) images_ = openReader({});
    cv::Mat image = avFrameToMat(images_ ? images_->readFrame(found.frameIndex) : nullptr);
    if (config_.saveAnnotatedFrames && !image.empty()) {
        // Draws on this call's own copy, so the marks don't get into later pictures.
        YOLO11_Track::draw_tracks(image, found.objects);
    }
    return image;
}

}  // namespace duzevuzuve
