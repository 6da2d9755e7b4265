#pragma once

#include <webp/demux.h>

#include <memory>
#include <vector>

#include "kestrom/stickers/AnimateCodec.h"
#include "kestrom/stickers/SkAVIOStream.h"

namespace XvSkia {

// WebP pictures, animated or still.
class SkWebpCodec : public AnimateCodec {
public:
    // Null for files without a whole frame.
    static std::unique_ptr<AnimateCodec> MakeFromStream(std::shared_ptr<SkAVIOStream> stream);

private:
    explicit SkWebpCodec(std::vector<uint8_t> file);

    bool parse();
    Result onGetPixels(AVFrame* canvas, int index) override;

    std::vector<uint8_t> file_;  // the demuxer points into it
    std::unique_ptr<WebPDemuxer, decltype(&WebPDemuxDelete)> demuxer_;
};

}  // namespace XvSkia
