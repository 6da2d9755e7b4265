#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "platform/Export.h"
#include "platform/PixelBuffer.h"

struct AVCodecParameters;
struct AVPacket;

namespace platform {

// The device's video decoder. There is none here until something that acts as one is installed.
class PLATFORM_API DecompressionSession {
public:
    struct Picture {
        std::shared_ptr<PixelBuffer> buffer;
        int64_t pts = 0;  // us
        int64_t duration = 0;
    };
    using Output = std::function<void(Picture)>;
    using Maker = std::function<std::unique_ptr<DecompressionSession>(
        const AVCodecParameters& stream, Output output)>;

    // Before any thread decodes; an empty maker takes the decoder away again.
    static void install(Maker maker);
    // Null at once when the device can't decode the stream.
    static std::unique_ptr<DecompressionSession> create(const AVCodecParameters& stream,
                                                        Output output);

    virtual ~DecompressionSession() = default;

    // Takes a packet as the file stores it. Its pictures reach the output before the call returns,
    // in the order of decoding. 0, or a negative error.
    virtual int decode(const AVPacket& packet) = 0;
    // How many pictures may come before one that is shown earlier; -1 when the stream doesn't say.
    virtual int reorderDepth() const { return -1; }
};

}  // namespace platform
