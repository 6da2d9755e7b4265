#pragma once

#include <memory>

#include "kestrom/kgl/ShaderProgram.h"
#include "kestrom/kgl/gles/GLShaderBindingLayout.h"

namespace KGL {

class GLShaderProgram : public ShaderProgram {
public:
    GLShaderProgram(RenderSystem* renderSystem, const ShaderProgramDescriptor& desc);
    ~GLShaderProgram() override;

    bool HasErrors() const override;
    std::string GetReport() const override;
    int32_t FindUniformLocation(const char* name) const override;
    bool Reflect(ShaderReflection& reflection) const override;

    GLuint GetID() const { return id_; }
    // The program must be the current one. Does nothing when the same layout was applied last.
    void BindResourceSlots(const std::shared_ptr<const GLShaderBindingLayout>& layout) const;

private:
    void Attach(const Shader* shader);

    GLuint id_ = 0;
    // Kept alive, so that no other layout can take its address.
    mutable std::shared_ptr<const GLShaderBindingLayout> appliedLayout_;
};

}  // namespace KGL
