/*
 * Runs a job that finds objects in a film, and turns its answers into the app's own types. init()
 * checks the configuration, makes the runner and gives it the engine's extractor as its job. The
 * queries go to that same extractor, so results aren't stored here a second time. Pixels and masks
 * leave as RGBA images, a found object as a plain record.
 */
#include "kestrom/app/UxVideoInstanceExtractor.h"

#include <algorithm>
#include <opencv2/imgproc.hpp>

#include "kestrom/analysis/objects/VideoInstanceExtractor.h"
#include "kestrom/app/EngineRecords.h"
#include "kestrom/app/IOSEventReporter.h"

using namespace duzevuzuve;

namespace {

// Of grey pixels, or of blue, green and red ones. Null when there are none.
std::shared_ptr<platform::Image> cvMatToUIImage(const cv::Mat& pixels) {
    if (pixels.empty()) return nullptr;
    auto image = std::make_shared<platform::Image>();
    image->width = pixels.cols;
    image->height = pixels.rows;
    image->rgba.resize(pixels.total() * 4);
    // Lays a matrix over the image's own buffer. Size and type must be exactly what cvtColor()
    // will produce: otherwise it would allocate other memory and leave the buffer unfilled. A
    // picture of 2 x 3 pixels needs 24 bytes.
    cv::Mat target(pixels.size(), CV_8UC4, image->rgba.data());
    cv::cvtColor(pixels, target, pixels.channels() == 1 ? cv::COLOR_GRAY2RGBA : cv::COLOR_BGR2RGBA);
    return image;
}

// The cast isn't checked at run time. It relies on init() putting a VideoInstanceExtractor into
// job_.
VideoInstanceExtractor& extractor(const std::shared_ptr<CustomThread>& job) {
    return static_cast<VideoInstanceExtractor&>(*job);
}

}  // namespace

std::shared_ptr<UxVideoInstanceExtractor> UxVideoInstanceExtractor::init(
    const UxJobInput* input, const UxVideoInstanceExtractionConfig* config) {
    if (!config || !config->isValid()) {
        av_log(nullptr, AV_LOG_ERROR,
               "Invalid VideoInstanceExtractionConfig: model paths must be set\n");
        return nullptr;
    }
    // The runner comes before its job, because the reporter that the job is built with needs it.
    const auto runner = endOnMainThread(new UxVideoInstanceExtractor);
    runner->job_ = std::make_shared<VideoInstanceExtractor>(
        getJobInput(input), parseVideoInstanceExtractionConfig(config),
        std::make_shared<IOSEventReporter>(runner));
    return runner;
}

void UxVideoInstanceExtractor::stopJob() {
    UxJobRunner::stopJob();
    job_->stopThread();
}

int UxVideoInstanceExtractor::getFrameCount() const {
    return extractor(job_).getFrameCount();
}

std::shared_ptr<platform::Image> UxVideoInstanceExtractor::getFrameBitmap(int frame) const {
    return cvMatToUIImage(extractor(job_).getFrameImage(frame));
}

int UxVideoInstanceExtractor::getFrameIndex(int frame) const {
    return extractor(job_).getFrameIndex(frame);
}

int64_t UxVideoInstanceExtractor::getFrameTime(int frame) const {
    return extractor(job_).getFrameTime(frame);
}

int UxVideoInstanceExtractor::getInstanceCount() const {
    return extractor(job_).getInstanceCount();
}

std::string UxVideoInstanceExtractor::getInstanceName(int instance) const {
    return extractor(job_).getInstanceName(instance);
}

bool UxVideoInstanceExtractor::frameHasInstance(int frame, int instance) const {
    return extractor(job_).frameHasInstance(frame, instance, nullptr);
}

std::shared_ptr<UxTrackedObject> UxVideoInstanceExtractor::getFrameTrackObject(int frame,
                                                                               int instance) const {
    TrackedObject found;
    if (!extractor(job_).frameHasInstance(frame, instance, &found)) return nullptr;
    auto object = std::make_shared<UxTrackedObject>();
    object->boxX = found.rect.x;
    object->boxY = found.rect.y;
    object->boxWidth = found.rect.width;
    object->boxHeight = found.rect.height;
    object->label = found.label;
    object->prob = found.prob;
    object->trackId = found.track_id;
    // A mask value of 1 becomes 255, which is white, and 0 stays black. An empty mask leaves the
    // pointer null.
    if (!found.mask.empty()) object->mask = cvMatToUIImage(found.mask.pixels() * 255);
    return object;
}

int UxVideoInstanceExtractor::getFrameInstancePoints(int frame, int instance, UxVec2* points,
                                                     int maxPoints) const {
    TrackedObject found;
    // The buffer is checked first, so the extractor isn't asked when there is nowhere to write.
    if (!points || maxPoints <= 0 || !extractor(job_).frameHasInstance(frame, instance, &found)) {
        return 0;
    }
    const std::vector<cv::Point2f> chosen = found.getSelectedPointsFromMask(maxPoints);
    // transform() doesn't know how long the caller's buffer is. What keeps it within bounds is the
    // limit handed to getSelectedPointsFromMask().
    std::transform(chosen.begin(), chosen.end(), points, [](const cv::Point2f& point) {
        return UxVec2{point.x, point.y};
    });
    return static_cast<int>(chosen.size());
}
