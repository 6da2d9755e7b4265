/*
 * Fans each picture out to as many as three encoders, kept in slots by ID, and passes what they
 * produce to one delegate. createEncoderWithID limits the settings and fills a slot; the later
 * calls go through the filled slots with all(), which reaches every one of them even when an
 * earlier one fails.
 */
#include "kestrom/app/VideoEncoder.h"

#include "kestrom/app/Numbers.h"
#include "kestrom/host/VideoEncoderFF.h"
#include "kestrom/host/VideoEncoderHW_Apple.h"

using namespace duzevuzuve;

std::shared_ptr<VideoEncoder> VideoEncoder::create() {
    return std::shared_ptr<VideoEncoder>(new VideoEncoder);
}

// Bit rate and frame rate have only an upper limit here: a frame rate of 2000 becomes 1000, but 0
// passes through. An interval of -1 becomes 0.
static VideoEncoderParameter usable(VideoEncoderParameter param) {
    constexpr int64_t kHighestBitRate = 1000000000;
    constexpr int kHighestFrameRate = 1000, kLongestInterval = 3600;
    param.Width = int(usableSide(param.Width));
    param.Height = int(usableSide(param.Height));
    param.BitRate = std::min(param.BitRate, kHighestBitRate);
    param.FrameRate = std::min(param.FrameRate, kHighestFrameRate);
    param.MaxKeyFrameInterval = std::clamp(param.MaxKeyFrameInterval, 0, kLongestInterval);
    return param;
}

bool VideoEncoder::createEncoderWithID(int64_t id, const VideoEncoderParameter& wanted) {
    const VideoEncoderParameter param = usable(wanted);
    std::unique_ptr<VideoDataEncoder> encoder;
    if (id == kSoftware) encoder = VideoEncoderSW_FF::create(param);
    if (id == kDevice) encoder = VideoEncoderHW_Apple::create(param);
    if (id == kDeviceByFFmpeg) encoder = VideoEncoderHW_FF::create(param);
    // An unknown id ends here too, which keeps the index below in range. An earlier encoder in the
    // slot stays.
    if (!encoder) return false;
    encoder->delegate = weak_from_this();
    encoders_[id] = std::move(encoder);
    return true;
}

bool VideoEncoder::encodeData(const std::shared_ptr<platform::PixelBuffer>& picture,
                              bool forceKeyFrame) {
    return all(
        [&](VideoDataEncoder& encoder) { return encoder.encodeData(picture, forceKeyFrame); });
}

bool VideoEncoder::stopEncoder() {
    return all([](VideoDataEncoder& encoder) { return encoder.stopEncoder(); });
}

void VideoEncoder::closeEncoder() {
    // The closed encoders keep their slots.
    all([](VideoDataEncoder& encoder) { return encoder.closeEncoder(), true; });
}

void VideoEncoder::EncodeOutputData(const uint8_t* data, size_t size, bool isKeyFrame) {
    if (const auto receiver = delegate.lock()) receiver->EncodeOutputData(data, size, isKeyFrame);
}
