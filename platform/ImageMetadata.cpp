/*
 * Recognises picture formats by their first bytes and finds the orientation and the colour profile
 * in the containers, without decoding a picture. Each format has its own walk over segments,
 * chunks or boxes, which yields views into the caller's bytes. Exif data from JPEG, PNG and WebP
 * then goes through readExif, while HEIC states its turns in properties of its own. Sizes found in
 * a file pass through readNumber and part, which stop at the end of the data, so a missing or cut
 * piece ends as an upright picture or an empty profile.
 */
#include "platform/ImageMetadata.h"

#include <zlib.h>

#include <algorithm>
#include <cstring>
#include <map>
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
        // The last byte is taken first for little endian: 12 01 then gives 0x0112, as 01 12 does
        // otherwise.
        value = value << 8 | data[at + (littleEndian ? bytes - 1 - i : i)];
    }
    return value;
}

// Start and length are both cut to what is there: of 10 bytes, 5 from position 8 are the last 2,
// and 5 from position 20 are none.
Bytes part(Bytes data, size_t at, size_t size) {
    at = std::min(at, data.size());
    return data.subspan(at, std::min(size, data.size() - at));
}

// The orientation tag, 1 to 8, as the steps that undo it.
ImageInfo fromExifTag(uint32_t tag) {
    // Indexed by the tag itself, so entry 0 only fills the place in front of 1. Tag 6 gives one
    // clockwise turn, tag 5 the same turn and then the mirror; 0 and numbers above 8 leave the
    // picture as it is.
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
    // Offsets in the structure count from its byte order mark, so the prefix has to go before any
    // of them is used.
    if (hasText(tiff, 0, std::string_view("Exif\0\0", 6))) tiff = part(tiff, 6, tiff.size());
    const bool little = hasText(tiff, 0, "II");
    const size_t directory = readNumber(tiff, 4, 4, little);
    const uint32_t count = readNumber(tiff, directory, 2, little);
    for (uint32_t i = 0; i < count; ++i) {
        // Entries of 12 bytes follow the 2 bytes of the count. The value starts 8 bytes into its
        // entry, and a 2-byte value lies at the front of its field in either byte order.
        const size_t entry = directory + 2 + size_t(12) * i;
        if (readNumber(tiff, entry, 2, little) == kOrientation) {
            return fromExifTag(readNumber(tiff, entry + 8, 2, little));
        }
    }
    return {};
}

// Calls visit(marker, content) for each segment in front of the picture.
template <class Visit>
void forEachJpegSegment(Bytes file, Visit&& visit) {
    constexpr uint32_t kStartOfScan = 0xFFDA;
    // Starts behind the 2 bytes that open the file. A length counts its own 2 bytes but not the
    // marker: 16 means 14 bytes of content and the next segment 18 bytes on. Lengths below 2 end
    // the walk, as length - 2 would wrap.
    for (size_t at = 2; at + 4 <= file.size();) {
        const uint32_t marker = readNumber(file, at, 2);
        const uint32_t length = readNumber(file, at + 2, 2);
        if (marker == kStartOfScan || length < 2) break;
        visit(marker, part(file, at + 4, length - 2));
        at += 2 + length;
    }
}

ImageInfo readJpegOrientation(Bytes file) {
    constexpr uint32_t kApp1 = 0xFFE1;
    Bytes exif;
    forEachJpegSegment(file, [&](uint32_t marker, Bytes content) {
        // APP1 segments also carry other data, hence the look at the name. The walk goes on after
        // a match, so the test for empty keeps the first one.
        if (exif.empty() && marker == kApp1 && hasText(content, 0, "Exif")) exif = content;
    });
    return readExif(exif);
}

// A large profile comes in several segments, which are numbered.
std::vector<uint8_t> readJpegProfile(Bytes file) {
    constexpr uint32_t kApp2 = 0xFFE2;
    constexpr std::string_view kName("ICC_PROFILE\0", 12);
    constexpr size_t kNumberAndCount = 2;
    // Sorted by number, so the pieces are joined in the right order even if the segments are not.
    // A number that comes twice keeps its later piece.
    std::map<uint8_t, Bytes> pieces;
    forEachJpegSegment(file, [&](uint32_t marker, Bytes content) {
        if (marker != kApp2 || !hasText(content, 0, kName)) return;
        if (content.size() < kName.size() + kNumberAndCount) return;
        pieces[content[kName.size()]] = content.subspan(kName.size() + kNumberAndCount);
    });
    std::vector<uint8_t> profile;
    for (const auto& [number, piece] : pieces)
        profile.insert(profile.end(), piece.begin(), piece.end());
    return profile;
}

Bytes findPngChunk(Bytes file, std::string_view type) {
    // The signature takes 8 bytes, and each chunk 12 besides its content: length, type and
    // checksum. A first chunk with 13 bytes of content thus puts the next one at 8 + 25 = 33.
    for (size_t at = 8; at + 12 <= file.size(); at += size_t(12) + readNumber(file, at, 4)) {
        if (hasText(file, at + 4, type)) return part(file, at + 8, readNumber(file, at, 4));
    }
    return {};
}

