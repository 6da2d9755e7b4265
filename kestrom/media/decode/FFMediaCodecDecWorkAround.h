#pragma once

#include <memory>
#include <vector>

#include "kestrom/core/AVPtr.h"
#include "kestrom/media/decode/AVStreamDecoder.h"

namespace duzevuzuve {

// Some hardware decoders time out before their first frame. This replaces such a decoder, once by
// another hardware decoder and then by software, and decodes again what the first had been given.
// Results are the decoder's own. It waits for a device whose hardware decodes.
class FFMediaCodecDecWorkAround {
public:
    int decodePushRecv(std::shared_ptr<AVStreamDecoder>& decoder, const AVPacket* packet,
                       AVDecodedDataReceiver* receiver);
    int decodeEOF(std::shared_ptr<AVStreamDecoder>& decoder, AVDecodedDataReceiver* receiver);
    void reset() { stash_.clear(); }

private:
    int restart(std::shared_ptr<AVStreamDecoder>& decoder, int status,
                AVDecodedDataReceiver* receiver);
    int decodeStash(AVStreamDecoder& decoder, AVDecodedDataReceiver* receiver) const;

    std::vector<AVPacketPtr> stash_;  // all packets until the first frame
};

}  // namespace duzevuzuve
