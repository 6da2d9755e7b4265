/*
 * Unpacks an ASTC picture on the CPU into rows of RGBA with 8 bits per channel, using a decoder
 * context that lives for one call.
 */
#include "kestrom/vfx/AstcDecoder.h"

#include <cstddef>
#include <cstdint>
#include <memory>

extern "C" {  // which the header doesn't say
#include <astcenc.h>
}

namespace duzevuzuve {

std::vector<uint8_t> decodeAstc(const Vlm::VlmTextureData& picture) {
    const auto [width, height] = picture.size;
    // Multiplied as size_t, since 32768 x 32768 pixels need 4294967296 bytes, more than 32 bits
    // can count. The bytes start at 0, so a failed context gives transparent black.
    std::vector<uint8_t> rgba(size_t(width) * height * 4);
    const KGL::FormatAttributes& block = KGL::GetFormatAttribs(picture.format);
    astcenc_config config;
    astcenc_config_init(ASTCENC_PRF_LDR, block.blockWidth, block.blockHeight, 1,
                        ASTCENC_PRE_FASTEST, ASTCENC_FLG_DECOMPRESS_ONLY, &config);
    astcenc_context* made = nullptr;
    if (astcenc_context_alloc(&config, 1, &made) != ASTCENC_SUCCESS) return rgba;
    const std::unique_ptr<astcenc_context, decltype(&astcenc_context_free)> context(
        made, astcenc_context_free);

    // The library wants an array of slice pointers; a flat picture has one slice.
    void* pixels = rgba.data();
    astcenc_image image{width, height, 1, ASTCENC_TYPE_U8, &pixels};
    const astcenc_swizzle swizzle{ASTCENC_SWZ_R, ASTCENC_SWZ_G, ASTCENC_SWZ_B, ASTCENC_SWZ_A};
    astcenc_decompress_image(context.get(), picture.pixels, picture.bytes, &image, &swizzle, 0);
    return rgba;
}

}  // namespace duzevuzuve
