#include "kestrom/graphics/KGLBasicDrawer.h"

#include "kestrom/core/FFmpeg.h"
#include "kestrom/graphics/KGLGraphic.h"

namespace duzevuzuve {

void KGLBasicDrawer::draw(const KGLDrawData& data, KGLRenderTarget* target,
                          const KGL::Viewport* viewport, int pipeline) {
    KGLGraphic* graphic = KGLGraphic::getThreadLocalGraphic();
    if (!program_) program_ = graphic->createShaderProgram(getShaderProgramCreateInfo());
    if (!program_) {
        av_log(nullptr, AV_LOG_WARNING, "createShaderProgram failed, direct return\n");
        return;
    }

    KGL::CommandBuffer* commands = graphic->getCommandBuffer();
    KGLVertexBuffer* mesh = data.vertexBuffer;
    if (!mesh && data.callback) mesh = data.callback->getVertexBuffer(commands);
    if (!mesh) mesh = getVertexBuffer(commands);

    const KGL::Extent2D size = target ? target->size : graphic->getSurfaceSize();
    const KGL::Viewport wholeTarget{0, 0, float(size.width), float(size.height)};
    const int textureCount = int(data.textures.size());

    graphic->drawInto(target, [&](KGL::CommandBuffer&) {
        commands->SetViewport(viewport ? *viewport : wholeTarget);
        KGLPipeLineState* state =
            data.renderState ? program_->getPSO(*data.renderState) : program_->getPSO(pipeline);
        commands->SetPipelineState(*state->pipelineState);

        for (int slot = 0; slot < textureCount; ++slot) {
            commands->SetResource(*data.textures[slot]->texture, slot, KGL::BindFlags::Sampled);
        }
        if (data.callback) {
            data.callback->bindTextures(commands, program_.get(), textureCount, true);
        }

        setUniforms(commands, program_.get());
        if (data.uniforms) {
            data.uniforms->setUniformValues(commands, program_.get());
        } else if (data.callback) {
            data.callback->setUniforms(commands, program_.get());
        }

        commands->SetVertexBuffer(*mesh->vertexBuffer);
        if (mesh->indexBuffer) {
            commands->SetIndexBuffer(*mesh->indexBuffer);
            commands->DrawIndexed(mesh->getVertexCount(), 0);
        } else {
            commands->Draw(mesh->getVertexCount(), 0);
        }

        if (textureCount > 0) {
            commands->ResetResourceSlots(KGL::ResourceType::Texture, 0, textureCount,
                                         KGL::BindFlags::Sampled);
        }
        if (data.callback) {
            data.callback->bindTextures(commands, program_.get(), textureCount, false);
        }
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
    if (texture) data.textures = {texture};
    draw(data, target, viewport, pipeline);
}

}  // namespace duzevuzuve
