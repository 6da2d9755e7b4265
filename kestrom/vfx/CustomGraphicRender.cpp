/*
 * Draws the meshes of a scene with its shaders, into canvases or the final target. drawMesh opens
 * a draw through beginDraw when mesh, shader or canvas differ from the last one; otherwise it only
 * passes on parameters and draws again. Meshes and programs go to the GPU at first use and are
 * found by their id afterwards. Whatever changes a texture or a canvas closes the open draw first,
 * and finishFrame closes the last one. getRenderState turns the scene's numbered states into the
 * pipeline state for all this.
 */
#include "kestrom/vfx/CustomGraphicRender.h"

#include <regex>
#include <utility>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/vfx/VFXMatrices.h"

namespace Vlm {
namespace {

// What programs learn from the host, even when the scene has values of its own under these names.
const std::string kAspect = "aspect", kUserParams = "userParamsAdjust";

// Particles and letters have colours of their own. Drivers without a GPU copy all that a fragment
// program reads whenever any of it changes, which costs more than drawing them, so the vertex
// program reads the colour and hands it on.
void readColorInVertexProgram(std::string& vertex, std::string& fragment) {
    static const std::regex declaration(
        R"(\buniform((?:\s{1,9}(?:lowp|mediump|highp))?\s{1,9}vec4\s{1,9}_Color\s{0,9};))"),
        color(R"(\b_Color\b)");
    const std::string version = "#version 300 es\n";
    // Both texts must start with the version line, as flat inputs and outputs need it. A vertex
    // program that already mentions _Color is left alone, because a second declaration would clash
    // with its own.
    if (!vertex.starts_with(version) || !fragment.starts_with(version) ||
        !std::regex_search(fragment, declaration) || std::regex_search(vertex, color))
        return;
    // "uniform mediump vec4 _Color;" becomes "flat in mediump vec4 _Color;", and the next step
    // renames it together with its uses. Flat, because all vertices carry the same value and
    // nothing is to be interpolated.
    fragment = std::regex_replace(fragment, declaration, "flat in$1");
    fragment = std::regex_replace(fragment, color, "kestrom_color");
    // The old main is renamed by the preprocessor and called from a new one. The define goes after
    // the version line, which has to stay first, and is undone before the new main is written.
    vertex.insert(version.size(), "#define main kestrom_main\n");
    vertex +=
        "\n#undef main\n"
        "uniform highp vec4 _Color;\n"
        "flat out highp vec4 kestrom_color;\n"
        "void main() { kestrom_main(); kestrom_color = _Color; }\n";
}

}  // namespace

void CustomGraphicRender::setUserParams(int index, float value) {
    // An index out of range is ignored. The values reach a program in beginDraw.
    if (index >= 0 && index < userParams_.size()) userParams_[index] = value;
}

void CustomGraphicRender::loadBitmap(VFXBitmap& bitmap, const VFXTextureData& data,
                                     const std::vector<uint8_t>& pixels) {
    if (!api_) return;
    endDraw();
    bitmap.texture = api_->updateTexture(bitmap.GetID(),
                                         {.size = data.size,
                                          .format = data.format,
                                          .filter = data.filter,
                                          .addressMode = data.addressMode,
                                          .pixels = pixels.data(),
                                          .bytes = int(pixels.size())},
                                         true);
}

void CustomGraphicRender::activeCanvas(VFXCanvas& canvas) {
    if (!api_) return;
    endDraw();
    const uint32_t id = canvas.GetID();
    // A canvas can't be resized in place: the old one is deleted, which makes the next check
    // create it with the new size and give its bitmap the new texture.
    if (canvas.size != canvas.sizeOnGpu) api_->deleteGpuResource(GpuResType::canvas, id);
    if (!api_->hasGpuResource(GpuResType::canvas, id)) {
        api_->createCanvas(id, {canvas.size, KGL::Format::RGBA8UNorm, false});
        canvas.sizeOnGpu = canvas.size;
        canvas.colorBitmap->texture = api_->getCanvasColorAttachment(id);
    }
    // Only marks the canvas as not yet cleared. The first draw into it clears it, or
    // deactiveCanvas if there was none.
    canvas.dirty = true;
}

// Nothing was drawn into it, so what it holds is still that of an earlier frame.
void CustomGraphicRender::deactiveCanvas(VFXCanvas& canvas) {
    const uint32_t target =
        api_ && canvas.dirty ? api_->getGpuResHandle(GpuResType::canvas, canvas.GetID()) : 0;
    if (!target) return;
    endDraw();
    // This pair leaves shader_ null, so it has to be closed through the API directly; the class's
    // own endDraw would find no draw open.
    api_->beginDraw();
    api_->setCanvas(target);
    clearOnce(canvas);
    api_->endDraw();
}

void CustomGraphicRender::clearOnce(VFXCanvas& canvas) {
    const Eigen::Vector4f& color = canvas.background;
    // The canvas must already be set as the target. The exchange lets only the first call after
    // activeCanvas clear, so later draws keep what is there.
    if (std::exchange(canvas.dirty, false))
        api_->clearColor({color[0], color[1], color[2], color[3]});
}

void CustomGraphicRender::drawMesh(const std::shared_ptr<const VFXMesh>& mesh,
                                   const std::shared_ptr<VFXShader>& shader) {
    if (!api_) return;
    // 30 letters in a row with the same mesh, shader and canvas cost one beginDraw and 30 draws.
    // After endDraw the stored mesh and shader are null, so the next draw starts afresh.
    const bool goesOn = mesh == mesh_ && shader == shader_ && getCanvas() == canvas_;
    if (!goesOn && !beginDraw(mesh, shader)) return;
    shader->visitParameters(goesOn, [this](auto&... parameter) { setParameter(parameter...); });
    api_->draw(0, uint32_t(mesh->indices.size()));
}

bool CustomGraphicRender::beginDraw(const std::shared_ptr<const VFXMesh>& mesh,
                                    const std::shared_ptr<VFXShader>& shader) {
    // Closed before the checks below, which may create meshes and programs.
    endDraw();
    VFXCanvas* canvas = getCanvas();
    const uint32_t target =
        canvas ? api_->getGpuResHandle(GpuResType::canvas, canvas->GetID()) : finalTarget_;
    const VlmPipelineState state = getRenderState(shader->renderStates);
    const uint32_t meshHandle = checkMesh(*mesh), program = checkShader(*shader, state);
    // A canvas needs a handle, whereas 0 is accepted for the final target. Leaving here is fine
    // for the state: nothing is open yet and shader_ is null.
    if ((canvas && !target) || !meshHandle || !program) return false;

    api_->beginDraw();
    api_->setCanvas(target);
    api_->setPipelineState(program, state);
    const float aspect = api_->getCanvasAspect();
    api_->setUniform(kAspect, KGL::UniformType::Float1, &aspect, sizeof aspect);
    api_->setUniform(kUserParams, KGL::UniformType::Float4x4, userParams_.data(),
                     sizeof userParams_);
    api_->setMesh(meshHandle);
    // Nothing that a scene draws writes depth, so once is enough for all draws that follow.
    if (state.clearsDepth) api_->clearDepth(state.depthClearValue);
    // Comes after setCanvas, as the clear goes to the canvas that is set. The final target isn't
    // cleared here.
    if (canvas) clearOnce(*canvas);
    // Shared pointers keep both alive while they are compared with, so a new mesh can't get the
    // address of a freed one and pass for it.
    mesh_ = mesh;
    shader_ = shader;
    canvas_ = canvas;
    return true;
}

void CustomGraphicRender::endDraw() {
    // shader_ doubles as the sign that a draw is open: beginDraw sets it only after it has
    // succeeded.
    if (shader_) api_->endDraw();
    mesh_ = nullptr;
    shader_ = nullptr;
}

void CustomGraphicRender::finishFrame() {
    endDraw();
    VFXRendererBase::finishFrame();
}

uint32_t CustomGraphicRender::checkMesh(const VFXMesh& mesh) {
    const uint32_t id = mesh.GetID();
    // What was uploaded under an id is used from then on without a look at the data, so other
    // vertices need a mesh with another id.
    if (api_->hasGpuResource(GpuResType::mesh, id)) {
        return api_->getGpuResHandle(GpuResType::mesh, id);
    }
    using KGL::Format;
    constexpr Format kFormats[] = {Format::Undefined, Format::R32Float, Format::RG32Float,
                                   Format::RGB32Float, Format::RGBA32Float};
    KGL::VertexFormat format;
    // The number of floats selects the format and the index is the location, so gaps stay: {3, 0,
    // 2} gives RGB32Float at location 0 and RG32Float at location 2. The number may be 4 at most.
    for (uint32_t location = 0; location < mesh.attributes.size(); ++location) {
        if (const int floats = mesh.attributes[location]) {
            format.AppendAttribute({"attri", kFormats[floats], location}, true);
        }
    }
    // Counts 4 bytes for an item, which holds for vertices and indices as long as both are 32 bits
    // wide.
    const auto bytes = [](const auto& items) { return uint32_t(items.size() * 4); };
    return api_->updateMesh(id, format,
                            {.vertices = mesh.vertices.data(),
                             .vertexCount = mesh.vertexCount,
                             .vertexBytes = bytes(mesh.vertices),
                             .indices = mesh.indices.data(),
                             .indexCount = uint32_t(mesh.indices.size()),
                             .indexBytes = bytes(mesh.indices)},
                            true);
}

uint32_t CustomGraphicRender::checkShader(const VFXShader& shader, const VlmPipelineState& state) {
    const uint32_t id = shader.GetID();
    if (api_->hasGpuResource(GpuResType::shader, id)) {
        return api_->getGpuResHandle(GpuResType::shader, id);
    }
    // Copies, because the rewriting changes the texts and the shader keeps its own. The state only
    // matters here when the program is first made.
    std::string vertex = shader.vertexText, fragment = shader.fragmentText;
    readColorInVertexProgram(vertex, fragment);
    return api_->createShaderProgram(id, vertex, fragment, state);
}

void CustomGraphicRender::setParameter(const std::string& name, const VFXValue& value, int place) {
    using KGL::UniformType;
    if (name == kAspect || name == kUserParams) return;
    // In the order of VFXValue's alternatives, since value.index() selects the type: index 3 gives
    // Float3. A new alternative needs its entry at the same place.
    constexpr UniformType kTypes[] = {
        UniformType::Int1,   UniformType::Float1,   UniformType::Float2, UniformType::Float3,
        UniformType::Float4, UniformType::Float4x4, UniformType::Sampler};
    if (const auto* bitmap = std::get_if<std::shared_ptr<VFXBitmap>>(&value)) {
        const VFXBitmap& picture = **bitmap;
        if (!picture.texture && picture.slot >= 0) {
            av_log(nullptr, AV_LOG_INFO, "No Texture attach slotNum = %d\n", picture.slot);
        }
        // Bound even when there is no texture, so that the place doesn't keep the one of an
        // earlier draw. The uniform gets the number of the place, not the texture.
        api_->bindTexture(picture.texture, place);
        api_->setUniform(name, UniformType::Sampler, &place, sizeof place);
        return;
    }
    const auto* matrix = std::get_if<Eigen::Matrix4f>(&value);
    // Only objects drawn straight into the final target are moved by the client's matrix; in a
    // canvas they stay where the scene puts them. This relies on beginDraw having set canvas_
    // before parameters are visited.
    if (matrix && !canvas_ && name == "hlslcc_mtx4x4unity_ObjectToWorld") {
        const Eigen::Matrix4f placed = objectInFrame(clientMatrix_, *matrix);
        api_->setUniform(name, UniformType::Float4x4, placed.data(), sizeof placed);
        return;
    }
    std::visit([&](const auto& v) { api_->setUniform(name, kTypes[value.index()], &v, sizeof v); },
               value);
}

namespace {

using KGL::BlendOp;

void setDepthMode(int mode, VlmPipelineState& state) {
    KGL::DepthDescriptor& depth = state.renderState.depth;
    // The clear value is the one that lets everything pass: a depth of 0.4 is below 1 in mode 2
    // and above 0 in mode 5. Mode 6 passes whatever is stored and needs no clear.
    depth.testEnabled = mode == 2 || mode == 5 || mode == 6;
    depth.compareOp = mode == 2   ? KGL::CompareOp::LessEqual
                      : mode == 5 ? KGL::CompareOp::GreaterEqual
                      : mode == 6 ? KGL::CompareOp::AlwaysPass
                                  : KGL::CompareOp::Less;
    state.clearsDepth = mode == 2 || mode == 5;
    state.depthClearValue = mode == 2 ? 1.f : 0.f;
}

// Mode 15 blends with factors of its own.
void setBlendMode(int mode, KGL::BlendTargetDescriptor& blend) {
    const auto setFactors = [&](BlendOp source, BlendOp target) {
        blend.srcColor = blend.srcAlpha = source;
        blend.dstColor = blend.dstAlpha = target;
    };
    blend.blendEnabled = (mode >= 1 && mode <= 3) || mode == 15;
    // Mode 1 expects colours already multiplied by alpha: with the products added, 0.2 at alpha
    // 0.5 over 0.6 gives 0.2 + 0.6 x 0.5 = 0.5. Mode 2 adds both colours and mode 3 multiplies
    // them.
    if (mode == 1) setFactors(BlendOp::One, BlendOp::InvSrcAlpha);
    if (mode == 2) setFactors(BlendOp::One, BlendOp::One);
    if (mode == 3) setFactors(BlendOp::DstColor, BlendOp::Zero);
}

}  // namespace

VlmPipelineState getRenderState(const std::map<int, uint8_t>& states) {
    // The last four count where the first of them isn't 0.
    enum {
        kDepthMode,
        kBlendMode,
        kSource,
        kTarget,
        kSourceColor,
        kTargetColor,
        kSourceAlpha,
        kTargetAlpha
    };
    VlmPipelineState result;
    KGL::BlendTargetDescriptor& blend = result.renderState.blend;
    const auto sourceColor = states.find(kSourceColor);
    const bool separate = sourceColor != states.end() && sourceColor->second != 0;

    // The map is sorted by key, and the order matters: the blend mode sets its factors first, then
    // entries for source and target replace them, then those for colour and alpha alone. It also
    // lets the break skip all that is left.
    for (const auto& [state, value] : states) {
        if (state >= kSourceColor && !separate) break;
        // Numbers beyond the known factors fall back to SrcAlpha and InvSrcAlpha, the usual pair
        // for alpha blending, instead of being cast to a factor that doesn't exist.
        const bool known = value <= int(BlendOp::InvDstAlpha);
        const BlendOp source = known ? BlendOp(value) : BlendOp::SrcAlpha;
        const BlendOp target = known ? BlendOp(value) : BlendOp::InvSrcAlpha;
        switch (state) {
            case kDepthMode:
                setDepthMode(value, result);
                break;
            case kBlendMode:
                setBlendMode(value, blend);
                break;
            case kSource:
                blend.srcColor = blend.srcAlpha = source;
                break;
            case kTarget:
                blend.dstColor = blend.dstAlpha = target;
                break;
            case kSourceColor:
                blend.srcColor = source;
                break;
            case kTargetColor:
                blend.dstColor = target;
                break;
            case kSourceAlpha:
                blend.srcAlpha = source;
                break;
            case kTargetAlpha:
                blend.dstAlpha = target;
                break;
        }
    }
    return result;
}

}  // namespace Vlm
