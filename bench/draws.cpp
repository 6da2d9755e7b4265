// What the GPU layer adds to a draw: many small draws, each with a texture and a matrix of its own,
// through a command buffer and as bare OpenGL calls.

#include <GLES3/gl32.h>

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <functional>

#include "kestrom/kgl/RenderSystem.h"
#include "kestrom/kgl/gles/GLBuffer.h"
#include "kestrom/kgl/gles/GLShaderProgram.h"
#include "kestrom/kgl/gles/GLTexture.h"

using namespace KGL;

namespace {

// Issues the same 1000 small draws through the GPU layer's command buffer and as direct OpenGL
// calls, and prints the thread time for one draw of both. The two sides share the layer's
// pipeline, vertex array, textures and render pass, so the difference is the layer's own work.
// They alternate for 400 rounds with the state cache on and then with it off, and the lowest time
// counts. The layer has to draw once before the bare calls, which build on the state it leaves.
constexpr int kDraws = 1000;
constexpr int kRounds = 400;

// The quad's corners run from 0 to 1, so the position serves as texture coordinate too.
constexpr char kVertex[] =
    "#version 300 es\n"
    "in vec2 position; uniform mat4 transform; out vec2 uv;"
    "void main() { uv = position; gl_Position = transform * vec4(position, 0, 1); }";
// The sampler is not assigned a unit, so it keeps the default 0, where both sides bind their
// textures.
constexpr char kFragment[] =
    "#version 300 es\n"
    "precision mediump float; in vec2 uv; uniform sampler2D picture; out vec4 color;"
    "void main() { color = texture(picture, uv); }";

// Time that the drawing thread itself spends, so that a busy machine changes little.
double microsecondsPerDraw(const std::function<void()>& drawAll) {
    const auto now = [] {
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        // In microseconds: 1 s and 500 ns give 1000000.5.
        return double(time.tv_sec) * 1e6 + double(time.tv_nsec) / 1e3;
    };
    const double start = now();
    drawAll();
    // drawAll has to issue exactly kDraws draws for this division to hold.
    return (now() - start) / kDraws;
}

// The vertex shader gets the buffer's attributes, so that its input matches the layout of the
// quad. The fragment shader takes the empty default.
Shader* compile(RenderSystem& system, ShaderType type, const char* source,
                const VertexFormat& format = {}) {
    ShaderDescriptor desc{
        .type = type, .source = source, .sourceType = ShaderSourceType::CodeString};
    desc.vertex.inputAttribs = format.attributes;
    return system.CreateShader(desc);
}

}  // namespace

