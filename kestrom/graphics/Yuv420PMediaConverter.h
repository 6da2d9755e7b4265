#pragma once

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "kestrom/graphics/RawGL.h"
#include "kestrom/graphics/YuvPlaneReader.h"
#include "platform/PixelBufferPool.h"

namespace duzevuzuve {

class Graphic;

// Brings rendered frames back from the GPU as an encoder takes them, upright and in BT.601 colours
// of limited range. A decoded picture that is all there is to see in a frame, and is such a frame
// already, isn't brought back, but handed on as it was decoded.
class Yuv420PMediaConverter {
public:
    // The width must be a multiple of 8, the height of 4, both at most 4096. onGpu: where the GPU
    // is one, it turns frames into planar YUV itself.
    Yuv420PMediaConverter(Graphic& graphic, KGL::Extent2D outSize, bool onGpu);

    KGL::Extent2D getOutSize() const { return outSize_; }

    // Sources of another size are scaled.
    AVFramePtr getYuvFrame(KGLRenderTarget* source);  // planar
    // The same in two steps, so that the next frame is drawn meanwhile: the answer gives the frame,
    // once and before the second next begin. The source must stay as it is until then.
    std::function<AVFramePtr()> beginYuvFrame(KGLRenderTarget* source);
    AVFramePtr getRGBAFrame(KGLRenderTarget* source);
    // Frames around a pixel buffer; null when none can be had.
    AVFramePtr getPixelBufferYuvFrame(KGLRenderTarget* source);  // NV12
    std::function<AVFramePtr()> beginPixelBufferYuvFrame(KGLRenderTarget* source);
    AVFramePtr getPixelBufferRGBAFrame(KGLRenderTarget* source);
    std::shared_ptr<platform::PixelBuffer> getRGBAPixelBuffer(KGLRenderTarget* source);

private:
    // One of these two, or without a GPU only the texture.
    struct Begun {
        std::shared_ptr<KGLTexture> texture;
        GLFenceSync drawn;
        AVFramePtr decoded;
        int planes = 0;  // what the plane reader answered
    };

    KGLRenderTarget* inOutSize(KGLRenderTarget* source);
    const uint8_t* readPixels(KGLRenderTarget* source);
    int begin(KGLRenderTarget* source);  // answers what the next two want
    AVFramePtr finishYuvFrame(int turn);
    AVFramePtr finishPixelBufferYuvFrame(int turn);
    void readInParts(Begun& begun, const std::function<void(int y, int rows)>& convert);
    std::shared_ptr<platform::PixelBuffer> newPixelBuffer(bool rgba);

    Graphic& graphic_;
    const KGL::Extent2D outSize_;
    std::unique_ptr<YuvPlaneReader> planeReader_;             // on a GPU
    std::array<std::shared_ptr<KGLRenderTarget>, 2> scaled_;  // in turn
    std::array<Begun, 2> begun_;                              // in turn
    int turn_ = 0;
    std::vector<uint8_t> pixels_;  // RGBA, bottom row first
    FramePool frames_;
    std::map<bool, std::unique_ptr<platform::PixelBufferPool>> pixelBufferPools_;
};

// Buffers for frames on their way to a hardware encoder: BGRA, or NV12 in video range.
std::unique_ptr<platform::PixelBufferPool> createPixelBufferPool(KGL::Extent2D size, bool rgba);

}  // namespace duzevuzuve
