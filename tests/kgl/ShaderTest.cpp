/*
 * Exercises KGL's shader path on a live OpenGL ES device: compiling, linking, reflecting, setting
 * uniforms and giving textures their units. The fixture holds a device and borrowed pointers into
 * it, and its helpers follow the order a test needs: compile() turns source into a shader, link()
 * joins shaders to a program, use() makes that program current through a pipeline state. Results
 * are read back partly through KGL's own reports and reflection, partly straight from OpenGL, so a
 * value that KGL remembers but doesn't pass on is noticed.
 */
#include <stdexcept>

#include "kestrom/kgl/gles/GLShaderProgram.h"
#include "tests/kgl/GLFixture.h"

using namespace KGL;

namespace {

class ShaderTest : public testing::Test {
protected:
    // Declared first because members are initialised in this order and both pointers below are
    // taken from the device.
    const GLDevice device;
    RenderSystem* const system = device.renderSystem.get();
    CommandBuffer* const commands = device.commands;

    // Puts the version line and the precisions in front of the body, as GLSL ES wants #version at
    // the very start and has no default float precision in fragment shaders. Errors aren't checked
    // here, so a test may look at a shader that failed.
    Shader* compile(ShaderType type, const std::string& body,
                    const std::vector<VertexAttribute>& inputs = {},
                    const std::vector<VertexAttribute>& captured = {}) {
        const std::string source =
            "#version 300 es\nprecision highp float;\nprecision highp int;\n" + body;
        ShaderDescriptor desc;
        desc.type = type;
        // The descriptor borrows these characters, so source has to live until CreateShader has
        // returned.
        desc.source = source.c_str();
        desc.sourceType = ShaderSourceType::CodeString;
        desc.vertex.inputAttribs = inputs;
        desc.vertex.outputAttribs = captured;
        return system->CreateShader(desc);
    }

    ShaderProgram* link(const std::vector<Shader*>& shaders) {
        ShaderProgram* program = system->CreateShaderProgram(ShaderProgramDesc(shaders));
        // A failed link is recorded with its report, but the test goes on and still gets the
        // program.
        EXPECT_FALSE(program->HasErrors()) << program->GetReport();
        return program;
    }

    // Makes the program the current one.
    PipelineState* use(const ShaderProgram* program, const PipelineLayout* layout = nullptr) {
        GraphicsPipelineDescriptor desc;
        desc.shaderProgram = program;
        desc.pipelineLayout = layout;
        PipelineState* pipeline = system->CreatePipelineState(desc);
        // SetUniform is told no program, so a test that sets uniforms has to come through here
        // first.
        commands->SetPipelineState(*pipeline);
        return pipeline;
    }
};

int unitOf(const ShaderProgram* program, const char* sampler) {
    // Stays -1 if OpenGL rejects the query, for example for a sampler that the linker dropped, and
    // so matches none of the expected units.
    GLint unit = -1;
    glGetUniformiv(static_cast<const GLShaderProgram*>(program)->GetID(),
                   program->FindUniformLocation(sampler), &unit);
    return unit;
}

constexpr char kVertex[] = "void main() { gl_Position = vec4(0); }";

}  // namespace

TEST_F(ShaderTest, TellsWhatTheCompilerSays) {
    // colour isn't declared, so the compiler has to name it in its report.
    const Shader* broken = compile(ShaderType::Fragment, "void main() { colour = vec4(1); }");
    EXPECT_TRUE(broken->HasErrors());
    EXPECT_NE(broken->GetReport().find("colour"), std::string::npos) << broken->GetReport();
    EXPECT_FALSE(compile(ShaderType::Vertex, kVertex)->HasErrors());

    // A vertex shader without main. link() would record a failure here, so the program is created
    // directly.
    Shader* vertex = compile(ShaderType::Vertex, "void helper() {}");
    ShaderProgram* program = system->CreateShaderProgram(ShaderProgramDesc({vertex}));
    EXPECT_TRUE(program->HasErrors());
    EXPECT_FALSE(program->GetReport().empty());
}

