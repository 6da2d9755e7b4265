#pragma once

#include "kestrom/graphics/KGLOwned.h"
#include "kestrom/kgl/Texture.h"

namespace duzevuzuve {

// A picture on the GPU. Made by KGLGraphic::createTexture.
class KGLTexture {
public:
    // The row at y = 0 comes first. rowLength: pixels from one row to the next; 0: packed rows.
    // False, with the picture as it was, when these are too few bytes.
    bool updateTexture(const uint8_t* data, int bytes, int rowLength = 0);
    bool updateSubTexture(int x, int y, int width, int height, const uint8_t* data, int bytes,
                          int rowLength = 0);

    uint32_t getUniqueID() const { return uniqueIDOf(texture); }
    // The texture's name in OpenGL, for other code that draws in the same context.
    uint32_t getOpenGLTextureId() const;

    KGLOwned<KGL::Texture> texture;
    KGL::Extent2D size;
    KGL::Format format = KGL::Format::RGBA8UNorm;
    KGL::SamplerFilter filter = KGL::SamplerFilter::Linear;
    KGL::SamplerAddressMode addressMode = KGL::SamplerAddressMode::Repeat;
    // Colours are multiplied by alpha: always so in a render target, else as who uploads them says.
    bool premultiplied = false;
    bool opaque = false;  // set by who fills the texture: all pixels hide what lies under them
};

}  // namespace duzevuzuve
