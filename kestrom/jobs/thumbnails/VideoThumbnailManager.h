#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "kestrom/core/CustomTaskThread.h"
#include "kestrom/jobs/thumbnails/ExtractCountLimiter.h"
#include "kestrom/jobs/thumbnails/ThumbReader.h"
#include "kestrom/media/demux/SourceType.h"

namespace duzevuzuve {

// Hands out the thumbnail readers of the process: one a file, shared by all who ask for it.
class VideoThumbnailManager {
public:
    static VideoThumbnailManager& getInstance();

    // Null for what has no pictures. Thumbnails are kept in cacheDir, or in the file cachePath when
    // it is given. Rate and size are those of whoever asks first; sides become multiples of 4.
    std::shared_ptr<ThumbReader> getThumbReader(const std::string& path,
                                                const std::string& cacheDir, int rate,
                                                KGL::Extent2D size, const std::string& cachePath);
    // How many films are worked at together.
    void setExtractMaxcount(int count);

private:
    // Locked while the file's reader is being made or ends: both work at the cache file. The reader
    // holds it, too.
    struct Place {
        std::mutex mutex;
        std::weak_ptr<ThumbReader> reader;
    };

    std::shared_ptr<Place> findPlace(const std::string& version);
    ThumbReader* createVideoReader(const std::string& path, const std::string& cacheDir, int rate,
                                   KGL::Extent2D size, const std::string& cachePath);
    ThumbReader* createStickerReader(const std::string& path, SourceType type,
                                     const std::string& cacheDir, int rate, KGL::Extent2D size,
                                     const std::string& cachePath);

    ExtractCountLimiter limiter_;
    CustomTaskThread imageThread_{true};

    std::mutex mutex_;                                      // held for a moment only
    std::map<std::string, std::shared_ptr<Place>> places_;  // by fileVersion()
};

// A caller's share in a reader. What it still waits for is cancelled with its end.
class VideoThumbClient {
public:
    VideoThumbClient(std::shared_ptr<ThumbReader> reader, std::shared_ptr<EventReporter> reporter)
        : reader_(std::move(reader)), reporter_(std::move(reporter)) {}
    ~VideoThumbClient() { cancelPendingRequest(); }
    VideoThumbClient(const VideoThumbClient&) = delete;
    VideoThumbClient& operator=(const VideoThumbClient&) = delete;

    int64_t requestThumb(int64_t time) { return reader_->requestThumb(time, reporter_); }
    int64_t requestThumbs(const std::vector<int64_t>& times) {
        return reader_->requestThumbs(times, reporter_);
    }
    std::shared_ptr<AVFrame> getThumb(int64_t time, int timeoutMs, AVPixelFormat format) {
        return reader_->getThumb(time, timeoutMs, format);
    }
    void cancelPendingRequest() { reader_->cancelPendingRequest(reporter_); }

private:
    const std::shared_ptr<ThumbReader> reader_;
    const std::shared_ptr<EventReporter> reporter_;
};

}  // namespace duzevuzuve
