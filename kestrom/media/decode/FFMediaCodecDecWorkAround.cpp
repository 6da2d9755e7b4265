/*
 * Keeps copies of the packets given to a hardware decoder until its first frame, and replays them
 * into a replacement if it times out before that. The caller's shared pointer is exchanged in
 * place, so the caller goes on with the new decoder. Once there is output, the next packet empties
 * the stash and no replacement happens any more.
 */
#include "kestrom/media/decode/FFMediaCodecDecWorkAround.h"

#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"
#include "kestrom/media/decode/VTBDecoder.h"

namespace duzevuzuve {

namespace {

constexpr int kTimedOut = AVERROR(ETIMEDOUT);

// Software counts as having output even before its first frame, so it is never replaced.
bool hasOutput(const AVStreamDecoder& decoder) {
    return decoder.isSoftware() || decoder.receivedFrames() > 0;
}

// Hardware that doesn't open falls through to software at once. Null means that software failed
// too.
std::shared_ptr<AVStreamDecoder> openDecoder(const AVStreamParameters& stream, bool hardware) {
    std::shared_ptr<AVStreamDecoder> decoder;
    if (hardware) {
        decoder = std::make_shared<VTBDecoder>(false);
        if (decoder->open(stream)) return decoder;
    }
    decoder = std::make_shared<FFmpegAVStreamDecoder>();
    return decoder->open(stream) ? decoder : nullptr;
}

}  // namespace

int FFMediaCodecDecWorkAround::decodePushRecv(std::shared_ptr<AVStreamDecoder>& decoder,
                                              const AVPacket* packet,
                                              AVDecodedDataReceiver* receiver) {
    if (hasOutput(*decoder))
        reset();
    else
        stash_.emplace_back(av_packet_clone(packet));
    return restart(decoder, decoder->decodePushRecv(packet, receiver), receiver);
}

int FFMediaCodecDecWorkAround::decodeEOF(std::shared_ptr<AVStreamDecoder>& decoder,
                                         AVDecodedDataReceiver* receiver) {
    if (!decoder) return 0;
    const int result = restart(decoder, decoder->decodeEOF(receiver), receiver);
    reset();
    return result;
}

// Each round runs only while the status is a timeout. If the second hardware decoder times out as
// well, the second round takes software, whose status is returned as it is. If nothing opens, the
// old decoder stays in place.
int FFMediaCodecDecWorkAround::restart(std::shared_ptr<AVStreamDecoder>& decoder, int status,
                                       AVDecodedDataReceiver* receiver) {
    for (const bool hardware : {true, false}) {
        if (status != kTimedOut || hasOutput(*decoder) || stash_.empty()) return status;
        av_log(nullptr, AV_LOG_WARNING, "restartAndDecStashPkts%s\n", hardware ? "" : " again");
        const auto fresh = openDecoder(decoder->streamParameters(), hardware);
        if (!fresh) return AVERROR_UNKNOWN;
        decoder = fresh;
        status = decodeStash(*decoder, receiver);
    }
    return status;
}

// Stops at the first negative status, so that a new timeout reaches restart and brings on its next
// round.
int FFMediaCodecDecWorkAround::decodeStash(AVStreamDecoder& decoder,
                                           AVDecodedDataReceiver* receiver) const {
    for (const AVPacketPtr& packet : stash_)
        if (const int result = decoder.decodePushRecv(packet.get(), receiver); result < 0)
            return result;
    return 0;
}

}  // namespace duzevuzuve
