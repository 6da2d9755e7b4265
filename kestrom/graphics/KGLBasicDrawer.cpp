/*
 * Runs a painter's draw: picks the program for the current defines, then the mesh, the target area
 * and the textures, and records and submits them through the thread's graphic. Programs are built
 * on demand and kept by the text of their defines, so switching back to an earlier setting
 * compiles nothing. Textures, samplers and the callback's own bindings are undone after each draw,
 * which leaves the slots free for the next painter.
 */
#include "kestrom/graphics/KGLBasicDrawer.h"

#include "kestrom/core/FFmpeg.h"
#include "kestrom/graphics/KGLGraphic.h"

namespace duzevuzuve {
namespace {

// Macros, because a fragment program may go on with "#extension" lines.
constexpr char kAlphaHelpers[] =
    "#define straight(color) vec4((color).rgb / max((color).a, 0.001), (color).a)\n"
    "#define multiplied(color) vec4(clamp((color).rgb, 0.0, 1.0) * (color).a, (color).a)\n";

}  // namespace

// The text of the defines is the key: a changed switch leads to a new entry, while the old
// programs stay until destroy(). Null means that the program could not be built, and that result
// is kept too.
KGLShaderProgram* KGLBasicDrawer::findProgram(KGLGraphic* graphic) {
    const std::string defines = kAlphaHelpers + getShaderDefines();
    const auto [entry, added] = programs_.try_emplace(defines);
    std::shared_ptr<KGLShaderProgram>& program = entry->second;
    if (added) {  // one that failed would fail again
        ShaderProgramCreateInfo info = getShaderProgramCreateInfo();
        // A "#version" has to stay the first line.
        std::string& text = info.fragmentShader;
        text.insert(text.starts_with("#version") ? text.find('\n') + 1 : 0, defines);
        program = graphic->createShaderProgram(info);
    }
    return program.get();
}

// Builds the program for the present switch values, and the next draw with the same values reuses
// it.
bool KGLBasicDrawer::isUsable() {
    return findProgram(KGLGraphic::getThreadLocalGraphic()) != nullptr;
}

void KGLBasicDrawer::draw(const KGLDrawData& data, KGLRenderTarget* target,
                          const KGL::Viewport* viewport, int pipeline) {
    KGLGraphic* graphic = KGLGraphic::getThreadLocalGraphic();
    KGLShaderProgram* program = findProgram(graphic);
    if (!program) {
        av_log(nullptr, AV_LOG_WARNING, "createShaderProgram failed, direct return\n");
        return;
    }

    KGL::CommandBuffer* commands = graphic->getCommandBuffer();
    // The caller's mesh goes first, then the callback's, then the painter's own.
    KGLVertexBuffer* mesh = data.vertexBuffer;
    if (!mesh && data.callback) mesh = data.callback->getVertexBuffer(commands);
    if (!mesh) mesh = getVertexBuffer(commands);

    const KGL::Extent2D size = target ? target->size : graphic->getSurfaceSize();
    const KGL::Viewport place =
        viewport ? *viewport : KGL::Viewport{0, 0, float(size.width), float(size.height)};
    // A copy, because the underlay is added to it. It takes the slot after the caller's textures,
    // and the callback's textures follow behind.
    std::vector<KGLTexture*> textures = data.textures;
    if (KGLTexture* under = getUnderlay(target)) textures.push_back(under);
    const int textureCount = int(textures.size());
    for (KGLTexture* texture : textures) texture->needPixels();
    // With equal sizes each pixel falls on the centre of one texel, so Nearest gives the same
    // colour as Linear with fewer reads. A 1080 x 1920 texture qualifies in a viewport of 1080 x
    // 1920, but not in one of 540 x 960.
    const auto sharp = [&](const KGLTexture& texture) {
        return !smooth && texture.filter == KGL::SamplerFilter::Linear &&
               texture.size.width == place.width && texture.size.height == place.height;
    };

    graphic->drawInto(target, [&](KGL::CommandBuffer&) {
        commands->SetViewport(place);
        KGLPipeLineState* state =
            data.renderState ? program->getPSO(*data.renderState) : program->getPSO(pipeline);
        commands->SetPipelineState(*state->pipelineState);

        for (int slot = 0; slot < textureCount; ++slot) {
            const KGLTexture& texture = *textures[slot];
            commands->SetResource(*texture.texture, slot, KGL::BindFlags::Sampled);
            // Has to follow SetResource, since binding the texture also sets its own sampling.
            if (sharp(texture)) graphic->setSampling(texture, slot, KGL::SamplerFilter::Nearest);
        }
        if (data.callback) data.callback->bindTextures(commands, program, textureCount, true);

        // The painter's values go first, so the caller's or the callback's can replace those of
        // the same name.
        setUniforms(commands, program);
        if (data.uniforms) {
            data.uniforms->setUniformValues(commands, program);
        } else if (data.callback) {
            data.callback->setUniforms(commands, program);
        }

        commands->SetVertexBuffer(*mesh->vertexBuffer);
        if (mesh->indexBuffer) {
            commands->SetIndexBuffer(*mesh->indexBuffer);
            commands->DrawIndexed(mesh->getVertexCount(), 0);
        } else {
            commands->Draw(mesh->getVertexCount(), 0);
        }

        // A texture keeps the sampling it was bound with.
        for (int slot = 0; slot < textureCount; ++slot) {
            const KGLTexture& texture = *textures[slot];
            if (sharp(texture)) graphic->setSampling(texture, slot, texture.filter);
        }
        if (textureCount > 0) {
            // A texture left bound could become the next target and be sampled while it is
            // written, which GL leaves undefined.
            commands->ResetResourceSlots(KGL::ResourceType::Sampler, 0, textureCount,
                                         KGL::BindFlags::Sampled);
            commands->ResetResourceSlots(KGL::ResourceType::Texture, 0, textureCount,
                                         KGL::BindFlags::Sampled);
        }
        // Gets the same first slot as before the draw, so the callback can unbind exactly what it
        // bound.
        if (data.callback) data.callback->bindTextures(commands, program, textureCount, false);
    });
}

void KGLBasicDrawer::draw(KGLDrawCallback* callback, KGLRenderTarget* target,
                          const KGL::Viewport* viewport, int pipeline) {
    draw(KGLDrawData{.callback = callback}, target, viewport, pipeline);
}

void KGLBasicDrawer::draw(KGLVertexBuffer* mesh, KGLTexture* texture, KGLRenderTarget* target,
                          const KGL::Viewport* viewport, int pipeline) {
    draw(mesh, nullptr, texture, target, viewport, pipeline);
}

void KGLBasicDrawer::draw(KGLVertexBuffer* mesh, UniformVariableArray* uniforms,
                          KGLTexture* texture, KGLRenderTarget* target,
                          const KGL::Viewport* viewport, int pipeline) {
    KGLDrawData data{.vertexBuffer = mesh, .uniforms = uniforms};
    // Without a texture the list stays empty, and slot 0 goes to the underlay or the callback.
    if (texture) data.textures = {texture};
    draw(data, target, viewport, pipeline);
}

// Reads the values through their pointers at each call, so a switch that changes between two draws
// takes effect at the second. A switch "MODE" whose integer is 2 gives the line "#define MODE 2".
// The registered integers have to live as long as the painter.
std::string KGLBasicDrawerWithUniforms::getShaderDefines() const {
    std::string defines;
    for (const auto& [name, value] : switches_) {
        defines += "#define " + std::string(name) + " " + std::to_string(*value) + "\n";
    }
    return defines;
}

}  // namespace duzevuzuve
