#pragma once

#include "kestrom/effects/EffectHost.h"
#include "kestrom/templates/scenes/SceneEffect.h"
#include "kestrom/templates/slots/Engine3Common.h"

namespace Engine3 {

using namespace duzevuzuve;

// "engine3", and "eng3template" for a whole track. The template's music plays along.
class VideoEngine3Effect : public SceneEffect<Engine3Common> {
public:
    using SceneEffect::SceneEffect;

protected:
    void onConfigSet(const TemplateFile& file) override;
    void onSettingChanged(int flags) override;

private:
    std::shared_ptr<EffectMusic> music_;  // the app's thread
};

// "eng3trans": the first of the user's slots shows the clip before it, the others that after it.
using Engine3Transition = SceneTransition<Engine3Common>;

// "engine3filter": a look that plays in rounds or, with a type of 0, stands at the moment that its
// "power" chooses.
class VideoEngine3Filter : public VideoEngine3Effect {
public:
    explicit VideoEngine3Filter(std::weak_ptr<EffectHost> host);

protected:
    void onConfigSet(const TemplateFile& file) override;
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    int64_t getDesignTime(int64_t t, int64_t duration) const override;

private:
    int64_t type_ = 0;
    double power_ = 1;
};

// "eng3sticker": some templates are placed by the user, the others fill the canvas.
class VideoEngine3Sticker : public VideoEngine3Effect {
public:
    explicit VideoEngine3Sticker(std::weak_ptr<EffectHost> host, const char* type = "eng3sticker");

    bool isLocalEffect() const override;

protected:
    void onConfigSet(const TemplateFile& file) override;
    bool onCheckProp(const std::string& name, const PropValue& value) override;

private:
    std::atomic<int> fxType_ = 0;
};

}  // namespace Engine3
