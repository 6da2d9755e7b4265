#pragma once

#include "kestrom/templates/scenes/Engine2Common.h"
#include "kestrom/templates/scenes/SceneEffect.h"

namespace Engine2 {

using namespace duzevuzuve;

// "engine2", "eng2sticker", and "eng2template" for a whole track.
using VideoEngine2Effect = SceneEffect<Engine2Common>;
// "eng2trans"
using Engine2Transition = SceneTransition<Engine2Common>;

// "engine2filter": a look that plays in rounds or, with a type of 0, stands at the moment that its
// "power" chooses.
class VideoEngine2Filter : public VideoEngine2Effect {
public:
    explicit VideoEngine2Filter(std::weak_ptr<EffectHost> host);

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    int64_t getDesignTime(int64_t t, int64_t duration) const override;

private:
    int64_t type_ = 0;
    KeyFrameMapper<float> power_;
};

}  // namespace Engine2
