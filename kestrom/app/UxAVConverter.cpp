/*
 * Builds runners for three kinds of conversion: joined sound, joined film, and a film repeated
 * under sound. Each factory turns the caller's description into the engine's, creates the runner
 * and stores the matching job in its job_. The methods that drive the job come from
 * UxThreadJobRunner.
 */
#include "kestrom/app/UxAVConverter.h"

#include "kestrom/app/EngineRecords.h"
#include "kestrom/app/IOSEventReporter.h"
#include "kestrom/jobs/convert/AudioConverterWriter.h"
#include "kestrom/jobs/convert/VideoConverterWriter.h"
#include "kestrom/jobs/convert/VideoRelooper.h"

using namespace duzevuzuve;

std::shared_ptr<UxAVConverter> UxAVConverter::initAudioConverter(const UxJobDesc* desc,
                                                                 const UxAudioEncSetting* setting) {
    // The runner has to exist before its job, because the job's constructor takes a reporter that
    // is itself built from the runner.
    const auto runner = endOnMainThread(new UxAVConverter);
    runner->job_ = std::make_shared<AudioConverterWriter>(
        std::make_shared<IOSEventReporter>(runner), getAudioCvtDesc(desc, setting));
    return runner;
}

std::shared_ptr<UxAVConverter> UxAVConverter::initVideoConverter(
    const UxJobDesc* desc, const UxAudioEncSetting* asetting, const UxVideoEncSetting* vsetting) {
    const auto runner = endOnMainThread(new UxAVConverter);
    runner->job_ = std::make_shared<VideoConverterWriter>(
        std::make_shared<IOSEventReporter>(runner), getCompressDesc(desc, asetting, vsetting));
    return runner;
}

std::shared_ptr<UxAVConverter> UxAVConverter::initVideoRelooper(const UxJobDesc* desc,
                                                                const UxJobInput* video) {
    const auto reloop = std::make_shared<VideoReloopDesc>();
    // Fills the part that the description shares with other jobs; the film to repeat is added
    // separately below.
    getJobDesc(desc, *reloop);
    reloop->video = getJobInput(video);
    const auto runner = endOnMainThread(new UxAVConverter);
    runner->job_ =
        std::make_shared<VideoRelooper>(std::make_shared<IOSEventReporter>(runner), reloop);
    return runner;
}
