/*
 * Draws a theme with the film's frame and up to three pictures of the user. The property handler
 * only notes a path; the picture is loaded when the theme is next drawn, and drawTheme() appends
 * it to the frame's images before it calls the engine. doRender() decides what lies beneath: for a
 * sticker whatever is there, for a theme that doesn't use slot 0 the film, otherwise a cleared
 * target.
 */
#include "kestrom/templates/VideoEngine1Effect.h"

#include <algorithm>

namespace Engine1 {

namespace {

constexpr const char* kSlotProps[] = {"slotpic1", "slotpic2", "slotpic3"};

}  // namespace

VideoEngine1Effect::VideoEngine1Effect(std::weak_ptr<EffectHost> host, const char* type,
                                       EngineRole role)
    : VideoTransformEffect(host), Engine1Common(mutex_, host, role) {
    desc.name = type;
    addEng1CommonProp(desc, role != kEngineEffect);
    for (const char* prop : kSlotProps) desc.addProp(prop, std::string());
}

bool VideoEngine1Effect::onCheckProp(const std::string& name, const PropValue& value) {
    return onCheckEng1CommonProp(name, value) || VideoTransformEffect::onCheckProp(name, value);
}

bool VideoEngine1Effect::onCheckStrProp(const std::string& name, const PropStrValue& value) {
    for (size_t i = 0; i < slots_.size(); ++i) {
        if (name != kSlotProps[i]) continue;
        // Replaces the whole entry, so the old picture is let go and getSlotPictures() finds the
        // new path marked as changed.
        slots_[i] = {value.getString(-1), true};
        return true;
    }
    return false;
}

void* VideoEngine1Effect::QueryInterface(std::string_view id) {
    void* engine = QueryEngineInterface(id);
    return engine ? engine : VideoTransformEffect::QueryInterface(id);
}

// Whether the theme wants the film's frame is asked before the frame is drawn.
bool VideoEngine1Effect::doesEffectWork(VideoCommRenderEnv& env, int64_t, int64_t) {
    updateDirtyAttributes(env);
    return true;
}

MediaRenderState VideoEngine1Effect::doRender(VideoCommRenderEnv& env,
                                              VideoCustomRenderInfo& info) {
    updateDirtyAttributes(env);
    setAffineInfo(env, transformer_, getEffectTime(info.pts), true);
    if (isSticker()) {
        drawTheme(env, info);
        return {};
    }
    // A theme that doesn't show the film itself is a frame around it.
    if (!usesSlot(0)) {
        info.directDraw(env);
    } else if (!info.keep) {
        env.graphic->getKGLGraphic()->clearRenderTargetColor(info.target, clearColor(info.opaque));
    }
    // If the theme can't be drawn, the film is shown plain.
    if (!drawTheme(env, info)) info.directDraw(env);
    return {};
}

bool VideoEngine1Effect::drawTheme(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info) {
    // Works on a copy, so the caller's record doesn't gain the user's pictures.
    VideoCustomRenderInfo filled = info;
    filled.addImages(getSlotPictures(env));
    const auto [time, duration] = getEffectTimePoint(info.pts);
    return renderEngineImage(env, filled, time, duration);
}

std::vector<KGLTexture*> VideoEngine1Effect::getSlotPictures(VideoCommRenderEnv& env) {
    std::vector<KGLTexture*> pictures;
    for (auto& [path, changed, picture] : slots_) {
        // The flag falls before the load, so a path that can't be loaded isn't tried again on each
        // frame.
        if (std::exchange(changed, false)) picture = loadPicture(path);
        // Pictures without a texture are left out and later ones move up: if "slotpic1" fails,
        // "slotpic2" comes first.
        if (picture && picture->updateImageFrame(env) && picture->getTexture())
            pictures.push_back(picture->getTexture());
    }
    return pictures;
}

// Counts the paths that are set, loaded or not, so it can exceed the number of pictures that
// getSlotPictures() returns.
int VideoEngine1Effect::countSlotPictures() const {
    return int(std::ranges::count_if(slots_, [](const auto& slot) { return !slot.path.empty(); }));
}

void VideoEngine1Effect::deleteGpuResource(Graphic* graphic) {
    for (auto& slot : slots_) {
        if (slot.picture) slot.picture->deleteGpuResource(graphic);
    }
    deleteCommonGpuResource(graphic);
    VideoTransformEffect::deleteGpuResource(graphic);
}

}  // namespace Engine1
