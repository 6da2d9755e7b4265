#pragma once

#include <atomic>
#include <cstdint>

namespace KGL {

// Numbers the objects of class T from 1 in the order in which they are first asked; 0 is never
// given out. Ask an object for its first id on one thread only.
template <class T>
class UniqueIdHelper {
public:
    uint32_t GetID() const {
        if (id_ == 0) id_ = ++counter_;
        if (id_ == 0) id_ = ++counter_;  // the counter wrapped around
        return id_;
    }

private:
    static inline std::atomic<uint32_t> counter_{0};
    mutable uint32_t id_ = 0;
};

}  // namespace KGL
