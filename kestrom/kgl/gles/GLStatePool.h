#pragma once

#include <memory>
#include <tuple>
#include <utility>
#include <vector>

#include "kestrom/kgl/gles/GLBlendState.h"
#include "kestrom/kgl/gles/GLDepthStencilState.h"
#include "kestrom/kgl/gles/GLRasterizerState.h"
#include "kestrom/kgl/gles/GLShaderBindingLayout.h"

namespace KGL {

// Gives equal pipeline settings one object, so that binding it twice is seen by its address. An
// object lives as long as somebody uses it.
class GLStatePool {
public:
    template <class State>
    std::shared_ptr<const State> Share(State state) {
        auto& pool = std::get<Pool<State>>(pools_);
        std::erase_if(pool, [](const auto& known) { return known.expired(); });
        for (const auto& known : pool)
            if (auto shared = known.lock(); *shared == state) return shared;
        auto shared = std::make_shared<const State>(std::move(state));
        pool.push_back(shared);
        return shared;
    }

private:
    template <class State>
    using Pool = std::vector<std::weak_ptr<const State>>;

    std::tuple<Pool<GLDepthStencilState>, Pool<GLRasterizerState>, Pool<GLBlendState>,
               Pool<GLShaderBindingLayout>>
        pools_;
};

}  // namespace KGL
