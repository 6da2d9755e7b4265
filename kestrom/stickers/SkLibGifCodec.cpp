/*
 * Lists the images of a GIF when the file is opened and decodes them on demand. MakeFromStream()
 * reads block after block until one fails or ends the file; parseImage() adds an entry to images_
 * and one to the base class's frame list, which share their indices. What a graphic control
 * extension says waits in control_ for the next image. Colours and compressed data are only
 * located at first: onGetPixels() reads them, joins the sub-blocks, runs the LZW decoder and draws
 * the rows over the canvas.
 */
#include "kestrom/stickers/SkLibGifCodec.h"

#include <algorithm>
#include <cstring>

#include "kestrom/stickers/GifLzw.h"

namespace XvSkia {
namespace {

int readLE16(const uint8_t* bytes) {
    return bytes[0] | bytes[1] << 8;
}

// Takes the lengths out from between the blocks, in place; returns the size of what remains.
size_t joinSubBlocks(std::vector<uint8_t>& data) {
    size_t joined = 0;
    for (size_t at = 0; at < data.size();) {
        const size_t length = std::min<size_t>(data[at], data.size() - at - 1);
        // The bytes 2 a b 1 c become a b c, and 3 is returned. Writing lags behind reading by one
        // byte per block, so nothing is overwritten before it has moved.
        std::memmove(&data[joined], &data[at] + 1, length);
        joined += length;
        at += 1 + length;
    }
    return joined;
}

struct InterlacePass {
    int firstRow;
    int step;
    int rowsShown;  // until the later passes arrive
};
// Of 8 rows the file brings 0, then 4, then 2 and 6, then 1, 3, 5 and 7. rowsShown reaches down to
// the next row known by then: after the first pass, row 0 stands for rows 0 to 7.
constexpr InterlacePass kInterlaced[] = {{0, 8, 8}, {4, 8, 4}, {2, 4, 2}, {1, 2, 1}};
constexpr InterlacePass kInOrder[] = {{0, 1, 1}};

}  // namespace

std::unique_ptr<AnimateCodec> SkLibGifCodec::MakeFromStream(std::shared_ptr<SkAVIOStream> stream) {
    std::unique_ptr<SkLibGifCodec> codec(new SkLibGifCodec(std::move(stream)));
    if (!codec->parseHeader()) return nullptr;
    // Whatever stops this loop, the images found before it are kept.
    while (codec->parseBlock()) {
    }
    if (codec->images_.empty()) return nullptr;
    return codec;
}

bool SkLibGifCodec::parseHeader() {
    uint8_t header[13];
    if (!stream_->read(header, sizeof(header))) return false;
    if (std::memcmp(header, "GIF89a", 6) != 0 && std::memcmp(header, "GIF87a", 6) != 0) {
        return false;
    }
    screenWidth_ = readLE16(header + 6);
    screenHeight_ = readLE16(header + 8);
    return parseColorMap(header[10], globalColors_);
}

bool SkLibGifCodec::parseColorMap(uint8_t flags, ColorMap& colors) {
    if (!(flags & 0x80)) return true;
    // Notes only where the colours are: readColorTable() fetches them for drawing. The low three
    // bits give the count, from 2 << 0 = 2 to 2 << 7 = 256. Without the flag, colors keeps what
    // the caller put there.
    colors = {stream_->getPosition(), 2 << (flags & 7)};
    return stream_->skip(3 * colors.count);
}

bool SkLibGifCodec::parseBlock() {
    uint8_t introducer;
    if (!stream_->read(&introducer, 1)) return false;
    switch (introducer) {
        case 0x21:
            return parseExtension();
        case 0x2C:
            return parseImage();
        default:
            return false;
    }
}

bool SkLibGifCodec::parseExtension() {
    uint8_t head[2];  // label, length
    if (!stream_->read(head, sizeof(head))) return false;
    // A length of 0 already ends the sub-blocks, so skipSubBlocks() would run into the next block.
    if (head[1] == 0) return true;
    switch (head[0]) {
        case 0xF9:
            return parseGraphicControl(head[1]);
        case 0xFF:
            return parseApplication(head[1]);
        default:
            return stream_->skip(head[1]) && skipSubBlocks();
    }
}

bool SkLibGifCodec::parseGraphicControl(int length) {
    uint8_t control[4];  // even where the length says less
    if (!stream_->read(control, sizeof(control))) return false;
    // Delays come in hundredths of a second: 7 becomes 70 ms. The assignment replaces everything
    // an earlier control said, so a disposal not listed below means keep.
    control_ = {.duration = readLE16(control + 1) * 10};
    if (control[0] & 1) control_.transparentPixel = control[3];
    switch (control[0] >> 2 & 7) {
        case 2:
            control_.disposal = DisposalMethod::restoreBackground;
            break;
        case 3:
        case 4:  // some encoders mean the same by it
            control_.disposal = DisposalMethod::restorePrevious;
            break;
    }
    return stream_->skip(std::max(length - 4, 0)) && skipSubBlocks();
}

// Only the blocks of loop counts are looked into: an unknown one there ends the file.
bool SkLibGifCodec::parseApplication(int length) {
    char name[255];
    if (!stream_->read(name, length)) return false;
    if (length != 11 ||
        (std::memcmp(name, "NETSCAPE2.0", 11) != 0 && std::memcmp(name, "ANIMEXTS1.0", 11) != 0)) {
        return skipSubBlocks();
    }
    // A block is a kind byte and two more; the counts themselves aren't kept.
    for (;;) {
        uint8_t size, block[3];
        if (!stream_->read(&size, 1)) return false;
        if (size == 0) return true;
        if (!stream_->read(block, sizeof(block))) return false;
        if (block[0] != 1 && block[0] != 2) return false;
        if (!stream_->skip(std::max(size - 3, 0))) return false;
    }
}

bool SkLibGifCodec::skipSubBlocks() {
    for (;;) {
        uint8_t size;
        if (!stream_->read(&size, 1)) return false;
        if (size == 0) return true;
        if (!stream_->skip(size)) return false;
    }
}

bool SkLibGifCodec::parseImage() {
    uint8_t descriptor[9];
    if (!stream_->read(descriptor, sizeof(descriptor))) return false;
    const int left = readLE16(descriptor), top = readLE16(descriptor + 2);
    int width = readLE16(descriptor + 4), height = readLE16(descriptor + 6);
    // The first image may enlarge the screen, later ones can't: on a screen 100 wide, an image 90
    // wide at 20 makes the canvas 110 wide.
    if (images_.empty()) {
        screenWidth_ = std::max(screenWidth_, left + width);
        screenHeight_ = std::max(screenHeight_, top + height);
        if (!setCanvas(screenWidth_, screenHeight_, AV_PIX_FMT_RGBA)) return false;
    }
    if (width == 0 || height == 0) width = screenWidth_, height = screenHeight_;
    if (!isFrameSize(width, height)) return false;

    Frame frame{.rect = {left, top, left + width, top + height},
                .colors = globalColors_,
                .transparentPixel = control_.transparentPixel,
                .interlaced = (descriptor[8] & 0x40) != 0};
    // The global colours stay unless the image brings its own. A failure has to leave before
    // addFrame(), or the frame list would have an entry more than images_.
    if (!parseColorMap(descriptor[8], frame.colors)) return false;
    addFrame({.rect = frame.rect,
              .duration = control_.duration,
              .disposal = control_.disposal,
              .seeThrough = frame.transparentPixel != kNoPixel});
    // A graphic control counts for one image.
    control_ = {};
    return parseImageData(images_.emplace_back(frame));
}

bool SkLibGifCodec::parseImageData(Frame& frame) {
    uint8_t minimumCodeSize;
    if (!stream_->read(&minimumCodeSize, 1)) return false;
    frame.minimumCodeSize = minimumCodeSize;
    frame.dataPosition = stream_->getPosition();
    for (;;) {
        uint8_t size;
        if (!stream_->read(&size, 1)) return false;
        if (size == 0) break;
        if (!stream_->skip(size)) return false;
        // Updated after each block, so an image that the file cuts off keeps its whole blocks. As
        // returning false ends the parsing, only the last image can be left incomplete.
        frame.dataSize = stream_->getPosition() - frame.dataPosition;
    }
    frame.complete = true;
    return true;
}

Result SkLibGifCodec::onGetPixels(AVFrame* canvas, int index) {
    const Frame& frame = images_[index];
    std::vector<uint8_t> data = stream_->readAt(frame.dataPosition, frame.dataSize);
    if (data.size() != size_t(frame.dataSize)) return Result::errorInInput;
    const std::span<const uint8_t> codes(data.data(), joinSubBlocks(data));

    const int width = frame.rect.width(), height = frame.rect.height();
    const size_t pixels = size_t(width) * height;
    // Not cleared, as only decoded rows are read. The slack is needed because the decoder may
    // write past the last pixel.
    const auto indices = std::make_unique_for_overwrite<uint8_t[]>(pixels + kGifLzwSlack);
    const GifLzwResult decoded = decodeGifLzw(codes, frame.minimumCodeSize, indices.get(), pixels);

    const bool cutShort = decoded.pixels < pixels;
    // Without a required frame the canvas may hold anything, and rows that don't arrive would show
    // it. Otherwise they show the required frame's picture.
    if (cutShort && getFrameInfo()[index].requiredFrame == kNoFrame) {
        zero_rect(canvas, getFrameInfo()[index].rect);
    }
    const ColorTable colors = readColorTable(frame);
    const std::span<const InterlacePass> passes =
        frame.interlaced ? std::span<const InterlacePass>(kInterlaced) : kInOrder;
    const uint8_t* line = indices.get();
    // Whole rows only: 37 pixels at a width of 10 make 3 rows, and the last 7 pixels are dropped.
    const uint8_t* const end = line + decoded.pixels / width * width;
    for (const InterlacePass& pass : passes) {
        // What is there of a first picture fills the gaps between its rows.
        const int rowsShown = cutShort && index == 0 ? pass.rowsShown : 1;
        // line follows the order of the data while row jumps with the pass.
        for (int row = pass.firstRow; row < height && line < end; row += pass.step, line += width) {
            for (int shown = row; shown < std::min(row + rowsShown, height); ++shown) {
                drawRow(canvas, index, shown, line, colors);
            }
        }
    }
    // Reported after drawing, so the rows decoded before the fault are on the canvas.
    if (decoded.corrupt) return Result::errorInInput;
    // Encoders exist that leave the end out: what is missing stays as it was.
    return frame.complete || !cutShort ? Result::success : Result::incompleteInput;
}

// Everything beyond the file's colours is transparent, and so is a frame without any.
SkLibGifCodec::ColorTable SkLibGifCodec::readColorTable(const Frame& frame) {
    ColorTable colors{};
    const std::vector<uint8_t> rgb =
        stream_->readAt(frame.colors.position, size_t(3) * frame.colors.count);
    for (size_t i = 0; i < rgb.size() / 3; ++i) {
        // Red goes into the lowest byte and alpha is 255, so even black is not 0. That leaves 0
        // free to mean transparent, which drawRow() relies on.
        colors[i] = rgb[3 * i] | rgb[3 * i + 1] << 8 | rgb[3 * i + 2] << 16 | 255u << 24;
    }
    if (frame.transparentPixel != kNoPixel) colors[frame.transparentPixel] = 0;
    return colors;
}

void SkLibGifCodec::drawRow(AVFrame* canvas, int index, int row, const uint8_t* indices,
                            const ColorTable& colors) const {
    const FrameInfo& info = getFrameInfo()[index];
    // The row counts from the top of the image's own rectangle, while the one in the frame info
    // limits what is drawn.
    const int y = images_[index].rect.top + row;
    if (y >= info.rect.bottom) return;
    auto* pixels = reinterpret_cast<uint32_t*>(pixelAt(canvas, info.rect.left, y));
    const int width = info.rect.width();
    // With nothing required beneath, transparent pixels are written as 0 to clear what the canvas
    // held. Over a required frame they leave its pixels alone.
    if (info.requiredFrame == kNoFrame) {
        for (int x = 0; x < width; ++x) pixels[x] = colors[indices[x]];
        return;
    }
    for (int x = 0; x < width; ++x) {
        const uint32_t color = colors[indices[x]];
        pixels[x] = color ? color : pixels[x];
    }
}

}  // namespace XvSkia
