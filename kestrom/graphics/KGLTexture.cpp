#include "kestrom/graphics/KGLTexture.h"

namespace duzevuzuve {

void KGLTexture::updateTexture(const uint8_t* data, int bytes, int rowLength) {
    updateSubTexture(0, 0, size.width, size.height, data, bytes, rowLength);
}

void KGLTexture::updateSubTexture(int x, int y, int width, int height, const uint8_t* data,
                                  int bytes, int rowLength) {
    const KGL::FormatAttributes& attributes = KGL::GetFormatAttribs(format);
    texture->GetRenderSystem()->WriteTexture(
        *texture, {.offset = {x, y, 0}, .extent = {uint32_t(width), uint32_t(height), 1}},
        {attributes.format, attributes.dataType, data, size_t(bytes), uint32_t(rowLength)});
}

}  // namespace duzevuzuve
