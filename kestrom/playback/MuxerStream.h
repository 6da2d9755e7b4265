#pragma once

#include <atomic>
#include <mutex>
#include <string>

#include "kestrom/core/AVDataQueueThreadSafe.h"
#include "kestrom/core/AVStreamParameters.h"
#include "kestrom/core/PlayPeriod.h"

namespace duzevuzuve {

// The packets of one exported stream on their way from its encoder to the muxer thread. Times are
// microseconds of the timeline.
class MuxerStream {
public:
    // The encoder's thread: parameters before the first packet; room before every packet.
    void setStreamPar(const AVStreamParameters& parameters);
    void setBsf(const std::string& names);
    // Waits up to 2 ms, so callers loop and watch their own quit flag.
    bool waitUtilCanPush();
    void pushPacket(AVPacket* packet, const PlayPeriod& period);
    void signalEOF(const PlayPeriod& period);

    // The muxer's thread.
    void getStreamParameter(AVStreamParameters& parameters) const;
    std::string getBsf() const;
    AVPacketPtr getPacket(const PlayPeriod& period, MediaRenderStatus& status, bool wait);
    // Without a limit while the muxer waits for the other stream: that one's encoder may itself be
    // waiting for this one to get further.
    void setUnlimited(bool unlimited) { unlimited_ = unlimited; }

private:
    AVDataQueueThreadSafe<AVPacket> queue_{50, 2000};
    std::atomic<bool> unlimited_{false};
    mutable std::mutex mutex_;  // guards what follows
    AVStreamParameters parameters_;
    std::string bsf_;
};

}  // namespace duzevuzuve
