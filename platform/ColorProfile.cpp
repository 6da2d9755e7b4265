#include "platform/ColorProfile.h"

#include <lcms2.h>

#include <array>
#include <cstdlib>
#include <memory>

namespace platform {
namespace {

constexpr size_t kPixelBytes = 4;

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
using Transform = std::unique_ptr<void, decltype(&cmsDeleteTransform)>;

// Null for a profile that is damaged or of other colours.
Transform makeTransform(std::span<const uint8_t> profile, cmsColorSpaceSignature colours,
                        cmsUInt32Number pixels) {
    Transform transform(nullptr, cmsDeleteTransform);
    const Profile from(cmsOpenProfileFromMem(profile.data(), cmsUInt32Number(profile.size())),
                       cmsCloseProfile);
    if (!from || cmsGetColorSpace(from.get()) != colours) return transform;
    const Profile srgb(cmsCreate_sRGBProfile(), cmsCloseProfile);
    transform.reset(
        cmsCreateTransform(from.get(), pixels, srgb.get(), TYPE_RGBA_8, INTENT_PERCEPTUAL, 0));
    return transform;
}

void convert(const Transform& transform, std::span<uint8_t> pixels) {
    cmsDoTransform(transform.get(), pixels.data(), pixels.data(),
                   cmsUInt32Number(pixels.size() / kPixelBytes));
}

// Most profiles are sRGB under one name or another, and large photos take a while.
bool changesColours(const Transform& transform) {
    constexpr int kHardlySeen = 2;
    constexpr uint8_t kSteps[] = {0, 50, 100, 150, 200, 255};
    for (const uint8_t r : kSteps) {
        for (const uint8_t g : kSteps) {
            for (const uint8_t b : kSteps) {
                const std::array<uint8_t, kPixelBytes> before{r, g, b, 255};
                auto after = before;
                convert(transform, after);
                for (size_t i = 0; i < after.size(); ++i)
                    if (std::abs(after[i] - before[i]) > kHardlySeen) return true;
            }
        }
    }
    return false;
}

}  // namespace

void convertToSrgb(std::span<uint8_t> rgba, std::span<const uint8_t> profile) {
    const Transform transform = makeTransform(profile, cmsSigRgbData, TYPE_RGBA_8);
    if (transform && changesColours(transform)) convert(transform, rgba);
}

bool convertInksToSrgb(std::span<uint8_t> pixels, std::span<const uint8_t> profile) {
    const Transform transform = makeTransform(profile, cmsSigCmykData, TYPE_CMYK_8_REV);
    if (!transform) return false;
    convert(transform, pixels);
    for (size_t i = 3; i < pixels.size(); i += kPixelBytes) pixels[i] = 255;
    return true;
}

}  // namespace platform
