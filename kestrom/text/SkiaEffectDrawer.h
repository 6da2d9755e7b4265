#pragma once

#include <functional>

#include "kestrom/text/SkiaContext.h"

namespace duzevuzuve {

// Gives whole pictures a look of Skia's. They come and go as OpenGL names of textures with the
// bottom row first; 0 where something failed. The answer is drawn over with the next call.
class SkiaEffectDrawer {
public:
    explicit SkiaEffectDrawer(std::weak_ptr<SkiaContext> skia) : skia_(std::move(skia)) {}
    ~SkiaEffectDrawer();

    uint32_t drawEffect(uint32_t texture, int width, int height);      // in warmer colours
    uint32_t drawShadow(uint32_t texture, int width, int height);      // falls to the lower right
    uint32_t drawBackground(uint32_t texture, int width, int height);  // before a faded, soft copy
    uint32_t drawAnimation(uint32_t texture, int width, int height);   // waving, by the clock
    uint32_t drawGlow(uint32_t texture, int width, int height);        // white

private:
    uint32_t draw(uint32_t texture, int width, int height,
                  const std::function<void(SkCanvas& canvas, const sk_sp<SkImage>& picture)>& draw);

    const std::weak_ptr<SkiaContext> skia_;
    sk_sp<SkSurface> surface_;
    sk_sp<SkImage> result_;
};

}  // namespace duzevuzuve
