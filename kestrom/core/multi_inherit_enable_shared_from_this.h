#pragma once

#include <memory>

namespace duzevuzuve {

// The one shared-from-this base of an engine object, however many of its bases need it: inherit it
// virtually, hold the object by shared pointer, and call sharedFrom(this) in any member function.
class multi_inherit_enable_shared_from_this
    : public std::enable_shared_from_this<multi_inherit_enable_shared_from_this> {
public:
    virtual ~multi_inherit_enable_shared_from_this() = default;
};

template <class T>
std::shared_ptr<T> sharedFrom(T* self) {
    return {self->shared_from_this(), self};
}

}  // namespace duzevuzuve
