#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "kestrom/jobs/thumbnails/VideoFragRGBThumbReader.h"
#include "kestrom/jobs/thumbnails/VideoFragThumbData.h"
#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"

namespace duzevuzuve {

// A stored fragment: decodes as few of its thumbnails as it must, and keeps them.
class VideoCachedFragRGBThumbReader : public VideoFragRGBThumbReader,
                                      private AVDecodedDataReceiver {
public:
    explicit VideoCachedFragRGBThumbReader(std::shared_ptr<const VideoFragThumbData> data);

    std::shared_ptr<AVFrame> getThumb(int64_t time) override;  // null when it is damaged

private:
    void decodeGroup(size_t index);
    void onDecodedDataRecvCB(AVFrame* frame) override;
    size_t findPacket(int64_t time) const;  // the last one at or before the time, or the first

    const std::shared_ptr<const VideoFragThumbData> data_;  // with at least one packet

    std::mutex mutex_;
    std::vector<std::shared_ptr<AVFrame>> frames_;  // one a packet, null until it is decoded
    std::unique_ptr<FFmpegAVStreamDecoder> decoder_;
};

}  // namespace duzevuzuve
