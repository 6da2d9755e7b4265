/*
 * Makes random animations, writes them as GIF, APNG or WebP, and draws the pictures that a decoder
 * has to show for them. randomAnimation keeps to what the chosen format can hold, encode hands the
 * frames to that format's writer, and play draws the same frames on a plain canvas without a file
 * between. Pixels are 32-bit values with red in the lowest byte; the writers rely on that order,
 * and GIFs reduce them to a palette of 64 colours.
 */
#include "tests/stickers/Animation.h"

#include <gif_lib.h>
#include <png.h>
#include <webp/encode.h>
#include <zlib.h>

#include <algorithm>
#include <random>

using XvSkia::DisposalMethod;
using XvSkia::SkIRect;

namespace {

// GIF colours: 2 bits of red, green and blue; the last one stands for transparency.
constexpr int kGifColors = 64;
// The index 63 is also opaque white. A GIF frame shows it as white as long as none of its pixels
// is see-through, because encodeGif sets the transparency flag only then. A frame can't hold both.
constexpr uint8_t kGifTransparent = kGifColors - 1;

// Two bits give the four levels 0, 85, 170 and 255. Index 27 is 01 10 11 in bits, so blue is 85,
// green 170 and red 255: 0xFF55AAFF.
uint32_t gifColor(int index) {
    return (index & 3) * 85u | (index >> 2 & 3) * 85u << 8 | (index >> 4) * 85u << 16 | 255u << 24;
}

// Undoes gifColor exactly for its own colours. Others are rounded down to a level, so 254 becomes
// 170, and a partial alpha is lost.
uint8_t gifIndex(uint32_t color) {
    if (color >> 24 == 0) return kGifTransparent;
    return uint8_t((color & 255) / 85 | (color >> 8 & 255) / 85 << 2 |
                   (color >> 16 & 255) / 85 << 4);
}

bool hasAlpha(const Animation::Frame& frame) {
    return std::ranges::any_of(frame.pixels, [](uint32_t pixel) { return pixel >> 24 < 255; });
}

// Draws one colour over another where neither is multiplied by its alpha, so the sum has to be
// divided by the resulting alpha. White with alpha 128 over opaque black gives 128 in each colour
// and alpha 255.
uint32_t blend(uint32_t below, uint32_t above) {
    const double alpha = (above >> 24) / 255.0, rest = (below >> 24) / 255.0 * (1 - alpha);
    // Both are wholly see-through; the division below would be by zero.
    if (alpha + rest == 0) return 0;
    uint32_t result = uint32_t((alpha + rest) * 255 + 0.5) << 24;
    for (int shift = 0; shift < 24; shift += 8) {
        const double sum = (above >> shift & 255) * alpha + (below >> shift & 255) * rest;
        result |= uint32_t(sum / (alpha + rest) + 0.5) << shift;
    }
    return result;
}

// Keeps just the lowest bytes of the value: 1000 in two bytes is 03 E8 with the big end first,
// else E8 03.
std::string number(uint64_t value, int bytes, bool bigEndian) {
    std::string text;
    for (int i = 0; i < bytes; ++i) {
        text += char(value >> 8 * (bigEndian ? bytes - 1 - i : i));
    }
    return text;
}

std::string big(uint32_t value, int bytes = 4) {
    return number(value, bytes, true);
}
std::string little(uint32_t value, int bytes) {
    return number(value, bytes, false);
}

// Writes through giflib into a string. For each frame the control extension has to precede the
// image description, since it applies to the image that follows.
std::string encodeGif(const Animation& animation, bool interlaced) {
    GifColorType colors[kGifColors];
    for (int i = 0; i < kGifColors; ++i) {
        const uint32_t color = gifColor(i);
        colors[i] = {GifByteType(color), GifByteType(color >> 8), GifByteType(color >> 16)};
    }
    ColorMapObject* map = GifMakeMapObject(kGifColors, colors);
    std::string file;
    GifFileType* gif = EGifOpen(
        &file,
        [](GifFileType* self, const GifByteType* bytes, int size) {
            static_cast<std::string*>(self->UserData)
                ->append(reinterpret_cast<const char*>(bytes), size);
            // giflib takes a smaller count for a failed write.
            return size;
        },
        nullptr);
    // The control extensions need GIF89a, and the version goes out with the screen description, so
    // it must be set before.
    EGifSetGifVersion(gif, true);
    EGifPutScreenDesc(gif, animation.width, animation.height, 8, 0, map);
    for (const auto& [rect, pixels, disposal, over, ms] : animation.frames) {
        const bool seeThrough = hasAlpha({.pixels = pixels});
        // GIF counts disposals from 1 and DisposalMethod from 0: a disposal of 1 with see-through
        // pixels gives 2 << 2 | 1 = 9. Delays are in hundredths of a second, low byte first, so 40
        // ms become 4 and a rest below 10 ms is dropped.
        const uint8_t control[] = {uint8_t((int(disposal) + 1) << 2 | seeThrough), uint8_t(ms / 10),
                                   uint8_t(ms / 10 >> 8), kGifTransparent};
        EGifPutExtension(gif, GRAPHICS_EXT_FUNC_CODE, sizeof(control), control);
        EGifPutImageDesc(gif, rect.left, rect.top, rect.width(), rect.height(), interlaced,
                         rect.left % 2 ? map : nullptr);
        std::vector<uint8_t> line(rect.width());
        auto putRows = [&](int first, int step) {
            for (int y = first; y < rect.height(); y += step) {
                std::transform(&pixels[size_t(y) * line.size()],
                               &pixels[size_t(y) * line.size()] + line.size(), line.begin(),
                               gifIndex);
                EGifPutLine(gif, line.data(), int(line.size()));
            }
        };
        if (interlaced) {
            // giflib writes lines in the order it gets them, so the four passes are made here. Ten
            // rows go out as 0 8, 4, 2 6, 1 3 5 7 9.
            putRows(0, 8), putRows(4, 8), putRows(2, 4), putRows(1, 2);
        } else {
            putRows(0, 1);
        }
    }
    EGifCloseFile(gif, nullptr);
    GifFreeMapObject(map);
    return file;
}

// Whether the colours of GIFs are enough.
bool fitsPalette(const Animation& animation) {
    return std::ranges::all_of(animation.frames, [](const Animation::Frame& frame) {
        return std::ranges::all_of(frame.pixels, [](uint32_t pixel) {
            // White survives the way through gifIndex, but encodePng gives its index the alpha 0,
            // so it doesn't fit.
            return pixel == 0 ||
                   (pixel == gifColor(gifIndex(pixel)) && gifIndex(pixel) != kGifTransparent);
        });
    });
}

// Writes one frame as a complete still PNG, which encodeApng then takes apart into chunks.
std::string encodePng(const Animation::Frame& frame, bool palette, bool interlaced) {
    std::string file;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_set_write_fn(
        png, &file,
        [](png_structp self, png_bytep bytes, size_t size) {
            static_cast<std::string*>(png_get_io_ptr(self))
                ->append(reinterpret_cast<char*>(bytes), size);
        },
        nullptr);
    png_set_IHDR(png, info, frame.rect.width(), frame.rect.height(), 8,
                 palette ? PNG_COLOR_TYPE_PALETTE : PNG_COLOR_TYPE_RGBA,
                 interlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    std::vector<uint8_t> pixels;
    if (palette) {
        png_color colors[kGifColors];
        png_byte alphas[kGifColors];
        for (int i = 0; i < kGifColors; ++i) {
            const uint32_t color = gifColor(i);
            colors[i] = {png_byte(color), png_byte(color >> 8), png_byte(color >> 16)};
            alphas[i] = i == kGifTransparent ? 0 : 255;
        }
        png_set_PLTE(png, info, colors, kGifColors);
        png_set_tRNS(png, info, alphas, kGifColors, nullptr);
        std::ranges::transform(frame.pixels, std::back_inserter(pixels), gifIndex);
    } else {
        // In memory of a little-endian machine the pixels are already R, G, B, A, as PNG stores
        // them.
        const auto* bytes = reinterpret_cast<const uint8_t*>(frame.pixels.data());
        pixels.assign(bytes, bytes + frame.pixels.size() * 4);
    }
    std::vector<png_bytep> rows(frame.rect.height());
    // The buffer holds whole rows, so the division leaves no rest: a row is width bytes long with
    // a palette and four times that without.
    for (size_t y = 0; y < rows.size(); ++y) rows[y] = &pixels[y * pixels.size() / rows.size()];
    png_set_rows(png, info, rows.data());
    png_write_png(png, info, PNG_TRANSFORM_IDENTITY, nullptr);
    png_destroy_write_struct(&png, &info);
    return file;
}

// Joins the still PNGs of the frames. The first one's IHDR becomes that of the file and thus sets
// the canvas, so the first frame must cover the canvas.
std::string encodeApng(const Animation& animation, bool interlaced) {
    auto chunk = [](const std::string& type, const std::string& data) {
        const std::string body = type + data;
        const auto* bytes = reinterpret_cast<const Bytef*>(body.data());
        // The length counts the data alone, while the checksum covers the type as well.
        return big(uint32_t(data.size())) + body + big(uint32_t(crc32(0, bytes, body.size())));
    };
    // Decided for the whole animation, as its frames share one IHDR and one set of colours.
    const bool palette = fitsPalette(animation);
    // Frame controls and later frames' data share this count: the first frame takes 0, the second
    // 1 for its fcTL and 2 for its fdAT.
    uint32_t sequence = 0;
    std::string file;
    for (const Animation::Frame& frame : animation.frames) {
        const std::string png = encodePng(frame, palette, interlaced);
        // 8 bytes of signature and 25 of IHDR: 4 for the length, 4 for the type, 13 of data, 4 for
        // the checksum.
        constexpr size_t kHeader = 33;  // signature and IHDR
        if (file.empty()) {
            file = png.substr(0, kHeader) +
                   chunk("acTL", big(uint32_t(animation.frames.size())) + big(0));
        }
        const SkIRect& rect = frame.rect;
        file += chunk("fcTL", big(sequence++) + big(rect.width()) + big(rect.height()) +
                                  big(rect.left) + big(rect.top) + big(frame.ms, 2) + big(1000, 2) +
                                  big(int(frame.disposal), 1) + big(frame.over, 1));
        for (size_t at = kHeader; png.compare(at + 4, 4, "IEND") != 0;) {
            const size_t length = uint8_t(png[at]) << 24 | uint8_t(png[at + 1]) << 16 |
                                  uint8_t(png[at + 2]) << 8 | uint8_t(png[at + 3]);
            const std::string type = png.substr(at + 4, 4), data = png.substr(at + 8, length);
            if (&frame == &animation.frames[0]) {
                file += chunk(type, data);  // the colours come first
            } else if (type == "IDAT") {
                file += chunk("fdAT", big(sequence++) + data);
            }
            // The 12 bytes are length, type and checksum; chunk() makes them anew.
            at += 12 + length;
        }
    }
    return file + chunk("IEND", "");
}

// Wraps lossless still pictures into the chunks of an animation. WebP stores sides less one and
// offsets halved, so left and top must be even, and its single disposal bit has no room for
// restorePrevious.
std::string encodeWebp(const Animation& animation) {
    auto chunk = [](const std::string& type, const std::string& data) {
        // A chunk of odd size is followed by a zero byte that its size doesn't count.
        return type + little(uint32_t(data.size()), 4) + data + std::string(data.size() % 2, '\0');
    };
    constexpr int kAnimated = 0x02, kAlpha = 0x10;
    std::string body =
        chunk("VP8X", little(kAnimated | kAlpha, 4) + little(animation.width - 1, 3) +
                          little(animation.height - 1, 3)) +
        chunk("ANIM", std::string(6, '\0'));
    for (const Animation::Frame& frame : animation.frames) {
        const SkIRect& rect = frame.rect;
        uint8_t* file = nullptr;
        const size_t size =
            WebPEncodeLosslessRGBA(reinterpret_cast<const uint8_t*>(frame.pixels.data()),
                                   rect.width(), rect.height(), rect.width() * 4, &file);
        constexpr size_t kRiffHeader = 12;
        // The encoder returns a file of its own; behind its 12 bytes of RIFF header comes the
        // picture chunk that ANMF takes. It is copied before libwebp's buffer is freed.
        const std::string picture(reinterpret_cast<char*>(file) + kRiffHeader, size - kRiffHeader);
        WebPFree(file);
        body += chunk("ANMF", little(rect.left / 2, 3) + little(rect.top / 2, 3) +
                                  little(rect.width() - 1, 3) + little(rect.height() - 1, 3) +
                                  little(frame.ms, 3) +
                                  little(int(frame.disposal) | !frame.over << 1, 1) + picture);
    }
    return chunk("RIFF", "WEBP" + body);
}

}  // namespace

// The same arguments give the same animation, because the numbers are taken straight from the
// generator by remainder. Sides are 20 to 49 pixels.
Animation randomAnimation(Format format, unsigned seed, int frameCount) {
    std::mt19937 random(seed);
    auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    Animation animation{20 + below(30), 20 + below(30), {}};
    const bool half = format != Format::gif && seed % 4 < 2;  // see-through pixels, too
    for (int i = 0; i < frameCount; ++i) {
        Animation::Frame frame;
        const bool whole = (i == 0 && format == Format::apng) || below(4) == 0;
        SkIRect& rect = frame.rect;
        if (!whole) rect = {below(animation.width) & ~1, below(animation.height) & ~1, 0, 0};
        // The left edge is at most width - 1, so the limit is at least 1 and the frame is neither
        // empty nor beyond the canvas.
        rect.right = whole ? animation.width : rect.left + 1 + below(animation.width - rect.left);
        rect.bottom = whole ? animation.height : rect.top + 1 + below(animation.height - rect.top);
        frame.disposal = DisposalMethod(below(format == Format::webp ? 2 : 3));
        frame.over = format == Format::gif || below(2);
        const int holes = below(half ? 3 : 2);  // none, some, or half see-through pixels as well
        for (int left = rect.width() * rect.height(); left > 0; --left) {
            uint32_t color = gifColor(below(kGifTransparent));
            if (holes > 0 && below(3) == 0) color = 0;
            // The colour keeps its lower 24 bits and gets a random alpha, the lowest byte of the
            // random number.
            if (holes > 1) color = color << 8 >> 8 | random() << 24;
            // Runs, as in drawn pictures.
            const int run = std::min(left, 1 + below(12));
            frame.pixels.insert(frame.pixels.end(), run, color);
            // Together with the loop's own step this takes off the whole run, so there are exactly
            // as many pixels as the frame needs.
            left -= run - 1;
        }
        animation.frames.push_back(std::move(frame));
    }
    return animation;
}

// The canvas starts wholly see-through. Each picture is taken before the frame's disposal, which
// affects just what the next frame is drawn on.
std::vector<std::vector<uint32_t>> play(const Animation& animation) {
    std::vector<std::vector<uint32_t>> pictures;
    std::vector<uint32_t> canvas(size_t(animation.width) * animation.height);
    for (const Animation::Frame& frame : animation.frames) {
        const std::vector<uint32_t> before = canvas;
        auto eachPixel = [&](auto change) {
            size_t i = 0;
            for (int y = frame.rect.top; y < frame.rect.bottom; ++y) {
                for (int x = frame.rect.left; x < frame.rect.right; ++x) {
                    change(canvas[size_t(y) * animation.width + x], frame.pixels[i++]);
                }
            }
        };
        eachPixel([&](uint32_t& pixel, uint32_t drawn) {
            pixel = frame.over ? blend(pixel, drawn) : drawn;
        });
        pictures.push_back(canvas);
        if (frame.disposal == DisposalMethod::restorePrevious) canvas = before;
        if (frame.disposal == DisposalMethod::restoreBackground) {
            // The background is see-through here, whatever colour a file may name.
            eachPixel([](uint32_t& pixel, uint32_t) { pixel = 0; });
        }
    }
    return pictures;
}

std::string encode(Format format, const Animation& animation, bool interlaced) {
    switch (format) {
        case Format::gif:
            return encodeGif(animation, interlaced);
        case Format::apng:
            return encodeApng(animation, interlaced);
        default:
            return encodeWebp(animation);
    }
}
