#pragma once

#include <gtest/gtest.h>

#include "kestrom/graphics/CustomSurface.h"
#include "kestrom/graphics/Graphic.h"

// A graphic that draws without a window, current on the test's thread.
class OffScreen : public testing::Test {
protected:
    void SetUp() override {
        auto surface = std::make_shared<duzevuzuve::CustomSurface>();
        surface->setContentSize({64, 64});
        ASSERT_TRUE(graphic.attachSurface(surface));
        graphic.setCanvasSize({64, 64});
    }

    duzevuzuve::KGLGraphic* gpu() const { return graphic.getKGLGraphic(); }

    // Fills a new texture from (x, y) -> {r, g, b, a}; y = 0 is its first row.
    template <class Pixel>
    std::shared_ptr<duzevuzuve::KGLTexture> texture(KGL::Extent2D size, Pixel&& pixel) {
        std::vector<uint8_t> rgba;
        for (uint32_t y = 0; y < size.height; ++y) {
            for (uint32_t x = 0; x < size.width; ++x) {
                const std::array<uint8_t, 4> p = pixel(x, y);
                rgba.insert(rgba.end(), p.begin(), p.end());
            }
        }
        return gpu()->createTexture(size, KGL::Format::RGBA8UNorm, KGL::SamplerFilter::Linear,
                                    KGL::SamplerAddressMode::Clamp, rgba.data(), rgba.size());
    }

    duzevuzuve::Graphic graphic;
};
