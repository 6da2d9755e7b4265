#pragma once

#include <cstdint>
#include <memory>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// The thumbnails of one fragment, for any thread.
class VideoFragRGBThumbReader {
public:
    explicit VideoFragRGBThumbReader(const AVTimeRange& range) : range_(range) {}
    virtual ~VideoFragRGBThumbReader() = default;

    const AVTimeRange& range() const { return range_; }
    // The last thumbnail at or before the time, or the first one; null when there is none (yet).
    virtual std::shared_ptr<AVFrame> getThumb(int64_t time) = 0;

private:
    const AVTimeRange range_;
};

}  // namespace duzevuzuve
