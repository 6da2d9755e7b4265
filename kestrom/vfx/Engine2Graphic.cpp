/*
 * Makes GPU objects for the ids of a scene and records its draws into the command buffer of
 * KGLGraphic. What is made stays in one map for each type, keyed by the scene's id, while the
 * answered handle is the object's own unique id, which the drawing calls take. A draw starts with
 * beginDraw and setCanvas, goes on with clears, state, mesh, uniforms and textures, and ends with
 * draw and endDraw, which submits it. The parts set on the way are remembered, so that draw can
 * leave out one that isn't complete. updateKGLGraphic has to come before anything is made or
 * drawn.
 */
#include "kestrom/vfx/Engine2Graphic.h"

#include <algorithm>

#include "kestrom/core/SizeUtils.h"
#include "kestrom/vfx/AstcDecoder.h"

namespace duzevuzuve {
namespace {

using Vlm::GpuResType;

// The one with that handle, or null.
template <class Object>
Object* find(const std::map<uint32_t, std::shared_ptr<Object>>& made, uint32_t handle) {
    // The maps are keyed by scene ids, not by handles, so this has to look through the entries.
    // Those that couldn't be made are null and are passed over.
    const auto it = std::ranges::find_if(made, [&](const auto& entry) {
        return entry.second && entry.second->getUniqueID() == handle;
    });
    return it != made.end() ? it->second.get() : nullptr;
}

}  // namespace

// The return type is deduced, so this has to stand above its callers, and a visitor must return
// the same type for all four maps.
template <class Self, class Visit>
auto Engine2Graphic::visit(Self& self, GpuResType type, Visit&& visit) {
    switch (type) {
        case GpuResType::mesh:
            return visit(self.meshes_);
        case GpuResType::shader:
            return visit(self.shaders_);
        case GpuResType::texture:
            return visit(self.textures_);
        case GpuResType::canvas:
            break;
    }
    return visit(self.canvases_);
}

void Engine2Graphic::setCanvasStdSize(KGL::Extent2D size) {
    // A size with an empty side is ignored and the last one stays, so getCanvasAspect never
    // divides by zero.
    if (size.width > 0 && size.height > 0) canvasSize_ = size;
}

float Engine2Graphic::getCanvasAspect() const {
    // Both sides are converted first: 1920 by 1080 gives about 1.78, where whole numbers would
    // give 1.
    return float(canvasSize_.width) / float(canvasSize_.height);
}

// Forgets failed attempts too, so their ids are tried again. Not to be called within a draw:
// shader_ and mesh_ are plain pointers to objects that these maps own.
void Engine2Graphic::deleteGpuResource() {
    meshes_.clear();
    shaders_.clear();
    textures_.clear();
    canvases_.clear();
}

bool Engine2Graphic::hasGpuResource(GpuResType type, uint32_t id) const {
    // Also true for an id whose object couldn't be made; getGpuResHandle answers 0 for that one.
    return visit(*this, type, [id](auto& made) { return made.contains(id); });
}

uint32_t Engine2Graphic::getGpuResHandle(GpuResType type, uint32_t id) const {
    return visit(*this, type, [id](auto& made) {
        const auto it = made.find(id);
        return it != made.end() && it->second ? it->second->getUniqueID() : 0;
    });
}

void Engine2Graphic::deleteGpuResource(GpuResType type, uint32_t id) {
    visit(*this, type, [id](auto& made) { made.erase(id); });
}

uint32_t Engine2Graphic::updateMesh(uint32_t id, const KGL::VertexFormat& format,
                                    const Vlm::VlmMeshData& data, bool update) {
    // The entry is there before the object is. If making it fails, the null stays and later calls
    // answer 0 without another try, until the id is deleted.
    const auto [entry, added] = meshes_.try_emplace(id);
    std::shared_ptr<KGLVertexBuffer>& mesh = entry->second;
    if (added) {
        // Format and counts are taken only here, at the first call for an id; later calls with
        // update just send bytes.
        mesh = graphic_->createVertexBuffer({.vertexFormat = format,
                                             .vertexCount = int(data.vertexCount),
                                             .vertexBytes = int(data.vertexBytes),
                                             .indexFormat = KGL::Format::R32UInt,
                                             .indexCount = int(data.indexCount),
                                             .indexBytes = int(data.indexBytes)});
    }
    // A new buffer gets its content here even without update, as its description carries none.
    if (mesh && (added || update)) {
        mesh->updateVertexBuffer(data.vertices, data.vertexBytes);
        if (data.indexCount > 0) mesh->updateIndexBuffer(data.indices, data.indexBytes);
    }
    return getGpuResHandle(GpuResType::mesh, id);
}

uint32_t Engine2Graphic::createShaderProgram(uint32_t id, const std::string& vertexText,
                                             const std::string& fragmentText,
                                             const Vlm::VlmPipelineState& state) {
    // Texts and state count only at the first call for an id. After that the same program is
    // answered, whatever is passed.
    const auto [entry, added] = shaders_.try_emplace(id);
    if (added) {
        entry->second = graphic_->createShaderProgram({.vertexShader = vertexText,
                                                       .fragmentShader = fragmentText,
                                                       .renderState = state.renderState});
    }
    return getGpuResHandle(GpuResType::shader, id);
}

uint32_t Engine2Graphic::createCanvas(uint32_t id, const Vlm::VlmCanvasInfo& info) {
    const auto [entry, added] = canvases_.try_emplace(id);
    if (added) {
        // The limit is the one at the time of making: a later setCanvasStdSize doesn't change
        // canvases that exist.
        const KGL::Extent2D size = limitPixels(info.size, canvasSize_);
        entry->second = graphic_->createRenderTarget(size, info.format, info.depth);
        // What the driver leaves in it could be anything.
        if (entry->second) graphic_->clearRenderTargetColor(entry->second.get(), {0, 0, 0, 0});
    }
    return getGpuResHandle(GpuResType::canvas, id);
}

uint32_t Engine2Graphic::getCanvasColorAttachment(uint32_t id) const {
    const auto it = canvases_.find(id);
    // This is the handle of the colour texture, for bindTexture. The one from createCanvas names
    // the render target and is for setCanvas.
    return it != canvases_.end() && it->second ? it->second->colorTexture->getUniqueID() : 0;
}

uint32_t Engine2Graphic::updateTexture(uint32_t id, const Vlm::VlmTextureData& data, bool update) {
    const auto& known = graphic_->getRenderSystem()->GetRenderingCaps().textureFormats;
    // A device that doesn't list this ASTC format gets the picture decoded to plain RGBA instead.
    if (isAstc(data.format) && std::ranges::find(known, data.format) == known.end()) {
        const std::vector<uint8_t> rgba = decodeAstc(data);
        Vlm::VlmTextureData plain = data;
        plain.format = KGL::Format::RGBA8UNorm;
        plain.pixels = rgba.data();
        plain.bytes = int(rgba.size());
        // The second call can't come back here, since RGBA8UNorm isn't ASTC. The decoded bytes
        // must live until it returns, because plain only points to them.
        return updateTexture(id, plain, update);
    }
    const auto [entry, added] = textures_.try_emplace(id);
    if (added) {
        // Making the texture already takes the pixels, so only one that was there before needs
        // updateTexture.
        entry->second = graphic_->createTexture(data.size, data.format, data.filter,
                                                data.addressMode, data.pixels, data.bytes);
    } else if (update && entry->second) {
        entry->second->updateTexture(data.pixels, data.bytes);
    }
    return getGpuResHandle(GpuResType::texture, id);
}

void Engine2Graphic::beginDraw() {
    // Nothing carries over from the last draw: a program or mesh that isn't set again counts as
    // missing.
    shader_ = nullptr;
    mesh_ = nullptr;
    boundTextures_.clear();
    graphic_->getCommandBuffer()->Begin();
}

void Engine2Graphic::setCanvas(uint32_t handle) {
    // Handle 0 stands for the render context itself, any other for a render target.
    KGL::RenderTarget* target = handle ? graphic_->getRenderSystem()->FindRenderTarget(handle)
                                       : graphic_->getRenderContext();
    // With an unknown handle no pass is opened, and the clears, the draw and the end of the pass
    // are all skipped.
    inPass_ = target;
    if (!target) return;
    const KGL::Extent2D size = target->GetResolution();
    graphic_->getCommandBuffer()->BeginRenderPass(*target);
    graphic_->getCommandBuffer()->SetViewport({0, 0, float(size.width), float(size.height)});
}

void Engine2Graphic::clearDepth(float value) {
    if (!inPass_) return;
    graphic_->getCommandBuffer()->SetClearDepth(value);
    graphic_->getCommandBuffer()->Clear(KGL::ClearFlags::Depth);
}

void Engine2Graphic::clearColor(const KGL::Color<float, 4>& color) {
    if (!inPass_) return;
    graphic_->getCommandBuffer()->SetClearColor(color);
    graphic_->getCommandBuffer()->Clear(KGL::ClearFlags::Color);
}

void Engine2Graphic::setPipelineState(uint32_t shader, const Vlm::VlmPipelineState& state) {
    shader_ = find(shaders_, shader);
    if (!shader_) return;
    // The state comes with each draw and needn't be the one that the program was made with.
    const KGLPipeLineState* pipeline = shader_->getPSO(state.renderState);
    graphic_->getCommandBuffer()->SetPipelineState(*pipeline->pipelineState);
}

void Engine2Graphic::setMesh(uint32_t handle) {
    mesh_ = find(meshes_, handle);
    if (!mesh_) return;
    graphic_->getCommandBuffer()->SetVertexBuffer(*mesh_->vertexBuffer);
    // A mesh without indices leaves this out, and draw then takes the vertices in their order.
    if (mesh_->indexBuffer) graphic_->getCommandBuffer()->SetIndexBuffer(*mesh_->indexBuffer);
}

void Engine2Graphic::setUniform(const std::string& name, KGL::UniformType type, const void* value,
                                uint32_t bytes) {
    // The location belongs to the current program, so setPipelineState has to come first. Names
    // that the program doesn't have are skipped.
    const int location = shader_ ? shader_->FindUniformLocation(name) : -1;
    if (location >= 0) graphic_->getCommandBuffer()->SetUniform(location, type, value, bytes);
}

void Engine2Graphic::bindTexture(uint32_t handle, int unit) {
    KGL::Texture* texture = graphic_->getRenderSystem()->FindTexture(handle);
    // Units that were passed over are filled with null. Binding only unit 2 gives a list of three
    // whose first two are null, and draw then does nothing until they are bound too.
    if (unit >= int(boundTextures_.size())) boundTextures_.resize(unit + 1);
    boundTextures_[unit] = texture;
    if (texture) graphic_->getCommandBuffer()->SetResource(*texture, unit, KGL::BindFlags::Sampled);
}

void Engine2Graphic::draw(uint32_t first, uint32_t count) {
    // A null here is a unit without a texture. An empty list has none, so programs that read no
    // textures still draw.
    const bool complete = std::ranges::find(boundTextures_, nullptr) == boundTextures_.end();
    if (!inPass_ || !shader_ || !mesh_ || !complete) return;
    if (mesh_->indexBuffer) {
        // The command buffer takes the count before the first, the other way round than this
        // method.
        graphic_->getCommandBuffer()->DrawIndexed(count, first);
    } else {
        graphic_->getCommandBuffer()->Draw(count, first);
    }
}

void Engine2Graphic::endDraw() {
    KGL::CommandBuffer& commands = *graphic_->getCommandBuffer();
    // Frees every unit that this draw could have used, so that no texture stays bound when a later
    // draw renders into it.
    commands.ResetResourceSlots(KGL::ResourceType::Texture, 0, boundTextures_.size(),
                                KGL::BindFlags::Sampled);
    // Runs for a draw that was left out as well: beginDraw has opened the command buffer in any
    // case, but a pass is open only if setCanvas found its target.
    if (inPass_) commands.EndRenderPass();
    commands.End();
    graphic_->getCommandQueue()->Submit(commands);
}

}  // namespace duzevuzuve