TEST_F(ShaderTest, RefusesWhatItCannotCompile) {
    // Bad source is reported through HasErrors(), but a descriptor that can't be carried out
    // throws, be it for an attribute location as high as 1000 or for a binary that can't be
    // loaded.
    EXPECT_THROW(compile(ShaderType::Vertex, kVertex, {{"a", Format::R32Float, 1000}}),
                 std::invalid_argument);
    ShaderDescriptor binary;
    binary.type = ShaderType::Vertex;
    binary.source = "x";
    binary.sourceSize = 1;
    binary.sourceType = ShaderSourceType::BinaryBuffer;
    EXPECT_THROW(system->CreateShader(binary), std::runtime_error);
}

TEST_F(ShaderTest, LinksWithoutAFragmentShader) {
    // OpenGL ES wants both a vertex and a fragment shader in such a program, yet link() expects no
    // errors here. The second pass links after the first program has been released.
    for (int i = 0; i < 2; ++i) system->Release(*link({compile(ShaderType::Vertex, kVertex)}));
}

TEST_F(ShaderTest, DescribesWhatAProgramTakes) {
    // A mat2 takes two attribute locations, one per vec2 column, so turn needs two entries, with
    // the indices 0 and 1.
    Shader* vertex = compile(ShaderType::Vertex,
                             "in vec2 position; in mat2 turn; out float depth;"
                             "void main() {"
                             "  depth = position.x;"
                             "  gl_Position = vec4(turn * position, float(gl_VertexID), 1);"
                             "}",
                             {{"position", Format::RG32Float, 5},
                              {"turn", 0, Format::RG32Float, 2},
                              {"turn", 1, Format::RG32Float, 3}},
                             {{"depth", Format::R32Float}});
    // Reading weights[3], the last element, keeps the whole array active; a linker may report an
    // array as shorter when its last elements go unused.
    Shader* fragment = compile(ShaderType::Fragment,
                               "uniform sampler2D picture; uniform float weights[4];"
                               "out vec4 color;"
                               "void main() { color = texture(picture, vec2(weights[3])); }");
    ShaderReflection reflection;
    ASSERT_TRUE(link({vertex, fragment})->Reflect(reflection));

    std::vector<VertexAttribute> named;
    // Whether gl_VertexID is listed is left open. It is accepted as a system value and kept out of
    // the exact comparison below, in which the order counts too.
    for (const VertexAttribute& input : reflection.vertex.inputAttribs) {
        if (input.systemValue == SystemValue::Undefined)
            named.push_back(input);
        else
            EXPECT_EQ(input.systemValue, SystemValue::VertexID);
    }
    EXPECT_EQ(named, (std::vector<VertexAttribute>{{"turn", 0, Format::RG32Float, 2},
                                                   {"turn", 1, Format::RG32Float, 2},
                                                   {"position", Format::RG32Float, 5}}));
    ASSERT_EQ(reflection.vertex.outputAttribs.size(), 1u);
    EXPECT_EQ(reflection.vertex.outputAttribs[0].name, "depth");

    // The sampler doesn't count as a uniform here; what remains is weights, one Float1 entry of
    // size 4.
    ASSERT_EQ(reflection.uniforms.size(), 1u);
    EXPECT_EQ(reflection.uniforms[0].type, UniformType::Float1);
    EXPECT_EQ(reflection.uniforms[0].size, 4u);

    // One sampler2D in the source becomes two bindings, first the texture, then the sampler.
    const auto bindings = PipelineLayoutDesc(reflection).bindings;
    ASSERT_EQ(bindings.size(), 2u);
    EXPECT_EQ(bindings[0].type, ResourceType::Texture);
    EXPECT_EQ(bindings[1].type, ResourceType::Sampler);
    EXPECT_EQ(bindings[1].name, "picture");
}

