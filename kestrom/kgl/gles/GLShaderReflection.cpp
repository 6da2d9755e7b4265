/*
 * Reads back from a linked program what it takes in, captures and binds, and puts it into a
 * ShaderReflection. Reflect runs three queries in turn, each built on forEachActive, which walks
 * one kind of active variable and hands each to a callback. Attributes are matched against the
 * type and built-in tables, captured varyings keep their order, and uniforms split into plain ones
 * and samplers. Texture units are read as they are at that moment, so slots set before Reflect
 * show up in it.
 */
#include <algorithm>
#include <iterator>
#include <tuple>

#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLShaderProgram.h"
#include "kestrom/kgl/gles/GLTypes.h"

namespace KGL {

namespace {

// A matrix takes as many attributes as it has columns.
struct AttributeType {
    GLenum type;
    Format column;
    uint32_t columns;
};

// Matched by the exact GLenum; queryInputs drops an attribute whose type has no row. In
// GL_FLOAT_MAT2x3 the first number counts columns and the second rows, hence two columns of
// RGB32Float.
constexpr AttributeType kAttributeTypes[] = {
    {GL_FLOAT, Format::R32Float, 1},
    {GL_FLOAT_VEC2, Format::RG32Float, 1},
    {GL_FLOAT_VEC3, Format::RGB32Float, 1},
    {GL_FLOAT_VEC4, Format::RGBA32Float, 1},
    {GL_INT, Format::R32SInt, 1},
    {GL_INT_VEC2, Format::RG32SInt, 1},
    {GL_INT_VEC3, Format::RGB32SInt, 1},
    {GL_INT_VEC4, Format::RGBA32SInt, 1},
    {GL_UNSIGNED_INT, Format::R32UInt, 1},
    {GL_UNSIGNED_INT_VEC2, Format::RG32UInt, 1},
    {GL_UNSIGNED_INT_VEC3, Format::RGB32UInt, 1},
    {GL_UNSIGNED_INT_VEC4, Format::RGBA32UInt, 1},
    {GL_FLOAT_MAT2, Format::RG32Float, 2},
    {GL_FLOAT_MAT3, Format::RGB32Float, 3},
    {GL_FLOAT_MAT4, Format::RGBA32Float, 4},
    {GL_FLOAT_MAT2x3, Format::RGB32Float, 2},
    {GL_FLOAT_MAT2x4, Format::RGBA32Float, 2},
    {GL_FLOAT_MAT3x2, Format::RG32Float, 3},
    {GL_FLOAT_MAT3x4, Format::RGBA32Float, 3},
    {GL_FLOAT_MAT4x2, Format::RG32Float, 4},
    {GL_FLOAT_MAT4x3, Format::RGB32Float, 4},
};

struct BuiltIn {
    std::string_view name;
    SystemValue value;
};

constexpr BuiltIn kBuiltIns[] = {
    {"gl_ClipDistance", SystemValue::ClipDistance},
    {"gl_CullDistance", SystemValue::CullDistance},
    {"gl_FragDepth", SystemValue::Depth},
    {"gl_FrontFacing", SystemValue::FrontFacing},
    {"gl_InstanceID", SystemValue::InstanceID},
    {"gl_InstanceIndex", SystemValue::InstanceID},
    {"gl_Position", SystemValue::Position},
    {"gl_FragCoord", SystemValue::Position},
    {"gl_PrimitiveID", SystemValue::PrimitiveID},
    {"gl_Layer", SystemValue::RenderTargetIndex},
    {"gl_SampleMask", SystemValue::SampleMask},
    {"gl_SampleID", SystemValue::SampleID},
    {"gl_VertexID", SystemValue::VertexID},
    {"gl_VertexIndex", SystemValue::VertexID},
    {"gl_ViewportIndex", SystemValue::ViewportIndex},
};

SystemValue systemValueOf(std::string_view name) {
    const auto found = std::ranges::find(kBuiltIns, name, &BuiltIn::name);
    return found == std::end(kBuiltIns) ? SystemValue::Undefined : found->value;
}

// Calls visit(name, size, type, index) for every active variable of one kind.
template <typename Query, typename Visit>
void forEachActive(GLuint program, GLenum countParameter, GLenum lengthParameter, Query query,
                   Visit visit) {
    GLint count = 0;
    GLint maxLength = 0;
    KGL_CHECK(glGetProgramiv(program, countParameter, &count));
    KGL_CHECK(glGetProgramiv(program, lengthParameter, &maxLength));
    // The reported maximum counts the terminating null, which OpenGL writes too; the length it
    // returns for each name doesn't. For a lone variable called position that is 9 and 8, and
    // substr cuts the copy to 8. The buffer itself keeps its full size for the next variable.
    std::string name(std::size_t(std::max(maxLength, 1)), '\0');
    for (GLint i = 0; i < count; ++i) {
        GLsizei length = 0;
        GLint size = 0;
        GLenum type = 0;
        KGL_CHECK(
            query(program, GLuint(i), GLsizei(name.size()), &length, &size, &type, name.data()));
        visit(name.substr(0, std::size_t(length)), size, type, uint32_t(i));
    }
}

std::vector<VertexAttribute> queryInputs(GLuint program) {
    std::vector<VertexAttribute> inputs;
    forEachActive(program, GL_ACTIVE_ATTRIBUTES, GL_ACTIVE_ATTRIBUTE_MAX_LENGTH, glGetActiveAttrib,
                  [&](const std::string& name, GLint, GLenum glType, uint32_t) {
                      const auto type =
                          std::ranges::find(kAttributeTypes, glType, &AttributeType::type);
                      if (type == std::end(kAttributeTypes)) return;
                      // Built-in inputs such as gl_VertexID have no location. They are reported at
                      // 0 and told apart by their system value.
                      GLint location = -1;
                      KGL_CHECK(location = glGetAttribLocation(program, name.c_str()));
                      for (uint32_t column = 0; column < type->columns; ++column) {
                          VertexAttribute& input = inputs.emplace_back(
                              name, column, type->column, uint32_t(std::max(location, 0)));
                          if (location == -1) input.systemValue = systemValueOf(name);
                      }
                  });
    // OpenGL lists attributes in an order of its own. Sorting by location first, and by name where
    // locations tie, makes the result repeatable; the semantic index keeps the columns of a matrix
    // in sequence.
    std::ranges::sort(inputs, {}, [](const VertexAttribute& a) {
        return std::tuple(a.location, a.name, a.semanticIndex);
    });
    return inputs;
}

std::vector<VertexAttribute> queryOutputs(GLuint program) {
    std::vector<VertexAttribute> outputs;
    forEachActive(program, GL_TRANSFORM_FEEDBACK_VARYINGS, GL_TRANSFORM_FEEDBACK_VARYING_MAX_LENGTH,
                  glGetTransformFeedbackVarying,
                  [&](const std::string& name, GLint, GLenum, uint32_t index) {
                      // The index is the varying's place in the list given to
                      // glTransformFeedbackVaryings before the link.
                      outputs.emplace_back(name, Format::RGBA32Float, index);
                  });
    return outputs;
}

void queryUniforms(GLuint program, ShaderReflection& reflection) {
    forEachActive(
        program, GL_ACTIVE_UNIFORMS, GL_ACTIVE_UNIFORM_MAX_LENGTH, glGetActiveUniform,
        [&](const std::string& name, GLint size, GLenum glType, uint32_t) {
            const UniformType type = GLTypes::UnmapUniformType(glType);
            // Members of uniform blocks are active uniforms too but have no location, so they are
            // reported with -1.
            GLint location = -1;
            KGL_CHECK(location = glGetUniformLocation(program, name.c_str()));
            if (type != UniformType::Sampler) {
                reflection.uniforms.push_back({name, type, location, uint32_t(size)});
                return;
            }
            // What a sampler reads is a texture and the way to read it, both on its unit.
            GLint unit = 0;
            // The unit is the sampler's present value, 0 unless the shader or a glUniform1i call
            // has set it.
            KGL_CHECK(glGetUniformiv(program, location, &unit));
            const auto add = [&](ResourceType resource, uint64_t bindFlags) {
                reflection.resources.push_back(
                    {{name, resource, bindFlags, StageFlags::AllStages, uint32_t(unit), 1}});
            };
            add(ResourceType::Texture, BindFlags::Sampled | BindFlags::CombinedTextureSampler);
            add(ResourceType::Sampler, 0);
        });
    // Groups textures and samplers and orders each group by unit. Being stable, the sort leaves
    // equal resources that share a unit in the order OpenGL listed them.
    std::ranges::stable_sort(reflection.resources, {}, [](const ShaderResource& resource) {
        const BindingDescriptor& binding = resource.binding;
        return std::tuple(binding.type, binding.bindFlags, binding.slot);
    });
}

}  // namespace

bool GLShaderProgram::Reflect(ShaderReflection& reflection) const {
    // Drops what an earlier call left, as queryUniforms only appends to the uniforms and
    // resources.
    reflection = {};
    reflection.vertex.inputAttribs = queryInputs(id_);
    reflection.vertex.outputAttribs = queryOutputs(id_);
    queryUniforms(id_, reflection);
    return true;
}

}  // namespace KGL
