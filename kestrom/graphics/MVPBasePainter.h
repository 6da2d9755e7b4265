#pragma once

#include <Eigen/Core>
#include <string>

#include "kestrom/graphics/PosUvVertexPainter.h"

namespace duzevuzuve {

// Paints a quad where a matrix places it. Subclasses say what colour belongs to a point.
class MVPBasePainter : public PosUvVertexPainter {
public:
    MVPBasePainter();

    // Null is the identity.
    void setMVP(const Eigen::Matrix4f* matrix);
    void setMVP(const Eigen::Matrix4f* matrix, const Eigen::Vector3f& offset);

    // Back to the values of a new painter.
    virtual void resetUniforms();

protected:
    // Empty, or the "#version" line; the painter's texts then follow that version.
    virtual std::string getShaderVersion() const { return ""; }
    virtual std::string getShaderPrecision() const { return "mediump"; }
    // Defines "vec2 uvTransform(vec2 iuv)".
    virtual std::string getShaderUVTransform() const;
    // Declares its uniforms and defines "vec4 filterColor(vec2 tuv)".
    virtual std::string getShaderFilterColor() const = 0;

    ShaderProgramCreateInfo getShaderProgramCreateInfo() override;

private:
    UniformMatrix4 mvp_{Eigen::Matrix4f::Identity()};
    UniformFloat3 offset_;
};

}  // namespace duzevuzuve
