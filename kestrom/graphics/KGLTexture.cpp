/*
 * Writes pixels into a GPU texture, at once or through an upload that showPicture stores and
 * needPixels runs later. Both ID getters and prepareForDrawing run a pending upload first, so
 * whoever gets the number finds the pixels there.
 */
#include "kestrom/graphics/KGLTexture.h"

#include <utility>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/kgl/gles/GLTexture.h"

namespace duzevuzuve {

bool KGLTexture::updateTexture(const uint8_t* data, int bytes, int rowLength) {
    return updateSubTexture(0, 0, size.width, size.height, data, bytes, rowLength);
}

bool KGLTexture::updateSubTexture(int x, int y, int width, int height, const uint8_t* data,
                                  int bytes, int rowLength) {
    const KGL::FormatAttributes& attributes = KGL::GetFormatAttribs(format);
    try {
        texture->GetRenderSystem()->WriteTexture(
            *texture, {.offset = {x, y, 0}, .extent = {uint32_t(width), uint32_t(height), 1}},
            {attributes.format, attributes.dataType, data, size_t(bytes), uint32_t(rowLength)});
    } catch (const std::exception& error) {
        av_log(nullptr, AV_LOG_ERROR, "update texture error: %s\n", error.what());
        return false;
    }
    return true;
}

void KGLTexture::showPicture(std::shared_ptr<Oriel::UxAVFrameImage> picture, Upload upload) {
    picture_ = std::move(picture);
    upload_ = std::move(upload);
}

void KGLTexture::needPixels() {
    // The exchange empties upload_ before the call, so it runs once, and asking for the ID inside
    // it doesn't start it again.
    if (upload_) std::exchange(upload_, nullptr)(*this);
}

void KGLTexture::prepareForDrawing() {
    needPixels();
    // Drawing changes the pixels, so the decoded picture no longer matches them.
    picture_ = nullptr;
}

uint32_t KGLTexture::getUniqueID() {
    needPixels();
    return uniqueIDOf(texture);
}

uint32_t KGLTexture::getOpenGLTextureId() {
    needPixels();
    return static_cast<const KGL::GLTexture&>(*texture).GetID();
}

}  // namespace duzevuzuve
