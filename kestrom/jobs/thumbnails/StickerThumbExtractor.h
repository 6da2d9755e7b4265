/*
 * Holds one decoder, a rate and a size for an animated picture, so that fragments extracted one
 * after the other share the decoder. Which images are taken depends on the fragment's range alone,
 * not on the group.
 */
#pragma once

#include <string>

#include "kestrom/core/Extent2D.h"
#include "kestrom/jobs/thumbnails/ThumbExtractor.h"
#include "kestrom/stickers/StickerDecoder.h"

namespace duzevuzuve {

// The same for animated pictures.
class StickerThumbExtractor : public ThumbExtractor {
public:
    StickerThumbExtractor(const std::string& path, SourceType type, int rate, KGL::Extent2D size)
        : decoder_(path, type), rate_(rate), size_(size) {}

    bool extract(VideoExtractFragRGBThumbReader& fragment, const AVTimeRange& /*group*/,
                 const std::function<bool()>& cancel) override;

private:
    StickerDecoder decoder_;
    const int rate_;
    const KGL::Extent2D size_;
};

}  // namespace duzevuzuve
