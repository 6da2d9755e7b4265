#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/Snapshot.h"
#include "kestrom/effects/MaterialTextureProvider.h"
#include "kestrom/templates/EngineCommon.h"
#include "kestrom/vfx/Engine2Graphic.h"
#include "kestrom/vfx/VlmFilter.h"

namespace duzevuzuve {

// What the second and the third generation of templates have in common: a scene file draws them, at
// any moment of the template's own time. SceneEffect and SceneTransition put an engine to work.
//
// Everything but setVideoFxFile() and stopMaterials() runs on the render thread.
class Engine23Common : public EngineCommon {
public:
    Engine23Common(std::shared_mutex& mutex, std::weak_ptr<EffectHost> host, int generation,
                   EngineRole role);
    ~Engine23Common() override;

    // Immediately reads the file on this thread, else the render thread does. No path ends it.
    void setVideoFxFile(const std::string& path, bool immediate);

    void* QueryEngineInterface(std::string_view id) override;

    // Whether a sticker shows what lies below it, too.
    virtual bool showsFilm() const = 0;

protected:
    virtual bool onCheckEngineProp(const std::string& name, const PropValue& value) {
        return onCheckJsonProp(name, value);
    }

    // One frame for time t of an effect of that length. The record's images fill the places that
    // the scene leaves for them. Without a scene they pass as they are, a sticker isn't seen, and a
    // transition is black.
    MediaRenderState renderTemplate(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                                    int64_t t, int64_t duration, bool sticker, bool nested);
    // Lets scene and materials get ready for the effect's start.
    void prepareTemplate(VideoCommRenderEnv& env);
    void stopMaterials();  // for any thread
    // All that lies on the GPU; the next frame makes it again.
    virtual void deleteEngGpuResource(Graphic* graphic);

    // The template's moment at time t of the effect.
    virtual int64_t getDesignTime(int64_t t, int64_t duration) const;
    // Fits both to a template of that length, as "jsonplaymode" says.
    void changeTimeToApplyPlayMode(int64_t& t, int64_t& duration, int64_t designDuration) const;

    // False when the scene has nothing to show.
    virtual bool drawScene(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                           int64_t designTime) = 0;

    // Films and pictures that the template brings along.
    using Material = std::shared_ptr<MaterialTextureProvider>;
    // Null for a file that can't be played, which the log names.
    Material createMaterialTexProvider(const std::string& path, SourceType type,
                                       const MaterialConfig& config) const;
    void setMaterials(Graphic* graphic, std::vector<Material> materials);
    // Whose time the materials go by: the template's, or the effect's.
    virtual int64_t getMaterialTime(int64_t t, int64_t designTime) const { return designTime; }

    void onNtifyDirtyInfos(VideoCommRenderEnv& env, ParticularAttributes& attrs) override;

    std::shared_ptr<Vlm::VlmFilter> filter_;  // null without a scene

private:
    void checkEngineStatus(VideoCommRenderEnv& env, float canvasAspect, bool nested);

    Engine2Graphic graphic_;
    Snapshot<std::vector<Material>> materials_;
};

}  // namespace duzevuzuve
