#include "platform/ImageMetadata.h"

#include <algorithm>
#include <cstring>
#include <string_view>

namespace platform {
namespace {

bool hasText(Bytes data, size_t at, std::string_view text) {
    return at + text.size() <= data.size() &&
           std::memcmp(data.data() + at, text.data(), text.size()) == 0;
}

// Past the end everything reads as 0.
uint32_t readNumber(Bytes data, size_t at, int bytes, bool littleEndian = false) {
    if (at + bytes > data.size()) return 0;
    uint32_t value = 0;
    for (int i = 0; i < bytes; ++i) {
        value = value << 8 | data[at + (littleEndian ? bytes - 1 - i : i)];
    }
    return value;
}

Bytes part(Bytes data, size_t at, size_t size) {
    at = std::min(at, data.size());
    return data.subspan(at, std::min(size, data.size() - at));
}

// The orientation tag, 1 to 8, as the steps that undo it.
ImageInfo fromExifTag(uint32_t tag) {
    constexpr ImageInfo kSteps[] = {{},
                                    {0, 0, 0, false},
                                    {0, 0, 0, true},
                                    {0, 0, 2, false},
                                    {0, 0, 2, true},
                                    {0, 0, 1, true},
                                    {0, 0, 1, false},
                                    {0, 0, 3, true},
                                    {0, 0, 3, false}};
    return tag < std::size(kSteps) ? kSteps[tag] : ImageInfo{};
}

// The first directory of a TIFF structure.
ImageInfo readExif(Bytes tiff) {
    constexpr uint32_t kOrientation = 0x0112;
    if (hasText(tiff, 0, std::string_view("Exif\0\0", 6))) tiff = part(tiff, 6, tiff.size());
    const bool little = hasText(tiff, 0, "II");
    const size_t directory = readNumber(tiff, 4, 4, little);
    const uint32_t count = readNumber(tiff, directory, 2, little);
    for (uint32_t i = 0; i < count; ++i) {
        const size_t entry = directory + 2 + size_t(12) * i;
        if (readNumber(tiff, entry, 2, little) == kOrientation) {
            return fromExifTag(readNumber(tiff, entry + 8, 2, little));
        }
    }
    return {};
}

ImageInfo readJpegOrientation(Bytes file) {
    constexpr uint32_t kApp1 = 0xFFE1, kStartOfScan = 0xFFDA;
    for (size_t at = 2; at + 4 <= file.size();) {
        const uint32_t marker = readNumber(file, at, 2);
        const uint32_t length = readNumber(file, at + 2, 2);
        if (marker == kStartOfScan || length < 2) break;
        if (marker == kApp1 && hasText(file, at + 4, "Exif")) {
            return readExif(part(file, at + 4, length - 2));
        }
        at += 2 + length;
    }
    return {};
}

ImageInfo readPngOrientation(Bytes file) {
    for (size_t at = 8; at + 12 <= file.size(); at += size_t(12) + readNumber(file, at, 4)) {
        if (hasText(file, at + 4, "eXIf")) {
            return readExif(part(file, at + 8, readNumber(file, at, 4)));
        }
    }
    return {};
}

ImageInfo readWebpOrientation(Bytes file) {
    for (size_t at = 12; at + 8 <= file.size();) {
        const size_t size = readNumber(file, at + 4, 4, true);
        if (hasText(file, at, "EXIF")) return readExif(part(file, at + 8, size));
        at += 8 + size + (size & 1);
    }
    return {};
}

// The content of the first box of that type.
Bytes findBox(Bytes boxes, std::string_view type) {
    for (size_t at = 0; at + 8 <= boxes.size();) {
        const size_t size = readNumber(boxes, at, 4);
        if (hasText(boxes, at + 4, type)) return part(boxes, at + 8, size - 8);
        if (size < 8) break;
        at += size;
    }
    return {};
}

// Phones give all pictures of a file the same turn.
ImageInfo readHeicOrientation(Bytes file) {
    constexpr size_t kVersionAndFlags = 4;
    const Bytes meta = findBox(file, "meta");
    const Bytes properties =
        findBox(findBox(part(meta, kVersionAndFlags, meta.size()), "iprp"), "ipco");
    ImageInfo info;
    if (const Bytes turn = findBox(properties, "irot"); !turn.empty()) {
        info.quarterTurns = (4 - (turn[0] & 3)) & 3;  // stored anticlockwise
    }
    if (const Bytes mirror = findBox(properties, "imir"); !mirror.empty()) {
        // Upside down is left to right after another half turn.
        const bool upsideDown = !(mirror[0] & 1);
        info.mirrored = true;
        if (upsideDown) info.quarterTurns = (info.quarterTurns + 2) & 3;
    }
    return info;
}

}  // namespace

ImageFormat imageFormatOf(Bytes file) {
    if (hasText(file, 0, "\xFF\xD8\xFF")) return ImageFormat::jpeg;
    if (hasText(file, 0, "\x89PNG")) return ImageFormat::png;
    if (hasText(file, 0, "RIFF") && hasText(file, 8, "WEBP")) return ImageFormat::webp;
    if (hasText(file, 4, "ftyp")) return ImageFormat::heic;
    if (hasText(file, 0, "BM")) return ImageFormat::bmp;
    return ImageFormat::unknown;
}

ImageInfo readOrientation(ImageFormat format, Bytes file) {
    switch (format) {
        case ImageFormat::jpeg:
            return readJpegOrientation(file);
        case ImageFormat::png:
            return readPngOrientation(file);
        case ImageFormat::webp:
            return readWebpOrientation(file);
        case ImageFormat::heic:
            return readHeicOrientation(file);
        case ImageFormat::bmp:
        case ImageFormat::unknown:
            return {};
    }
    return {};
}

ImageInfo readOrientationBehind(ImageFormat format, Bytes end) {
    constexpr size_t kName = 4, kSize = 4;
    const bool png = format == ImageFormat::png;
    if (!png && format != ImageFormat::webp) return {};
    const std::string_view text(reinterpret_cast<const char*>(end.data()), end.size());
    const size_t at = text.rfind(png ? "eXIf" : "EXIF");
    if (at == text.npos) return {};
    return readExif(part(end, at + kName + (png ? 0 : kSize), end.size()));
}

}  // namespace platform
