#include "kestrom/app/UxThreadJobRunner.h"

#include "kestrom/core/CustomThread.h"

bool UxThreadJobRunner::startJob() {
    return job_ && (!job_->isQuit() || job_->startThread());
}

void UxThreadJobRunner::stopJob() {
    if (job_) job_->releaseHandleThread();
    UxJobRunner::stopJob();  // last: what the job said until its end isn't heard either
}
