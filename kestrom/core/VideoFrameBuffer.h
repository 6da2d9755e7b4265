#pragma once

#include <memory>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/DataBuffer.h"
#include "kestrom/core/VideoOrientation.h"
#include "platform/PixelBuffer.h"

namespace duzevuzuve {

// One picture on its way to an encoder: planes in the buffer's bytes, or a platform picture, with
// a frame that describes them. The frame points into the bytes and doesn't own them. For
// pictures that arrive as bytes: an export hands on plain frames.
class VideoFrameBuffer : public DataBuffer {
public:
    void encapYuvToAVFrame(int width, int height, int yOffset, int uOffset, int vOffset,
                           int yStride, int uStride, int vStride);
    void encapRgbaToAVFrame(AVPixelFormat format, int width, int height, int offset, int stride);
    void encapPixelBufferToAVFrame(std::shared_ptr<platform::PixelBuffer> buffer, int width,
                                   int height);

    // Null until something was described.
    AVFrame* frame() const { return frame_.get(); }

    bool convert2Yuv();   // an RGBA picture becomes planar YUV; others stay as they are
    bool rotateToZero();  // turns a picture that lies on its side upright

    VideoOrientation rotation = kOrientation0;

private:
    AVFrame* describe(AVPixelFormat format, int width, int height);
    void replaceBy(AVFramePtr frame);

    AVFramePtr frame_;
};

}  // namespace duzevuzuve
