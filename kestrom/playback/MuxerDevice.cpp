/*
 * Runs one export's muxing on its own thread, from creating the file to settling the outcome. The
 * loop ends when all is written, something failed or the thread is told to quit; finishFile
 * follows in each case, and success is reported only after it.
 */
#include "kestrom/playback/MuxerDevice.h"

#include "kestrom/core/Assert.h"

namespace duzevuzuve {

MuxerDevice::MuxerDevice(std::shared_ptr<ExportOutcome> outcome, std::shared_ptr<MuxerStream> audio,
                         std::shared_ptr<MuxerStream> video, std::shared_ptr<ExportSetting> setting)
    : outcome_(outcome),
      context_(std::move(outcome), std::move(audio), std::move(video), std::move(setting)) {
    threadName_ = "avmuxer";
}

MuxerDevice::~MuxerDevice() {
    // The thread uses context_, which is destroyed before the base class's destructor runs.
    releaseHandleThread();
}

void MuxerDevice::startMuxing(const PlayPeriod& period) {
    KESTROM_ASSERT(isQuit());
    period_ = period;
    startThread();
}

void MuxerDevice::threadLoopInternal() {
    setThreadPriority(kThreadPriorityMax);
    context_.createFile();
    while (!isQuit() && context_.checkMuxStatus()) {
        ++loopCount_;
        context_.prepareData(period_);
        context_.muxData();
    }
    const bool complete = context_.finishFile();
    av_log(nullptr, AV_LOG_INFO, "av muxer %s\n", complete ? "end" : "abort");
    if (complete) outcome_->complete();
}

}  // namespace duzevuzuve
