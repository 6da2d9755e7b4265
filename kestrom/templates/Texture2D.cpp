#include "kestrom/templates/Texture2D.h"

#include "kestrom/graphics/KGLGraphic.h"

namespace VAV {

int Texture2D::getBytesPerPixel(int format) {
    switch (format) {
        case kAlpha:
        case kSingle:
            return 1;
        case kRGB:
        case kRGBA:
            return format;
    }
    return 0;
}

std::shared_ptr<Texture2D> Texture2D::create(int64_t width, int64_t height, int format,
                                             std::vector<uint8_t> pixels) {
    constexpr int64_t kLongestSide = 16384;
    if (std::min(width, height) < 1 || std::max(width, height) > kLongestSide) return nullptr;
    const int64_t bytes = width * height * getBytesPerPixel(format);
    if (bytes == 0 || int64_t(pixels.size()) < bytes) return nullptr;
    pixels.resize(size_t(bytes));
    return std::make_shared<Texture2D>(
        Texture2D{int(width), int(height), Format(format), std::move(pixels)});
}

std::shared_ptr<KGLTexture> Texture2D::upload(KGLGraphic* graphic) const {
    const KGL::Format formats[] = {KGL::Format::A8UNorm,
                                   KGL::Format::R8UNorm,
                                   {},
                                   KGL::Format::RGB8UNorm,
                                   KGL::Format::RGBA8UNorm};
    return graphic->createTexture({uint32_t(width), uint32_t(height)}, formats[format],
                                  KGL::SamplerFilter::Linear, KGL::SamplerAddressMode::Clamp,
                                  pixels.data(), int(pixels.size()));
}

}  // namespace VAV
