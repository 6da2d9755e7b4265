#pragma once

#include <utility>

#include "kestrom/effects/Effect.h"

// For the handles' ask() and tell(): f as a call on one interface of an effect. An effect without
// it gives the answer's zero.
template <class Interface, class F>
auto onInterface(const char* id, F f) {
    return [=](duzevuzuve::Effect& effect) {
        using Answer = decltype(f(std::declval<Interface&>()));
        Interface* found = effect.as<Interface>(id);
        return found ? f(*found) : Answer();
    };
}
