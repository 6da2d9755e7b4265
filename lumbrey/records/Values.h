#pragma once

#include <utility>

#include "kestrom/app/UxVec.h"
#include "platform/Layer.h"

namespace lumbrey {

struct Point {
    double x = 0, y = 0;
    bool operator==(const Point&) const = default;
};

using platform::Size;

struct Rect {
    double x = 0, y = 0, width = 0, height = 0;
    bool operator==(const Rect&) const = default;
};

using Color = UxVec4;  // red, green, blue, alpha from 0 to 1

// A place in the host's lists.
struct IndexPath {
    int section = 0, row = 0;
    bool operator==(const IndexPath&) const = default;
};

// A value of a record that everybody reads, by a call, and only the record writes: it has a setter
// for it, which tells the engine, too.
template <class Value, class Record>
class Kept {
public:
    Kept(Value initial = {}) : value_(std::move(initial)) {}
    const Value& operator()() const { return value_; }

private:
    friend Record;
    Kept(const Kept&) = default;
    Kept& operator=(const Kept&) = default;

    Value value_;
};

}  // namespace lumbrey
