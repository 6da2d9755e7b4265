#pragma once

#include "kestrom/effects/VideoTransition.h"
#include "kestrom/templates/Engine1Common.h"

namespace Engine1 {

using namespace duzevuzuve;

// "eng1trans": a theme whose first two slots hold the clips that it joins, stretched over the time
// that they overlap.
class Engine1Transition : public VideoTransition, public Engine1Common {
public:
    explicit Engine1Transition(std::weak_ptr<EffectHost> host);

    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    bool somethingDirty() override;
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoTransRenderInfo& info) override;
};

}  // namespace Engine1
