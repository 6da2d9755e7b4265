#pragma once

#include <memory>
#include <optional>
#include <utility>

#include "kestrom/core/UxImage.h"
#include "kestrom/media/clip/SourceAttributes.h"
#include "kestrom/media/clip/SourceRenderTarget.h"

namespace duzevuzuve {

// The picture that a clip shows now, and perhaps the one that follows it. Of the decoded pictures
// it chooses the newest whose time has come.
class SourceVideoRenderTarget : public SourceRenderTarget {
public:
    using ImagePtr = std::shared_ptr<Oriel::UxImageHolder>;

    // Null when there is nothing to show.
    const ImagePtr& image() const { return current_; }

    // One round for a play point: begin, offer decoded pictures oldest first until one is refused,
    // end. Complete means that the stream has no more for this period.
    void beginUpdate(const PlayPoint& point);
    bool update(const PlayPoint& point, ImagePtr image);
    void endUpdate(const PlayPoint& point, bool complete);
    // A still picture in place of a round.
    void updateImage(const PlayPoint& point, const std::shared_ptr<Oriel::UxAVFrameImage>& image);
    void clear();

    // Asks whoever uploads the pictures to do it again.
    void setIrr() { irr_ = true; }
    bool needIRR(bool reset) { return reset ? std::exchange(irr_, false) : irr_; }

    // Of a still picture, whose file may have been saved anew since the clip took it.
    std::optional<SourceVideoRawAttribute> stored;

private:
    ImagePtr current_;
    ImagePtr pending_;  // too early for the last play point
    bool irr_ = false;
};

}  // namespace duzevuzuve
