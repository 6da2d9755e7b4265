/*
 * Draws several pictures into the slots of a template, over a background, with an optional outline
 * around one slot. The setters change data_ and places_ under the lock and raise slotsChanged_;
 * takeChanges() brings them over to the render thread's own copies, which drawing then reads
 * without the lock. doRender() takes the changes first, then draws the background, the slots or
 * layers, and last the highlight, since later drawing covers earlier. Painters and layer pictures
 * are made when first needed and dropped in deleteGpuResource().
 */
#include "kestrom/templates/VideoCollage.h"

#include <algorithm>
#include <cmath>

#include "kestrom/core/SizeUtils.h"
#include "kestrom/graphics/CoordinateSpace.h"
#include "kestrom/graphics/StandardPainter.h"
#include "kestrom/templates/CollagePainters.h"

using VAV::CollageArea;
using VAV::CollageData;
using Layer = VAV::CollageData::Layer;

namespace duzevuzuve {

namespace {

Eigen::Vector3f at(const Eigen::Vector2f& point) {
    return {point.x(), point.y(), 0};
}

}  // namespace

void SlotTransformer::applyStdScaleTranslateTransform(AffineTransform& transform) {
    const Eigen::Vector2f half = slot_.halfSize;
    // The width is multiplied by the canvas aspect so that both sides are measured in half canvas
    // heights. A slot with half size (0.5, 1) on a 16:9 canvas has the aspect 0.5 * 1.778 / 1 =
    // 0.889.
    const float slotAspect = half.x() * canvasAspect_ / half.y();
    const Eigen::Vector2f size = half.y() * getStandardVideoSize(videoAspect_, slotAspect);
    anchorAndSize(transform, size.x(), size.y());
}

// Adds the slot's centre straight to the translation column, so the scale and rotation already in
// the matrix don't act on it: a centre of (0.5, 0) shifts the picture by exactly 0.5 in x.
void SlotTransformer::endTransform() {
    matrix_.topRightCorner<2, 1>() += slot_.center;
}

// The base gets a copy of host and is initialised first; only then may background_ take the
// original by move.
VideoCollage::VideoCollage(std::weak_ptr<EffectHost> host)
    : VideoEffect(host), background_(std::move(host)) {
    desc.name = "clzcollage";
    VideoBackGroundPainter::AddProp(desc);
    // -1 stands for no highlight. The upper bound doesn't depend on the template, so doRender()
    // checks the number against the slots there are.
    desc.addProp("hlslot", highlightedSlot_, -1, 100);
    desc.addProp("roundradius", roundRadius_, 0, 1);
    desc.addProp("borderwidth", borderWidth_, 0, 1);
    desc.addProp("hlcolor", highlightColor_);
    desc.addProp("hlwidth", highlightWidth_, 0, 1);
}

VideoCollage::~VideoCollage() = default;

std::shared_ptr<VideoCollage> VideoCollage::create(std::weak_ptr<EffectHost> host,
                                                   const std::string& name) {
    return name == "clzcollage" ? std::make_shared<VideoCollage>(std::move(host)) : nullptr;
}

// The void* is made from a VideoCollage*, so a caller has to cast it back to exactly that type.
void* VideoCollage::QueryInterface(std::string_view id) {
    return id == "collage" ? this : VideoEffect::QueryInterface(id);
}

void VideoCollage::setCollageData(const std::string& path, bool layers) {
    // The file is read before the lock is taken, so rendering doesn't wait for it.
    Data data = layers ? CollageData::loadLayers(path) : CollageData::loadBoxes(path);
    std::unique_lock lock(mutex_);
    data_ = std::move(data);
    // Keeps places_ as long as the slots of data_, and empty without a template. The getters rely
    // on this when they check an index against places_ alone.
    places_.assign(data_ ? data_->slots.size() : 0, AffineInfo());
    slotsChanged_ = true;
}

int VideoCollage::getSlotCount() const {
    std::shared_lock lock(mutex_);
    return int(places_.size());
}

float VideoCollage::getCollageAspect() const {
    std::shared_lock lock(mutex_);
    return data_ ? data_->aspect : 1;
}

CollageArea VideoCollage::getSlotArea(int slot) const {
    std::shared_lock lock(mutex_);
    // A negative slot turns into a huge size_t and fails the same test as one past the end. The
    // test also keeps a null data_ from being read, as places_ is empty then.
    return size_t(slot) < places_.size() ? data_->slots[size_t(slot)] : CollageArea();
}

int VideoCollage::pickSlot(const Eigen::Vector2f& point) const {
    std::shared_lock lock(mutex_);
    return data_ ? data_->pickSlot(point) : -1;
}

// Runs f on one slot's place under the lock, then raises the flag for the render thread. A slot
// that isn't there is ignored and causes no redraw.
template <class F>
void VideoCollage::changePlace(int slot, F f) {
    std::unique_lock lock(mutex_);
    if (size_t(slot) >= places_.size()) return;
    f(places_[size_t(slot)]);
    slotsChanged_ = true;
}

void VideoCollage::setTranslate(int slot, const Eigen::Vector3f& translate) {
    changePlace(slot, [&](AffineInfo& place) { place.translate = translate; });
}

void VideoCollage::setScale(int slot, const Eigen::Vector2f& scale) {
    changePlace(slot, [&](AffineInfo& place) { place.scale = scale; });
}

void VideoCollage::setRotate(int slot, const Eigen::Vector4f& rotate, bool isQuaternion) {
    changePlace(slot, [&](AffineInfo& place) {
        place.rotate = rotate;
        place.isQuaternion = isQuaternion;
    });
}

bool VideoCollage::onCheckProp(const std::string& name, const PropValue& value) {
    // Shares are pulled into 0 to 1: 1.7 counts as 1 and -0.2 as 0.
    const auto part = [&] { return std::clamp(float(value.getFloatValue(-1)), 0.f, 1.f); };
    // The background is asked first, so a name that it takes never reaches the tests below.
    if (background_.onCheckProp(name, value)) return true;
    if (name == "hlslot") {
        highlightedSlot_ = int(value.getIntValue(-1));
    } else if (name == "hlcolor") {
        highlightColor_ = value.getVec4Value(-1);
    } else if (name == "hlwidth") {
        highlightWidth_ = part();
    } else if (name == "roundradius") {
        roundRadius_ = part();
    } else if (name == "borderwidth") {
        borderWidth_ = part();
    } else {
        return VideoEffect::onCheckProp(name, value);
    }
    return true;
}

bool VideoCollage::onCheckStrProp(const std::string& name, const PropStrValue& value) {
    return background_.onCheckStrProp(name, value);
}

bool VideoCollage::doTickSource(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) {
    if (VideoEffect::doTickSource(env, t, parentDur)) return true;
    // Between the two ranges neither branch runs, and the background's source stays as it was.
    if (inActiveRange(t)) {
        background_.activeBGSource(true);
    } else if (inDeactiveRange(t)) {
        background_.activeBGSource(false);
    }
    return false;
}

void VideoCollage::takeChanges() {
    // The flag is atomic, so a frame without changes gets by without the lock.
    if (!slotsChanged_) return;
    std::unique_lock lock(mutex_);
    // Cleared under the lock that the setters hold while raising it, so a change made after this
    // copy raises it again and is taken next time.
    slotsChanged_ = false;
    // Only another template rebuilds the objects per slot; moving a picture just renews the
    // placements below. When the template is null, places_ is empty and the loop doesn't touch
    // data_.
    if (drawnData_ != data_) {
        drawnData_ = data_;
        layerPictures_.clear();
        transformers_.assign(places_.size(), SlotTransformer());
        // Without clear(), resize() would keep meshes of the old template at the same indices.
        meshes_.clear();
        meshes_.resize(places_.size());
        for (size_t i = 0; i < transformers_.size(); ++i) transformers_[i].setSlot(data_->slots[i]);
    }
    // Both vectors have the same length here: places_ changes its length only together with data_,
    // and a new data_ was handled above.
    for (size_t i = 0; i < transformers_.size(); ++i) {
        transformers_[i].setTranslate(places_[i].translate);
        transformers_[i].setScale(places_[i].scale);
        transformers_[i].setRotate(places_[i].rotate, places_[i].isQuaternion);
    }
}

// The slot must exist; callers check that. The returned reference points into the slot's
// transformer, so the next placement in the same slot overwrites it.
const Eigen::Matrix4f& VideoCollage::placePicture(int slot, float aspect, KGL::Extent2D canvas) {
    SlotTransformer& transformer = transformers_[size_t(slot)];
    transformer.setCanvasAspect(getSizeRatio(canvas, kOrientation0));
    transformer.setVideoAspect(aspect);
    transformer.applyAffine();
    return transformer.getMatrix();
}

KGL::Extent2D VideoCollage::getShownSize(int slot, float aspect, KGL::Extent2D canvas) {
    // A size may be asked for before the next frame is drawn, so pending changes are taken here
    // too.
    takeChanges();
    if (size_t(slot) >= transformers_.size()) return {};
    const Eigen::Matrix4f& quad = placePicture(slot, aspect, canvas);
    const Eigen::Array2f pixels(float(canvas.width), float(canvas.height));
    // Zooming by hand changes the size in a few steps only.
    const float zoom = transformers_[size_t(slot)].getAffineInfo().scale.cwiseAbs().maxCoeff();
    // Rounds the zoom up to the next power of the square root of 2. For 1.2, ceil(2 * 0.263) / 2 =
    // 0.5 and exp2(0.5) = 1.414, so step is 1.414 / 1.2 = 1.18 and the side is sized as for 1.414.
    // A zoom of 0 has no logarithm and keeps step at 1.
    const float step = zoom > 0 ? std::exp2(std::ceil(2 * std::log2(zoom)) / 2) / zoom : 1;
    const auto side = [&](int axis) {
        // A column of the matrix is one side of the picture, turned as it is shown; scaling by the
        // canvas before taking the norm gives its length in pixels. A column (0.5, 0) on a canvas
        // 1920 wide gives 960.
        const float length = (quad.col(axis).head<2>().array() * pixels).matrix().norm() * step;
        return uint32_t(std::lround(std::clamp(length, 2.f, 65536.f)));
    };
    // The canvas's own pixel count is the limit, multiplied in 64 bits so that a large canvas
    // doesn't overflow.
    return limitPixels({side(0), side(1)}, int64_t(canvas.width) * canvas.height);
}

MediaRenderState VideoCollage::doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) {
    takeChanges();
    if (!info.keep)
        env.graphic->getKGLGraphic()->clearRenderTargetColor(info.target, clearColor(info.opaque));
    background_.drawBG(env, info.target);
    if (!drawnData_) return {};

    updateMeshes(getSizeRatio(info.target->size, kOrientation0));
    if (!painter_) painter_ = std::make_unique<VAV::SlotPainter>();
    if (drawnData_->layers.empty()) {
        for (int slot = 0; size_t(slot) < meshes_.size(); ++slot) drawSlot(info, slot, nullptr);
    } else {
        drawLayers(env, info);
    }
    // With -1, the conversion to size_t gives a number larger than any slot count, so nothing is
    // highlighted.
    if (size_t(highlightedSlot_) < meshes_.size()) drawHighlight(env, info);
    return {};
}

