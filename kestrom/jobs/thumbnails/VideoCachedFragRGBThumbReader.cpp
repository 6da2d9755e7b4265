/*
 * Decodes a stored fragment on demand, a key frame and its followers at a time. getThumb() turns a
 * time into a packet's index and, when that slot of frames_ is empty, has decodeGroup() push the
 * packets around it; the pictures come back through onDecodedDataRecvCB() on the way. The mutex is
 * held throughout, since decoder and slots are shared by the callers.
 */
#include "kestrom/jobs/thumbnails/VideoCachedFragRGBThumbReader.h"

#include <algorithm>

namespace duzevuzuve {

// The base reads the range before `data` is moved away, and frames_ takes its size from data_,
// which is declared ahead of it.
VideoCachedFragRGBThumbReader::VideoCachedFragRGBThumbReader(
    std::shared_ptr<const VideoFragThumbData> data)
    : VideoFragRGBThumbReader(data->range),
      data_(std::move(data)),
      frames_(data_->packets.size()) {}

std::shared_ptr<AVFrame> VideoCachedFragRGBThumbReader::getThumb(int64_t time) {
    const size_t index = findPacket(time);
    std::lock_guard lock(mutex_);
    if (!frames_[index]) decodeGroup(index);
    return frames_[index];
}

size_t VideoCachedFragRGBThumbReader::findPacket(int64_t time) const {
    const auto next =
        std::upper_bound(data_->packets.begin(), data_->packets.end(), time,
                         [](int64_t t, const auto& packet) { return t < packet->pts; });
    // With packets at 0, 40000 and 80000, a time of 50000 gives index 1, and one before 0 still
    // gives index 0.
    return size_t(std::max<ptrdiff_t>(next - data_->packets.begin(), 1) - 1);
}

// Decodes from the key frame at or before a packet up to the next one: all of them or none.
void VideoCachedFragRGBThumbReader::decodeGroup(size_t index) {
    const auto isKey = [this](size_t i) { return data_->packets[i]->flags & AV_PKT_FLAG_KEY; };
    size_t first = index, end = index + 1;
    while (first > 0 && !isKey(first)) --first;
    while (end < data_->packets.size() && !isKey(end)) ++end;

    if (!decoder_) {
        AVStreamParameters stream;
        data_->obtainStreamParameters(stream);
        av_dict_set(&stream.options, "threads", "1", 0);
        // A damaged header mustn't ask for a picture of any size.
        constexpr int64_t kPadding = 32;
        av_dict_set_int(&stream.options, "max_pixels",
                        (data_->width + kPadding) * (data_->height + kPadding), 0);
        auto decoder = std::make_unique<FFmpegAVStreamDecoder>();
        if (!decoder->open(stream)) return;
        decoder_ = std::move(decoder);
    }
    // The last group ended with a drain, after which a decoder takes packets again only when
    // flushed.
    decoder_->flush();
    for (size_t i = first; i < end; ++i) decoder_->decodePushRecv(data_->packets[i].get(), this);
    decoder_->decodeEOF(this);
    // What follows a damaged picture looks sound, but is drawn over it.
    const auto begin = frames_.begin() + ptrdiff_t(first), after = frames_.begin() + ptrdiff_t(end);
    if (std::find(begin, after, nullptr) != after) std::fill(begin, after, nullptr);
}

void VideoCachedFragRGBThumbReader::onDecodedDataRecvCB(AVFrame* frame) {
    const bool sound = !frame->decode_error_flags && !(frame->flags & AV_FRAME_FLAG_CORRUPT) &&
                       frame->width == data_->width && frame->height == data_->height;
    const size_t index = findPacket(frame->pts);
    // A picture is matched by its time, not by the order of arrival. One that fits no packet
    // leaves its slot null, and decodeGroup() then empties the group.
    if (sound && frame->pts == data_->packets[index]->pts)
        frames_[index] = std::shared_ptr<AVFrame>(av_frame_clone(frame), AVFrameDeleter());
}

}  // namespace duzevuzuve
