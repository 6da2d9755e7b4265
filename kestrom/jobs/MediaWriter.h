#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/DataBuffer.h"
#include "kestrom/core/VideoOrientation.h"

struct MediaWriterSetting {
    std::string moviePath;  // ".mov" is QuickTime, ".m4a" sound only, anything else MP4
    std::string metaPath;
    bool hasAudio = true;
    bool hasVideo = true;
};

struct AudioStreamParameter {
    int32_t sampleRate = 0;
    int32_t channels = 0;
    int32_t initialPadding = 0;
    int32_t frameSize = 1024;  // samples
    int64_t bitRate = 0;
    std::vector<uint8_t> extradata;  // the AAC AudioSpecificConfig
};

struct VideoStreamParameter {
    int32_t width = 0;
    int32_t height = 0;
    VideoOrientation orientation = kOrientation0;
    std::vector<uint8_t> extradata;  // H.264, with or without start codes
};

// An encoded packet on its way into a recording. Times are microseconds.
struct AVPacketData {
    std::shared_ptr<DataBuffer> payload;
    bool audio = false;
    bool keyFrame = false;
    int64_t pts = 0;
    int64_t dts = 0;
    int64_t duration = 0;
    int64_t samplePos = 0;  // of sound: its place in samples, and how many it holds
    int32_t samples = 0;
};

// Writes a recording so that a crash costs at most its last second. Beside the movie it keeps a
// meta file that always describes what has reached the disk; recoveryMovFromMeta() completes an
// interrupted movie from it. One thread at a time.
class MediaWriter {
public:
    // Nothing is opened before the first packet.
    static std::shared_ptr<MediaWriter> createMovWriter(const MediaWriterSetting& setting);
    virtual ~MediaWriter() = default;

    // Packets are dropped until every stream of the setting has its parameters.
    void setAudioCodecPara(const AudioStreamParameter& parameters);
    void setVideoCodecPara(const VideoStreamParameter& parameters);
    // False when the recording can't go on, as on a full disk: what is there is kept, nothing more
    // is written, and the app should tell its user and close.
    virtual bool writePacket(const AVPacketData& packet) = 0;
    // Completes the movie; the meta file stays. False when the movie is incomplete or lacks
    // packets: what was recorded lies in the two files, for recoveryMovFromMeta().
    virtual bool close() = 0;
    int error() const { return error_; }  // the errno behind such a failure; else 0

    // Whether the movie is complete.
    static bool isValidMovFile(const std::string& moviePath);
    // True when the movie is complete now, with every chunk that reached it. A movie that was
    // complete is never changed, nor is one that wouldn't play afterwards, as when the meta file is
    // damaged or belongs to another recording.
    static bool recoveryMovFromMeta(const std::string& moviePath, const std::string& metaPath);

protected:
    explicit MediaWriter(const MediaWriterSetting& setting) : setting_(setting) {}

    bool isReady() const {
        return (audioSet_ || !setting_.hasAudio) && (videoSet_ || !setting_.hasVideo);
    }

    const MediaWriterSetting setting_;
    AudioStreamParameter audio_;
    VideoStreamParameter video_;
    bool annexB_ = false;  // video packets come with start codes
    int error_ = 0;

private:
    bool audioSet_ = false;
    bool videoSet_ = false;
};
