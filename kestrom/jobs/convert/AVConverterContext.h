#pragma once

#include <cstdint>
#include <memory>

#include "kestrom/core/AVPtr.h"
#include "kestrom/jobs/convert/AVConverter.h"

namespace duzevuzuve {

// Moves the packets of one input to its place in the output: readPacket(), write packet(),
// packetWritten().
class AVConverterContext {
public:
    // Without a converter the context is at its end from the start. Times are microseconds; packets
    // that don't know their duration last for the default one.
    AVConverterContext(std::shared_ptr<PacketConverter> converter, int64_t outputOffset,
                       const JobInput& input, int64_t defaultDuration)
        : converter_(std::move(converter)),
          path_(input.path),
          shift_(outputOffset - input.trim.getStartUs()),
          defaultDuration_(defaultDuration),
          endPosition_(outputOffset),
          ended_(!converter_) {}

    // Whether a packet is there; reads one unless the last is still to be written.
    bool readPacket();
    AVPacket* packet() const { return pending_ ? packet_.get() : nullptr; }
    void packetWritten() { pending_ = false; }

    bool ended() const { return ended_ && !pending_; }  // by an error, too
    bool failed() const { return failed_; }
    const std::string& cause() const { return converter_->cause(); }  // of the failure
    const std::string& path() const { return path_; }
    // Where the packets read so far end in the output.
    int64_t endPosition() const { return endPosition_; }
    ConvertedStream getStreamInfo() const { return converter_->getStreamInfo(); }

private:
    const std::shared_ptr<PacketConverter> converter_;
    const std::string path_;
    const int64_t shift_;
    const int64_t defaultDuration_;
    int64_t endPosition_;
    bool ended_;
    bool failed_ = false;
    AVPacketPtr packet_ = newAVPacket();
    bool pending_ = false;
};

}  // namespace duzevuzuve
