/*
 * Finds the frames of a PNG when the file is opened and decodes them later, one by one.
 * MakeFromStream() lets parseHeader() walk the chunks up to the first IDAT, which settles the
 * canvas, the copy of the header bytes and whether the animation is sound. parseStill() or
 * parseAnimation() then notes where the frames' data lie, so data_ and the base class's frame list
 * share their indices. onGetPixels() feeds libpng a PNG made up for one frame: the header with the
 * frame's size written in, its data as IDAT chunks, and an end chunk.
 */
#include "kestrom/stickers/PNGImageDecoder.h"

#include <zlib.h>

#include <algorithm>
#include <cstring>

#include "kestrom/stickers/PngRun.h"

extern "C" {
#include <libavutil/intreadwrite.h>
}

namespace XvSkia {
namespace {

constexpr int64_t kSignatureSize = 8;
constexpr int kSizeInHeader = 16;  // where IHDR says width and height
constexpr uint8_t kEnd[] = {0, 0, 0, 0, 'I', 'E', 'N', 'D', 0xAE, 0x42, 0x60, 0x82};

// Packs a chunk name the way AV_RB32 reads it, first letter highest: IDAT is 0x49444154. Being
// constexpr, it can stand in case labels.
constexpr uint32_t tag(const char (&name)[5]) {
    return uint32_t(name[0]) << 24 | name[1] << 16 | name[2] << 8 | name[3];
}

constexpr bool isNumber(uint32_t value) {
    return value <= INT32_MAX;
}

// Hands libpng the chunks that hold a frame's data, all as IDAT; changes them for that.
bool feedData(PngRun& png, std::vector<uint8_t>& chunks) {
    for (size_t at = 0; at + 8 <= chunks.size();) {
        uint8_t* chunk = &chunks[at];
        const uint32_t length = AV_RB32(chunk);
        const uint32_t type = AV_RB32(chunk + 4);
        const size_t size = std::min(chunks.size() - at, size_t(12) + length);
        at += size;
        if (type == tag("IDAT")) {
            if (!png.feed(chunk, size)) return false;
        } else if (type == tag("fdAT") && length >= 4 && size >= 12) {
            // A sequence number goes before the data: the new head covers it.
            AV_WB32(chunk + 4, length - 4);
            // An fdAT of length 104 takes 116 bytes; from its fifth byte on it becomes an IDAT of
            // length 100 in 112 bytes. The old checksum stays behind the data and no longer fits,
            // hence ignoreChecksums().
            AV_WB32(chunk + 8, tag("IDAT"));
            if (!png.feed(chunk + 4, size - 4)) return false;
        }
    }
    return true;
}

}  // namespace

std::unique_ptr<AnimateCodec> PNGImageDecoder::MakeFromStream(
    std::shared_ptr<SkAVIOStream> stream) {
    std::unique_ptr<PNGImageDecoder> codec(new PNGImageDecoder(std::move(stream)));
    if (!codec->parseHeader()) return nullptr;
    if (codec->announcedFrames_ == 0) {
        codec->parseStill();
    } else if (!codec->parseAnimation() || codec->getFrameInfo().empty()) {
        return nullptr;
    }
    return codec;
}

std::optional<PNGImageDecoder::Chunk> PNGImageDecoder::readChunk(int64_t position) {
    const std::vector<uint8_t> head = stream_->readAt(position, 8);
    if (head.empty()) return {};
    return Chunk{AV_RB32(&head[0]), AV_RB32(&head[4]), position};
}

// For acTL with its 8 bytes this reads 16: type, data and checksum. The checksum covers the first
// 12, and the last 8 of those are returned.
std::vector<uint8_t> PNGImageDecoder::readControl(const Chunk& chunk, size_t length) {
    if (chunk.length != length) return {};
    std::vector<uint8_t> bytes = stream_->readAt(chunk.position + 4, 4 + length + 4);
    if (bytes.empty() || crc32(0, bytes.data(), uInt(4 + length)) != AV_RB32(&bytes[4 + length])) {
        return {};
    }
    return {bytes.begin() + 4, bytes.end() - 4};
}

// A fault in what it says of the animation leaves a still picture.
bool PNGImageDecoder::parseHeader() {
    const std::vector<uint8_t> size = stream_->readAt(kSizeInHeader, 8);
    if (size.empty() || !setCanvas(AV_RB32(&size[0]), AV_RB32(&size[4]), AV_PIX_FMT_RGBA)) {
        return false;
    }
    bool sound = true;
    std::optional<Chunk> chunk = readChunk(kSignatureSize);
    for (; chunk && chunk->type != tag("IDAT"); chunk = readChunk(chunk->end())) {
        if (!isNumber(chunk->length)) return false;
        if (chunk->type == tag("acTL")) {
            sound = sound && parseAnimationControl(*chunk);
        } else if (chunk->type == tag("fcTL")) {
            // A frame control before IDAT makes the still picture the first frame, which has to
            // fill the canvas.
            sound = sound && parseFrameControl(*chunk) &&
                    control_->rect == SkIRect{0, 0, getWidth(), getHeight()};
        } else if (chunk->type == tag("fdAT")) {
            sound = false;
        }
    }
    if (!chunk) return false;
    if (!sound) announcedFrames_ = 0;

    header_ = stream_->readAt(0, size_t(chunk->position));
    PngRun png;
    // The header stops short of IDAT, so setUpTransforms() hasn't run and hasAlpha() sees the
    // file's own colour type.
    if (header_.empty() || !png.feed(header_.data(), header_.size())) return false;
    hasAlpha_ = png.hasAlpha();
    return true;
}

// Has to come once and before any frame control. The second number is checked but not kept.
bool PNGImageDecoder::parseAnimationControl(const Chunk& chunk) {
    const std::vector<uint8_t> control = readControl(chunk, 8);
    if (control.empty() || announcedFrames_ > 0 || control_) return false;
    const uint32_t frames = AV_RB32(&control[0]);
    if (!isNumber(frames) || !isNumber(AV_RB32(&control[4]))) return false;
    announcedFrames_ = frames;
    return frames > 0;
}

bool PNGImageDecoder::takeSequenceNumber(const uint8_t* bytes) {
    return AV_RB32(bytes) == nextSequenceNumber_++;
}

bool PNGImageDecoder::parseFrameControl(const Chunk& chunk) {
    const std::vector<uint8_t> control = readControl(chunk, 26);
    if (control.empty() || control_ || !takeSequenceNumber(&control[0])) return false;

    // In 64 bits x + width can't wrap around before it is compared with the canvas.
    const int64_t width = AV_RB32(&control[4]), height = AV_RB32(&control[8]);
    const int64_t x = AV_RB32(&control[12]), y = AV_RB32(&control[16]);
    const int delay = AV_RB16(&control[20]), delayUnit = AV_RB16(&control[22]);
    const uint8_t dispose = control[24], blend = control[25];
    if (width == 0 || height == 0 || x + width > getWidth() || y + height > getHeight() ||
        dispose > 2 || blend > 1) {
        return false;
    }
    // The delay is a fraction of a second, and a unit of 0 stands for hundredths: 3 / 0 gives 30
    // ms, 1 / 30 gives 33.
    control_ = {.rect = {int(x), int(y), int(x + width), int(y + height)},
                .duration = delay * 1000 / (delayUnit ? delayUnit : 100),
                .disposal = DisposalMethod(dispose),
                .seeThrough = blend == 1};
    return true;
}

void PNGImageDecoder::parseStill() {
    const auto begin = int64_t(header_.size());
    DataRange data{begin, begin};
    for (auto chunk = readChunk(begin); chunk && chunk->type == tag("IDAT");
         chunk = readChunk(data.end)) {
        // Clipped because readAt() returns nothing for a range that passes the end of the file.
        data.end = std::min(chunk->end(), stream_->getLength());
    }
    data_.push_back(data);
    addFrame({.rect = {0, 0, getWidth(), getHeight()}});
}

// False where the rules are broken. A file that only ends early keeps its whole frames.
bool PNGImageDecoder::parseAnimation() {
    bool stillImage = true;  // the data of the picture that other programs show
    // A begin of 0 means no data yet: the signature lies there, so no chunk can.
    DataRange data;
    for (auto chunk = readChunk(int64_t(header_.size())); chunk; chunk = readChunk(chunk->end())) {
        if (!isNumber(chunk->length)) return false;
        switch (chunk->type) {
            case tag("IDAT"):
                if (!stillImage) return false;
                // Without a frame control before it, the still picture isn't part of the animation
                // and its data are passed over.
                if (control_ && data.begin == 0) data.begin = chunk->position;
                break;
            case tag("fdAT"): {
                if (stillImage || !control_ || chunk->length < 4) return false;
                const std::vector<uint8_t> number = stream_->readAt(chunk->position + 8, 4);
                if (number.empty()) return true;
                if (!takeSequenceNumber(number.data())) return false;
                if (data.begin == 0) data.begin = chunk->position;
                break;
            }
            case tag("fcTL"):
            case tag("IEND"):
                // A frame is added when the chunk behind its data turns up, whose position ends
                // the range. data.begin is set only while control_ holds a value, so control_ can
                // be read here.
                if (data.begin > 0) {
                    control_->seeThrough = control_->seeThrough && hasAlpha_;
                    addFrame(*control_);
                    control_.reset();
                    data_.push_back({data.begin, chunk->position});
                    data = {};
                }
                if (chunk->type == tag("IEND")) return data_.size() == announcedFrames_;
                // Has to come before parseFrameControl(), which would take a cut chunk for a
                // broken one.
                if (chunk->end() > stream_->getLength()) return true;
                if (data_.size() == announcedFrames_ || !parseFrameControl(*chunk)) return false;
                stillImage = false;
                break;
            case tag("acTL"):
                return false;
        }
    }
    // The chunks ran out before IEND: a frame still being gathered is dropped.
    return true;
}

Result PNGImageDecoder::onGetPixels(AVFrame* canvas, int index) {
    const FrameInfo& frame = getFrameInfo()[index];
    const DataRange& range = data_[index];
    std::vector<uint8_t> data = stream_->readAt(range.begin, size_t(range.end - range.begin));
    // Both are written on each call, as header_ still holds the size of the frame decoded before.
    // A frame whose data lie right behind the header fills the canvas, so IHDR gets its old values
    // back and its checksum holds.
    AV_WB32(&header_[kSizeInHeader], frame.rect.width());
    AV_WB32(&header_[kSizeInHeader + 4], frame.rect.height());

    return blendPixels(canvas, frame, [&](uint8_t* pixels, int stride) {
        PngRun png(pixels, stride);
        // Those of a later frame were made for what its chunks said before.
        if (range.begin > int64_t(header_.size())) png.ignoreChecksums();
        const bool sound = png.feed(header_.data(), header_.size()) && feedData(png, data) &&
                           png.feed(kEnd, sizeof(kEnd));
        return sound && png.isComplete() ? Result::success : Result::errorInInput;
    });
}

}  // namespace XvSkia
