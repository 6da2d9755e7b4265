#include "platform/VideoEncoder.h"

#include <algorithm>
#include <thread>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libswscale/swscale.h>
}

namespace platform {
namespace {

template <auto free>
struct Free {
    template <class T>
    void operator()(T* object) const {
        free(&object);
    }
};

using FramePtr = std::unique_ptr<AVFrame, Free<av_frame_free>>;

AVPixelFormat formatOf(const PixelBuffer& picture) {
    switch (picture.format()) {
        case PixelFormat::bgra:
            return AV_PIX_FMT_BGRA;
        case PixelFormat::p010Video:
        case PixelFormat::p010Full:
            return AV_PIX_FMT_P010;
        default:
            return AV_PIX_FMT_NV12;
    }
}

// The frame points at the picture's own memory and keeps it alive.
FramePtr wrap(const std::shared_ptr<PixelBuffer>& picture) {
    FramePtr frame(av_frame_alloc());
    auto* owner = new std::shared_ptr<PixelBuffer>(picture);
    const auto release = [](void* opaque, uint8_t*) {
        delete static_cast<std::shared_ptr<PixelBuffer>*>(opaque);
    };
    frame->buf[0] = av_buffer_create(picture->data(0), 1, release, owner, AV_BUFFER_FLAG_READONLY);
    frame->format = formatOf(*picture);
    frame->width = picture->width();
    frame->height = picture->height();
    for (int plane = 0; plane < picture->planeCount(); ++plane) {
        frame->data[plane] = picture->data(plane);
        frame->linesize[plane] = int(picture->bytesPerRow(plane));
    }
    return frame;
}

}  // namespace

struct VideoEncoder::Codec {
    std::unique_ptr<AVCodecContext, Free<avcodec_free_context>> context;
    SwsContext* scaler = nullptr;

    ~Codec() { sws_freeContext(scaler); }

    // In the format and size that the codec was opened for; null when that fails.
    FramePtr convert(FramePtr frame) {
        const bool fits = frame->width == context->width && frame->height == context->height;
        if (fits && frame->format == context->pix_fmt) return frame;
        FramePtr converted(av_frame_alloc());
        converted->format = context->pix_fmt;
        converted->width = context->width;
        converted->height = context->height;
        if (av_frame_get_buffer(converted.get(), 0) < 0) return nullptr;
        scaler =
            sws_getCachedContext(scaler, frame->width, frame->height, AVPixelFormat(frame->format),
                                 context->width, context->height, context->pix_fmt,
                                 fits ? SWS_POINT : SWS_BILINEAR, nullptr, nullptr, nullptr);
        if (!scaler) return nullptr;
        const int* bt709 = sws_getCoefficients(SWS_CS_ITU709);
        sws_setColorspaceDetails(scaler, bt709, 0, bt709, 0, 0, 1 << 16, 1 << 16);
        sws_scale(scaler, frame->data, frame->linesize, 0, frame->height, converted->data,
                  converted->linesize);
        return converted;
    }
};

// With too few, an export waits for the encoder; up to 1080p, a quarter more than there are
// processors still pays. x264 would take half as many more, but each has pictures of its own: 10 MB
// at 720p, 70 MB at 4K. 0 is its own choice.
static int threadsFor(const VideoEncoderSetting& setting) {
    if (setting.threads > 0 || setting.hevc) return setting.threads;
    const int processors = int(std::thread::hardware_concurrency());
    const int spare = setting.height > 1080 ? 0 : processors / 4;
    const int worthwhile = setting.height / 32;
    return std::max(1, std::min(processors + spare, worthwhile));
}

VideoEncoder::VideoEncoder(std::unique_ptr<Codec> codec)
    : codec_(std::move(codec)),
      parameterSets_(codec_->context->extradata,
                     codec_->context->extradata + codec_->context->extradata_size) {}

VideoEncoder::~VideoEncoder() = default;

std::unique_ptr<VideoEncoder> VideoEncoder::open(const VideoEncoderSetting& setting) {
    const AVCodec* encoder = avcodec_find_encoder_by_name(setting.hevc ? "libx265" : "libx264");
    if (!available_ || !encoder) return nullptr;
    auto codec = std::make_unique<Codec>();
    codec->context.reset(avcodec_alloc_context3(encoder));
    AVCodecContext* context = codec->context.get();
    context->width = setting.width;
    context->height = setting.height;
    context->pix_fmt = setting.profile == "main10" ? AV_PIX_FMT_YUV420P10
                       : setting.hevc              ? AV_PIX_FMT_YUV420P
                                                   : AV_PIX_FMT_NV12;
    context->time_base = {1, 1000000};
    context->framerate = {setting.frameRate, 1};
    context->bit_rate = setting.bitRate;
    context->gop_size = setting.keyFrameInterval;
    context->keyint_min = 1;  // a key frame that is asked for may follow another at once
    context->max_b_frames = setting.maxBFrames;
    context->refs = setting.refs;
    context->color_range = AVCOL_RANGE_MPEG;
    context->color_primaries = AVColorPrimaries(setting.colors.primaries);
    context->color_trc = AVColorTransferCharacteristic(setting.colors.transfer);
    context->colorspace = AVColorSpace(setting.colors.matrix);
    context->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;

    AVDictionary* options = nullptr;
    av_dict_set(&options, "preset", "superfast", 0);
    av_dict_set_int(&options, "threads", threadsFor(setting), 0);
    av_dict_set(&options, "forced-idr", "1", 0);
    if (!setting.profile.empty()) av_dict_set(&options, "profile", setting.profile.c_str(), 0);
    if (setting.hevc)
        av_dict_set(&options, "x265-params", "rc-lookahead=0:log-level=error", 0);
    else
        av_dict_set(&options, "x264-params", "rc-lookahead=0:sync-lookahead=0:mbtree=0", 0);
    const int status = avcodec_open2(context, encoder, &options);
    av_dict_free(&options);
    if (status < 0) return nullptr;
    return std::unique_ptr<VideoEncoder>(new VideoEncoder(std::move(codec)));
}

void VideoEncoder::setBitRate(int64_t bitRate) {
    codec_->context->bit_rate = bitRate;
}

bool VideoEncoder::encode(const std::shared_ptr<PixelBuffer>& picture, int64_t ptsUs,
                          bool keyFrame) {
    const FramePtr frame = codec_->convert(wrap(picture));
    if (!frame) return false;
    frame->pts = ptsUs;
    frame->pict_type = keyFrame ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_NONE;
    return avcodec_send_frame(codec_->context.get(), frame.get()) >= 0;
}

bool VideoEncoder::finish() {
    return avcodec_send_frame(codec_->context.get(), nullptr) >= 0;
}

std::optional<EncodedPicture> VideoEncoder::takePicture() {
    const std::unique_ptr<AVPacket, Free<av_packet_free>> packet(av_packet_alloc());
    if (avcodec_receive_packet(codec_->context.get(), packet.get()) < 0) return std::nullopt;
    return EncodedPicture{{packet->data, packet->data + packet->size},
                          packet->pts,
                          packet->dts,
                          (packet->flags & AV_PKT_FLAG_KEY) != 0};
}

}  // namespace platform
