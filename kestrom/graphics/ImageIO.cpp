/*
 * Moves still pictures from files into frames and textures, and from the framebuffer or frames
 * into plain RGBA images. Files on disk go through the platform's reader first and through
 * FFmpeg's demuxer and decoder where that fails; bundled pictures use the platform's reader,
 * except the mask shapes, which need FFmpeg for their 16-bit values. What the platform reads is
 * taken as multiplied by alpha, and its frames and textures are marked so. The functions that make
 * textures use the calling thread's graphic, so one has to be attached there first.
 */
#include "kestrom/graphics/ImageIO.h"

#include <GLES3/gl3.h>
#include <libyuv.h>

#include <algorithm>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PathUtils.h"
#include "kestrom/core/SizeUtils.h"
#include "kestrom/graphics/KGLGraphic.h"
#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"
#include "kestrom/media/demux/SimpleVideoDemuxer.h"
#include "kestrom/media/demux/SourceType.h"
#include "platform/Bundle.h"

extern "C" {
#include <libswscale/swscale.h>
}

namespace duzevuzuve {
namespace {

// Decoded sides are rounded up to this multiple, captured ones down.
constexpr int kSideMultiple = 4;

// The position in this list is the filter's id, so entries can't be sorted, removed or merged.
// That is why "overlay_map" stands here twice, as 1 and as 13.
constexpr const char* kFilterImages[] = {
    "blackboard_1024",
    "overlay_map",
    "amaro_map",
    "brannan_process_brannan_blowout_contrast_luma_screen",
    "mosaics_baiyechuang",
    "dissolve_heart",
    "vignette_map",
    "early_bird_curves_overlay_map_blowout_earlybird_map",
    "map_1977",
    "edge_burn_hefe_soft_light",
    "hefe_map_hefe_gradient_map",
    "hefe_metal",
    "hudson_background",
    "overlay_map",
    "hudson_map",
    "lomo_map",
    "lookup_quillane",
    "kelvin_map",
    "nashville_map",
    "rise_map",
    "sierra_vignette",
    "sierra_map",
    "vignette_map_sutro_metal",
    "soft_light_sutro_edge_burn",
    "sutro_curves",
    "toaster_metal_toaster_soft_light",
    "toaster_curves_toaster_color_shift",
    "toaster_overlay_map_warm",
    "tonecurve256",
    "valencia_map",
    "valencia_gradient_map",
    "walden_map",
    "xpro_map",
    "dissolve_mosaics_pic",
    "dissolve_round_reverse",
};

// Divides first, then rounds up to a multiple of 4 and never goes below 4. A side of 1000 with
// sampleSize 3 gives 333 and then 336; a side of 5 with sampleSize 8 gives 0 and then 4. A
// sampleSize of 0 or less also ends at 4.
int reducedSide(int side, int sampleSize) {
    const int reduced = sampleSize > 0 ? side / sampleSize : 0;
    return std::max((reduced + kSideMultiple - 1) / kSideMultiple * kSideMultiple, kSideMultiple);
}

// With an area filter, so that thin lines stay and fine patterns give no moiré; libyuv has none for
// RGBA. swscale would take RGBA through YUV and back, so it gets the channels as the planes of a
// format that it leaves as it is.
bool scaleByArea(const platform::Image& image, AVFrame* frame) {
    // Four planes of full size, one per channel. Source and destination share the format, so the
    // scaler only changes the size.
    constexpr AVPixelFormat kPlanes = AV_PIX_FMT_YUVA444P;
    const std::unique_ptr<SwsContext, decltype(&sws_freeContext)> scaler(
        sws_getContext(image.width, image.height, kPlanes, frame->width, frame->height, kPlanes,
                       SWS_AREA | SWS_ACCURATE_RND, nullptr, nullptr, nullptr),
        sws_freeContext);
    const AVFramePtr from = newAVFrame(), to = newAVFrame();
    if (!scaler || avframe_get_video_buffer(from.get(), image.width, image.height, kPlanes) < 0 ||
        avframe_get_video_buffer(to.get(), frame->width, frame->height, kPlanes) < 0)
        return false;
    // The four planes are equally wide, so the first one's stride serves them all.
    const int fromRow = from->linesize[0], toRow = to->linesize[0];
    // Which colour lands in which plane doesn't matter, because MergeARGBPlane below takes the
    // planes in the same order and so puts each byte back in its place.
    libyuv::SplitARGBPlane(image.rgba.data(), image.width * 4, from->data[0], fromRow,
                           from->data[1], fromRow, from->data[2], fromRow, from->data[3], fromRow,
                           image.width, image.height);
    sws_scale(scaler.get(), from->data, from->linesize, 0, image.height, to->data, to->linesize);
    libyuv::MergeARGBPlane(to->data[0], toRow, to->data[1], toRow, to->data[2], toRow, to->data[3],
                           toRow, frame->data[0], frame->linesize[0], frame->width, frame->height);
    return true;
}

// Gives the frame a buffer of width x height and fills it, by a plain copy when the size already
// fits and by scaleByArea otherwise. On false the frame may already hold a buffer without a
// picture in it.
bool scaleToFrame(AVFrame* frame, const platform::Image& image, int width, int height) {
    if (avframe_get_video_buffer(frame, width, height, AV_PIX_FMT_RGBA) < 0) return false;
    if (width == image.width && height == image.height) {
        // Copies row by row, since the frame's rows may be padded while the image's are packed.
        // The function moves whole four-byte pixels, so the channel order stays as it is.
        libyuv::ARGBCopy(image.rgba.data(), width * 4, frame->data[0], frame->linesize[0], width,
                         height);
    } else if (!scaleByArea(image, frame)) {
        return false;
    }
    // The mark travels with the frame as metadata, for whoever later turns it into a texture or
    // blends it.
    av_dict_set(&frame->metadata, "premultiplied", "1", 0);
    return true;
}

// The final size comes from the sides in the file's header, not from those of the decoded image,
// so it doesn't depend on how the platform's reader rounds when it samples down.
bool decodeImageBySystem(AVFrame* frame, const std::string& path, int sampleSize) {
    const std::string file = removeFilePrefix(path);
    const auto info = platform::readImageInfo(file);
    const auto image = platform::readImage(file, sampleSize);
    return info && image &&
           scaleToFrame(frame, *image, reducedSide(info->width, sampleSize),
                        reducedSide(info->height, sampleSize));
}

// Keeps the first picture.
class ImageFrameRecv : public AVDecodedDataReceiver {
public:
    explicit ImageFrameRecv(AVFrame* frame) : frame_(frame) {}

