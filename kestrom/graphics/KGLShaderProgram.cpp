/*
 * Keeps a program's pipeline states in a list that grows on demand, found by index or by equal
 * render state, and remembers uniform locations by name.
 */
#include "kestrom/graphics/KGLShaderProgram.h"

#include <algorithm>

namespace duzevuzuve {

KGLPipeLineState* KGLShaderProgram::getPSO(int index) const {
    if (index < 0 || index >= int(pipelineStates_.size())) return nullptr;
    return pipelineStates_[index].get();
}

KGLPipeLineState* KGLShaderProgram::getPSO(const KGLRenderState& renderState) {
    for (const auto& state : pipelineStates_) {
        if (state->renderState == renderState) return state.get();
    }
    createPSO(renderState);
    // createPSO appends, so the new state is the last one; the unique_ptr keeps its address valid
    // when the vector grows later.
    return pipelineStates_.back().get();
}

void KGLShaderProgram::createPSO(const KGLRenderState& renderState) {
    KGL::GraphicsPipelineDescriptor desc;
    desc.shaderProgram = program.get();
    desc.primitiveTopology = renderState.topology;
    desc.depth = renderState.depth;
    desc.rasterizer.cullMode = renderState.cullMode;
    desc.blend.targets[0] = renderState.blend;

    KGLOwned<KGL::PipelineState> state(program->GetRenderSystem()->CreatePipelineState(desc));
    pipelineStates_.push_back(
        std::make_unique<KGLPipeLineState>(KGLPipeLineState{renderState, std::move(state)}));
}

int32_t KGLShaderProgram::FindUniformLocation(const std::string& name) {
    auto [entry, added] = uniformLocations_.try_emplace(name);
    // A -1 is remembered too, so a missing uniform is looked up only once.
    if (added) entry->second = program->FindUniformLocation(name.c_str());
    return entry->second;
}

}  // namespace duzevuzuve
