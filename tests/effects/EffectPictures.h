/*
 * Renders one effect at a time into an off-screen target and reads the pixels back into shown_,
 * which value() then looks into. draw(), like unchanged(), ends in read(), so the image it returns
 * is a reference to that one shared member: copy it to keep it past the next call.
 */
#pragma once

#include "kestrom/effects/VideoEffect.h"
#include "kestrom/graphics/ImageIO.h"
#include "tests/graphics/OffScreen.h"

namespace duzevuzuve {

// Draws single effects and looks at the result.
class EffectPictures : public OffScreen {
protected:
    const platform::Image& draw(VideoEffect& effect, KGLTexture* picture, int64_t t = 0) {
        // The target is kept while the size stays the same, so an effect starts on top of what the
        // last call drew.
        if (!target_ || target_->size != picture->size) {
            target_ = gpu()->createRenderTarget(picture->size);
        }
        VideoCommRenderEnv env{.states = &states_, .graphic = &graphic};
        VideoCustomRenderInfo info(true, t, 2000000, picture, target_.get(), false);
        EXPECT_TRUE(effect.render(env, info).rendered);
        return read();
    }
    // Without any effect.
    const platform::Image& unchanged(KGLTexture* picture) {
        target_ = gpu()->createRenderTarget(picture->size);
        graphic.drawUnchanged(picture, target_.get());
        return read();
    }
    // The target's picture.
    const platform::Image& read() {
        gpu()->drawInto(target_.get(), [&](auto&) {
            shown_ =
                *captureFrameToUIImage(0, 0, int(target_->size.width), int(target_->size.height));
        });
        return shown_;
    }

    // Of the last picture drawn; y = 0 is its top row.
    int value(int x, int y, int channel) const {
        // Rows follow each other without gaps, four bytes a pixel: at a width of 96, red of pixel
        // (2, 1) is byte (96 + 2) * 4 = 392.
        return shown_.rgba[(size_t(shown_.width) * y + x) * 4 + channel];
    }

    std::shared_ptr<KGLTexture> plain(std::array<uint8_t, 4> color) {
        return texture({96, 64}, [=](uint32_t, uint32_t) { return color; });
    }

    StreamingStates states_;
    std::shared_ptr<KGLRenderTarget> target_;
    platform::Image shown_;
};

}  // namespace duzevuzuve
