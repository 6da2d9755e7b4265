/*
 * Cuts a range into pieces by arithmetic on key frame times, which have to be in ascending order.
 * The outer loop walks segments back from the end, the inner one cuts each into batches forwards,
 * and addBatch splits a batch that is too long backwards.
 */
#include "kestrom/jobs/reverse/ReversalPlan.h"

#include <algorithm>

namespace duzevuzuve {
namespace {

constexpr int64_t kSegment = 20'000'000;
constexpr int64_t kShortestCut = 500'000;  // each takes a jump in the file
constexpr int64_t kHalfPicture = 8'000;    // times are rounded: borders lie between pictures

}  // namespace

std::vector<ReversalPiece> planReversal(const AVTimeRange& film,
                                        const std::vector<int64_t>& keyTimes, int64_t batch,
                                        int64_t longest) {
    const auto lastKey = [&keyTimes](int64_t time, int64_t otherwise) {
        const auto after = std::ranges::upper_bound(keyTimes, time);
        return after == keyTimes.begin() ? otherwise : after[-1];
    };
    std::vector<ReversalPiece> pieces;
    const auto addBatch = [&](int64_t start, int64_t end, bool beginsSegment) {
        for (int64_t left = end; left > start; left = pieces.back().start) {
            const bool whole = left - start <= longest;
            // With key frames at 0, 2 and 4 s and `longest` 2 s, a batch from 0 to 5 s becomes
            // 4-5, 2-4 and 0-2. Where key frames are further apart, a piece is longer than
            // `longest`.
            const int64_t from =
                whole ? start : std::max(lastKey(left - kShortestCut, start), start);
            pieces.push_back({from, left, left == end, left == end && beginsSegment});
        }
    };
    int64_t segment = 0;
    for (int64_t end = film.getEndUs(); end > film.getStartUs(); end = segment) {
        const int64_t latest = std::max(end - kSegment, film.getStartUs());
        segment = std::max(lastKey(latest, latest), film.getStartUs());
        int64_t start = segment;
        for (int count = 1; start < end; ++count) {
            const int64_t next = segment + count * batch;
            const int64_t key = lastKey(next + kHalfPicture, 0);
            // A key frame within 8 ms of the planned border becomes the border itself: for
            // 1,000,000 one at 1,003,000 does. Without one it is 992,000. `batch` has to be
            // positive, or the loop never reaches the end.
            const int64_t border = std::min(std::max(key, next - kHalfPicture), end);
            addBatch(start, border, start == segment);
            start = border;
        }
    }
    return pieces;
}

}  // namespace duzevuzuve
