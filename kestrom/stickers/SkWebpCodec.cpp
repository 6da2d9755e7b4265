/*
 * Opens a WebP file through libwebp's demuxer and decodes its frames one at a time. The whole file
 * is read into memory first and stays there for as long as the codec lives. parse() settles the
 * canvas size and pixel format and lists the frames up to the first incomplete one. onGetPixels()
 * later looks a listed frame up again and has libwebp write straight into the pixels that
 * blendPixels() hands over.
 */
#include "kestrom/stickers/SkWebpCodec.h"

#include <webp/decode.h>

namespace XvSkia {
namespace {

constexpr uint64_t kMaxPixels = 16'000'000;

// One frame of the demuxer; numbers begin at 1 there.
struct FrameIterator : WebPIterator {
    // To libwebp number 0 means the last frame, so the index has to be shifted. A frame whose data
    // breaks off can still be found, but without complete set, and counts as missing here.
    FrameIterator(const WebPDemuxer* demuxer, int index)
        : found(WebPDemuxGetFrame(demuxer, index + 1, this) && complete) {}
    ~FrameIterator() { WebPDemuxReleaseIterator(this); }
    FrameIterator(const FrameIterator&) = delete;
    FrameIterator& operator=(const FrameIterator&) = delete;

    const bool found;
};

WebPDemuxer* demux(const std::vector<uint8_t>& file) {
    const WebPData data{file.data(), file.size()};
    // The plain WebPDemux() refuses a file that breaks off; this one still gives the frames before
    // the break.
    return WebPDemuxPartial(&data, nullptr);
}

}  // namespace

std::unique_ptr<AnimateCodec> SkWebpCodec::MakeFromStream(std::shared_ptr<SkAVIOStream> stream) {
    if (stream->getLength() > UINT32_MAX) return nullptr;  // more than the format can say
    std::unique_ptr<SkWebpCodec> codec(
        new SkWebpCodec(stream->readAt(0, size_t(stream->getLength()))));
    if (!codec->parse()) return nullptr;
    return codec;
}

// The order of the members matters: file_ is filled before demux() reads it, and outlives the
// demuxer.
SkWebpCodec::SkWebpCodec(std::vector<uint8_t> file)
    : file_(std::move(file)), demuxer_(demux(file_), WebPDemuxDelete) {}

bool SkWebpCodec::parse() {
    if (!demuxer_) return false;
    // In 32 bits a canvas of 65536 x 65536 would multiply to 0 and pass the limit.
    const uint64_t width = WebPDemuxGetI(demuxer_.get(), WEBP_FF_CANVAS_WIDTH);
    const uint64_t height = WebPDemuxGetI(demuxer_.get(), WEBP_FF_CANVAS_HEIGHT);
    if (width * height >= kMaxPixels) return false;

    const int count = int(WebPDemuxGetI(demuxer_.get(), WEBP_FF_FRAME_COUNT));
    for (int i = 0; i < count; ++i) {
        const FrameIterator frame(demuxer_.get(), i);
        if (!frame.found) break;
        // The first frame decides the channel order of the canvas, and onGetPixels() decodes all
        // later ones to the same.
        if (i == 0) {
            WebPBitstreamFeatures features;
            constexpr int kLossy = 1;
            if (WebPGetFeatures(frame.fragment.bytes, frame.fragment.size, &features) !=
                    VP8_STATUS_OK ||
                !setCanvas(int64_t(width), int64_t(height),
                           features.format == kLossy ? AV_PIX_FMT_RGBA : AV_PIX_FMT_BGRA)) {
                return false;
            }
        }
        addFrame({.rect = {frame.x_offset, frame.y_offset, frame.x_offset + frame.width,
                           frame.y_offset + frame.height},
                  .duration = frame.duration,
                  .disposal = frame.dispose_method == WEBP_MUX_DISPOSE_BACKGROUND
                                  ? DisposalMethod::restoreBackground
                                  : DisposalMethod::keep,
                  .seeThrough = frame.has_alpha && frame.blend_method == WEBP_MUX_BLEND});
    }
    return !getFrameInfo().empty();
}

Result SkWebpCodec::onGetPixels(AVFrame* canvas, int index) {
    const FrameIterator frame(demuxer_.get(), index);
    return blendPixels(canvas, getFrameInfo()[index], [&](uint8_t* pixels, int stride) {
        WebPDecoderConfig config;
        WebPInitDecoderConfig(&config);
        config.output.colorspace = getDstPixelFormat() == AV_PIX_FMT_RGBA ? MODE_RGBA : MODE_BGRA;
        config.output.is_external_memory = 1;
        // The last row counts without its padding: 10 x 3 pixels at a stride of 64 take 2 * 64 +
        // 40 = 168 bytes.
        config.output.u.RGBA = {pixels, stride,
                                size_t(stride) * (frame.height - 1) + size_t(4) * frame.width};
        const VP8StatusCode status = WebPDecode(frame.fragment.bytes, frame.fragment.size, &config);
        return status == VP8_STATUS_OK ? Result::success : Result::errorInInput;
    });
}

}  // namespace XvSkia
