/*
 * Keeps names with pointers to their values and reads the values only at upload, so they must
 * still be alive then.
 */
#include "kestrom/graphics/UniformVariableArray.h"

#include "kestrom/graphics/KGLShaderProgram.h"

namespace duzevuzuve {

void UniformVariableArray::addUniformValue(std::string name, UniformValue* value) {
    // A name added again replaces the earlier pointer, which lets a later registration override
    // one.
    values_.insert_or_assign(std::move(name), value);
}

void UniformVariableArray::setUniformValues(KGL::CommandBuffer* commands,
                                            KGLShaderProgram* program) const {
    for (const auto& [name, value] : values_) {
        const int32_t location = program->FindUniformLocation(name);
        if (location < 0) continue;
        commands->SetUniform(location, value->getFormat(), value->getData(), value->getSize());
    }
}

}  // namespace duzevuzuve
