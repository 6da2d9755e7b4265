/*
 * Encodes pictures with a stream encoder that create() opens, and hands the packets to the
 * delegate. Each picture is wrapped in a frame, converted if there is a converter, given a time
 * and pushed; packets come back through onEncodedDataRecvCB(), to which this object is passed as
 * the receiver. stopEncoder() flushes what is left and has to run before closeEncoder(), which
 * drops the encoder.
 */
#include "kestrom/host/VideoEncoderFF.h"

#include "kestrom/core/PixelBufferFrame.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/media/encode/FFmpegVTBEncoder.h"
#include "kestrom/media/encode/LibX2645Encoder.h"
#include "kestrom/media/filter/SafeFilter.h"

namespace duzevuzuve {
namespace {

constexpr int kFrameRate = 25;

VideoEncSetting settingFor(const VideoEncoderParameter& param) {
    VideoEncSetting setting;
    setting.width = param.Width;
    setting.height = param.Height;
    setting.framerate = kFrameRate;
    setting.swbitrate = setting.hwbitrate = param.BitRate;
    setting.gopsize = 15;
    setting.profile = "main";
    return setting;
}

}  // namespace

VideoEncoderFF::VideoEncoderFF() = default;
VideoEncoderFF::~VideoEncoderFF() = default;

bool VideoEncoderFF::encodeData(const std::shared_ptr<platform::PixelBuffer>& picture, bool) {
    if (!picture || !encoder_) return false;
    const AVFramePtr frame = newAVFrame();
    if (avframe_set_pixel_buffer(frame.get(), picture) < 0) return false;
    AVFrame* converted =
        converter_ ? converter_->sendRecvFrameWithoutKeepInput(frame.get()) : frame.get();
    if (!converted) return false;
    // Times are in microseconds and count only pictures that got this far: the first has 0, the
    // next 40000, then 80000.
    converted->pts = pictures_++ * 1000000 / kFrameRate;
    return encoder_->encodePushRecv(converted, this) >= 0;
}

bool VideoEncoderFF::stopEncoder() {
    // Reaching the end of the stream is the success case here: AVERROR_EOF means that the encoder
    // has been drained.
    return encoder_ && encoder_->encodeEOF(this) == AVERROR_EOF;
}

void VideoEncoderFF::closeEncoder() {
    encoder_ = nullptr;
}

void VideoEncoderFF::onEncodedDataRecvCB(AVPacket* packet) {
    const bool isKeyFrame = packet->flags & AV_PKT_FLAG_KEY;
    // The parameter sets go out ahead of every key frame, so that a receiver can start decoding at
    // any of them.
    if (isKeyFrame) {
        const AVCodecParameters* par = encoder_->getStreamParameters().codecpar;
        deliver(par->extradata, size_t(par->extradata_size), true);
    }
    deliver(packet->data, size_t(packet->size), isKeyFrame);
}

std::unique_ptr<VideoEncoderHW_FF> VideoEncoderHW_FF::create(const VideoEncoderParameter& param) {
    VideoEncSetting setting = settingFor(param);
    setting.pixfmt = AV_PIX_FMT_VIDEOTOOLBOX;
    auto encoder = std::make_unique<VideoEncoderHW_FF>();
    encoder->encoder_ = std::make_unique<FFmpegVTBEncoder>();
    // The move is needed because the conditional makes a new pointer, and a unique_ptr can't be
    // copied.
    return encoder->encoder_->open(AV_CODEC_ID_H264, setting) ? std::move(encoder) : nullptr;
}

std::unique_ptr<VideoEncoderSW_FF> VideoEncoderSW_FF::create(const VideoEncoderParameter& param) {
    VideoEncSetting setting = settingFor(param);
    setting.maxbframes = 1;
    auto encoder = std::make_unique<VideoEncoderSW_FF>();
    encoder->encoder_ = std::make_unique<LibX2645Encoder>();
    // Brings pictures of other sizes or formats to the size and the planar layout that the encoder
    // is opened with.
    encoder->converter_ = std::make_unique<SafeFilter>(
        vformat2string("scale=%d:%d,format=yuv420p", param.Width, param.Height));
    return encoder->encoder_->open(AV_CODEC_ID_H264, setting) ? std::move(encoder) : nullptr;
}

}  // namespace duzevuzuve
