#pragma once

#include "kestrom/templates/scenes/Engine23Common.h"

namespace Engine2 {

using namespace duzevuzuve;

// Templates of the second generation: a scene and, at will, an animated picture in it. Their
// numbers come as properties.
class Engine2Common : public Engine23Common {
public:
    Engine2Common(std::shared_mutex& mutex, std::weak_ptr<EffectHost> host, EngineRole role)
        : Engine23Common(mutex, std::move(host), 2, role) {}

    // Any thread. No path takes it away.
    void setWebpFile(const std::string& path, bool loop);

    void* QueryEngineInterface(std::string_view id) override {
        return id == "eng2common" ? this : Engine23Common::QueryEngineInterface(id);
    }

    // Until the scene is read, it may.
    bool showsFilm() const override {
        return role_ == kEngineSticker && (isDirty() || (filter_ && filter_->showsPictures()));
    }

protected:
    static void addEngineProps(EffectDesc& desc);
    bool onCheckEngineProp(const std::string& name, const PropValue& value) override;

    int64_t getDesignTime(int64_t t, int64_t duration) const override;
    int64_t getMaterialTime(int64_t t, int64_t) const override { return t; }
    bool drawScene(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                   int64_t designTime) override;
    void onNtifyDirtyInfos(VideoCommRenderEnv& env, ParticularAttributes& attrs) override;

    uint32_t getMaterialHandle() const;
    // The part of the template that plays.
    int64_t getDesignSpan() const;

    // In the template's time; as they were set, one by one, so the end may be the earlier one.
    int64_t windowStart_ = 0;
    int64_t windowEnd_ = kUnboundedEnd;
    int64_t characterDuration_ = 0;  // of a text, for each character
    int64_t sceneDuration_ = 0;      // that this part of the scene takes

private:
    bool videoHeader_ = false;  // the scene asks for the film as its first picture, not its second
    Material material_;
};

}  // namespace Engine2
