/*
 * Makes the shader transitions and the scene transitions known to the factory, and lists their
 * names. Both functions walk the same two tables, so a new table entry is registered and listed
 * without a change here.
 */
#include "kestrom/effects/transitions/BuiltInTransitions.h"

#include "kestrom/effects/EffectFactory.h"
#include "kestrom/effects/transitions/ShaderTransition.h"
#include "kestrom/effects/transitions/VideoMFXTransition.h"

namespace duzevuzuve {

void registerTransitions() {
    using Factory = EffectFactory<VideoTransition>;
    Factory::addAll<ShaderTransition>(ShaderTransition::getPrograms());
    Factory::addAll<VideoMFXTransition>(VideoMFXTransition::getScenes());
}

// Reads the tables and not the factory, so it works before registration too. Shader transitions
// come first.
std::vector<std::string> getTransitionNames() {
    std::vector<std::string> names;
    for (const auto& program : ShaderTransition::getPrograms()) names.push_back(program.type);
    for (const auto& scene : VideoMFXTransition::getScenes()) names.push_back(scene.type);
    return names;
}

}  // namespace duzevuzuve
