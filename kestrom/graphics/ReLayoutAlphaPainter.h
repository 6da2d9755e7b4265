#pragma once

#include "kestrom/graphics/ByPassBasePainter.h"

namespace duzevuzuve {

// How a video without an alpha channel carries one: alpha as a grey picture beside the colours, to
// their left, or in texture coordinates below them.
enum class MediaTexLayoutMode : int { plain = 0, sideBySide = 1, stacked = 2 };

// Draws a frame of any such layout as one picture with straight alpha.
class ReLayoutAlphaPainter : public ByPassBasePainter {
public:
    ReLayoutAlphaPainter();

    void setUniforms(MediaTexLayoutMode mode, bool premultiplied) {
        mode_ = int(mode);
        premultied_ = premultiplied;
    }

protected:
    using ByPassBasePainter::setUniforms;
    std::string getShaderPrecision() const override { return "highp"; }
    std::string getShaderFilterColor() const override;

private:
    UniformSampler tex_ = 0;
    int mode_ = 0;
    int premultied_ = 0;
};

}  // namespace duzevuzuve
