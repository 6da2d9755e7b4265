#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "kestrom/core/Export.h"

// What a file holds: a film, a sound, a still or an animated picture. Everything is zero or empty
// for a file that can't be read.
class KESTROM_API OrielMediaInfo {
public:
    // Probes the file. It may stay open, which getSpotTimeUs needs.
    static std::shared_ptr<OrielMediaInfo> init(const std::string& path, bool keepDemuxer);
    ~OrielMediaInfo();

    bool hasStream(bool audio) const;
    int64_t durationMs() const;

    // The picture as it is stored, the same with square pixels, and the degrees that bring either
    // upright: a film held upright is 1920 x 1080 here, turned by 90.
    int width() const;
    int height() const;
    int displayWidth() const;
    int displayHeight() const;
    int rotation() const;
    float frameRate() const;
    float gopSize() const;  // seconds between key frames
    int channels() const;
    int sampleRate() const;  // Hz

    std::string getCodecName(bool audio) const;
    int64_t getBitRate(bool audio) const;  // bit/s
    std::string getInfoString() const;

    // The key frame that a seek to a time reaches; of type 1 the next one, of type 2 the nearer
    // one. Microseconds.
    int64_t getSpotTimeUs(int64_t time, int type);
    // About how many bytes the range takes after a compression that doesn't show.
    int64_t getLosslessCompressedSize(int64_t startMs, int64_t endMs) const;

private:
    struct Media;
    explicit OrielMediaInfo(std::unique_ptr<Media> media);

    const std::unique_ptr<Media> media_;
};
