#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "kestrom/core/CustomTaskThread.h"
#include "kestrom/jobs/thumbnails/ThumbReader.h"

namespace duzevuzuve {

// The one thumbnail of a still picture. It is made once, when it is first wanted, and has no cache.
class ImageThumbReader : public ThumbReader,
                         public CustomTask,
                         public std::enable_shared_from_this<ImageThumbReader> {
public:
    // The thread outlives the reader. Held by a shared pointer.
    ImageThumbReader(CustomTaskThread& thread, const std::string& path, KGL::Extent2D size)
        : ThumbReader(1, size), thread_(thread), path_(path) {}

    void cancelPendingRequest(const std::shared_ptr<EventReporter>& client) override;
    void runTask() override;

private:
    void submit(const ThumbRequest& request) override;
    std::shared_ptr<AVFrame> findThumb(int64_t time) override;
    std::shared_ptr<AVFrame> extract() const;

    CustomTaskThread& thread_;
    const std::string path_;

    std::mutex mutex_;
    ThumbRequests requests_;
    bool done_ = false;
    std::shared_ptr<AVFrame> thumb_;  // null when the picture can't be read
};

}  // namespace duzevuzuve
