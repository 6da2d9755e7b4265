/*
 * Lets the app ask for the engine's proposed export sizes and bit rates, turning plain numbers
 * into the engine's types and sizes back into the platform's.
 */
#include "kestrom/app/UxEncSetting.h"

#include "kestrom/app/Numbers.h"
#include "kestrom/core/ExportDefaults.h"

using duzevuzuve::BitRateMode;
using duzevuzuve::ResolutionMode;

platform::Size UxVideoEncSetting::getExportSizeFromResMode(float aspect, int resMode, bool gif) {
    // The cast keeps the number, so ResolutionMode must be numbered as the header tells callers: 3
    // has to mean 1080p.
    const KGL::Extent2D size = duzevuzuve::getExportSize(aspect, ResolutionMode(resMode), gif);
    return {double(size.width), double(size.height)};
}

int64_t UxVideoEncSetting::getExportHwDefaultBitrateFromMode(int resMode, int brMode, int fps) {
    return duzevuzuve::getHwDefaultExportBitrate(ResolutionMode(resMode), BitRateMode(brMode), fps);
}

int64_t UxVideoEncSetting::getExportSwDefaultBitrate(platform::Size size, int fps) {
    return duzevuzuve::getSwDefaultExportBitrate({usableSide(size.width), usableSide(size.height)},
                                                 fps);
}
