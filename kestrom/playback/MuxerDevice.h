#pragma once

#include "kestrom/core/CustomThread.h"
#include "kestrom/playback/MuxerContext.h"

namespace duzevuzuve {

// The thread that writes an export's file.
class MuxerDevice : public CustomThread {
public:
    // An export without sound has no audio stream.
    MuxerDevice(std::shared_ptr<ExportOutcome> outcome, std::shared_ptr<MuxerStream> audio,
                std::shared_ptr<MuxerStream> video, std::shared_ptr<ExportSetting> setting);
    ~MuxerDevice() override;

    void startMuxing(const PlayPeriod& period);
    int64_t getMuxingPts() const { return context_.getMuxingPts(); }  // us

private:
    void threadLoopInternal() override;

    std::shared_ptr<ExportOutcome> outcome_;
    MuxerContext context_;
    PlayPeriod period_;
};

}  // namespace duzevuzuve