void VideoCollage::updateMeshes(float canvasAspect) {
    // In half canvas heights the canvas measures canvasAspect by 1. At 16:9, a slot with half size
    // (0.25, 1) has a half width of 0.25 * 1.778 = 0.444; if that is the shortest, unit is 0.222
    // and a roundRadius_ of 1 gives a radius of 0.222.
    shortestSide_ = std::min(canvasAspect, 1.f);
    for (const auto& [center, half] : drawnData_->slots)
        shortestSide_ = std::min({shortestSide_, half.x() * canvasAspect, half.y()});
    // The pictures of a layered template bring their own corners and borders.
    const float unit = drawnData_->layers.empty() ? shortestSide_ / 2 : 0;
    for (size_t i = 0; i < meshes_.size(); ++i) {
        // The mesh covers only what is seen of the slot, while the picture is fitted to the whole
        // slot by its transformer.
        meshes_[i].setBoxSize(drawnData_->seen[i].halfSize, canvasAspect);
        meshes_[i].setRadiusBoarderScale(roundRadius_ * unit, borderWidth_ * unit);
    }
}

void VideoCollage::drawLayers(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info) {
    // Layers are drawn in file order, so a later one lies over an earlier one. A slot whose layer
    // has no picture is skipped as well, clip included.
    for (size_t i = 0; i < drawnData_->layers.size(); ++i) {
        const Layer& layer = drawnData_->layers[i];
        KGLTexture* picture = getLayerPicture(env.graphic, i);
        if (!picture) continue;
        if (layer.kind == Layer::kSlot) {
            drawSlot(info, layer.slot, picture);
            continue;
        }
        StandardPainter* painter = env.graphic->getStandardPainter();
        // The painter belongs to the graphic and is shared, so values left by another user have to
        // go first.
        painter->resetUniforms();
        // The kind is cast directly to a blend state, so the values of both enums must agree for
        // each kind but kSlot.
        painter->draw(env.graphic->getStandardVertexBuffer(), picture, info.target, nullptr,
                      painter->getGsoIndex(PipelineBlendState(layer.kind)));
    }
}

