#pragma once

#include "kestrom/graphics/MVPBasePainter.h"

namespace duzevuzuve {

// Paints one texture: the painter for everything that needs no other.
class StandardPainter : public MVPBasePainter {
public:
    StandardPainter();

    void setEdge(bool enable, float width) {
        edgeEnable_ = enable;
        edge_ = Eigen::Vector2f(width, width);
    }
    // Smooths a quad so placed, but for the sides that lie on the target's own: there they would
    // let through a line of what is below.
    void smoothEdges(const Eigen::Matrix4f& mvp, KGL::Extent2D target);
    // The edge width, in texture units, that smooths about two pixels of a quad so placed.
    static float calcEdge(const Eigen::Matrix4f& mvp, KGL::Extent2D target);

    void resetUniforms() override;
    int getGsoIndex(PipelineBlendState blend) const override { return int(blend); }

    int bgr = 0;            // 1: red and blue lie swapped in the texture
    int texPremultied = 0;  // 1: the texture's colours are multiplied by alpha
    UniformFloat alpha = 1.f;

protected:
    ShaderProgramCreateInfo getShaderProgramCreateInfo() override;
    std::string getShaderPrecision() const override { return "highp"; }
    std::string getShaderFilterColor() const override;

private:
    UniformSampler tex_ = 0;
    int edgeEnable_ = 0;
    UniformFloat2 edge_ = Eigen::Vector2f(0.005f, 0.005f);
};

}  // namespace duzevuzuve
