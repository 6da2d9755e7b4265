#include "platform/DecompressionSession.h"

#include <utility>

namespace platform {

static DecompressionSession::Maker gMaker;

void DecompressionSession::install(Maker maker) {
    gMaker = std::move(maker);
}

std::unique_ptr<DecompressionSession> DecompressionSession::create(const AVCodecParameters& stream,
                                                                   Output output) {
    return gMaker ? gMaker(stream, std::move(output)) : nullptr;
}

}  // namespace platform
