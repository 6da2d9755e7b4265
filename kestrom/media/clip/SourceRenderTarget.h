#pragma once

#include <cstdint>

#include "kestrom/core/MediaRenderState.h"
#include "kestrom/core/PlayPeriod.h"

namespace duzevuzuve {

// What a clip holds of one stream of its source, and hands in with every render call. It belongs
// to the thread that renders the clip.
class SourceRenderTarget {
public:
    bool samePeriod(const PlayPeriod& other) const { return period.equal(other); }
    bool availRenderStatus() const { return availMediaRenderStatus(status); }
    bool needUpdate() const { return !availRenderStatus(); }
    bool needUpdate(const PlayPoint& point) const {
        return !samePeriod(point.period) || needUpdate();
    }

    uint32_t sourceId = 0;  // whose content this is
    MediaRenderStatus status = MediaRenderStatus::kEmpty;
    PlayPeriod period;  // of the source's own time
};

}  // namespace duzevuzuve
