#pragma once

#include "kestrom/effects/EPAMgr.h"
#include "kestrom/effects/EffectDesc.h"
#include "kestrom/effects/EffectHost.h"
#include "kestrom/graphics/AffineTransformer.h"

namespace duzevuzuve {

enum EngineRole {
    kEngineEffect = 0,
    kEngineFilter = 1,
    kEngineSticker = 2,
    kEngineTextSticker = 3,
    kEngineTransition = 4,
    kEngineTemplate = 5,
};

// How a template fills the time of its effect.
enum JsonPlayMode { kPlayStretched = 0, kPlayLooped = 1, kPlayOnce = 2 };

// The size that a template asks for. Sizes below a hundredth count as not given.
struct EngineJsonCommonSetting {
    float scale = 1.f;
    Eigen::Vector2f aspect = Eigen::Vector2f::Zero();  // width and height

    bool validScaleAspectSetting() const;
    // Width over height; 1 for templates that fill a square of their own.
    float getAspect(bool isEngine1, bool isTextSticker) const;
    // The width, as a fraction of the canvas.
    float getDefaultScale(bool isEngine1, bool isTextSticker) const;
};

// What the effects, stickers and transitions of all template engines have in common: the "json..."
// properties and the placement that follows from them. An effect has it as a second base:
//
//     addJsonProp(desc);                        in the constructor
//     return onCheckJsonProp(name, value) ...   in onCheckProp()
//     updateDirtyAttributes(env);               each frame, before it draws
//
// Apart from the mailbox everything belongs to the render thread.
class EngineCommon : public EPAMgr {
public:
    // The mutex is the effect's own.
    EngineCommon(std::shared_mutex& mutex, std::weak_ptr<EffectHost> host)
        : EPAMgr(mutex), engineHost_(std::move(host)) {}

    static void addJsonProp(EffectDesc& desc);
    // Takes over a property of its own and answers true.
    bool onCheckJsonProp(const std::string& name, const PropValue& value);

    // The effect's QueryInterface() passes "eng..." ids on to this one.
    virtual void* QueryEngineInterface(std::string_view id) {
        return id == "engcommon" ? this : nullptr;
    }

    int getGeneration() const { return generation_; }  // 1 to 3

protected:
    // Handlers of derived classes call this one, too.
    void onNtifyDirtyInfos(VideoCommRenderEnv& env, ParticularAttributes& attrs) override;

    const std::weak_ptr<EffectHost> engineHost_;
    int generation_ = 0;  // both are set by the constructors of derived classes
    EngineRole role_ = kEngineEffect;

    StickerAffineTransformer transformer_;

    bool drawBackground_ = false;
    EngineJsonCommonSetting json_;
    int64_t jsonDuration_ = 1'000'000;  // of the template's own time, in microseconds
    int jsonPlayMode_ = kPlayStretched;
    int64_t jsonEditTime_ = -1;  // the template's time while its text is edited; -1: none
};

}  // namespace duzevuzuve
