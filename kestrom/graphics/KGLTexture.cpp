#include "kestrom/graphics/KGLTexture.h"

namespace duzevuzuve {

void KGLTexture::updateTexture(const uint8_t* data, int bytes) {
    updateSubTexture(0, 0, size.width, size.height, data, bytes);
}

void KGLTexture::updateSubTexture(int x, int y, int width, int height, const uint8_t* data,
                                  int bytes) {
    const KGL::FormatAttributes& attributes = KGL::GetFormatAttribs(format);
    texture->GetRenderSystem()->WriteTexture(
        *texture, {.offset = {x, y, 0}, .extent = {uint32_t(width), uint32_t(height), 1}},
        {attributes.format, attributes.dataType, data, size_t(bytes)});
}

}  // namespace duzevuzuve
