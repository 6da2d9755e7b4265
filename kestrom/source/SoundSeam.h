#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/source/SoundFilters.h"

namespace duzevuzuve {

// Where a clip was cut in two and both halves still play on. A resampler or stretcher that began
// anew there would be heard: the first half leaves its own here, and the second goes on with it.
//
//     | first half              | second half
//     ~~~~~~~~~ made by the same filters ~~~~~~~~~~~~
//                               [made ]             what the first half had to make to get there
//
// Audio thread only.
struct SoundSeam {
    struct Passage {
        int32_t serial;  // of the timeline's period that it was made in
        AVSampleAttributes decodedFormat;
        SoundFilters filters;
        int64_t rawEnd;  // us of the file: what is in the filters ends there
        // From a little before the seam on. Each clip counts samples from its own start; these
        // frames tell their place from where the period began.
        std::vector<AVFramePtr> made;
    };
    std::optional<Passage> passage;

    // How loud the first half ends. The second one begins like that: a step would click.
    struct Loudness {
        int32_t serial = 0;  // of the timeline's period that it was played in
        double volume = 1;   // with all effects
    };
    Loudness loudness;
};

}  // namespace duzevuzuve
