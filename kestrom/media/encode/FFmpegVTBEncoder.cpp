/*
 * Encodes video with the platform's encoder instead of libavcodec, behind the same send and
 * receive interface. onOpen() turns the setting and the stream parameters into a device setting
 * and stores the encoder's parameter sets as extradata. send() brings each frame into a pixel
 * buffer, and receive() copies finished pictures into packets. Times pass through unscaled, in
 * microseconds. ended_ links the two sides: it tells receive() whether an empty queue means wait
 * or finished.
 */
#include "kestrom/media/encode/FFmpegVTBEncoder.h"

#include <algorithm>
#include <cstring>

#include "kestrom/core/Assert.h"
#include "kestrom/core/PixelBufferFrame.h"
#include "kestrom/media/filter/VTBFrame.h"

namespace duzevuzuve {
namespace {

// HEVC falls back to main for anything but main10. For H.264 a given name is passed on, and an
// empty one becomes baseline.
std::string profileFor(bool hevc, const std::string& asked) {
    if (hevc) return asked == "main10" ? "main10" : "main";
    return asked.empty() ? "baseline" : asked;
}

}  // namespace

bool FFmpegVTBEncoder::onOpen(const EncSetting& setting) {
    KESTROM_ASSERT(!encoder_);
    const auto& video = std::get<VideoEncSetting>(setting);
    AVCodecParameters* par = streamPar_.codecpar;
    if (video.rgbaformat) {
        par->color_range = AVCOL_RANGE_MPEG;
        par->color_primaries = AVCOL_PRI_BT709;
        par->color_trc = AVCOL_TRC_BT709;
        par->color_space = AVCOL_SPC_BT709;
    }
    // Replaces the software bitrate that open() has stored, and also a change made by the caller's
    // adjust function.
    par->bit_rate = video.hwbitrate;
    const bool softwareFormat = av_pix_fmt_desc_get(AVPixelFormat(video.swPixfmt)) != nullptr;
    par->format = softwareFormat ? video.swPixfmt : AV_PIX_FMT_YUV420P;

    platform::VideoEncoderSetting device;
    device.hevc = par->codec_id == AV_CODEC_ID_HEVC;
    device.width = par->width;
    device.height = par->height;
    device.frameRate = video.framerate;
    device.bitRate = par->bit_rate;
    // Without a gopsize the interval comes from gopsec, but is at least one second: at 30 frames a
    // second, 2 gives 60 and 0 gives 30.
    device.keyFrameInterval =
        video.gopsize > 0 ? video.gopsize
                          : std::max(video.framerate, int(float(video.framerate) * video.gopsec));
    device.maxBFrames = std::max(video.maxbframes, 0);
    device.refs = video.refs;
    device.threads = video.threads;
    device.profile = profileFor(device.hevc, video.profile);
    device.colors = {par->color_primaries, par->color_trc, par->color_space};
    av_log(nullptr, AV_LOG_INFO, "ffmpegvtb encoder size =%dx%d, gop=%d\n", device.width,
           device.height, device.keyFrameInterval);
    encoder_ = platform::VideoEncoder::open(device);
    ended_ = false;
    forceIdr_ = video.forceIdr;
    if (!encoder_) return false;
    const std::vector<uint8_t>& extradata = encoder_->parameterSets();
    streamPar_.setCodecExtradata(extradata.data(), int(extradata.size()));
    return true;
}

int FFmpegVTBEncoder::send(AVFrame* frame) {
    KESTROM_ASSERT(encoder_);
    if (!frame) {
        // Set even if finish() fails, so receive() can still hand out what is ready and then
        // report the end.
        ended_ = true;
        return encoder_->finish() ? 0 : AVERROR_EOF;
    }
    const auto picture = toPixelBuffer(frame);
    if (!picture) return AVERROR(EINVAL);
    const bool keyFrame = forceIdr_ && frame->pict_type == AV_PICTURE_TYPE_I;
    return encoder_->encode(picture, frame->pts, keyFrame) ? 0 : AVERROR_EXTERNAL;
}

// VideoToolbox frames already carry a pixel buffer. Others must match the opened size and are
// copied into an NV12 one. A null result becomes EINVAL in send().
std::shared_ptr<platform::PixelBuffer> FFmpegVTBEncoder::toPixelBuffer(const AVFrame* frame) {
    if (frame->format == AV_PIX_FMT_VIDEOTOOLBOX) return avframe_get_pixel_buffer(frame);
    const AVCodecParameters* par = streamPar_.codecpar;
    if (frame->width != par->width || frame->height != par->height) return nullptr;
    // The pool is made at the first software frame, and the size check above keeps it fitting for
    // later ones.
    if (!pool_)
        pool_ = std::make_unique<platform::PixelBufferPool>(platform::PixelFormat::nv12Video,
                                                            frame->width, frame->height);
    auto buffer = pool_->createPixelBuffer();
    return buffer && copyDataToPixelBuffer(*buffer, frame) ? buffer : nullptr;
}

int FFmpegVTBEncoder::receive(AVPacket* packet) {
    KESTROM_ASSERT(encoder_);
    const auto picture = encoder_->takePicture();
    if (!picture) return ended_ ? AVERROR_EOF : AVERROR(EAGAIN);
    // Allocates data that the packet owns, so it outlives the picture.
    const int status = av_new_packet(packet, int(picture->data.size()));
    if (status < 0) return status;
    memcpy(packet->data, picture->data.data(), picture->data.size());
    packet->pts = picture->pts;
    packet->dts = picture->dts;
    // At 25 frames a second this is 40000.
    packet->duration = av_rescale_q(1, av_inv_q(streamPar_.frameRate), AV_TIME_BASE_Q);
    if (picture->keyFrame) packet->flags |= AV_PKT_FLAG_KEY;
    return 0;
}

}  // namespace duzevuzuve
