#pragma once

#include <map>
#include <memory>
#include <vector>

#include "kestrom/core/AVPtr.h"
#include "kestrom/graphics/KGLRenderTarget.h"
#include "platform/PixelBufferPool.h"

namespace duzevuzuve {

class Graphic;

// Brings rendered frames back from the GPU as an encoder takes them, upright and in BT.601 colours
// of limited range.
class Yuv420PMediaConverter {
public:
    // The width must be a multiple of 8, the height of 4, both at most 4096.
    Yuv420PMediaConverter(Graphic& graphic, KGL::Extent2D outSize);

    KGL::Extent2D getOutSize() const { return outSize_; }

    // Sources of another size are scaled.
    AVFramePtr getYuvFrame(KGLRenderTarget* source);  // planar
    AVFramePtr getRGBAFrame(KGLRenderTarget* source);
    // Frames around a pixel buffer; null when none can be had.
    AVFramePtr getPixelBufferYuvFrame(KGLRenderTarget* source);  // NV12
    AVFramePtr getPixelBufferRGBAFrame(KGLRenderTarget* source);
    std::shared_ptr<platform::PixelBuffer> getRGBAPixelBuffer(KGLRenderTarget* source);

private:
    struct FreePool {
        void operator()(AVBufferPool* pool) const { av_buffer_pool_uninit(&pool); }
    };

    const uint8_t* readPixels(KGLRenderTarget* source);
    AVFramePtr newFrame(AVPixelFormat format);
    std::shared_ptr<platform::PixelBuffer> newPixelBuffer(bool rgba);

    Graphic& graphic_;
    const KGL::Extent2D outSize_;
    std::shared_ptr<KGLRenderTarget> scaled_;
    std::vector<uint8_t> pixels_;  // RGBA, bottom row first
    std::map<AVPixelFormat, std::unique_ptr<AVBufferPool, FreePool>> framePools_;
    std::map<bool, std::unique_ptr<platform::PixelBufferPool>> pixelBufferPools_;
};

// Buffers for frames on their way to a hardware encoder: BGRA, or NV12 in video range.
std::unique_ptr<platform::PixelBufferPool> createPixelBufferPool(KGL::Extent2D size, bool rgba);

}  // namespace duzevuzuve
