/*
 * Renders a nested effect into a target of its own and blends it over the source picture only
 * where the shapes of a mesh file lie at that time. Edits go into the setting_ snapshot, and
 * doRender() works from a single copy of it, so config, reader and mosaic belong together for the
 * whole frame. It draws the nested effect, then the meshes into a mask, and mixes the source and
 * both results into the target. The GPU objects and drawn_ belong to the render thread and are
 * made when first needed.
 */
#include "kestrom/effects/AdvanceMosAicEffect.h"

#include <algorithm>
#include <utility>

#include "kestrom/core/EngineError.h"
#include "kestrom/effects/VideoSticker.h"
#include "kestrom/effects/WaterMarkRemoveEffect.h"
#include "kestrom/graphics/FullFramePainter.h"
#include "kestrom/graphics/MeshShapePainter.h"

namespace duzevuzuve {

// The frame, and the mosaic where the mask is bright.
class AdvanceMosAicEffect::MixPainter : public FullFramePainter {
public:
    MixPainter()
        : FullFramePainter(R"(
precision mediump float;
varying vec2 uv;
uniform sampler2D frame;
uniform sampler2D mosaic;
uniform sampler2D mask;

void main() {
    gl_FragColor = mix(texture2D(frame, uv), texture2D(mosaic, uv), texture2D(mask, uv).r);
}
)") {
        uniforms_.addUniformValue("frame", &frame_);
        uniforms_.addUniformValue("mosaic", &mosaic_);
        uniforms_.addUniformValue("mask", &mask_);
    }

private:
    // These numbers are the positions in the texture list that doRender() passes to draw(): source
    // picture, covering effect, mask. Both sides have to change together, or the wrong pictures
    // are mixed.
    UniformSampler frame_ = 0;
    UniformSampler mosaic_ = 1;
    UniformSampler mask_ = 2;
};

AdvanceMosAicEffect::AdvanceMosAicEffect(std::weak_ptr<EffectHost> host)
    : VideoEffect(std::move(host)) {
    desc.name = "advancemosaic";
}

std::shared_ptr<VideoEffect> AdvanceMosAicEffect::createMosaic(const std::string& type) {
    auto mosaic = VideoSticker::CreateVideoSticker(host_, type);
    if (mosaic) mosaic->setNested(true);
    // Starts as a second pointer to the new effect and holds the previous one after the swap,
    // while mosaic stays valid for the return. For an unknown type the null is stored as well,
    // which takes the earlier effect away.
    auto old = mosaic;  // let go of after the lock
    setting_.update([&](Setting& setting) { old.swap(setting.mosaic); });
    markChanged();
    return mosaic;
}

// The file is opened before anybody could have to wait for it.
void AdvanceMosAicEffect::setMeshConfig(const AdvMosaicMeshConfig& config) {
    const Setting before = setting_.get();
    auto reader = before.reader;
    const bool wasLost = reader && !reader->isOpen();  // it may be there by now
    // Changing only the times keeps the open reader. A reader that failed to open is made anew
    // even for the same path, and an empty path leaves none.
    if (config.path != before.config.path || wasLost) {
        reader =
            config.path.empty() ? nullptr : std::make_shared<mesh::FrameMeshReader>(config.path);
    }
    setting_.update([&](Setting& setting) {
        setting.config = config;
        setting.reader = reader;
    });
    markChanged();
}

// Turns a time of the media into one of the mesh file, or gives an empty frame outside the
// configured part. With a reversedLength of 10000000, time 4000000 becomes 5997000; begin and end
// are compared after that, so they count in the film played forwards. With begin at 2000000, times
// from 1900000 on are accepted, and a file with relative times is then asked for -100000. The end
// itself still counts.
mesh::Frame AdvanceMosAicEffect::Setting::getFrame(int64_t time) const {
    constexpr int64_t kEarlyUs = 100000;
    // A frame that began here backwards ended here forwards; the file's times are rounded.
    constexpr int64_t kJustBeforeUs = 3000;
    if (config.reversedLength > 0) time = config.reversedLength - time - kJustBeforeUs;
    if (!reader || time + kEarlyUs < config.begin || time > config.end) return {};
    return reader->getFrame(config.absPts ? time : time - config.begin);
}

mesh::Rect AdvanceMosAicEffect::getMosaicArea(int64_t time) const {
    const mesh::Frame frame = setting_.get().getFrame(time);
    return frame.meshes.empty() ? mesh::Rect{-1, -1, -1, -1} : frame.getContainRectInScreenMode();
}

// A reader whose file couldn't be opened counts too, so that doRender() gets the chance to report
// it.
bool AdvanceMosAicEffect::doesEffectWork(VideoCommRenderEnv&, int64_t, int64_t) {
    const Setting setting = setting_.get();
    return setting.reader && setting.mosaic;
}

// Asks the effect that was drawn last. Putting another in its place is announced by markChanged()
// in createMosaic() instead.
bool AdvanceMosAicEffect::somethingDirty() {
    return drawn_ && drawn_->propertiesChanged();
}

