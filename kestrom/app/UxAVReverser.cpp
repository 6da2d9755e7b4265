/*
 * Builds a runner around an AVReverser and starts it through that class's own startReverser.
 */
#include "kestrom/app/UxAVReverser.h"

#include "kestrom/app/EngineRecords.h"
#include "kestrom/app/IOSEventReporter.h"
#include "kestrom/jobs/reverse/AVReverser.h"

using namespace duzevuzuve;

std::shared_ptr<UxAVReverser> UxAVReverser::init(const UxJobDesc* desc,
                                                 const UxVideoEncSetting* setting) {
    JobDesc job;
    getJobDesc(desc, job);
    const auto runner = endOnMainThread(new UxAVReverser);
    runner->job_ = std::make_shared<AVReverser>(
        job, std::make_shared<IOSEventReporter>(runner),
        setting ? parseVideoEncSetting(setting) : plainVideoEncSetting());
    return runner;
}

bool UxAVReverser::startJob() {
    // The cast is unchecked: it relies on init having put an AVReverser into job_, so nothing else
    // may be stored there.
    return static_cast<AVReverser&>(*job_).startReverser();
}
