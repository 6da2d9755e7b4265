#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "kestrom/jobs/thumbnails/ThumbRequest.h"
#include "kestrom/jobs/thumbnails/VideoFragRGBThumbReader.h"
#include "kestrom/jobs/thumbnails/VideoFragThumbData.h"
#include "kestrom/media/encode/AVStreamEncoder.h"

namespace duzevuzuve {

// A fragment whose thumbnails are being made: gives each as soon as it is there, and encodes them
// for the cache on the way.
class VideoExtractFragRGBThumbReader : public VideoFragRGBThumbReader,
                                       private AVEncodedDataReceiver {
public:
    using VideoFragRGBThumbReader::VideoFragRGBThumbReader;

    // Has the request wait; false when it can be answered at once.
    bool requestThumb(const ThumbRequest& request);
    void clearThumbReq(const std::shared_ptr<EventReporter>& client);
    bool hasThumbReq() const;
    std::shared_ptr<AVFrame> getThumb(int64_t time) override;

    // The extractor's thread: takes thumbnails in the order of their times, `rate` for a second;
    // false when they can't be encoded.
    bool storeThumb(const AVFrame& thumb, int rate);
    // After the last one. Returns those who still wait.
    ThumbRequests finish();
    std::shared_ptr<const VideoFragThumbData> data() const { return data_; }  // null without any

private:
    bool isReady(int64_t time) const;  // whether nothing to come can give a better thumbnail
    bool openEncoder(const AVFrame& first, int rate);
    void onEncodedDataRecvCB(AVPacket* packet) override;

    mutable std::mutex mutex_;
    std::vector<std::shared_ptr<AVFrame>> frames_;
    ThumbRequests requests_;
    bool done_ = false;

    // The extractor's thread only.
    std::shared_ptr<VideoFragThumbData> data_;
    std::unique_ptr<AVStreamEncoder> encoder_;
};

}  // namespace duzevuzuve
