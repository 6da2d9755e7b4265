#pragma once

#include <vector>

#include "kestrom/core/UxImage.h"
#include "kestrom/graphics/ColourSpaceMatrixGen.h"
#include "kestrom/graphics/Graphic.h"

namespace duzevuzuve {

struct MediaTexLayout;

// A decoded picture on the GPU, plane by plane, and how it is drawn as RGBA. The textures stay
// while the next picture has the same size and format.
class MediaTexture {
public:
    // False for a format that can't be shown. Pictures that are drawn at their own size needn't be
    // smoothed, which saves time.
    bool update(const Oriel::UxAVFrameImage& image, bool smooth = true);

    // Fills the target with the turned picture, then mirrored left to right or upside down.
    void renderToTarget(Graphic* graphic, KGLRenderTarget* target, VideoOrientation orientation,
                        bool mirrorX, bool mirrorY);

    bool isOpaque() const;  // whatever the picture shows

    void destroy() { planes_.clear(); }

private:
    void upload(KGLTexture& texture, const uint8_t* data, int strideBytes);

    const MediaTexLayout* layout_ = nullptr;
    std::vector<std::shared_ptr<KGLTexture>> planes_;
    std::vector<uint8_t> packed_;  // a plane whose rows the GPU can't take as they lie

    ColourSpaceMatrixGen matrices_;
    bool fullRange_ = false;
    AVColorTransferCharacteristic transfer_ = AVCOL_TRC_BT709;
    bool premultiplied_ = false;
    float peak_ = 0;
};

}  // namespace duzevuzuve