int main() {
    const auto system = RenderSystem::Load({.moduleName = "OpenGLES3"});
    RenderContext& context = *system->CreateRenderContext({});
    CommandBuffer& commands = *system->CreateCommandBuffer();

    VertexFormat format;
    format.AppendAttribute({"position", Format::RG32Float});
    // Four corners of two floats each, in the order a triangle strip needs: the first three make
    // one triangle, the last three the other.
    const float corners[] = {0, 0, 1, 0, 0, 1, 1, 1};
    Buffer& quad = *system->CreateBuffer(VertexBufferDesc(sizeof corners, format), corners);

    GraphicsPipelineDescriptor pipelineDesc;
    const ShaderProgram& program = *system->CreateShaderProgram(
        ShaderProgramDesc({compile(*system, ShaderType::Vertex, kVertex, format),
                           compile(*system, ShaderType::Fragment, kFragment)}));
    pipelineDesc.shaderProgram = &program;
    pipelineDesc.primitiveTopology = PrimitiveTopology::TriangleStrip;
    PipelineState& pipeline = *system->CreatePipelineState(pipelineDesc);
    // Both sides set the matrix at this location, which works because they use the same program.
    const int32_t transform = program.FindUniformLocation("transform");

    const TextureDescriptor textureDesc =
        Texture2DDesc(Format::RGBA8UNorm, 16, 16, BindFlags::Sampled | BindFlags::ColorAttachment);
    // Two pictures taken in turn: each draw needs another texture than the one before, so no cache
    // can leave the binding out.
    Texture* const pictures[] = {system->CreateTexture(textureDesc),
                                 system->CreateTexture(textureDesc)};
    Texture* const canvas = system->CreateTexture(textureDesc);
    RenderTarget& target = *system->CreateRenderTarget(
        {.resolution = {16, 16}, .attachments = {{AttachmentType::Color, canvas}}});

    // Scales the quad to a tenth and moves it along the diagonal in 16 steps. The matrix is stored
    // by columns, so the offset is in the last four values: i = 4 gives 4 / 8 - 1 = -0.5.
    const auto place = [](int i) {
        const float x = float(i % 16) / 8 - 1;
        return Matrix<float, 4, 4>{0.1f, 0, 0, 0, 0, 0.1f, 0, 0, 0, 0, 1, 0, x, x, 0, 1};
    };
    // Sets everything again for each draw, as if each belonged to another object. Pipeline and
    // buffer stay the same, which gives the cache something to skip.
    const auto layer = [&] {
        for (int i = 0; i < kDraws; ++i) {
            const auto matrix = place(i);
            commands.SetPipelineState(pipeline);
            commands.SetVertexBuffer(quad);
            commands.SetResource(*pictures[i % 2], 0, BindFlags::Sampled);
            commands.SetUniform(transform, UniformType::Float4x4, matrix.data(), sizeof matrix);
            commands.Draw(4, 0);
        }
    };
    // The calls that the layer makes, in its order: without the cache, those of the whole pipeline.
    const auto bare = [&](bool cached) {
        for (int i = 0; i < kDraws; ++i) {
            const auto matrix = place(i);
            if (!cached) {
                glUseProgram(static_cast<const GLShaderProgram&>(program).GetID());
                glDisable(GL_DEPTH_TEST);
                glDepthMask(GL_FALSE);
                glDisable(GL_STENCIL_TEST);
                glFrontFace(GL_CW);
                glLineWidth(1);
                glDisable(GL_RASTERIZER_DISCARD);
                glDisable(GL_SCISSOR_TEST);
                glDisable(GL_CULL_FACE);
                glDisable(GL_POLYGON_OFFSET_FILL);
                glDisable(GL_SAMPLE_ALPHA_TO_COVERAGE);
                glDisable(GL_BLEND);
                glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
                // These are the layer's own objects, and the last picture bound is the same as in
                // layer. What the layer's cache remembers therefore still holds after the bare
                // calls.
                glBindVertexArray(static_cast<GLBuffer&>(quad).GetVertexArray()->GetID());
                glActiveTexture(GL_TEXTURE0);
            }
            glBindTexture(GL_TEXTURE_2D, static_cast<GLTexture*>(pictures[i % 2])->GetID());
            glUniformMatrix4fv(transform, 1, GL_FALSE, matrix.data());
            glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
        }
    };

    // The pass stays open over all rounds. The bare calls bind no framebuffer and set no viewport;
    // they draw into this one.
    commands.BeginRenderPass(target);
    commands.SetViewport({0, 0, 16, 16});
    // Not timed: it leaves program, vertex array and texture unit bound, which the bare calls with
    // the cache on do not set themselves.
    layer();
    // Players switch the cache of known state off, so that every call reaches OpenGL.
    for (const bool cached : {true, false}) {
        context.disableRenderStateCache(!cached);
        double layerTime = 1e9, bareTime = 1e9;
        for (int round = 0; round < kRounds; ++round) {
            bareTime = std::min(bareTime, microsecondsPerDraw([&] { bare(cached); }));
            // Outside the timed part: it lets the work queued by one side finish before the other
            // side starts.
            glFinish();
            layerTime = std::min(layerTime, microsecondsPerDraw(layer));
            glFinish();
        }
        // A ratio of 1 means that the layer adds nothing; 0.5 us bare and 0.6 us in the layer give
        // 1.2.
        std::printf("%s: bare OpenGL %.3f us a draw, GPU layer %.3f us a draw, ratio %.3f\n",
                    cached ? "cache on " : "cache off", bareTime, layerTime, layerTime / bareTime);
    }
    commands.EndRenderPass();
    return 0;
}
