#include "kestrom/playback/MuxerDevice.h"

#include "kestrom/core/Assert.h"

namespace duzevuzuve {

MuxerDevice::MuxerDevice(std::shared_ptr<EventReporter> reporter,
                         std::shared_ptr<MuxerStream> audio, std::shared_ptr<MuxerStream> video,
                         std::shared_ptr<ExportSetting> setting)
    : reporter_(reporter),
      context_(std::move(reporter), std::move(audio), std::move(video), std::move(setting)) {
    threadName_ = "avmuxer";
}

MuxerDevice::~MuxerDevice() {
    releaseHandleThread();
}

void MuxerDevice::startMuxing(const PlayPeriod& period) {
    KESTROM_ASSERT(isQuit());
    period_ = period;
    startThread();
}

void MuxerDevice::abortMuxing(bool wait) {
    if (wait)
        releaseHandleThread();
    else
        stopThread();
}

void MuxerDevice::threadLoopInternal() {
    setThreadPriority(kThreadPriorityMax);
    while (!isQuit() && context_.checkMuxStatus()) {
        ++loopCount_;
        context_.prepareData(period_);
        context_.muxData();
    }
    context_.closeMux();
    const bool complete = context_.complete();
    av_log(nullptr, AV_LOG_INFO, "av muxer %s\n", complete ? "end" : "abort");
    if (complete) reporter_->reportEvent("notify", "AVMuxerEnd");
}

}  // namespace duzevuzuve
