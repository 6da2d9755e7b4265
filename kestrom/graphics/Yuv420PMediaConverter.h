#pragma once

#include <memory>

#include "kestrom/core/AVPtr.h"
#include "kestrom/graphics/KGLGraphic.h"
#include "platform/PixelBufferPool.h"

namespace duzevuzuve {

class PanelMeshManager;
class StandardPainter;

// Brings rendered frames back from the GPU in the layout that an encoder takes: the GPU converts
// and packs them, so that what is read are the finished planes. Colours become BT.601, limited
// range.
class Yuv420PMediaConverter {
public:
    // The width must be a multiple of 8, the height of 4, both at most 4096.
    Yuv420PMediaConverter(std::shared_ptr<StandardPainter> painter,
                          std::shared_ptr<PanelMeshManager> meshes, KGL::Extent2D outSize);
    ~Yuv420PMediaConverter();

    KGL::Extent2D getOutSize() const { return outSize_; }

    // Sources of another size are scaled.
    AVFramePtr getYuvFrame(KGLRenderTarget* source);  // planar
    AVFramePtr getRGBAFrame(KGLRenderTarget* source);
    // Frames around a pixel buffer; null when none can be had.
    AVFramePtr getPixelBufferYuvFrame(KGLRenderTarget* source);  // NV12
    AVFramePtr getPixelBufferRGBAFrame(KGLRenderTarget* source);
    std::shared_ptr<platform::PixelBuffer> getRGBAPixelBuffer(KGLRenderTarget* source);

private:
    std::shared_ptr<StandardPainter> painter_;
    std::shared_ptr<PanelMeshManager> meshes_;
    KGL::Extent2D outSize_;
};

// Buffers for frames on their way to a hardware encoder: BGRA, or NV12 in video range. Null when
// the size is empty.
std::unique_ptr<platform::PixelBufferPool> createPixelBufferPool(KGL::Extent2D size, bool rgba);

}  // namespace duzevuzuve
