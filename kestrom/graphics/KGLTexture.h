#pragma once

#include <functional>
#include <memory>

#include "kestrom/core/UxImage.h"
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

    // Shows a decoded picture, upright and pixel by pixel; null for one that isn't shown so.
    // `upload` brings the pixels as soon as somebody needs them, and without it they are there.
    // Where all that happens to a frame is that it is passed on, nobody does: an export then
    // encodes the picture itself. Not where a GPU draws: it smooths colours, so the film would
    // change visibly where a caption begins.
    using Upload = std::function<void(KGLTexture&)>;
    void showPicture(std::shared_ptr<Oriel::UxAVFrameImage> picture, Upload upload);
    // Null once anything was drawn into the texture.
    const std::shared_ptr<Oriel::UxAVFrameImage>& getPicture() const { return picture_; }
    // Empty once the pixels are there.
    const Upload& getUpload() const { return upload_; }
    // Before the texture is read, and before something is drawn into it.
    void needPixels();
    void prepareForDrawing();

    // For code that finds the texture by its number, or by its name in OpenGL, and reads it now.
    uint32_t getUniqueID();
    uint32_t getOpenGLTextureId();

    KGLOwned<KGL::Texture> texture;
    KGL::Extent2D size;
    KGL::Format format = KGL::Format::RGBA8UNorm;
    KGL::SamplerFilter filter = KGL::SamplerFilter::Linear;
    KGL::SamplerAddressMode addressMode = KGL::SamplerAddressMode::Repeat;
    // Colours are multiplied by alpha: always so in a render target, else as who uploads them says.
    bool premultiplied = false;
    bool opaque = false;  // set by who fills the texture: all pixels hide what lies under them

private:
    std::shared_ptr<Oriel::UxAVFrameImage> picture_;
    Upload upload_;
};

}  // namespace duzevuzuve
