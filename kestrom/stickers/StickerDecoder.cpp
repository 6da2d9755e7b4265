/*
 * Gives any frame of a sticker as a full picture, drawing the frames it builds on first. Opening
 * the file works out the start times, the last user of each frame and the seek points. A request
 * walks back from the wanted frame to a kept picture or to a frame that needs no other, then draws
 * forward from there and keeps some pictures for later requests. Kept and returned pictures share
 * buffers, so the canvas is parted from them before it is drawn on. A frame that fails to decode
 * is marked as damaged, and the walk starts again without it.
 */
#include "kestrom/stickers/StickerDecoder.h"

#include <algorithm>
#include <ranges>

#include "kestrom/core/Assert.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PathUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/stickers/PNGImageDecoder.h"
#include "kestrom/stickers/SkLibGifCodec.h"
#include "kestrom/stickers/SkWebpCodec.h"

namespace duzevuzuve {
namespace {

using XvSkia::FrameInfo;
using XvSkia::kNoFrame;

constexpr int kDefaultFrameMs = 50;
constexpr int kSeekPointDistance = 20;
constexpr size_t kKeptBytes = 128 << 20;  // besides the last picture

std::unique_ptr<XvSkia::AnimateCodec> createCodec(const std::string& path, SourceType type) {
    auto stream = std::make_shared<XvSkia::SkAVIOStream>(path.c_str());
    if (!stream->isOpen()) return nullptr;
    switch (type) {
        case kSourceWebp:
            return XvSkia::SkWebpCodec::MakeFromStream(stream);
        case kSourceGif:
            return XvSkia::SkLibGifCodec::MakeFromStream(stream);
        case kSourceApng:
            return XvSkia::PNGImageDecoder::MakeFromStream(stream);
        default:
            return nullptr;
    }
}

// Rows begin where vector instructions like it.
int strideOf(int width) {
    // Four bytes a pixel, rounded up to a multiple of 64: a width of 100 needs 400 bytes and gets
    // 448.
    return FFALIGN(width * 4, 64);
}

// A new AVFrame on the same buffer: no pixels are copied, and the buffer lives until its last
// reference is gone.
std::shared_ptr<AVFrame> share(const AVFrame& image) {
    return {av_frame_clone(&image), avframe_delete};
}

}  // namespace

StickerDecoder::StickerDecoder(const std::string& path, SourceType type) : type_(type) {
    parseAnimateFrameInfo(translateFilePath(path));
}

void StickerDecoder::parseAnimateFrameInfo(const std::string& path) {
    codec_ = createCodec(path, type_);
    if (!codec_) return;
    // Uninit lets the pool go only when its last buffer has come back, so pictures handed out may
    // outlive the decoder.
    pool_ = {av_buffer_pool_init(strideOf(codec_->getWidth()) * codec_->getHeight(), nullptr),
             [](AVBufferPool* pool) { av_buffer_pool_uninit(&pool); }};

    const std::vector<FrameInfo>& frames = codec_->getFrameInfo();
    lastUse_.assign(frames.size(), kNoFrame);
    damaged_.assign(frames.size(), false);
    for (int i = 0; i < int(frames.size()); ++i) {
        startTimes_.push_back(duration_);
        // Milliseconds become microseconds. Durations of 0 and 100 give the starts 0 and 50000 and
        // a total of 150000. As each frame adds more than 0, getFps() can divide by the total.
        duration_ += (frames[i].duration > 0 ? frames[i].duration : kDefaultFrameMs) * 1000LL;
        // Frames come in rising order, so the last one to write here is the last user.
        if (frames[i].requiredFrame != kNoFrame) lastUse_[frames[i].requiredFrame] = i;
    }
    const int framesToSeek = findSeekPoints();
    av_log(nullptr, AV_LOG_INFO, "animateSticker %s frames=%d framesToSeek=%d\n", path.c_str(),
           getFrameCount(), framesToSeek);
}

// Cuts long runs of frames that build on each other into about equal pieces.
int StickerDecoder::findSeekPoints() {
    const std::vector<FrameInfo>& frames = codec_->getFrameInfo();
    const int count = getFrameCount();
    seekPoints_.assign(count, false);
    int found = 0;
    // A run goes from a frame that requires none up to the next such frame. With 45 frames from 0
    // it makes three pieces and the points 15, 30 and 45; the last is the start of the next run,
    // or is dropped where the file ends.
    for (int begin = 0, end; begin < count; begin = end) {
        end = begin + 1;
        while (end < count && frames[end].requiredFrame != kNoFrame) ++end;
        const int length = end - begin;
        if (length <= kSeekPointDistance) continue;
        const int pieces = length / kSeekPointDistance + 1;
        for (int i = 1; i <= pieces; ++i) {
            const int position = begin + int(double(length) / pieces * i);
            if (position >= count) break;
            seekPoints_[position] = true;
            ++found;
        }
    }
    return found;
}

std::string StickerDecoder::getVideoInfo() const {
    if (!valid()) return {};
    return convertDictToString({{"duration", std::to_string(duration_ / 1000)},
                                {"framecount", std::to_string(getFrameCount())},
                                {"height", std::to_string(codec_->getHeight())},
                                {"width", std::to_string(codec_->getWidth())}});
}

KGL::Extent2D StickerDecoder::getSize() const {
    if (!valid()) return {};
    return {uint32_t(codec_->getWidth()), uint32_t(codec_->getHeight())};
}

int64_t StickerDecoder::getDuration() const {
    return duration_;
}

double StickerDecoder::getFps() const {
    return valid() ? getFrameCount() * 1e6 / double(duration_) : 1.0;
}

int64_t StickerDecoder::getFrameTimeStamp(int index) const {
    if (index < 0 || !valid()) return 0;
    return startTimes_[std::min(index, getFrameCount() - 1)];
}

int64_t StickerDecoder::getFrameEnd(int index) const {
    return index + 1 < getFrameCount() ? startTimes_[index + 1] : duration_;
}

int StickerDecoder::findFrameIndexByTimeStamp(int64_t time) const {
    // The frame before the first one that starts later. With starts of 0, 50000 and 150000, a time
    // of 50000 gives frame 1; a negative time gives 0, and one past the end the last frame.
    const auto after = std::ranges::upper_bound(startTimes_, time);
    return std::max(int(after - startTimes_.begin()) - 1, 0);
}

int StickerDecoder::decodeAnimaImage(std::shared_ptr<AVFrame>& image, int index,
                                     const std::function<bool()>& cancel) {
    KESTROM_ASSERT(index >= 0);
    if (index >= getFrameCount()) return AVERROR_EXTERNAL;

    int result;
    // This ends, because drawImage() returns this error only after marking one more frame as
    // damaged.
    do {
        result = drawImage(image, index, cancel);
    } while (result == AVERROR_INVALIDDATA);  // it found a damaged frame, and does without it now
    return result;
}

int StickerDecoder::drawImage(std::shared_ptr<AVFrame>& image, int index,
                              const std::function<bool()>& cancel) {
    std::vector<int> toDraw;
    std::shared_ptr<AVFrame> drawn;
    // If 5 requires 4, 4 requires 3, and 3 is kept, this collects 5 and 4 and stops at 3; the
    // drawing below then goes in reverse, 4 before 5.
    for (int i = index; i != kNoFrame && !drawn; i = frameBelow(i)) {
        drawn = findDecodedImage(i);
        // What there is of the file's first frame is the ground for the others.
        const bool ground = i == 0 && !toDraw.empty();
        if (!drawn && (!damaged_[i] || ground)) toDraw.push_back(i);
    }
    if (!drawn && toDraw.empty()) return AVERROR_EXTERNAL;

    image = drawn ? share(*drawn) : newCanvas();
    if (!image) return AVERROR(ENOMEM);
    for (const int i : toDraw | std::views::reverse) {
        const bool requested = i == index;
        // Needed in each round: the canvas may share its buffer with the picture the walk ended
        // at, or with one that decodeImage() kept a round ago.
        if (!makeWritable(*image)) return AVERROR(ENOMEM);
        // A frame already known as damaged gets here only as the ground, where whatever could be
        // decoded is good enough.
        if (!decodeImage(*image, i, requested) && !damaged_[i]) {
            // The failed frame may have left half a picture on the canvas, and the way back from
            // it is another one now, so the caller has to begin again.
            damaged_[i] = true;
            return AVERROR_INVALIDDATA;
        }
        // Not asked after the requested frame, which is finished by then. A cancelled call leaves
        // an earlier frame in image.
        if (!requested && cancel && cancel()) return AVERROR_EXIT;
    }
    return 0;
}

// The one whose picture this frame is drawn over, or, where it is damaged, shown in its place.
int StickerDecoder::frameBelow(int index) const {
    return damaged_[index] ? index - 1 : codec_->getFrameInfo()[index].requiredFrame;
}

std::shared_ptr<AVFrame> StickerDecoder::findDecodedImage(int index) const {
    for (const Images* images : {&refImages_, &seekImages_}) {
        if (const auto found = images->find(index); found != images->end()) return found->second;
    }
    return nullptr;
}

std::shared_ptr<AVFrame> StickerDecoder::newCanvas() const {
    std::shared_ptr<AVFrame> canvas(av_frame_alloc(), avframe_delete);
    canvas->buf[0] = av_buffer_pool_get(pool_.get());
    if (!canvas->buf[0]) return nullptr;
    canvas->data[0] = canvas->buf[0]->data;
    canvas->linesize[0] = strideOf(codec_->getWidth());
    canvas->width = codec_->getWidth();
    canvas->height = codec_->getHeight();
    canvas->format = codec_->getDstPixelFormat();
    return canvas;
}

// Parts with kept images here, where drawing would change them.
bool StickerDecoder::makeWritable(AVFrame& canvas) const {
    if (av_frame_is_writable(&canvas)) return true;
    const auto own = newCanvas();
    if (!own || av_frame_copy(own.get(), &canvas) < 0) return false;
    // av_frame_move_ref() overwrites its target without releasing it, so the old reference has to
    // go first.
    av_frame_unref(&canvas);
    av_frame_move_ref(&canvas, own.get());
    return true;
}

bool StickerDecoder::decodeImage(AVFrame& canvas, int index, bool requested) {
    if (codec_->decodeFrame(&canvas, index) != XvSkia::Result::success) return false;

    // Clearing comes first, to make room for the pictures stored below.
    if (requested) clearUnusedRefImage(index);
    if (lastUse_[index] == kNoFrame) return true;
    if (requested) refImages_[index] = share(canvas);
    if (seekPoints_[index] && hasRoom()) seekImages_[index] = share(canvas);
    while (refImages_.size() > 1 && !hasRoom()) refImages_.erase(refImages_.begin());
    return true;
}

bool StickerDecoder::hasRoom() const {
    // Row padding isn't counted. At 1000 x 1000 a picture takes 4,000,000 bytes: with 33 kept
    // there is room for one more, with 34 there isn't.
    const size_t bytes = size_t(codec_->getWidth()) * size_t(codec_->getHeight()) * 4;
    return (seekImages_.size() + refImages_.size()) * bytes < kKeptBytes;
}

void StickerDecoder::clearUnusedRefImage(int index) {
    // After frame 7 is drawn, a picture last required by 6 goes, and so does that of frame 9; one
    // required by 7 itself stays until a later frame is drawn.
    std::erase_if(refImages_, [&](const auto& entry) {
        return entry.first > index || lastUse_[entry.first] < index;
    });
}

}  // namespace duzevuzuve
