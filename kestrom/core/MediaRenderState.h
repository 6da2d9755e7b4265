#pragma once

#include <cstdint>

namespace duzevuzuve {

// Outcome of rendering, or of taking data from a stage's queue. The first three have something to
// show or to play.
enum class MediaRenderStatus : uint32_t {
    kRendered = 0,
    kAvailable = 1,
    kEndOfStream = 2,
    kWaitOtherStream = 3,  // the source's other stream hasn't caught up with the seek
    kOutdated = 4,         // the data belongs to a newer play period than the request
    kBehind = 5,           // the data belongs to an older one
    kNotReady = 6,
    kFailed = 7,
    kEmpty = 8,
};

constexpr bool availMediaRenderStatus(MediaRenderStatus status) {
    return status < MediaRenderStatus::kWaitOtherStream;
}

// Result of drawing one frame through clips, tracks and effects. Merging keeps the first failure,
// but a layer that is only late doesn't hide one that has nothing of the seek yet.
struct MediaRenderState {
    MediaRenderStatus status = MediaRenderStatus::kRendered;
    bool rendered = true;

    void updateStatusIfNeed(MediaRenderStatus other) {
        const bool onlyLate =
            status == MediaRenderStatus::kNotReady && !availMediaRenderStatus(other);
        if (availMediaRenderStatus(status) || onlyLate) status = other;
    }
    void updateRenderedIfNeed(bool other) { rendered = rendered && other; }
    void updateStateIfNeed(const MediaRenderState& other) {
        updateStatusIfNeed(other.status);
        updateRenderedIfNeed(other.rendered);
    }
    void updateStateFromBoolResultIfNeed(bool ok) {
        updateStateIfNeed({ok ? MediaRenderStatus::kRendered : MediaRenderStatus::kFailed, ok});
    }
};

}  // namespace duzevuzuve
