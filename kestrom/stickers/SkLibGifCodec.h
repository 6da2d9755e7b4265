#pragma once

#include <array>
#include <memory>
#include <vector>

#include "kestrom/stickers/AnimateCodec.h"
#include "kestrom/stickers/SkAVIOStream.h"

namespace XvSkia {

// GIF pictures. Opening notes where each frame's colours and data lie; decoding reads them.
class SkLibGifCodec : public AnimateCodec {
public:
    // Null for files without a frame.
    static std::unique_ptr<AnimateCodec> MakeFromStream(std::shared_ptr<SkAVIOStream> stream);

private:
    static constexpr int kNoPixel = -1;

    struct ColorMap {
        int64_t position = 0;
        int count = 0;
    };

    struct GraphicControl {
        int transparentPixel = kNoPixel;
        int duration = 0;
        DisposalMethod disposal = DisposalMethod::keep;
    };

    struct Frame {
        SkIRect rect;  // may reach out of the canvas
        ColorMap colors;
        int transparentPixel = kNoPixel;
        bool interlaced = false;
        int minimumCodeSize = 0;
        int64_t dataPosition = 0;  // blocks of up to 255 bytes, each behind its length
        int64_t dataSize = 0;
        bool complete = false;
    };

    using ColorTable = std::array<uint32_t, 256>;

    explicit SkLibGifCodec(std::shared_ptr<SkAVIOStream> stream) : stream_(std::move(stream)) {}

    // These return false where the file ends or breaks off.
    bool parseHeader();
    bool parseBlock();
    bool parseExtension();
    bool parseGraphicControl(int length);
    bool parseApplication(int length);
    bool parseImage();
    bool parseImageData(Frame& frame);
    bool parseColorMap(uint8_t flags, ColorMap& colors);
    bool skipSubBlocks();

    Result onGetPixels(AVFrame* canvas, int index) override;
    ColorTable readColorTable(const Frame& frame);
    void drawRow(AVFrame* canvas, int index, int row, const uint8_t* indices,
                 const ColorTable& colors) const;

    std::shared_ptr<SkAVIOStream> stream_;
    int screenWidth_ = 0;
    int screenHeight_ = 0;
    ColorMap globalColors_;
    GraphicControl control_;  // of the next image
    std::vector<Frame> images_;
};

}  // namespace XvSkia
