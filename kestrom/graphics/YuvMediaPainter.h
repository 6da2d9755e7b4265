#pragma once

#include "kestrom/graphics/MVPBasePainter.h"

namespace duzevuzuve {

// What the planes of a decoded frame lie in on the GPU.
enum class MediaTexFormat : int {
    normalised8,       // 8-bit samples that read as 0 to 1
    integer16,         // 10-bit samples in 16-bit integers
    normalised8Alpha,  // 8-bit samples with a fourth plane for alpha
};

// How samples stand for luma and chroma.
struct YuvCoding {
    Eigen::Matrix3f yuvToRgb;
    bool fullRange = false;
    bool swapChroma = false;  // V comes before U
    int shiftBits = 0;        // of 16-bit samples: unused bits at the low end
};

// Turns the planes of a decoded frame into RGBA; video in Hybrid Log-Gamma into standard dynamic
// range on the way. Subclasses know the planes.
class YuvMediaPainter : public MVPBasePainter {
public:
    YuvMediaPainter(bool hlg, MediaTexFormat format);

    void updateColorMatrix(const YuvCoding& coding);

    // For HLG only: from the frame's primaries to those of BT.709, and its brightest luminance in
    // units of 100 cd/m2.
    void setHLGAttribute(const Eigen::Matrix3f& gamutMatrix, float peak);

protected:
    std::string getShaderVersion() const override;
    std::string getShaderPrecision() const override { return "highp"; }
    std::string getShaderFilterColor() const override;

    // Declares the planes and defines "vec3 readYuv(vec2 tuv)" and "float readAlpha(vec2 tuv)".
    virtual std::string getShaderPlanes() const = 0;

    const MediaTexFormat format_;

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
    YUV420PMediaPainter(bool hlg, MediaTexFormat format);

protected:
    std::string getShaderPlanes() const override;

private:
    UniformSampler y_ = 0;
    UniformSampler u_ = 1;
    UniformSampler v_ = 2;
    UniformSampler a_ = 3;
};

// Y in a plane, both chroma values side by side in another.
class NV12MediaPainter : public YuvMediaPainter {
public:
    NV12MediaPainter(bool hlg, MediaTexFormat format);

protected:
    std::string getShaderPlanes() const override;

private:
    UniformSampler y_ = 0;
    UniformSampler uv_ = 1;
};

}  // namespace duzevuzuve
