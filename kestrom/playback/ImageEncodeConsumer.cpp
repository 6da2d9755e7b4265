/*
 * Reads the drawn picture back as RGBA at the export's size, writes it as a JPEG and settles the
 * shared outcome as complete or failed. It returns false on each path, as one call is the whole
 * export.
 */
#include "kestrom/playback/ImageEncodeConsumer.h"

#include <cerrno>

#include "kestrom/core/PathUtils.h"
#include "kestrom/graphics/Yuv420PMediaConverter.h"
#include "platform/ImageFile.h"

namespace duzevuzuve {

bool ImageEncodeConsumer::encodeGpuTexture(const CustomThread& device, Graphic& graphic,
                                           const PlayPoint& point, bool eof) {
    const VideoEncSetting& video = setting_->vsetting;
    const AVFramePtr frame = graphic.getyuv420Converter(video.width, video.height)
                                 ->getRGBAFrame(graphic.getCurrentTarget());
    if (!frame) {
        outcome_->fail({"readPixelFailed", "the picture couldn't be drawn"});
        return false;
    }
    const platform::ImageView picture(frame->data[0], frame->width, frame->height,
                                      frame->linesize[0]);
    // Cleared so that an error left by an earlier call isn't given as the reason. If it is still
    // zero after a failure, the general message is used.
    errno = 0;
    if (platform::writeJpeg(translateFilePath(setting_->path), picture))
        outcome_->complete();
    else
        outcome_->fail({"writeToFileFailed",
                        setting_->path + ": " +
                            (errno ? describeError(errno) : "the picture can't be written")});
    return false;
}

}  // namespace duzevuzuve
