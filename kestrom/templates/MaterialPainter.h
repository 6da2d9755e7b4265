#pragma once

#include "kestrom/graphics/PosUvVertexPainter.h"
#include "kestrom/templates/ThemeData.h"

namespace Engine1 {

using namespace duzevuzuve;

// Paints a theme's meshes. Its textures are that of the material and, for kTexture and kMatte, the
// mask.
class MaterialPainter : public PosUvVertexPainter {
public:
    MaterialPainter();

    void draw(const Material& material, const Eigen::Matrix4f& camera,
              const RenderObject::Shown& shown, KGLVertexBuffer* mesh,
              std::vector<KGLTexture*> textures, KGLRenderTarget* target);

protected:
    ShaderProgramCreateInfo getShaderProgramCreateInfo() override;

private:
    int kind_ = kTexture;
    UniformMatrix4 place_;
    UniformFloat4 uv_;
    UniformFloat4 maskUv_;
    UniformFloat4 color_;
    UniformSampler texture_ = 0;
    UniformSampler mask_ = 1;
};

}  // namespace Engine1

namespace duzevuzuve {

// What all themes share on a graphic: ask for it with getExtension().
struct Engine1Graphic {
    explicit Engine1Graphic(const std::shared_ptr<KGLGraphic>&) {}
    Engine1::MaterialPainter painter;
};

}  // namespace duzevuzuve
