/*
 * Encodes live video in a platform session and cuts its output into NAL units. encodeData() and
 * stopEncoder() both end in deliverPictures(), which empties the session's queue and passes each
 * picture to deliverNalUnits(). A session exists from create() until closeEncoder(); without one,
 * calls return false.
 */
#include "kestrom/host/VideoEncoderHW_Apple.h"

#include <algorithm>
#include <array>

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {
namespace {

constexpr std::array<uint8_t, 4> kStartCode{0, 0, 0, 1};

}  // namespace

std::unique_ptr<VideoEncoderHW_Apple> VideoEncoderHW_Apple::create(
    const VideoEncoderParameter& param) {
    // The frame rate divides further down, so zero has to be refused before that.
    if (param.BitRate <= 0 || param.FrameRate <= 0) return nullptr;
    platform::VideoEncoderSetting setting;
    setting.hevc = param.Type != platform::fourCC("avc1");
    setting.width = param.Width;
    setting.height = param.Height;
    setting.frameRate = param.FrameRate;
    setting.bitRate = param.BitRate;
    // The limit comes in seconds and the session wants pictures: 15 a second for 240 seconds make
    // 3600.
    setting.keyFrameInterval = param.FrameRate * param.MaxKeyFrameInterval;
    setting.maxBFrames = param.AllowFrameReordering ? 1 : 0;
    if (!setting.hevc) setting.profile = param.AllowFrameReordering ? "main" : "baseline";
    auto encoder = std::make_unique<VideoEncoderHW_Apple>();
    encoder->session_ = platform::VideoEncoder::open(setting);
    // Whole microseconds, rounded down: 15 pictures a second give 66666.
    encoder->frameTime_ = 1000000 / param.FrameRate;
    return encoder->session_ ? std::move(encoder) : nullptr;
}

bool VideoEncoderHW_Apple::adjustBitRate(int64_t bitRate) {
    if (bitRate <= 0) {
        av_log(nullptr, AV_LOG_ERROR, "%s::adjustBitRate failed! bitRate <= 0", __func__);
        return false;
    }
    if (!session_) return false;
    session_->setBitRate(bitRate);
    return true;
}

bool VideoEncoderHW_Apple::encodeData(const std::shared_ptr<platform::PixelBuffer>& picture,
                                      bool forceKeyFrame) {
    if (!picture || !session_) return false;
    // The count goes up even if the session refuses the picture, so later pictures keep their
    // place in time.
    const bool taken = session_->encode(picture, pictures_++ * frameTime_, forceKeyFrame);
    deliverPictures();
    return taken;
}

bool VideoEncoderHW_Apple::stopEncoder() {
    const bool finished = session_ && session_->finish();
    // Finishing comes first, since it lets go of the pictures still held inside.
    if (finished) deliverPictures();
    return finished;
}

void VideoEncoderHW_Apple::deliverPictures() {
    while (const auto picture = session_->takePicture()) {
        if (picture->keyFrame) deliverNalUnits(session_->parameterSets(), true);
        deliverNalUnits(picture->data, picture->keyFrame);
    }
}

// The encoder may use short start codes inside a picture; users get long ones.
void VideoEncoderHW_Apple::deliverNalUnits(const std::vector<uint8_t>& data,
                                           bool isKeyFrame) const {
    // Looks for 0 0 1, which is also the tail of the long code, so both lengths are found.
    const auto findCode = [&](auto from) {
        return std::search(from, data.end(), kStartCode.begin() + 1, kStartCode.end());
    };
    // For 0 0 0 1 65 AA 0 0 0 1 41 the first unit begins at 65. The next match starts at the
    // second zero after AA, and dropping the zero before it leaves 65 AA. The last unit runs to
    // the end of the data.
    for (auto code = findCode(data.begin()); code != data.end();) {
        const auto begin = code + 3;
        code = findCode(begin);
        auto end = code;
        while (end != begin && *(end - 1) == 0) --end;  // zeros belong to the next start code
        std::vector<uint8_t> unit(kStartCode.begin(), kStartCode.end());
        unit.insert(unit.end(), begin, end);
        deliver(unit.data(), unit.size(), isKeyFrame);
    }
}

}  // namespace duzevuzuve
