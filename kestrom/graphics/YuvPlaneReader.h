#pragma once

#include <array>
#include <memory>

#include "kestrom/graphics/FramePool.h"
#include "kestrom/graphics/FullFramePainter.h"
#include "kestrom/graphics/KGLRenderTarget.h"

namespace duzevuzuve {

class Graphic;

// Paints one plane of a picture, four neighbouring samples in each pixel, so that the pixels read
// back are the plane's bytes.
class Yuv420PlaneMediaDrawer : public FullFramePainter {
public:
    Yuv420PlaneMediaDrawer();

    UniformFloat4 coeffs;  // of red, green and blue, and what is added
    UniformFloat2 xUnit;   // from one sample to the next, in texture coordinates

private:
    UniformSampler tex_ = 0;
};

// Lets the GPU turn frames into planar YUV and hand them over while it goes on: nobody waits, and a
// frame crosses the bus in 3 bytes for 2 pixels instead of 8.
class YuvPlaneReader {
public:
    YuvPlaneReader(Graphic& graphic, KGL::Extent2D size) : graphic_(graphic), size_(size) {}
    ~YuvPlaneReader();
    YuvPlaneReader(const YuvPlaneReader&) = delete;
    YuvPlaneReader& operator=(const YuvPlaneReader&) = delete;

    // Takes a picture of that size, upright on the GPU. Answers what finish() wants, which may come
    // as late as after the next begin().
    int begin(KGLTexture* picture);
    AVFramePtr finish(int buffer, FramePool& pool);

private:
    Graphic& graphic_;
    const KGL::Extent2D size_;
    Yuv420PlaneMediaDrawer painter_;
    std::shared_ptr<KGLRenderTarget> half_;
    std::array<std::shared_ptr<KGLRenderTarget>, 3> planes_;
    std::array<uint32_t, 2> buffers_{};  // OpenGL pixel buffers, in turn
    int next_ = 0;
};

}  // namespace duzevuzuve
