/*
 * Stands between a host and the device's H.264 decoder: calls go down once createDecoderWithID()
 * has made one, and pictures come back through this object to the host's delegate.
 */
#include "kestrom/host/VideoDecoder.h"

std::shared_ptr<VideoDecoder> VideoDecoder::create() {
    return std::shared_ptr<VideoDecoder>(new VideoDecoder);
}

bool VideoDecoder::createDecoderWithID(int64_t id) {
    if (id == kDevice) {
        videoDecoder_ = std::make_unique<duzevuzuve::VideoDecoderHW_H264>();
        // The decoder holds only a weak reference back to its owner, so the two don't keep each
        // other alive.
        videoDecoder_->delegate = weak_from_this();
        videoDecoder_->createDecoder();
    }
    return true;
}

void VideoDecoder::decodeData(const uint8_t* data, size_t size) {
    if (videoDecoder_) videoDecoder_->decodeData(data, size);
}

void VideoDecoder::decodeByte(const uint8_t* data, size_t size) {
    if (videoDecoder_) videoDecoder_->decodeByte(data, size);
}

void VideoDecoder::closeDecoder() {
    if (videoDecoder_) videoDecoder_->closeDecoder();
}

void VideoDecoder::DecodeOutputData(const std::shared_ptr<platform::PixelBuffer>& picture) {
    if (const auto receiver = delegate.lock()) receiver->DecodeOutputData(picture);
}
