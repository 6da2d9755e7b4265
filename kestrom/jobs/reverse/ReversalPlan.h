#pragma once

#include <cstdint>
#include <vector>

#include "kestrom/core/AVTimeRange.h"

namespace duzevuzuve {

// A stretch of a film that is read forwards and then encoded backwards, so all its pictures wait.
struct ReversalPiece {
    int64_t start = 0;  // us
    int64_t end = 0;
    bool beginsBatch = false;    // with a key frame
    bool beginsSegment = false;  // all that was encoded before is shown before

    bool operator==(const ReversalPiece&) const = default;
};

// The pieces of a film in the order in which they are encoded. The film is walked backwards in long
// segments. A segment is encoded in batches, the oldest first, as it is read. Only a batch that is
// longer than what may wait is itself walked backwards, from key frame to key frame:
//
//     seconds    0 1 2 3 4 5 6 7
//     segments   [  2  ] [  1  ]
//     batches    [3] [4] [1] [2]
//     pieces     6 5 8 7 2 1 4 3
//
// `batch` and `longest`, what may wait, are durations.
std::vector<ReversalPiece> planReversal(const AVTimeRange& film,
                                        const std::vector<int64_t>& keyTimes, int64_t batch,
                                        int64_t longest);

}  // namespace duzevuzuve
