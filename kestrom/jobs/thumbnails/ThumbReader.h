#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "kestrom/core/Extent2D.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/jobs/thumbnails/ThumbRequest.h"

namespace duzevuzuve {

// Gives small pictures of one file at any time, us. Several clients share it, on any thread; each
// is known by its reporter, which hears kThumbReady on whichever thread the thumbnail gets ready.
class ThumbReader {
public:
    ThumbReader(int rate, KGL::Extent2D size) : rate_(rate), size_(size) {}
    virtual ~ThumbReader() = default;

    // Returns the request's id. A list takes the place of all that the client still waits for.
    int64_t requestThumb(int64_t time, const std::shared_ptr<EventReporter>& client);
    virtual int64_t requestThumbs(const std::vector<int64_t>& times,
                                  const std::shared_ptr<EventReporter>& client);
    virtual void cancelPendingRequest(const std::shared_ptr<EventReporter>& client) = 0;

    // Null when it isn't ready in time; it then goes on being made. RGB24 and RGBA are for the
    // screen, any other format leaves the thumbnail as it is stored.
    std::shared_ptr<AVFrame> getThumb(int64_t time, int timeoutMs, AVPixelFormat format);

protected:
    virtual void submit(const ThumbRequest& request) = 0;
    virtual std::shared_ptr<AVFrame> findThumb(int64_t time) = 0;  // null when there is none yet

    const int rate_;  // of thumbnails for a second of film, at most
    const KGL::Extent2D size_;

private:
    std::shared_ptr<AVFrame> getThumbInternal(int64_t time, int timeoutMs);

    std::atomic<int64_t> nextId_ = 1;
};

}  // namespace duzevuzuve
