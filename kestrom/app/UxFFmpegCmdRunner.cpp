/*
 * Builds runners for three kinds of ffmpeg conversion, which differ in the engine job they hold
 * and in how its description is made. In each, the runner comes first, because the job's event
 * reporter is constructed with it, and the job is then stored in the runner.
 */
#include "kestrom/app/UxFFmpegCmdRunner.h"

#include "kestrom/app/EngineRecords.h"
#include "kestrom/app/IOSEventReporter.h"
#include "kestrom/jobs/convert/ConvertFFmpegRunners.h"

using namespace duzevuzuve;

std::shared_ptr<UxFFmpegCmdRunner> UxFFmpegCmdRunner::initTs2Mp4(const UxJobDesc* desc) {
    const auto job = std::make_shared<JobDesc>();
    getJobDesc(desc, *job);
    // Not make_shared, because the runner needs the deleter that ends it on the main thread.
    const auto runner = endOnMainThread(new UxFFmpegCmdRunner);
    runner->job_ =
        std::make_shared<TsToMp4FFmpegRunner>(std::make_shared<IOSEventReporter>(runner), job);
    return runner;
}

std::shared_ptr<UxFFmpegCmdRunner> UxFFmpegCmdRunner::initAudioConverter(
    const UxJobDesc* desc, const UxAudioEncSetting* setting) {
    const auto runner = endOnMainThread(new UxFFmpegCmdRunner);
    runner->job_ = std::make_shared<AudioConvertFFmpegRunner>(
        std::make_shared<IOSEventReporter>(runner), getAudioCvtDesc(desc, setting));
    return runner;
}

// Despite the name it shares with the overload above, this one compresses a film: the added video
// settings select AVCompressFFmpegRunner.
std::shared_ptr<UxFFmpegCmdRunner> UxFFmpegCmdRunner::initAudioConverter(
    const UxJobDesc* desc, const UxAudioEncSetting* asetting, const UxVideoEncSetting* vsetting) {
    const auto runner = endOnMainThread(new UxFFmpegCmdRunner);
    runner->job_ = std::make_shared<AVCompressFFmpegRunner>(
        std::make_shared<IOSEventReporter>(runner), getCompressDesc(desc, asetting, vsetting));
    return runner;
}
