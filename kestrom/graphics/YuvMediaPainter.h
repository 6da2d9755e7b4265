#pragma once

#include "kestrom/core/FFmpeg.h"
#include "kestrom/graphics/MVPBasePainter.h"

namespace duzevuzuve {

// How samples stand for luma and chroma.
struct YuvCoding {
    Eigen::Matrix3f yuvToRgb;
    int bits = 8;  // with more, the textures hold floats: the sample divided by 2^bits
    bool fullRange = false;
    bool swapChroma = false;  // V comes before U
};

// Turns the planes of a decoded frame into RGBA, and the two kinds of high dynamic range into
// BT.709; any other transfer counts as that. Subclasses know the planes.
class YuvMediaPainter : public MVPBasePainter {
public:
    explicit YuvMediaPainter(AVColorTransferCharacteristic transfer);

    void updateColorMatrix(const YuvCoding& coding);

    // For high dynamic range only: from the frame's primaries to those of BT.709, and its brightest
    // luminance in units of 100 cd/m2.
    void setLightAttribute(const Eigen::Matrix3f& gamutMatrix, float peak);

protected:
    std::string getShaderPrecision() const override { return "highp"; }
    std::string getShaderFilterColor() const override;

    // Declares the planes and defines "vec3 readYuv(vec2 tuv)" and "float readAlpha(vec2 tuv)".
    virtual std::string getShaderPlanes() const = 0;

private:
    const AVColorTransferCharacteristic transfer_;
    UniformMatrix3 colorMatrix_;  // rgb = colorMatrix * samples + colorOffset
    UniformFloat3 colorOffset_;
    UniformMatrix3 gamutMatrix_{Eigen::Matrix3f::Identity()};
    UniformFloat peak_ = 10.f;
};

// Y, U and V each in a plane, and alpha in a fourth where there is one.
class YUV420PMediaPainter : public YuvMediaPainter {
public:
    YUV420PMediaPainter(AVColorTransferCharacteristic transfer, bool alpha);

protected:
    std::string getShaderPlanes() const override;

private:
    const bool alpha_;
    UniformSampler y_ = 0;
    UniformSampler u_ = 1;
    UniformSampler v_ = 2;
    UniformSampler a_ = 3;
};

// Y in a plane, both chroma values side by side in another.
class NV12MediaPainter : public YuvMediaPainter {
public:
    explicit NV12MediaPainter(AVColorTransferCharacteristic transfer);

protected:
    std::string getShaderPlanes() const override;

private:
    UniformSampler y_ = 0;
    UniformSampler uv_ = 1;
};

}  // namespace duzevuzuve