void VideoCollage::drawSlot(const VideoCustomRenderInfo& info, int slot, KGLTexture* mask) {
    KGLTexture* picture = info.getImage(slot);
    const KGL::Extent2D canvas = info.target->size;
    const Eigen::Matrix4f quad =
        picture ? placePicture(slot, getSizeRatio(picture->size, kOrientation0), canvas)
                : Eigen::Matrix4f(Eigen::Matrix4f::Zero());
    painter_->setPlace(quad, canvas);
    painter_->offset = at(drawnData_->seen[size_t(slot)].center);
    painter_->masked = mask != nullptr;
    std::vector<KGLTexture*> textures;
    // The mask is expected as the second texture. Without a clip it fills the first place too, so
    // that its index stays the same; the zero matrix then leaves no picture to place.
    if (picture || mask) textures.push_back(picture ? picture : mask);
    if (mask) textures.push_back(mask);
    painter_->draw(
        {.vertexBuffer = meshes_[size_t(slot)].getVertexBuffer(), .textures = std::move(textures)},
        info.target, nullptr, mask ? 1 : 0);
}

void VideoCollage::drawHighlight(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info) {
    const Eigen::Vector3f center = at(drawnData_->seen[size_t(highlightedSlot_)].center);
    KGLVertexBuffer* mesh = meshes_[size_t(highlightedSlot_)].getVertexBuffer();
    const auto layer = std::ranges::find(drawnData_->layers, highlightedSlot_, &Layer::slot);
    // Declared out here so that the cached target outlives the branch: shape points to its texture
    // until the last draw.
    std::shared_ptr<KGLRenderTarget> drawn;
    KGLTexture* shape = nullptr;
    if (layer != drawnData_->layers.end()) {
        shape = getLayerPicture(env.graphic, size_t(layer - drawnData_->layers.begin()));
    } else {
        drawn = env.graphic->getCacheTarget();
        env.graphic->getKGLGraphic()->clearRenderTargetColor(drawn.get(), {0, 0, 0, 0});
        if (!shapePainter_) shapePainter_ = std::make_unique<MeshShapePainter>(false, false);
        shapePainter_->setHole(false);
        shapePainter_->offset = center;
        shapePainter_->draw({.vertexBuffer = mesh}, drawn.get(), nullptr, 0);
        shape = drawn->colorTexture.get();
    }
    if (!shape) return;
    if (!highlightPainter_) highlightPainter_ = std::make_unique<VAV::HighlightPainter>();
    const float width = shortestSide_ * highlightWidth_ / 2;
    // Dividing by the aspect makes the line equally thick both ways. With a shortest side of 0.444
    // and the width 0.02, width is 0.00444 and x is 0.0025 at 16:9: on 1920 x 1080 both are 2.4
    // pixels.
    highlightPainter_->lineSize =
        Eigen::Vector2f(width / getSizeRatio(info.target->size, kOrientation0), width);
    highlightPainter_->color = highlightColor_;
    highlightPainter_->offset = center;
    highlightPainter_->draw({.vertexBuffer = mesh, .textures = {shape}}, info.target, nullptr, 0);
}

KGLTexture* VideoCollage::getLayerPicture(Graphic* graphic, size_t layer) {
    layerPictures_.resize(drawnData_->layers.size());
    auto& picture = layerPictures_[layer];
    // Uploaded on first use and kept until the template changes or the GPU resources go. A null
    // result isn't remembered, so the next call tries again.
    if (!picture) picture = drawnData_->layers[layer].picture->upload(graphic->getKGLGraphic());
    return picture.get();
}

void VideoCollage::deleteGpuResource(Graphic* graphic) {
    background_.deleteGpuResource(graphic);
    painter_ = nullptr;
    shapePainter_ = nullptr;
    highlightPainter_ = nullptr;
    layerPictures_.clear();
    // The meshes themselves stay, as do drawnData_ and the transformers, because takeChanges()
    // wouldn't rebuild them for an unchanged template.
    for (auto& mesh : meshes_) mesh.destroyGpuResource();
    VideoEffect::deleteGpuResource(graphic);
}

}  // namespace duzevuzuve
