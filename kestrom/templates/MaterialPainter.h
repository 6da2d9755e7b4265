#pragma once

#include "kestrom/graphics/PosUvVertexPainter.h"
#include "kestrom/templates/ThemeData.h"

namespace Engine1 {

// Paints a theme's meshes. Its textures are that of the material and, for kTexture and kMatte, the
// mask.
class MaterialPainter : public duzevuzuve::PosUvVertexPainter {
public:
    MaterialPainter();

    void draw(const Material& material, const Eigen::Matrix4f& camera,
              const RenderObject::Shown& shown, duzevuzuve::KGLVertexBuffer* mesh,
              std::vector<duzevuzuve::KGLTexture*> textures, duzevuzuve::KGLRenderTarget* target);

protected:
    duzevuzuve::ShaderProgramCreateInfo getShaderProgramCreateInfo() override;

private:
    int kind_ = kTexture;
    duzevuzuve::UniformMatrix4 place_;
    duzevuzuve::UniformFloat4 uv_;
    duzevuzuve::UniformFloat4 maskUv_;
    duzevuzuve::UniformFloat4 color_;
    duzevuzuve::UniformSampler texture_ = 0;
    duzevuzuve::UniformSampler mask_ = 1;
};

}  // namespace Engine1

namespace duzevuzuve {

// What all themes share on a graphic: ask for it with getExtension().
struct Engine1Graphic {
    explicit Engine1Graphic(const std::shared_ptr<KGLGraphic>&) {}
    Engine1::MaterialPainter painter;
};

}  // namespace duzevuzuve
