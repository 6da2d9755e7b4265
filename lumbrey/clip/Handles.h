#pragma once

#include <memory>

namespace lumbrey {

// Does nothing and answers with nothing.
template <class Handle>
Handle& none() {
    static Handle none;
    return none;
}

template <class Handle>
Handle& orNone(const std::shared_ptr<Handle>& handle) {
    return handle ? *handle : none<Handle>();
}

// Whether there is an object of the engine behind the handle.
template <class Handle>
bool isAlive(const std::shared_ptr<Handle>& handle) {
    return handle && !handle->getNdk().expired();
}

}  // namespace lumbrey