std::vector<uint8_t> readPngProfile(Bytes file) {
    constexpr size_t kLargest = 1 << 24;
    const Bytes chunk = findPngChunk(file, "iCCP");
    const size_t nameEnd = size_t(std::ranges::find(chunk, 0) - chunk.begin());
    // Skips the zero that ends the name and the byte for the compression method. Without a chunk
    // or a zero this lands at the end, and nothing is left to unpack.
    const Bytes packed = part(chunk, nameEnd + 2, chunk.size());
    if (packed.empty()) return {};
    // The unpacked size isn't known beforehand, so the room grows fourfold from 16 KiB to 16 MiB
    // while zlib finds it too small. Other errors give an empty profile at once.
    for (size_t room = 1 << 14; room <= kLargest; room *= 4) {
        std::vector<uint8_t> profile(room);
        uLongf size = room;
        const int result = uncompress(profile.data(), &size, packed.data(), packed.size());
        if (result == Z_BUF_ERROR) continue;
        profile.resize(result == Z_OK ? size : 0);
        return profile;
    }
    return {};
}

Bytes findWebpChunk(Bytes file, std::string_view type) {
    for (size_t at = 12; at + 8 <= file.size();) {
        const size_t size = readNumber(file, at + 4, 4, true);
        if (hasText(file, at, type)) return part(file, at + 8, size);
        // Content of odd size is followed by a filler byte that its size leaves out: 5 bytes of
        // content take 8 + 5 + 1 = 14.
        at += 8 + size + (size & 1);
    }
    return {};
}

// The content of the first box of that type.
Bytes findBox(Bytes boxes, std::string_view type) {
    for (size_t at = 0; at + 8 <= boxes.size();) {
        const size_t size = readNumber(boxes, at, 4);
        // The size includes the 8 bytes of the header. If it is smaller, the subtraction wraps to
        // a huge number, which part cuts down to the rest of the data.
        if (hasText(boxes, at + 4, type)) return part(boxes, at + 8, size - 8);
        if (size < 8) break;
        at += size;
    }
    return {};
}

// What the file says of its pictures. Phones say the same of all of them.
Bytes findHeicProperties(Bytes file) {
    constexpr size_t kVersionAndFlags = 4;
    const Bytes meta = findBox(file, "meta");
    return findBox(findBox(part(meta, kVersionAndFlags, meta.size()), "iprp"), "ipco");
}

ImageInfo readHeicOrientation(Bytes file) {
    const Bytes properties = findHeicProperties(file);
    ImageInfo info;
    if (const Bytes turn = findBox(properties, "irot"); !turn.empty()) {
        // One turn stored becomes (4 - 1) & 3 = 3 clockwise; the outer mask brings the 4 that
        // comes from 0 back to 0.
        info.quarterTurns = (4 - (turn[0] & 3)) & 3;  // stored anticlockwise
    }
    if (const Bytes mirror = findBox(properties, "imir"); !mirror.empty()) {
        // Upside down is left to right after another half turn.
        const bool upsideDown = !(mirror[0] & 1);
        info.mirrored = true;
        // With 3 turns from above this makes (3 + 2) & 3 = 1, followed by the mirror.
        if (upsideDown) info.quarterTurns = (info.quarterTurns + 2) & 3;
    }
    return info;
}

// There may be another box of this type, with the numbers of a coding.
Bytes findHeicProfile(Bytes file) {
    const Bytes properties = findHeicProperties(file);
    // The type and the first 4 bytes of the content are compared in one go. findBox cuts off only
    // the type, so the other 4 are dropped here.
    for (const char* start : {"colrprof", "colrrICC"}) {
        if (const Bytes box = findBox(properties, start); box.size() > 4) return box.subspan(4);
    }
    return {};
}

}  // namespace

// Looks no further than the first 12 bytes, so the beginning of a file is enough.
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
            return readExif(findPngChunk(file, "eXIf"));
        case ImageFormat::webp:
            return readExif(findWebpChunk(file, "EXIF"));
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
    // The bytes may begin in the middle of a chunk, so there is no walking from one to the next;
    // the last occurrence of the name counts.
    const size_t at = text.rfind(png ? "eXIf" : "EXIF");
    if (at == text.npos) return {};
    // In WebP the size stands between name and content, in PNG in front of the name. What follows
    // the content does no harm, as readExif goes by the offsets inside it.
    return readExif(part(end, at + kName + (png ? 0 : kSize), end.size()));
}

std::vector<uint8_t> readColorProfile(ImageFormat format, Bytes file) {
    // The finders return views into the file; the copy lets the profile outlive it.
    const auto copy = [](Bytes bytes) { return std::vector<uint8_t>(bytes.begin(), bytes.end()); };
    switch (format) {
        case ImageFormat::jpeg:
            return readJpegProfile(file);
        case ImageFormat::png:
            return readPngProfile(file);
        case ImageFormat::webp:
            return copy(findWebpChunk(file, "ICCP"));
        case ImageFormat::heic:
            return copy(findHeicProfile(file));
        case ImageFormat::bmp:
        case ImageFormat::unknown:
            return {};
    }
    return {};
}

}  // namespace platform
