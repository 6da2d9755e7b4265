#pragma once

#include <functional>

#include "kestrom/jobs/thumbnails/VideoExtractFragRGBThumbReader.h"

namespace duzevuzuve {

// Makes the thumbnails of a film, fragment by fragment, on one thread.
class ThumbExtractor {
public:
    virtual ~ThumbExtractor() = default;
    // False when some are missing. Stops once cancel() says true.
    virtual bool extract(VideoExtractFragRGBThumbReader& fragment,
                         const std::function<bool()>& cancel) = 0;
};

}  // namespace duzevuzuve
