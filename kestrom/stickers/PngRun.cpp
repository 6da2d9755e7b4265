/*
 * Drives libpng's progressive reader: feed() pushes bytes in, and callbacks set up the conversion
 * to RGBA once the header is through and then put each row in its place in the pixels. libpng
 * reports errors by a long jump, which feed() turns into false.
 */
#include "kestrom/stickers/PngRun.h"

#include <csetjmp>

namespace XvSkia {
namespace {

constexpr double kScreenGamma = 2.2;
constexpr double kDefaultFileGamma = 0.45455;
constexpr double kMaxFileGamma = 21474.83;

}  // namespace

PngRun::PngRun(uint8_t* pixels, int stride)
    : png_(png_create_read_struct(
          PNG_LIBPNG_VER_STRING, nullptr,
          [](png_structp png, png_const_charp) { png_longjmp(png, 1); },
          [](png_structp, png_const_charp) {})),
      info_(png_create_info_struct(png_)),
      pixels_(pixels),
      stride_(stride) {
    png_set_progressive_read_fn(
        png_, this,
        [](png_structp png, png_infop) {
            static_cast<PngRun*>(png_get_progressive_ptr(png))->setUpTransforms();
        },
        [](png_structp png, png_bytep row, png_uint_32 y, int) {
            const auto* self = static_cast<PngRun*>(png_get_progressive_ptr(png));
            // Null stands for a row that the current interlace pass doesn't touch.
            if (row) {
                png_progressive_combine_row(png, self->pixels_ + ptrdiff_t(self->stride_) * y, row);
            }
        },
        nullptr);
}

PngRun::~PngRun() {
    png_destroy_read_struct(&png_, &info_, nullptr);
}

void PngRun::ignoreChecksums() {
    // Of all chunks: libpng leaves the name of the one behind a wrong checksum out of the next.
    png_set_crc_action(png_, PNG_CRC_QUIET_USE, PNG_CRC_QUIET_USE);
}

bool PngRun::feed(const uint8_t* data, size_t size) {
    // Set anew on each call, since the jump may only lead into a function that is still running.
    // It skips destructors, so none may be due in what runs below, callbacks included.
    if (setjmp(png_jmpbuf(png_))) return false;
    png_process_data(png_, info_, const_cast<uint8_t*>(data), size);
    return true;
}

// Ask before the first IDAT is fed: setUpTransforms() adds alpha to pictures that have none.
bool PngRun::hasAlpha() const {
    return png_get_color_type(png_, info_) & PNG_COLOR_MASK_ALPHA ||
           png_get_valid(png_, info_, PNG_INFO_tRNS);
}

void PngRun::setUpTransforms() {
    png_set_expand(png_);
    png_set_strip_16(png_);
    png_set_gray_to_rgb(png_);
    png_set_add_alpha(png_, 0xFF, PNG_FILLER_AFTER);

    double gamma = kDefaultFileGamma;
    if (png_get_gAMA(png_, info_, &gamma) && (gamma <= 0 || gamma > kMaxFileGamma)) {
        gamma = kDefaultFileGamma;
        png_set_gAMA(png_, info_, gamma);
    }
    // With the default, 2.2 x 0.45455 is about 1, and colours stay as they are.
    png_set_gamma(png_, kScreenGamma, gamma);

    png_set_interlace_handling(png_);
    png_read_update_info(png_, info_);
}

// The row count starts again with each interlace pass, so interlaced pictures go by the pass: 0 to
// 6 while reading, 7 when done.
bool PngRun::isComplete() const {
    constexpr int kPasses = 7;
    return png_get_interlace_type(png_, info_) == PNG_INTERLACE_ADAM7
               ? png_get_current_pass_number(png_) >= kPasses
               : png_get_current_row_number(png_) >= png_get_image_height(png_, info_);
}

}  // namespace XvSkia
