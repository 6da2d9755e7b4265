#pragma once

#include "kestrom/graphics/KGLOwned.h"
#include "kestrom/kgl/Texture.h"

namespace duzevuzuve {

// A picture on the GPU. Made by KGLGraphic::createTexture.
class KGLTexture {
public:
    // The row at y = 0 comes first. rowLength: pixels from one row to the next; 0: packed rows.
    void updateTexture(const uint8_t* data, int bytes, int rowLength = 0);
    void updateSubTexture(int x, int y, int width, int height, const uint8_t* data, int bytes,
                          int rowLength = 0);

    uint32_t getUniqueID() const { return uniqueIDOf(texture); }

    KGLOwned<KGL::Texture> texture;
    KGL::Extent2D size;
    KGL::Format format = KGL::Format::RGBA8UNorm;
    KGL::SamplerFilter filter = KGL::SamplerFilter::Linear;
    KGL::SamplerAddressMode addressMode = KGL::SamplerAddressMode::Repeat;
    // Set by who fills the texture: colours are already multiplied by alpha; all pixels hide what
    // lies under them.
    bool premultiplied = false;
    bool opaque = false;
};

}  // namespace duzevuzuve
