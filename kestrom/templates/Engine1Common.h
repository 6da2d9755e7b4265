#pragma once

#include "kestrom/effects/AutoVideoFrameGpuLoader.h"
#include "kestrom/graphics/GraphicMesh.h"
#include "kestrom/templates/EngineCommon.h"
#include "kestrom/templates/ThemeData.h"

namespace Engine1 {

using namespace duzevuzuve;

// Plays a theme for the effects, stickers and transitions that have it as a second base.
class Engine1Common : public EngineCommon {
public:
    Engine1Common(std::shared_mutex& mutex, std::weak_ptr<EffectHost> host, EngineRole role);

    // Any thread, which reads the theme unless it is the one that plays. An empty name ends it.
    void setEffectDir(const std::string& folder);

    void* QueryEngineInterface(std::string_view id) override;

protected:
    void addEng1CommonProp(EffectDesc& desc, bool local);
    bool onCheckEng1CommonProp(const std::string& name, const PropValue& value);

    // Render thread. Draws over what the target holds; the record's images fill the theme's slots.
    // Without a theme nothing is drawn. The times are the effect's. False, with nothing drawn, for
    // a theme that lacks a picture or a part.
    bool renderEngineImage(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info, int64_t t,
                           int64_t duration);
    // Whether the theme shows what its slot of that number holds.
    bool usesSlot(int slot) const;
    using Picture = std::shared_ptr<AutoVideoFrameGpuLoader>;
    // Null for no path, and for a file that isn't a picture.
    Picture loadPicture(const std::string& path) const;
    bool hasTheme() const { return theme_ != nullptr; }
    void deleteCommonGpuResource(Graphic* graphic);

    void onNtifyDirtyInfos(VideoCommRenderEnv& env, ParticularAttributes& attrs) override;

private:
    int64_t getThemeTime(const VideoCommRenderEnv& env, int64_t t, int64_t duration) const;
    Eigen::Matrix4f getCamera(const Screen& screen);
    bool loadPictures(VideoCommRenderEnv& env);
    // Null for a place without a picture, which the log names once.
    KGLTexture* findTexture(int place, const VideoCustomRenderInfo& info);

    bool local_ = false;  // a sticker is placed like others, not by the theme's camera

    std::shared_ptr<const ThemeData> theme_;
    // By their places in the theme.
    std::vector<Picture> pictures_;
    std::vector<GraphicIndexMesh<PosUvVertex>> meshes_;
    std::shared_ptr<KGLTexture> white_;
    bool complained_ = false;
};

}  // namespace Engine1
