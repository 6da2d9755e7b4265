#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/app/UxEventReporterCallback.h"
#include "kestrom/app/UxVec.h"
#include "platform/ImageFile.h"

namespace duzevuzuve {
class VideoThumbClient;
}

class UxVideoThumbReader;

// Hears of thumbnails on the main queue.
struct UxVideoThumbCallback {
    virtual ~UxVideoThumbCallback() = default;
    // getThumb() has it at once, and null for a photo that can't be decoded.
    virtual void onThumbReady(const std::shared_ptr<UxVideoThumbReader>& reader, int64_t request,
                              int64_t time) {}
    virtual void onThumbError(const std::shared_ptr<UxVideoThumbReader>& reader,
                              const std::string& message) {}
};

// Small pictures of a film, a photo or an animated picture, for the strip under a timeline. Times
// are microseconds of the file.
class KESTROM_API UxVideoThumbReader : public UxEventReporterCallback,
                                       public std::enable_shared_from_this<UxVideoThumbReader> {
public:
    // Thumbnails are kept in the folder for the next time, or in the file `cachePath` when it is
    // given. There are at most refFps of them for a second of film. Readers of one file share what
    // they have, in the size and number that the first one asked for. A file without pictures gives
    // a reader without thumbnails.
    static std::shared_ptr<UxVideoThumbReader> create(const std::string& path,
                                                      const std::string& cacheDir, int refFps,
                                                      const UxVec2& refSize,
                                                      const std::string& cachePath = "");
    ~UxVideoThumbReader() override;

    // How many files are worked at together: 3 when nothing else is said.
    static void setMaxConcurrentCount(int count);

    std::weak_ptr<UxVideoThumbCallback> thumbCallback;

    // Null when it isn't ready in time.
    std::shared_ptr<platform::Image> getThumb(int64_t time, int timeoutMs);

    // Both return the request's id, 0 when there is nothing to come. A list takes the place of all
    // that this reader still waits for.
    int64_t requestThumb(int64_t time);
    int64_t requestThumbs(const std::vector<int64_t>& times);
    void cancelPengingReqs();  // the delegate hears nothing more of earlier requests

    void onUxEvent(const std::string& event, const std::string& value) override;
    void onUxTwoArgEvent(int type, int64_t request, int64_t time) override;

private:
    UxVideoThumbReader() = default;
    int64_t remember(int64_t request);

    std::unique_ptr<duzevuzuve::VideoThumbClient> client_;  // null for a file without pictures
    std::atomic<int64_t> lastReqId_ = 0;                    // the highest so far
    std::atomic<int64_t> discardReqId_ = 0;                 // up to here nothing is told any more
};
