#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>

#include "platform/Export.h"

struct AVFormatContext;
struct AVPacket;
struct AVStream;

namespace platform {

// The device's own way to its media: files, and the items of the media library, whose addresses
// nothing else can resolve. Reads the first audio and the first video track, each at its own pace.
class PLATFORM_API AssetReader {
public:
    // Says which file stands behind an address in the library. A protected item gives its sound
    // only decoded.
    static void addLibraryItem(const std::string& address, const std::string& file,
                               bool isProtected = false);

    explicit AssetReader(const std::string& address);
    ~AssetReader();

    bool hasTrack(bool audio) const;
    AVStream* track(bool audio) const;  // null when there is none
    AVFormatContext* asset(bool audio) const;
    int64_t duration() const;  // us

    // Sound as interleaved signed 16-bit samples instead of what is stored.
    void decodeAudio();

    // From the last sync sample at or before the time. Needed before the first sample.
    void startReading(int64_t us);
    // The next sample of a track, with times in microseconds; false at its end or on an error.
    bool copyNextSample(bool audio, AVPacket* sample);
    const std::string& error() const { return error_; }  // empty while nothing failed

private:
    class Track;

    std::array<std::unique_ptr<Track>, 2> tracks_;  // video, audio
    bool protected_ = false;
    bool decoding_ = false;
    std::string error_;
};

}  // namespace platform
