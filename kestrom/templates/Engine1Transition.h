#pragma once

#include "kestrom/effects/VideoTransition.h"
#include "kestrom/templates/Engine1Common.h"

namespace Engine1 {

// "eng1trans": a theme whose first two slots hold the clips that it joins, stretched over the time
// that they overlap.
class Engine1Transition : public duzevuzuve::VideoTransition, public Engine1Common {
public:
    explicit Engine1Transition(std::weak_ptr<duzevuzuve::EffectHost> host);

    void deleteGpuResource(duzevuzuve::Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const duzevuzuve::PropValue& value) override;
    bool somethingDirty() override;
    duzevuzuve::MediaRenderState doRender(duzevuzuve::VideoCommRenderEnv& env,
                                          duzevuzuve::VideoTransRenderInfo& info) override;
};

}  // namespace Engine1
