/*
 * Joins an engine to the two kinds of effect that the host knows, one template for effects and one
 * for transitions. The first base brings timing, properties and the lock, the engine brings the
 * scene. Host calls come in through the first base's virtual methods and are passed on to the
 * engine: doTickSource() lets it prepare ahead of its start, and doRender() works out time and
 * pictures for renderTemplate(). The engine's own virtual methods then choose the moment and draw.
 */
#pragma once

#include "kestrom/effects/VideoTransformEffect.h"
#include "kestrom/effects/VideoTransition.h"
#include "kestrom/templates/scenes/Engine23Common.h"

namespace duzevuzuve {

// An effect, filter, sticker or whole film that an engine draws, its second base.
template <class Engine>
class SceneEffect : public VideoTransformEffect, public Engine {
public:
    // The engine keeps to the mutex_ of the first base, so VideoTransformEffect must stay ahead of
    // Engine in the list of bases: bases are constructed in that order.
    SceneEffect(std::weak_ptr<EffectHost> host, const char* type, EngineRole role)
        : VideoTransformEffect(host), Engine(mutex_, host, role) {
        desc.name = type;
        Engine::addEngineProps(desc);
    }

    bool needInputImage() override { return this->showsFilm(); }
    void stopDec() override { this->stopMaterials(); }
    void deleteGpuResource(Graphic* graphic) override {
        this->deleteEngGpuResource(graphic);
        VideoTransformEffect::deleteGpuResource(graphic);
    }
    void* QueryInterface(std::string_view id) override {
        // The engine's interfaces come first; a null answer passes the question on to the effect.
        void* engine = this->QueryEngineInterface(id);
        return engine ? engine : VideoTransformEffect::QueryInterface(id);
    }

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override {
        // A name that the engine accepts doesn't reach VideoTransformEffect, so the engine wins
        // where both know it.
        return this->onCheckEngineProp(name, value) ||
               VideoTransformEffect::onCheckProp(name, value);
    }
    bool somethingDirty() override { return this->isDirty(); }
    std::vector<int64_t> getNewProgramTimes() const override { return {0}; }

    bool doTickSource(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) override {
        const bool draws = VideoTransformEffect::doTickSource(env, t, parentDur);
        // Not drawn yet, but already in the active range: the scene and its materials can load now
        // rather than hold up the first frame.
        if (!draws && inActiveRange(t)) this->prepareTemplate(env);
        return draws;
    }
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override {
        const auto [t, duration] = getEffectTimePoint(info.pts);
        // The transformer must stand at this frame's t before the template is rendered.
        setAffineInfo(env, this->transformer_, t, true);
        return this->renderTemplate(env, info, t, duration, isSticker(), isNested());
    }
};

// A transition that an engine draws, from the two clips as its pictures.
template <class Engine>
class SceneTransition : public VideoTransition, public Engine {
public:
    explicit SceneTransition(std::weak_ptr<EffectHost> host)
        : VideoTransition(host), Engine(mutex_, host, kEngineTransition) {
        // generation_ can be read here since the Engine base is complete before this body runs.
        desc.name = this->generation_ == 2 ? "eng2trans" : "eng3trans";
        Engine::addEngineProps(desc);
    }

    void stopDec() override { this->stopMaterials(); }
    void deleteGpuResource(Graphic* graphic) override {
        this->deleteEngGpuResource(graphic);
        VideoTransition::deleteGpuResource(graphic);
    }
    void* QueryInterface(std::string_view id) override {
        void* engine = this->QueryEngineInterface(id);
        return engine ? engine : VideoTransition::QueryInterface(id);
    }

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override {
        return this->onCheckEngineProp(name, value);
    }
    bool somethingDirty() override { return this->isDirty() || VideoTransition::somethingDirty(); }

    bool doTickSource(VideoCommRenderEnv& env, int64_t t) override {
        const bool draws = VideoTransition::doTickSource(env, t);
        // As in SceneEffect, the time in the activation range before drawing starts is used for
        // loading.
        if (!draws && getRange().getActivationRange().isInRange(t)) this->prepareTemplate(env);
        return draws;
    }
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoTransRenderInfo& info) override {
        // renderTemplate() takes an effect's record, so the two clips go in as its images, and the
        // position within the transition serves as its time.
        const VideoCustomRenderInfo clips(info.opaque, info.transitionPosition,
                                          info.transitionDuration, info.from, info.to, info.target,
                                          info.keep);
        return this->renderTemplate(env, clips, info.transitionPosition, info.transitionDuration,
                                    false, false);
    }
};

}  // namespace duzevuzuve
