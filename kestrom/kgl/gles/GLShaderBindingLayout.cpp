/*
 * Turns the named bindings of a pipeline layout into slot assignments inside a program. The
 * constructor sorts them into samplers and uniform blocks, and BindResourceSlots looks each name
 * up anew, so one layout can serve several programs.
 */
#include "kestrom/kgl/gles/GLShaderBindingLayout.h"

#include "kestrom/kgl/gles/GLError.h"

namespace KGL {

GLShaderBindingLayout::GLShaderBindingLayout(const BasicPipelineLayout& layout) {
    for (const BindingDescriptor& binding : layout.GetBindings()) {
        if (binding.name.empty()) continue;
        // A texture or a sampler ends as the value of a sampler uniform, since GLSL ES reads both
        // through one variable.
        if (binding.type == ResourceType::Texture || binding.type == ResourceType::Sampler)
            samplers_.push_back({binding.name, binding.slot});
        else if (binding.type == ResourceType::Buffer &&
                 (binding.bindFlags & BindFlags::ConstantBuffer))
            uniformBlocks_.push_back({binding.name, binding.slot});
    }
}

void GLShaderBindingLayout::BindResourceSlots(GLuint program) const {
    for (const ResourceBinding& sampler : samplers_) {
        GLint location = -1;
        KGL_CHECK(location = glGetUniformLocation(program, sampler.name.c_str()));
        if (location != -1) KGL_CHECK(glUniform1i(location, GLint(sampler.slot)));
    }
    for (const ResourceBinding& block : uniformBlocks_) {
        GLuint index = GL_INVALID_INDEX;
        KGL_CHECK(index = glGetUniformBlockIndex(program, block.name.c_str()));
        if (index != GL_INVALID_INDEX) KGL_CHECK(glUniformBlockBinding(program, index, block.slot));
    }
}

}  // namespace KGL
