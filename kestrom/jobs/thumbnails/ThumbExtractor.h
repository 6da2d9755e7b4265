#pragma once

#include <functional>

#include "kestrom/jobs/thumbnails/VideoExtractFragRGBThumbReader.h"

namespace duzevuzuve {

// Makes the thumbnails of a film, fragment by fragment, on one thread.
class ThumbExtractor {
public:
    virtual ~ThumbExtractor() = default;
    // False when some are missing. Stops once cancel() says true. The group begins with the key
    // frame that the fragment depends on; it is quick to take its fragments one after the other.
    virtual bool extract(VideoExtractFragRGBThumbReader& fragment, const AVTimeRange& group,
                         const std::function<bool()>& cancel) = 0;
};

}  // namespace duzevuzuve
