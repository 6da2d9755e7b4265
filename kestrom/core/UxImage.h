#pragma once

#include <cstdint>
#include <memory>

#include "kestrom/core/FFmpeg.h"
#include "platform/PixelBuffer.h"

namespace Oriel {

enum class ImageType : int32_t { kBitmap = 1, kAnimSticker = 2 };

// What is known of one decoded picture, wherever its pixels are. Written by the thread that made
// it before it is shared, only read afterwards.
class UxImage {
public:
    virtual ~UxImage() = default;

    // Null for a hardware picture, unless the caller can take its platform buffer (plane 3).
    virtual uint8_t* getPlaneData(int plane, bool allowHardware = false) const = 0;
    virtual int getPlaneStride(int plane) const = 0;      // in pixels
    virtual int getPlaneStrideByte(int plane) const = 0;  // negative in bottom-up pictures

    bool hardwardImage() const;
    bool isHighDynamicRange() const;
    int getPlaneCount() const;
    int getPlaneWidth(int plane) const;
    int getPlaneHeight(int plane) const;
    int getPlaneBpp(int plane) const;  // bytes a pixel
    int getPlaneCompCount(int plane) const;

    void updateImageInfo(const AVFrame* frame);

    int width = 0;
    int height = 0;
    int pixelFormat = AV_PIX_FMT_NONE;
    int colorSpace = AVCOL_SPC_BT709;
    int colorRange = AVCOL_RANGE_MPEG;
    int colorPrimaries = AVCOL_PRI_BT709;
    int colorTransfer = AVCOL_TRC_BT709;
    ImageType type = ImageType::kBitmap;
    int64_t pts = 0;        // orders the pictures of a queue
    int64_t rawPts = 0;     // in the file's own time
    double signalPeak = 0;  // brightest luminance in units of 100 cd/m2, for tone mapping

private:
    const AVPixFmtDescriptor* descriptor() const;  // null for hardware pictures
    bool isFullSizePlane(int plane) const;         // luma or alpha
};

// A picture in an FFmpeg frame, which it owns.
class UxAVFrameImage : public UxImage {
public:
    explicit UxAVFrameImage(AVFrame* frame, ImageType type = ImageType::kBitmap);

    uint8_t* getPlaneData(int plane, bool allowHardware = false) const override;
    int getPlaneStride(int plane) const override;
    int getPlaneStrideByte(int plane) const override;

    int64_t getByteCount() const;  // of the pixels; 0 for hardware pictures
    bool isPremultiplied() const;
    // The platform's buffer of a hardware picture; null for others.
    std::shared_ptr<platform::PixelBuffer> getPixelBuffer() const;

    const std::shared_ptr<AVFrame>& getAVFrame() const { return frame_; }
    void setAVFrame(AVFrame* frame);  // takes ownership
    void nv12ToYuv420p();             // other formats stay as they are

private:
    std::shared_ptr<AVFrame> frame_;
};

// One frame of an animated sticker.
class UxAnimStickerImage : public UxAVFrameImage {
public:
    UxAnimStickerImage(AVFrame* frame, int frameIndex)
        : UxAVFrameImage(frame, ImageType::kAnimSticker), frameIndex(frameIndex) {}

    int frameIndex;
};

// What frame queues and render targets carry.
class UxImageHolder {
public:
    UxImageHolder() = default;
    explicit UxImageHolder(std::shared_ptr<UxAVFrameImage> image) : image(std::move(image)) {}

    std::shared_ptr<UxAVFrameImage> getBitmapImage() const { return image; }
    std::shared_ptr<UxAnimStickerImage> getStickerImage() const;  // null for other pictures
    int getStickerIndex() const;                                  // of a sticker image only
    int64_t getPts() const { return image->pts; }
    int64_t getRawPts() const { return image->rawPts; }

    std::shared_ptr<UxAVFrameImage> image;
};

}  // namespace Oriel
