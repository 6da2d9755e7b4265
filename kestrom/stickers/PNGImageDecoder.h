#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "kestrom/stickers/AnimateCodec.h"
#include "kestrom/stickers/SkAVIOStream.h"

namespace XvSkia {

// PNG pictures, animated or still. libpng knows nothing of animations: each frame is handed to it
// as a PNG of its own, made of the file's header chunks and the frame's data.
class PNGImageDecoder : public AnimateCodec {
public:
    // Null for files without a whole frame and for those that break the rules of animations.
    static std::unique_ptr<AnimateCodec> MakeFromStream(std::shared_ptr<SkAVIOStream> stream);

private:
    struct Chunk {
        uint32_t length;  // of its data
        uint32_t type;
        int64_t position;

        int64_t end() const { return position + 12 + length; }
    };

    // From a frame's first data chunk to whatever follows the last.
    struct DataRange {
        int64_t begin = 0;
        int64_t end = 0;
    };

    explicit PNGImageDecoder(std::shared_ptr<SkAVIOStream> stream) : stream_(std::move(stream)) {}

    bool parseHeader();
    void parseStill();
    bool parseAnimation();
    bool parseAnimationControl(const Chunk& chunk);
    bool parseFrameControl(const Chunk& chunk);
    bool takeSequenceNumber(const uint8_t* bytes);

    std::optional<Chunk> readChunk(int64_t position);
    // The chunk's data, if they have the right length and checksum; else empty.
    std::vector<uint8_t> readControl(const Chunk& chunk, size_t length);

    Result onGetPixels(AVFrame* canvas, int index) override;

    std::shared_ptr<SkAVIOStream> stream_;
    std::vector<uint8_t> header_;  // the file up to its first data
    std::vector<DataRange> data_;  // of each frame
    bool hasAlpha_ = false;

    // While the file is parsed
    uint32_t announcedFrames_ = 0;  // 0: a still picture
    uint32_t nextSequenceNumber_ = 0;
    std::optional<FrameInfo> control_;  // of the frame whose data come next
};

}  // namespace XvSkia
