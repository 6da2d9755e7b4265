#pragma once

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/effects/AudioEffectManager.h"
#include "kestrom/source/ChangeableMediaSource.h"

namespace duzevuzuve {

// Audio thread: adds a block of a media's sound, with its effects, to the mix of the track. The
// record's time and the range in which the media plays are in the time of whatever holds it; the
// point is that time as the media's source sees it.
void renderMediaSound(AudioCommRenderEnv& env, const ChangeableMediaSource& media,
                      AudioEffectManager& effects, const PlayPoint& point,
                      const AVTimeRange& playing, const AudioCustomRenderInfo& info);

}  // namespace duzevuzuve
