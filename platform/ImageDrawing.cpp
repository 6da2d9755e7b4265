#include "platform/ImageDrawing.h"

#include <cmath>

#include "skia/core/SkCanvas.h"
#include "skia/core/SkImage.h"
#include "skia/core/SkPixmap.h"

namespace platform {
namespace {

SkImageInfo describe(int width, int height) {
    return SkImageInfo::Make(width, height, kRGBA_8888_SkColorType, kPremul_SkAlphaType);
}

}  // namespace

AffineTransform& AffineTransform::translate(double x, double y) {
    tx += a * x + c * y;
    ty += b * x + d * y;
    return *this;
}

AffineTransform& AffineTransform::rotate(double radians) {
    const double cosine = std::cos(radians), sine = std::sin(radians);
    return *this = {a * cosine + c * sine,
                    b * cosine + d * sine,
                    c * cosine - a * sine,
                    d * cosine - b * sine,
                    tx,
                    ty};
}

AffineTransform& AffineTransform::scale(double x, double y) {
    return *this = {a * x, b * x, c * y, d * y, tx, ty};
}

Image drawImage(const Image& image, const AffineTransform& placement, int width, int height,
                bool smooth) {
    constexpr int kLargest = 16384;
    if (width <= 0 || height <= 0 || width > kLargest || height > kLargest) return {};
    Image drawn{width, height, std::vector<uint8_t>(size_t(width) * height * 4)};
    const SkPixmap pixels(describe(image.width, image.height), image.rgba.data(),
                          size_t(image.width) * 4);
    const auto source = SkImage::MakeFromRaster(pixels, nullptr, nullptr);
    const auto canvas =
        SkCanvas::MakeRasterDirect(describe(width, height), drawn.rgba.data(), size_t(width) * 4);
    if (!source || !canvas) return drawn;
    const auto& p = placement;
    canvas->concat(SkMatrix::MakeAll(float(p.a), float(p.c), float(p.tx), float(p.b), float(p.d),
                                     float(p.ty), 0, 0, 1));
    const SkSamplingOptions sampling =
        smooth ? SkSamplingOptions(SkFilterMode::kLinear, SkMipmapMode::kLinear)
               : SkSamplingOptions(SkFilterMode::kNearest);
    canvas->drawImage(source, 0, 0, sampling);
    return drawn;
}

}  // namespace platform
