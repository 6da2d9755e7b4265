#pragma once

#include "kestrom/graphics/MVPBasePainter.h"

namespace duzevuzuve {

// How samples stand for luma and chroma.
struct YuvCoding {
    Eigen::Matrix3f yuvToRgb;
    int bits = 8;       // more than 8 lie in 16
    int shiftBits = 0;  // unused bits at their low end
    bool fullRange = false;
    bool swapChroma = false;  // V comes before U
};

// Turns the planes of a decoded frame into RGBA; video in Hybrid Log-Gamma into standard dynamic
// range on the way. Subclasses know the planes.
class YuvMediaPainter : public MVPBasePainter {
public:
    explicit YuvMediaPainter(bool hlg);

    void updateColorMatrix(const YuvCoding& coding);

    // For HLG only: from the frame's primaries to those of BT.709, and its brightest luminance in
    // units of 100 cd/m2.
    void setHLGAttribute(const Eigen::Matrix3f& gamutMatrix, float peak);

protected:
    std::string getShaderPrecision() const override { return "highp"; }
    std::string getShaderFilterColor() const override;

    // Declares the planes and defines "vec3 readYuv(vec2 tuv)" and "float readAlpha(vec2 tuv)".
    virtual std::string getShaderPlanes() const = 0;

private:
    const bool hlg_;
    UniformMatrix3 colorMatrix_;  // rgb = colorMatrix * samples + colorOffset
    UniformFloat3 colorOffset_;
    UniformMatrix3 gamutMatrix_{Eigen::Matrix3f::Identity()};
    UniformFloat peak_ = 10.f;
};

// Y, U and V each in a plane, and alpha in a fourth where there is one.
class YUV420PMediaPainter : public YuvMediaPainter {
public:
    YUV420PMediaPainter(bool hlg, bool alpha);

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
    explicit NV12MediaPainter(bool hlg);

protected:
    std::string getShaderPlanes() const override;

private:
    UniformSampler y_ = 0;
    UniformSampler uv_ = 1;
};

}  // namespace duzevuzuve
