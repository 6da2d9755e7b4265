#pragma once

namespace duzevuzuve {

// What every effect of a template engine answers "engcommon" with.
struct EngineCommon {
    int generation;  // of the engine: 1 to 3
};

}  // namespace duzevuzuve
