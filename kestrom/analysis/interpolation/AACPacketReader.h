#pragma once

#include <string>
#include <vector>

#include "kestrom/core/AVDataQueue.h"
#include "kestrom/jobs/AVRawFrameReader.h"
#include "kestrom/media/encode/AACEncoder.h"

namespace duzevuzuve {

// The sound of a job's input as AAC packets: the file's own where they are good for an MP4, else
// encoded anew. prepareReader(), then readPkt() until none comes. Times count from the trim's
// start.
class AACPacketReader : public AVRawFrameReader, private AVEncodedDataReceiver {
public:
    AACPacketReader(const JobInput& input, const AVSampleAttributes& outFormat,
                    std::function<bool()> cancel);

    // False when reading failed, as read(). `got` tells whether there was a packet.
    bool readPkt(AVPacket* packet, bool& got);
    // How a muxer takes the packets; there after the first one.
    void getStreamInfos(std::vector<AVStreamParameters>& streams,
                        std::vector<std::string>& bsfs) const;

private:
    void prepareAdditonal() override;
    bool copyPacket(AVPacket* packet);
    void encodeFrame();
    bool openEncoder();
    void onEncodedDataRecvCB(AVPacket* packet) override { pktQueue_.push(packet); }

    const AVSampleAttributes outFormat_;
    bool needTranscode_ = false;
    bool needAdtstoasc_ = false;  // headers that an MP4 keeps elsewhere
    bool ended_ = false;
    std::unique_ptr<AACEncoder> aacEncoder_;  // made for the first frame
    AVDataQueue<AVPacket> pktQueue_;          // encoded, and not yet handed out
};

}  // namespace duzevuzuve
