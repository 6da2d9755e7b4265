/*
 * Builds two kinds of recoding job behind one runner class: a plain one, and one that extracts the
 * alpha. In both, the description is converted first, then the runner is made, and the job last,
 * as its reporter needs the runner.
 */
#include "kestrom/app/UxVideoRecodec.h"

#include "kestrom/app/EngineRecords.h"
#include "kestrom/app/IOSEventReporter.h"
#include "kestrom/jobs/recodec/VideoRecodecCommon.h"

using namespace duzevuzuve;

std::shared_ptr<UxVideoEncSetting> UxVideoRecodec::getDefaultEncSetting() {
    auto setting = UxVideoEncSetting::create();
    setting->width = setting->height = 1024;
    setting->gopsec = 5;
    setting->rcmode = kRateConstantQuality;
    // Counts because rcmode asks for constant quality; a lower number gives a better and larger
    // film.
    setting->crf = 27;
    setting->profile = "high";
    setting->preset = "medium";
    setting->maxbframes = 3;
    setting->refs = 3;
    setting->hwencoder = false;
    return setting;
}

bool UxVideoRecodec::needExtractAlpha(const std::string& path) {
    return VideoAlphaRecodec::needRecodecAlpha(path);
}

std::shared_ptr<UxVideoRecodec> UxVideoRecodec::init(const UxJobDesc* desc,
                                                     const UxVideoEncSetting* setting) {
    JobDesc job;
    getJobDesc(desc, job);
    const auto runner = endOnMainThread(new UxVideoRecodec);
    // Taken from the converted job, so getOutputPath() names the path that the job itself was
    // given.
    runner->outputPath_ = job.outFile;
    runner->job_ = std::make_shared<VideoRecodecCommon>(
        job, std::make_shared<IOSEventReporter>(runner),
        setting ? parseVideoEncSetting(setting) : plainVideoEncSetting());
    return runner;
}

std::shared_ptr<UxVideoRecodec> UxVideoRecodec::initWithAlphaExtract(const UxJobDesc* desc) {
    JobDesc job;
    getJobDesc(desc, job);
    const auto runner = endOnMainThread(new UxVideoRecodec);
    runner->outputPath_ = job.outFile;
    runner->job_ =
        std::make_shared<VideoAlphaRecodec>(job, std::make_shared<IOSEventReporter>(runner));
    return runner;
}

void UxVideoRecodec::stopJob() {
    UxJobRunner::stopJob();
    job_->stopThread();
}