TEST_F(ShaderTest, SetsUniformsOfEveryKindThePaintersUse) {
    const struct {
        const char* declaration;
        // An expression that makes a vec4 of u. It has to read u, since a linker may drop an
        // unused uniform, which then has no location.
        const char* use;
        UniformType type;
        // Counts components of 4 bytes: a mat3 has 9, which makes 36 bytes for SetUniform.
        uint32_t size;
    } cases[] = {
        {"float", "vec4(u)", UniformType::Float1, 1},
        {"vec2", "vec4(u, u)", UniformType::Float2, 2},
        {"vec3", "vec4(u, 1)", UniformType::Float3, 3},
        {"vec4", "u", UniformType::Float4, 4},
        {"mat2", "vec4(u[0], u[1])", UniformType::Float2x2, 4},
        {"mat3", "vec4(u[0] + u[1] + u[2], 1)", UniformType::Float3x3, 9},
        {"mat4", "u[0] + u[1] + u[2] + u[3]", UniformType::Float4x4, 16},
        {"int", "vec4(u)", UniformType::Int1, 1},
        {"ivec4", "vec4(u)", UniformType::Int4, 4},
        {"bool", "vec4(u)", UniformType::Bool1, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.declaration);
        const ShaderProgram* program = link(
            {compile(ShaderType::Vertex, std::string("uniform ") + c.declaration +
                                             " u; void main() { gl_Position = " + c.use + "; }")});
        use(program);
        const int32_t location = program->FindUniformLocation("u");
        ASSERT_GE(location, 0);
        const GLuint id = static_cast<const GLShaderProgram*>(program)->GetID();
        // Relies on no float type lying between Int1 and Bool4 in the enum. Bools travel as GLint
        // too, and a 1 reads back as 1.
        if (c.type >= UniformType::Int1 && c.type <= UniformType::Bool4) {
            const std::vector<GLint> values(c.size, 1);
            commands->SetUniform(location, c.type, values.data(), c.size * 4);
            std::vector<GLint> read(c.size);
            glGetUniformiv(id, location, read.data());
            EXPECT_EQ(read, values);
        } else {
            std::vector<GLfloat> values(c.size);
            // 0.5, 1.5, 2.5 and so on: distinct, so swapped components or a transposed matrix
            // show, and exact in binary, so EXPECT_EQ can compare them.
            for (uint32_t i = 0; i < c.size; ++i) values[i] = float(i) + 0.5f;
            commands->SetUniform(location, c.type, values.data(), c.size * 4);
            std::vector<GLfloat> read(c.size);
            glGetUniformfv(id, location, read.data());
            EXPECT_EQ(read, values);
        }
    }
    // OpenGL keeps an error until it is asked for, so one check covers the whole loop.
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

TEST_F(ShaderTest, LayoutsGiveNamedTexturesTheirUnits) {
    const ShaderProgram* program = link(
        {compile(ShaderType::Vertex, kVertex),
         compile(ShaderType::Fragment,
                 "uniform sampler2D first; uniform sampler2D second; out vec4 color;"
                 "void main() { color = texture(first, vec2(0)) + texture(second, vec2(0)); }")});
    // Layouts that come and go may take each other's place in memory.
    for (const auto& [signature, first, second] :
         {std::tuple{"texture(first@1, second@2, unused@3)", 1, 2},
          std::tuple{"texture(first@4, second@5)", 4, 5},
          std::tuple{"texture(first@1, second@2, unused@3)", 1, 2}}) {
        // The units go from 1 and 2 to 4 and 5 and back. A program that told layouts apart by
        // address could take a new one for an old one and keep stale units. unused@3 names no
        // uniform of the program and must do no harm.
        PipelineLayout* layout = system->CreatePipelineLayout(PipelineLayoutDesc(signature));
        PipelineState* pipeline = use(program, layout);
        EXPECT_EQ(unitOf(program, "first"), first);
        EXPECT_EQ(unitOf(program, "second"), second);
        // The pipeline goes before the layout it was created with.
        system->Release(*pipeline);
        system->Release(*layout);
    }
}