    // The frame's own size serves as the flag, so the frame has to be blank before the first
    // picture comes. decodeFirstPicture sees to that.
    bool hasPicture() const { return frame_->width > 0 && frame_->height > 0; }
    void onDecodedDataRecvCB(AVFrame* frame) override {
        // Takes a reference to the decoder's buffers instead of copying pixels. Later pictures are
        // dropped, because av_frame_ref on a filled frame would leak what it held.
        if (!hasPicture()) av_frame_ref(frame_, frame);
    }

private:
    AVFrame* const frame_;
};

// Feeds packets to the decoder until one picture comes out, then stops reading. The result keeps
// the format and size that the decoder gives it, and it isn't marked "premultiplied".
bool decodeFirstPicture(AVFrame* frame, SimpleVideoDemuxer& demuxer) {
    // Also drops what an earlier attempt left in the frame, such as the buffer of a failed
    // scaling.
    av_frame_unref(frame);
    if (!demuxer.openDemuxer()) return false;
    AVStreamParameters stream;
    demuxer.getAVStreamParameters(stream);
    av_dict_set(&stream.options, "threads", "1", 0);  // several would hold the picture back
    FFmpegAVStreamDecoder decoder;
    if (!decoder.open(stream)) return false;

    ImageFrameRecv receiver(frame);
    const AVPacketPtr packet = newAVPacket();
    while (!receiver.hasPicture() && demuxer.read(packet.get())) {
        const int result = decoder.decodePushRecv(packet.get(), &receiver);
        // Each read fills the same packet, so its data has to be released before the next one.
        av_packet_unref(packet.get());
        // EAGAIN and EOF tell of the decoder's state and not of broken data, so reading goes on
        // after them.
        if (result < 0 && result != AVERROR(EAGAIN) && result != AVERROR_EOF) break;
    }
    // A decoder may hold its picture until it hears that the input has ended, which a file with a
    // single packet would otherwise never tell it.
    if (!receiver.hasPicture()) decoder.decodeEOF(&receiver);
    return receiver.hasPicture();
}

}  // namespace

// Asks the platform first and opens the file with the demuxer only when that gives nothing.
bool FoundImageExifInfo(const std::string& path, SourceVideoRawAttribute& attribute) {
    attribute = {};
    if (const auto info = platform::readImageInfo(translateFilePath(path))) {
        attribute.size = {uint32_t(info->width), uint32_t(info->height)};
        attribute.orientation = VideoOrientation(info->quarterTurns);
        attribute.mirrorX = info->mirrored;
    } else {
        av_log(nullptr, AV_LOG_ERROR,
               "FoundImageExifInfoByPlatform can not found image info : %s\n", path.c_str());
        SimpleVideoDemuxer demuxer(path);
        // The type is tested before the file is opened, so a path that counts as an AV source
        // fails here at once.
        if (isAVSourceType(parseFileType(path)) || !demuxer.openDemuxer(true)) return false;
        AVStreamParameters stream;
        demuxer.getAVStreamParameters(stream);
        attribute.size = {uint32_t(stream.codecpar->width), uint32_t(stream.codecpar->height)};
        // mirrorX keeps its default on this way.
        attribute.orientation = stream.rotation;
    }
    // Comes after both branches because the ratio depends on the orientation as well as on the
    // size.
    attribute.ratio = getSizeRatio(attribute.size, attribute.orientation);
    av_log(nullptr, AV_LOG_INFO, "%s orientation=%d, width=%d, height=%d\n", path.c_str(),
           attribute.orientation, attribute.size.width, attribute.size.height);
    return attribute.size.width > 0 && attribute.size.height > 0;
}

// The second way runs only if the first fails, and it ignores sampleSize: a large picture then
// arrives in full size.
bool decodeImage(AVFrame* frame, const std::string& path, int sampleSize) {
    return decodeImageBySystem(frame, path, sampleSize) || decodeImageByFFmpeg(frame, path);
}

bool decodeImageByFFmpeg(AVFrame* frame, const std::string& path) {
    SimpleVideoDemuxer demuxer(path);
    return decodeFirstPicture(frame, demuxer);
}

// Same as above for a file already in memory; the demuxer takes over the caller's share of the
// buffer.
bool decodeImageByFFmpeg(AVFrame* frame, std::shared_ptr<DataBuffer> file) {
    SimpleVideoDemuxer demuxer(std::move(file));
    return decodeFirstPicture(frame, demuxer);
}

KGL::Extent2D getResImageSize(const std::string& name) {
    const auto info = platform::readImageInfo(platform::Bundle::main().findImage(name));
    return info ? KGL::Extent2D{uint32_t(info->width), uint32_t(info->height)} : KGL::Extent2D{};
}

// Asks for the image's own size, so the picture is copied unscaled and its sides aren't rounded to
// multiples of 4.
bool loadResImage(AVFrame* frame, const std::string& name) {
    const auto image = platform::readImage(platform::Bundle::main().findImage(name));
    return image && scaleToFrame(frame, *image, image->width, image->height);
}

std::shared_ptr<KGLTexture> loadResImageToTexture(const std::string& name, bool flip) {
    auto image = platform::readImage(platform::Bundle::engine().findImage(name));
    if (!image) return nullptr;
    if (flip) {
        const size_t row = size_t(image->width) * 4;
        // Swaps rows in place from the outside in. Of five rows, 0 and 4 change places, then 1 and
        // 3, and row 2 stays.
        for (int top = 0, bottom = image->height - 1; top < bottom; ++top, --bottom) {
            std::swap_ranges(&image->rgba[row * top], &image->rgba[row * top] + row,
                             &image->rgba[row * bottom]);
        }
    }
    auto texture = KGLGraphic::getThreadLocalGraphic()->createTextTexture(
        image->rgba.data(), image->width, image->height);
    // createTextTexture leaves this mark to its caller.
    texture->premultiplied = true;
    return texture;
}

std::string getFilterNameFromFilterImageId(int id) {
    return id >= 0 && id < int(std::size(kFilterImages)) ? kFilterImages[id] : "";
}

std::shared_ptr<KGLTexture> loadFilterImageToTexture(int id, bool flip) {
    return loadResImageToTexture(getFilterNameFromFilterImageId(id), flip);
}

std::shared_ptr<KGLTexture> loadMaskSDFToTexture(MaskShape shape) {
    const char* name = shape == MaskShape::heart  ? "heart_sdf16"
                       : shape == MaskShape::star ? "star_sdf16"
                                                  : "";
    // Read through FFmpeg because platform::Image has eight bits per channel, too few for 16-bit
    // distances.
    const AVFramePtr stored = newAVFrame();
    if (!decodeImageByFFmpeg(stored.get(), platform::Bundle::engine().findImage(name))) {
        return nullptr;
    }
    const AVFramePtr grey(ChangeVideoFormat(stored.get(), AV_PIX_FMT_GRAY16LE));
    if (!grey) return nullptr;
    // GL ES can't filter integer textures linearly; with any filter but Nearest the texture would
    // be incomplete.
    auto texture = KGLGraphic::getThreadLocalGraphic()->createTexture(
        {uint32_t(grey->width), uint32_t(grey->height)}, KGL::Format::R16UInt,
        KGL::SamplerFilter::Nearest);
    // The stride is given in pixels of two bytes and covers the padding: 512 bytes make 256
    // pixels, even if the picture is only 250 wide.
    texture->updateTexture(grey->data[0], grey->linesize[0] * grey->height, grey->linesize[0] / 2);
    return texture;
}

std::optional<platform::Image> captureFrameToUIImage(int x, int y, int width, int height) {
    if (width < 1 || height < 1) {
        GLint viewport[4] = {};
        KGL_CHECK(glGetIntegerv(GL_VIEWPORT, viewport));
        width = viewport[2];
        height = viewport[3];
    }
    // A side of 1082 becomes 1080, and one below 4 becomes 0, which ends in an empty result.
    width -= width % kSideMultiple;
    height -= height % kSideMultiple;
    if (width < 1 || height < 1) return {};

    const size_t row = size_t(width) * 4;
    std::vector<uint8_t> bottomUp(row * height);
    KGL_CHECK(glReadPixels(x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, bottomUp.data()));
    platform::Image image{width, height, std::vector<uint8_t>(bottomUp.size())};
    // GL delivers the bottom row first and the image wants the top row first, so the rows are
    // copied in reverse order.
    for (int i = 0; i < height; ++i) {
        std::copy_n(&bottomUp[row * (height - 1 - i)], row, &image.rgba[row * i]);
    }
    return image;
}

// The result owns its pixels in packed rows, so the frame may be released afterwards. Formats
// other than the two handled here give an empty result.
std::optional<platform::Image> wrapFrameToUIImage(const AVFrame* frame) {
    if (!frame || frame->width <= 0 || frame->height <= 0) return {};
    platform::Image image{frame->width, frame->height, {}};
    image.rgba.resize(size_t(frame->width) * frame->height * 4);
    const int row = frame->width * 4;
    if (frame->format == AV_PIX_FMT_RGBA) {
        libyuv::ARGBCopy(frame->data[0], frame->linesize[0], image.rgba.data(), row, frame->width,
                         frame->height);
    } else if (frame->format == AV_PIX_FMT_RGB24) {
        // The library names formats by their order in a register: "ARGB" of "RGB24" keeps ours.
        libyuv::RGB24ToARGB(frame->data[0], frame->linesize[0], image.rgba.data(), row,
                            frame->width, frame->height);
    } else {
        return {};
    }
    return image;
}

}  // namespace duzevuzuve
