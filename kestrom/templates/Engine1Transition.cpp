/*
 * Plays a theme as a transition by joining the effect side of VideoTransition with the theme side
 * of Engine1Common. Both clips go in as images, and the position within the overlap serves as the
 * time.
 */
#include "kestrom/templates/Engine1Transition.h"

namespace Engine1 {

// VideoTransition is the first base, so its constructor has run before Engine1Common gets mutex_.
// The host goes to both bases and is therefore copied.
Engine1Transition::Engine1Transition(std::weak_ptr<EffectHost> host)
    : VideoTransition(host), Engine1Common(mutex_, host, kEngineTransition) {
    desc.name = "eng1trans";
    addEng1CommonProp(desc, false);
}

bool Engine1Transition::onCheckProp(const std::string& name, const PropValue& value) {
    return onCheckEng1CommonProp(name, value);
}

bool Engine1Transition::somethingDirty() {
    return hasDirtyAttribute(kAttrEffectDir) || VideoTransition::somethingDirty();
}

void* Engine1Transition::QueryInterface(std::string_view id) {
    void* engine = QueryEngineInterface(id);
    return engine ? engine : VideoTransition::QueryInterface(id);
}

MediaRenderState Engine1Transition::doRender(VideoCommRenderEnv& env, VideoTransRenderInfo& info) {
    // Must come before hasTheme(), or a theme posted since the last frame would be overlooked.
    updateDirtyAttributes(env);
    if (!info.keep)
        env.graphic->getKGLGraphic()->clearRenderTargetColor(info.target, clearColor(info.opaque));
    const VideoCustomRenderInfo slots(info.opaque, info.transitionPosition, info.transitionDuration,
                                      info.from, info.to, info.target, info.keep);
    // A failed theme has drawn nothing yet, so the clips can still be drawn directly.
    if (!hasTheme() ||
        !renderEngineImage(env, slots, info.transitionPosition, info.transitionDuration))
        info.directDraw(env);
    return {};
}

void Engine1Transition::deleteGpuResource(Graphic* graphic) {
    deleteCommonGpuResource(graphic);
    VideoTransition::deleteGpuResource(graphic);
}

}  // namespace Engine1
