/*
 * Renders one sticker into a fresh target and returns the pixels as RGBA bytes for tests to
 * inspect. Drawing goes through the steps of clearing, ticking and rendering, followed by a
 * conversion that brings the frame into ordinary memory.
 */
#pragma once

#include "kestrom/core/StreamingStates.h"
#include "kestrom/effects/VideoEffect.h"
#include "kestrom/graphics/Yuv420PMediaConverter.h"
#include "platform/ImageFile.h"
#include "tests/graphics/OffScreen.h"

// Draws single stickers over a plain colour.
class StickerFrames : public OffScreen {
protected:
    // The frame at that time of a parent of 10 s, the top row first.
    platform::Image draw(duzevuzuve::VideoEffect& sticker, KGL::Extent2D size, int64_t t = 0,
                         KGL::Color<float, 4> background = {0, 0, 0, 1}) {
        auto target = gpu()->createRenderTarget(size);
        gpu()->clearRenderTargetColor(target.get(), background);
        duzevuzuve::VideoCommRenderEnv env{.states = &states, .graphic = &graphic};
        duzevuzuve::VideoCustomRenderInfo info(false, t, 10'000'000, target.get(), true);
        // The sticker is told the time before it renders, with the same t and length as in info.
        sticker.tickSource(env, t, 10'000'000);
        sticker.render(env, info);
        return read(target.get());
    }

    // The top row first.
    platform::Image read(duzevuzuve::KGLRenderTarget* target) {
        const auto [width, height] = target->size;
        const auto frame = graphic.getyuv420Converter(width, height)->getRGBAFrame(target);
        platform::Image image{frame->width, frame->height, {}};
        for (int y = 0; y < frame->height; ++y) {
            // Rows are copied one by one because linesize may be larger than width * 4; the
            // padding must not get into the image.
            const uint8_t* row = frame->data[0] + y * frame->linesize[0];
            image.rgba.insert(image.rgba.end(), row, row + frame->width * 4);
        }
        return image;
    }

    // Lives as long as the test, since each draw hands out its address and several draws share it.
    duzevuzuve::StreamingStates states;
};
