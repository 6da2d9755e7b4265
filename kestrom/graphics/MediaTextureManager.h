#pragma once

#include <cstdint>
#include <memory>

#include "kestrom/graphics/MediaTexture.h"
#include "kestrom/graphics/TargetStores.h"
#include "kestrom/media/clip/SourceAttributes.h"
#include "kestrom/media/clip/SourceVideoRenderTarget.h"

namespace duzevuzuve {

// Turns the picture that a source shows into a texture that effects can start from. Belongs to one
// user of a source's pictures and to that user's render thread.
class MediaTextureManager {
public:
    // Uploads the picture and draws it upright, unless it is in the texture already. Where the CPU
    // does that, it also scales it to the size in which the user will show it, if that is known.
    void updateTexture(SourceVideoRenderTarget& source, Graphic* graphic,
                       const SourceVideoRawAttribute& attribute, KGL::Extent2D shown = {});

    void destroyGraphicResource();

    // Null before the first picture.
    KGLRenderTarget* getTarget() const { return target_; }
    KGLTexture* getTexture() const { return target_ ? target_->colorTexture.get() : nullptr; }

    // Of the last update.
    int64_t getRawPts() const { return rawPts_; }
    bool hasImage() const { return hasImage_; }
    MediaRenderStatus getStatus() const { return status_; }

private:
    MediaTexture picture_;
    AutoScaleTargetStore store_;
    KGLRenderTarget* target_ = nullptr;           // the store's
    std::weak_ptr<Oriel::UxAVFrameImage> drawn_;  // what the target shows

    int64_t rawPts_ = INT64_MIN;
    bool hasImage_ = false;
    MediaRenderStatus status_ = MediaRenderStatus::kEmpty;
};

}  // namespace duzevuzuve
