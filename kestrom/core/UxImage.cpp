/*
 * Describes a decoded picture and gives access to its planes. The base class answers format and
 * plane questions from fields that updateImageInfo() copies out of a frame, so those fields must
 * match the frame held. The frame-owning class keeps that in step by sending each new frame
 * through setAVFrame(), its constructor and the NV12 conversion included. Hardware pictures have
 * no planes to read here: their descriptor is null and their plane count 0.
 */
#include "kestrom/core/UxImage.h"

#include <libyuv.h>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PixelBufferFrame.h"

// What the tone-mapping filter takes as the brightest luminance; not in FFmpeg's public headers.
extern "C" double ff_determine_signal_peak(AVFrame* frame);

namespace Oriel {

// Bottom-up pictures have their first row last in memory; whoever uploads a plane wants it first.
static AVFrame* upright(AVFrame* frame) {
    // FFmpeg marks bottom-up rows by a negative linesize. Null and top-down frames pass through
    // untouched.
    if (!frame || frame->linesize[0] >= 0) return frame;
    AVFramePtr copy = newAVFrame();
    if (avframe_get_video_buffer(copy.get(), frame->width, frame->height, frame->format) >= 0) {
        av_frame_copy(copy.get(), frame);
        av_frame_copy_props(copy.get(), frame);
    }
    // The input is used up in this case, so callers must go on with the returned pointer only.
    av_frame_free(&frame);
    return copy.release();
}

bool UxImage::hardwardImage() const {
    return pixelFormat == AV_PIX_FMT_VIDEOTOOLBOX || pixelFormat == AV_PIX_FMT_MEDIACODEC;
}

bool UxImage::isHighDynamicRange() const {
    return colorTransfer == AVCOL_TRC_ARIB_STD_B67 || colorTransfer == AVCOL_TRC_SMPTE2084;
}

int UxImage::getPlaneCount() const {
    // A count of 0 lets loops over the planes, such as the one in getByteCount(), skip hardware
    // and undefined pictures.
    if (hardwardImage() || pixelFormat < 0) return 0;
    return av_pix_fmt_count_planes(static_cast<AVPixelFormat>(pixelFormat));
}

const AVPixFmtDescriptor* UxImage::descriptor() const {
    return hardwardImage() ? nullptr : av_pix_fmt_desc_get(static_cast<AVPixelFormat>(pixelFormat));
}

bool UxImage::isFullSizePlane(int plane) const {
    const AVPixFmtDescriptor* desc = descriptor();
    // Answering true without a descriptor keeps getPlaneWidth() and getPlaneHeight() from
    // dereferencing null: they ask for the chroma shifts only after a false here.
    if (!desc || plane == desc->comp[0].plane) return true;
    // FFmpeg lists alpha as the last component. In YUVA420P that is plane 3, which is as large as
    // luma while planes 1 and 2 are halved.
    return (desc->flags & AV_PIX_FMT_FLAG_ALPHA) &&
           plane == desc->comp[desc->nb_components - 1].plane;
}

int UxImage::getPlaneWidth(int plane) const {
    // Rounds up, so that an odd last column keeps its chroma: a width of 1919 with a shift of 1
    // gives 960, not 959.
    return isFullSizePlane(plane) ? width : AV_CEIL_RSHIFT(width, descriptor()->log2_chroma_w);
}

int UxImage::getPlaneHeight(int plane) const {
    return isFullSizePlane(plane) ? height : AV_CEIL_RSHIFT(height, descriptor()->log2_chroma_h);
}

int UxImage::getPlaneBpp(int plane) const {
    const AVPixFmtDescriptor* desc = descriptor();
    int bytes = 0;
    // Sums the components that share the plane, each rounded up to whole bytes. NV12 gives 1 for
    // luma and 1 + 1 = 2 for the interleaved chroma; 10-bit P010 gives (10 + 7) / 8 = 2 and then
    // 4.
    for (int i = 0; desc && i < desc->nb_components; i++)
        if (desc->comp[i].plane == plane) bytes += (desc->comp[i].depth + 7) / 8;
    return bytes;
}

int UxImage::getPlaneCompCount(int plane) const {
    const AVPixFmtDescriptor* desc = descriptor();
    int count = 0;
    for (int i = 0; desc && i < desc->nb_components; i++) count += desc->comp[i].plane == plane;
    return count;
}

// The size, stride and format questions are answered from these copies, so this has to run again
// whenever another frame takes the old one's place.
void UxImage::updateImageInfo(const AVFrame* frame) {
    width = frame->width;
    height = frame->height;
    pixelFormat = frame->format;
    colorSpace = frame->colorspace;
    colorRange = frame->color_range;
    colorPrimaries = frame->color_primaries;
    colorTransfer = frame->color_trc;
    pts = frame->pts;
    rawPts = avframe_get_raw_pts(frame);
    signalPeak = ff_determine_signal_peak(const_cast<AVFrame*>(frame));
}

UxAVFrameImage::UxAVFrameImage(AVFrame* frame, ImageType type) {
    this->type = type;
    setAVFrame(frame);
}

void UxAVFrameImage::setAVFrame(AVFrame* frame) {
    // May free the frame passed in and return another, so the pointer is replaced before anything
    // else uses it.
    frame = upright(frame);
    frame_ = {frame, AVFrameDeleter()};
    if (frame) updateImageInfo(frame);
}

uint8_t* UxAVFrameImage::getPlaneData(int plane, bool allowHardware) const {
    return frame_ && (allowHardware || !hardwardImage()) ? frame_->data[plane] : nullptr;
}

int UxAVFrameImage::getPlaneStride(int plane) const {
    if (hardwardImage()) return width;
    const int bpp = getPlaneBpp(plane);
    // The chroma plane of NV12 has 2 bytes a pixel, so a stride of 1984 bytes is 992 pixels. A
    // plane without components has 0 bytes a pixel and must not reach the division.
    return bpp ? getPlaneStrideByte(plane) / bpp : 0;
}

int UxAVFrameImage::getPlaneStrideByte(int plane) const {
    if (hardwardImage()) return width;
    return frame_ ? frame_->linesize[plane] : 0;
}

// Counts visible pixels without row padding. NV12 at 1920x1080 gives 2073600 + 2 * 960 * 540 =
// 3110400. The cast comes first so that the products are computed in 64 bits.
int64_t UxAVFrameImage::getByteCount() const {
    int64_t count = 0;
    for (int i = 0; i < getPlaneCount(); i++)
        count += int64_t(getPlaneBpp(i)) * getPlaneWidth(i) * getPlaneHeight(i);
    return count;
}

bool UxAVFrameImage::isPremultiplied() const {
    // The presence of the metadata entry decides, whatever its value.
    return frame_ && (frame_->format == AV_PIX_FMT_RGBA || frame_->format == AV_PIX_FMT_BGRA) &&
           av_dict_get(frame_->metadata, "premultiplied", nullptr, 0);
}

std::shared_ptr<platform::PixelBuffer> UxAVFrameImage::getPixelBuffer() const {
    return frame_ ? avframe_get_pixel_buffer(frame_.get()) : nullptr;
}

void UxAVFrameImage::nv12ToYuv420p() {
    // Both layouts have one plane of interleaved chroma. They differ in whether U or V comes
    // first, which is why the converter is chosen by format below.
    if (!frame_ || (pixelFormat != AV_PIX_FMT_NV12 && pixelFormat != AV_PIX_FMT_NV21)) return;
    AVFramePtr planar = newAVFrame();
    if (!planar || avframe_get_video_buffer(planar.get(), width, height, AV_PIX_FMT_YUV420P) < 0)
        return;
    // The new frame starts without colour and time. They have to be filled in before setAVFrame(),
    // which reads the picture's description from it.
    planar->colorspace = frame_->colorspace;
    planar->color_range = frame_->color_range;
    planar->color_primaries = frame_->color_primaries;
    planar->color_trc = frame_->color_trc;
    planar->pts = frame_->pts;
    avframe_set_raw_pts(planar.get(), avframe_get_raw_pts(frame_.get()));

    const auto convert = pixelFormat == AV_PIX_FMT_NV12 ? libyuv::NV12ToI420 : libyuv::NV21ToI420;
    convert(frame_->data[0], frame_->linesize[0], frame_->data[1], frame_->linesize[1],
            planar->data[0], planar->linesize[0], planar->data[1], planar->linesize[1],
            planar->data[2], planar->linesize[2], width, height);
    // Frees the old frame, so it must follow the conversion that reads from it. It also moves
    // pixelFormat to planar, which makes a second call do nothing.
    setAVFrame(planar.release());
}

std::shared_ptr<UxAnimStickerImage> UxImageHolder::getStickerImage() const {
    return std::dynamic_pointer_cast<UxAnimStickerImage>(image);
}

int UxImageHolder::getStickerIndex() const {
    return getStickerImage()->frameIndex;
}

}  // namespace Oriel
