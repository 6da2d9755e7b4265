/*
 * Loads a theme and draws it over a target. setEffectDir() parses the folder on the caller's
 * thread and posts the result through the mailbox. On the render thread onNtifyDirtyInfos() takes
 * it over and builds picture loaders and meshes, which share their indices with the theme's lists.
 * Each frame renderEngineImage() collects what was posted, picks a screen by aspect, checks every
 * index, waits for the pictures, then sorts the objects by depth and draws them. The helpers that
 * read theme_ without a test rely on that order.
 */
#include "kestrom/templates/Engine1Common.h"

#include <algorithm>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/FrameTime.h"
#include "kestrom/graphics/Camera.h"
#include "kestrom/templates/MaterialPainter.h"

namespace Engine1 {

Engine1Common::Engine1Common(std::shared_mutex& mutex, std::weak_ptr<EffectHost> host,
                             EngineRole role)
    : EngineCommon(mutex, std::move(host)) {
    // Makes EngineCommon size the template by the rules for engine 1.
    generation_ = 1;
    role_ = role;
}

// The member starts out equal to the property's default, so the two agree even if the property is
// never set.
void Engine1Common::addEng1CommonProp(EffectDesc& desc, bool local) {
    addJsonProp(desc);
    local_ = local;
    desc.addProp("localfx", int{local}, 0, 1);
}

bool Engine1Common::onCheckEng1CommonProp(const std::string& name, const PropValue& value) {
    if (name != "localfx") return onCheckJsonProp(name, value);
    local_ = value.getIntValue(-1) != 0;
    return true;
}

void* Engine1Common::QueryEngineInterface(std::string_view id) {
    return id == "eng1common" ? this : EngineCommon::QueryEngineInterface(id);
}

// A theme that failed to load is posted under an empty name, so the real folder doesn't count as
// the current state and a later call tries it again.
void Engine1Common::setEffectDir(const std::string& folder) {
    if (sameAttrState(kAttrEffectDir, folder)) return;
    using Theme = ParticularAttribute<std::shared_ptr<const ThemeData>>;
    const auto theme = folder.empty() ? nullptr : ThemeData::loadDataXmlFromDir(folder);
    // One that isn't there yet is looked for again when the caller asks again.
    setDirtyAttribute(kAttrEffectDir, theme ? folder : "", std::make_shared<Theme>(theme));
}

// The base runs first because a change of the json properties has to reach the transformer even
// when no theme was posted.
void Engine1Common::onNtifyDirtyInfos(VideoCommRenderEnv& env, ParticularAttributes& attrs) {
    EngineCommon::onNtifyDirtyInfos(env, attrs);
    const auto posted = attrs.find(kAttrEffectDir);
    if (posted == attrs.end()) return;
    using Theme = ParticularAttribute<std::shared_ptr<const ThemeData>>;
    theme_ = static_cast<Theme&>(*posted->second).value;
    // Pictures and meshes are addressed by the old theme's indices, so none may outlive it.
    // Clearing complained_ lets the new theme log a line of its own.
    pictures_.clear();
    meshes_.clear();
    white_ = nullptr;
    complained_ = false;
    if (!theme_) return;
    // An empty path still takes an entry, a null one, so that later pictures keep the places by
    // which materials name them.
    for (const std::string& path : theme_->textures) pictures_.push_back(loadPicture(path));
    meshes_.resize(theme_->meshes.size());
    for (size_t i = 0; i < meshes_.size(); ++i)
        meshes_[i].updateVertices(theme_->meshes[i].vertices, theme_->meshes[i].indices);
}

// Slots count downwards from kFirstSlot: slot 0 is kFirstSlot itself, slot 2 is kFirstSlot - 2.
// findTexture() does the same sum backwards.
bool Engine1Common::usesSlot(int slot) const {
    const int place = kFirstSlot - slot;
    return theme_ && std::ranges::any_of(theme_->materials, [=](const Material& material) {
               return material.texture == place || material.mask == place;
           });
}

// Needs a theme. The edit time replaces t only in subtitle edit mode and only if it isn't
// negative; -1 leaves the running time.
int64_t Engine1Common::getThemeTime(const VideoCommRenderEnv& env, int64_t t,
                                    int64_t duration) const {
    const bool editing = env.states->inSubtitleEditMode();
    if (editing && jsonEditTime_ >= 0) t = jsonEditTime_;
    if (role_ == kEngineTextSticker) return theme_->getTextTime(t, duration, editing);
    return theme_->getTime(t, duration, role_ == kEngineTransition);
}

Eigen::Matrix4f Engine1Common::getCamera(const Screen& screen) {
    const bool sticker = role_ == kEngineSticker || role_ == kEngineTextSticker;
    if (!sticker || !local_ || !json_.validScaleAspectSetting())
        return screen.projection * screen.view;
    // The canvas aspect must be set before this, as renderEngineImage() does, because the
    // placement here replaces the theme's own view and projection.
    transformer_.applyAffine();
    return Camera::ortho(-1, 1, -1, 1) * transformer_.getMatrix();
}

Engine1Common::Picture Engine1Common::loadPicture(const std::string& path) const {
    return path.empty()
               ? nullptr
               : AutoVideoFrameGpuLoader::createTextureLoader(engineHost_, path, kSourceImage);
}

// Needs a theme. It asks for the pictures of every material, even of those that the current screen
// doesn't use, and stops at the first that isn't ready.
bool Engine1Common::loadPictures(VideoCommRenderEnv& env) {
    const auto load = [&](int place) {
        if (place < 0 || size_t(place) >= pictures_.size()) return true;  // found out when drawing
        const auto& picture = pictures_[size_t(place)];
        return picture && picture->updateImageFrame(env) && picture->getTexture();
    };
    if (!white_)
        white_ = env.graphic->getKGLGraphic()->createSolidColorTexture(Eigen::Vector4f::Ones());
    return std::ranges::all_of(theme_->materials, [&](const Material& material) {
        return load(material.texture) && load(material.mask);
    });
}

// The loader is used without a null test, which holds only after loadPictures() has succeeded for
// the same theme.
KGLTexture* Engine1Common::findTexture(int place, const VideoCustomRenderInfo& info) {
    if (place == kWhiteTexture) return white_.get();
    if (place >= 0 && size_t(place) < pictures_.size())
        return pictures_[size_t(place)]->getTexture();
    const bool isSlot = place <= kFirstSlot && place >= kLastSlot;
    // Wraps to a huge number for a place above kFirstSlot, so isSlot has to be tested before it is
    // used.
    const size_t slot = size_t(kFirstSlot - place);
    if (isSlot && slot < info.images.size()) return info.images[slot];
    if (!std::exchange(complained_, true)) {
        av_log(nullptr, AV_LOG_ERROR,
               isSlot ? "no picture for slot %d of %s\n" : "can not find textureId %d at %s\n",
               isSlot ? int(slot) : place, theme_->path.c_str());
    }
    return nullptr;
}

// True also covers having nothing to draw, for want of a theme or of a screen for this aspect.
// False comes before the first draw call, so the caller can still put something else on the
// target.
bool Engine1Common::renderEngineImage(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                                      int64_t t, int64_t duration) {
    updateDirtyAttributes(env);
    const float aspect = float(info.target->size.width) / float(info.target->size.height);
    const Screen* screen = theme_ ? theme_->findScreen(aspect) : nullptr;
    if (!screen) return true;
    const std::vector<RenderObject>& objects = screen->objects;
    // Later code indexes both lists unchecked. The cast turns a negative index into a huge one,
    // which fails the same comparison.
    const bool complete = std::ranges::all_of(objects, [&](const RenderObject& object) {
        return size_t(object.mesh) < meshes_.size() &&
               size_t(object.material) < theme_->materials.size();
    });
    if (!complete || !loadPictures(env)) return false;

    // The furthest first.
    struct Layer {
        const RenderObject* object;
        RenderObject::Shown shown;
        float depth;
    };
    std::vector<Layer> layers;
    transformer_.setCanvasAspect(aspect);
    const Eigen::Matrix4f camera = getCamera(*screen);
    const double frame = frameAt(getThemeTime(env, t, duration), theme_->frameRate);
    for (const RenderObject& object : objects) {
        const auto shown =
            object.at(frame, theme_->steps, theme_->materials[size_t(object.material)]);
        // Column 3 of the model matrix is the object's origin, so a whole object is sorted by that
        // one point, not by its vertices.
        layers.push_back({&object, shown, (camera * shown.model.col(3)).z()});
    }
    // Stable, so objects of equal depth keep the theme's order: A, B, C at 0.2, 0.7, 0.2 are drawn
    // as B, A, C.
    std::ranges::stable_sort(layers, std::ranges::greater(), &Layer::depth);

    MaterialPainter& painter = env.graphic->getExtension<Engine1Graphic>()->painter;
    for (const Layer& layer : layers) {
        const Material& material = theme_->materials[size_t(layer.object->material)];
        std::vector<KGLTexture*> textures;
        // The picture goes first and the mask second. A plain colour has neither, so its empty
        // list passes the null test below.
        if (material.kind != kColor) textures.push_back(findTexture(material.texture, info));
        if (material.kind == kTexture || material.kind == kMatte)
            textures.push_back(findTexture(material.mask, info));
        // A slot without an image costs only this layer; the others are still drawn.
        if (std::ranges::find(textures, nullptr) != textures.end()) continue;
        painter.draw(material, camera, layer.shown,
                     meshes_[size_t(layer.object->mesh)].getVertexBuffer(), std::move(textures),
                     info.target);
    }
    return true;
}

// The theme and the lists stay, so indices remain valid and rendering can go on later;
// loadPictures() makes the white texture anew.
void Engine1Common::deleteCommonGpuResource(Graphic* graphic) {
    for (const auto& picture : pictures_) {
        if (picture) picture->deleteGpuResource(graphic);
    }
    for (auto& mesh : meshes_) mesh.destroyGpuResource();
    white_ = nullptr;
}

}  // namespace Engine1
