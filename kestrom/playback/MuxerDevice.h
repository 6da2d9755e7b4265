#pragma once

#include "kestrom/core/CustomThread.h"
#include "kestrom/playback/MuxerContext.h"

namespace duzevuzuve {

// The thread that writes an export's file. It reports either ("notify", "AVMuxerEnd") for a
// complete file or one ("error", ...), and neither when it is aborted.
class MuxerDevice : public CustomThread {
public:
    // An export without sound has no audio stream.
    MuxerDevice(std::shared_ptr<EventReporter> reporter, std::shared_ptr<MuxerStream> audio,
                std::shared_ptr<MuxerStream> video, std::shared_ptr<ExportSetting> setting);
    ~MuxerDevice() override;

    void startMuxing(const PlayPeriod& period);
    // The file that was begun gets its end, but stays cut off.
    void abortMuxing(bool wait);
    int64_t getMuxingPts() const { return context_.getMuxingPts(); }  // us

private:
    void threadLoopInternal() override;

    std::shared_ptr<EventReporter> reporter_;
    MuxerContext context_;
    PlayPeriod period_;
};

}  // namespace duzevuzuve