MediaRenderState AdvanceMosAicEffect::doRender(VideoCommRenderEnv& env,
                                               VideoCustomRenderInfo& info) {
    constexpr MediaRenderState kNothingToDo{MediaRenderStatus::kRendered, false};
    const Setting setting = setting_.get();
    // drawn_ has kept a replaced effect alive until here, where its GPU resources can be released
    // with the render thread's graphic.
    if (drawn_ != setting.mosaic) {
        if (drawn_) drawn_->deleteGpuResource(env.graphic);
        drawn_ = setting.mosaic;
    }
    if (!drawn_ || !info.sourceValid) return kNothingToDo;
    // An export mustn't show what was to be covered.
    const std::string& path = setting.config.path;
    if (setting.reader && !setting.reader->isOpen()) {
        env.states->mediaErrors().report(
            path, describeUnreadableFile(path, "this isn't a file of meshes"));
        return kNothingToDo;
    }
    const mesh::Frame frame = setting.getFrame(info.sourcePts);
    if (frame.meshes.empty()) return kNothingToDo;

    const auto covered = mosaicStore_.getTarget(env.graphic, info.target);
    VideoCustomRenderInfo local = info;
    local.setTarget(covered.get(), false);
    // A sticker is drawn over the picture, so the source goes into the target first, and keep is
    // set only after that.
    if (drawn_->isSticker()) {
        local.directDraw(env);
        local.keep = true;
    } else if (auto* cover = drawn_->as<WaterMarkRemoveEffect>("wmremove")) {
        // In GPU mode y grows upwards, so the height is top minus bottom: left -0.5, right 0.5,
        // top 0.4 and bottom -0.2 give the corner {-0.5, 0.4} and the size {1.0, 0.6}.
        const auto [left, right, top, bottom] = frame.getContainRectInGPUMode();
        cover->setCoverArea({left, top}, {right - left, top - bottom});
    }
    const MediaRenderState state = drawn_->render(env, local);
    // Without a usable picture from the nested effect nothing is blended. Its status is passed on,
    // with the note that the target wasn't drawn.
    if (!env.accepts(state) || !state.rendered) return {state.status, false};

    const auto mask = maskStore_.getTarget(env.graphic, info.target);
    drawMask(env.graphic, frame, mask.get());
    if (!painter_) painter_ = std::make_shared<MixPainter>();
    painter_->draw(
        {.vertexBuffer = env.graphic->getStandardVertexBuffer(),
         .textures = {info.getImage(0), covered->colorTexture.get(), mask->colorTexture.get()}},
        info.target, nullptr, 0);
    return {};
}

void AdvanceMosAicEffect::drawMask(Graphic* graphic, const mesh::Frame& frame,
                                   KGLRenderTarget* mask) {
    // Zero is the mix factor that shows the source alone, so whatever no mesh touches stays
    // uncovered. Without clearing, the shapes of the previous frame would remain in the mask.
    graphic->getKGLGraphic()->clearRenderTargetColor(mask, {0, 0, 0, 0});
    MeshShapePainter* painter = graphic->getMeshShape2DPainter();
    painter->resetUniforms();
    for (const mesh::Mesh& mesh : frame.meshes) {
        // Set for every mesh, since the painter is shared and would otherwise keep the value of
        // the mesh before.
        painter->setHole(mesh.hole);
        painter->draw({.vertexBuffer = checkVertexBuffer(graphic, mesh)}, mask, nullptr, 0);
    }
}

// Fills the one buffer that all meshes share and returns it, still owned by vertices_. The next
// call overwrites it, so each mesh has to be drawn before the next is uploaded.
KGLVertexBuffer* AdvanceMosAicEffect::checkVertexBuffer(Graphic* graphic, const mesh::Mesh& mesh) {
    const int points = int(mesh.points.size()), indices = int(mesh.indices.size());
    if (!vertices_ || vertices_->vertexCount < points || vertices_->indexCount < indices) {
        VertexBufferCreateInfo info{.vertexFormat = Pos2DVertex::getVertexFormat(),
                                    .vertexCount = points,
                                    .indexFormat = KGL::Format::R32UInt,
                                    .indexCount = indices};
        // Neither capacity ever shrinks here: a buffer for 100 points and 300 indices that meets a
        // mesh of 80 and 360 is replaced by one for 100 and 360. Meshes of alternating shape
        // therefore don't cause a new buffer each time.
        if (vertices_) {
            info.vertexCount = std::max(points, vertices_->vertexCount);
            info.indexCount = std::max(indices, vertices_->indexCount);
        }
        info.vertexBytes = info.vertexCount * int(sizeof(Pos2DVertex));
        info.indexBytes = info.indexCount * int(sizeof(uint32_t));
        vertices_ = graphic->getKGLGraphic()->createVertexBuffer(info);
    }
    vertices_->updateVertexBuffer(mesh.points.data(), points * int(sizeof(Pos2DVertex)));
    vertices_->updateIndexBuffer(mesh.indices.data(), indices * int(sizeof(uint32_t)));
    // The buffer may be larger than this mesh; without the count, indices left from an earlier one
    // would be drawn as well.
    vertices_->drawCount = indices;
    return vertices_.get();
}

void AdvanceMosAicEffect::deleteGpuResource(Graphic* graphic) {
    // Only its GPU side goes. drawn_ stays set, so the next frame can still tell whether the
    // mosaic was exchanged.
    if (drawn_) drawn_->deleteGpuResource(graphic);
    maskStore_.deleteGpuResource(graphic);
    mosaicStore_.deleteGpuResource(graphic);
    vertices_ = nullptr;
    painter_ = nullptr;
    VideoEffect::deleteGpuResource(graphic);
}

void* AdvanceMosAicEffect::QueryInterface(std::string_view id) {
    return id == "advancemosaic" ? this : VideoEffect::QueryInterface(id);
}

}  // namespace duzevuzuve
