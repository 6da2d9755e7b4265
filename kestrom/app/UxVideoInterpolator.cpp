/*
 * Converts the app's description of an interpolation job for the engine and ties the two together:
 * the runner holds the job, and the job reports to the runner.
 */
#include "kestrom/app/UxVideoInterpolator.h"

#include "kestrom/analysis/interpolation/VideoInterpolator.h"
#include "kestrom/app/EngineRecords.h"
#include "kestrom/app/IOSEventReporter.h"

using namespace duzevuzuve;

std::shared_ptr<UxVideoInterpolator> UxVideoInterpolator::init(const UxVideoInterpDesc* desc,
                                                               const UxVideoEncSetting* setting) {
    VideoInterpDesc job;
    getVideoInterpDesc(desc, job);
    // Stays empty for a null setting, so the job can tell that none was given.
    std::optional<VideoEncSetting> encSetting;
    if (setting) encSetting = parseVideoEncSetting(setting);
    const auto runner = endOnMainThread(new UxVideoInterpolator);
    runner->job_ = std::make_shared<VideoInterpolator>(
        job, std::make_shared<IOSEventReporter>(runner), encSetting);
    return runner;
}
