#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/AVStreamParameters.h"
#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/FFmpeg.h"
#include "platform/MediaFile.h"

// Which streams of a file are read: a set of bits.
enum DemuxMode : int32_t {
    kDemuxNone = 0,
    kDemuxAudio = 1,
    kDemuxVideo = 2,
    kDemuxBoth = 3,
};

// One of several recordings that lie behind each other in a file.
struct MediaPiece {
    platform::FilePart part;
    int64_t start = 0;        // in the whole film, us
    int64_t duration = 0;     // us
    bool refersBack = false;  // see CutBeginning.h
};

// Reads the packets of one media file: at most one audio and one video stream, with times in
// microseconds from the file's start. One thread at a time.
class AVDemuxer {
public:
    // For any file or address; opens nothing yet.
    static std::shared_ptr<AVDemuxer> createDemuxer(const std::string& path);
    // Whether the path is an address in the device's own media library.
    static bool isPodLibrayFile(const std::string& path);

    explicit AVDemuxer(const std::string& path);
    virtual ~AVDemuxer() = default;
    AVDemuxer(const AVDemuxer&) = delete;
    AVDemuxer& operator=(const AVDemuxer&) = delete;

    // Opens the file and selects its streams; 0 or a negative error. Probing reads further into
    // the file for facts that its header doesn't tell.
    virtual int prepare(DemuxMode mode, bool probe = false) = 0;
    // To the last key frame at or before the time.
    virtual int seekToUs(int64_t us) = 0;
    // Whether reading on leads to the picture at that time sooner than a seek.
    virtual bool isNear(int64_t /*us*/) const { return false; }
    // The next packet of one stream; false at its end, on an error, or when it isn't selected.
    virtual bool read(AVPacket* packet, bool audio) = 0;
    // After the end of a stream: the time at which the whole file breaks off, though its header
    // promises more, or -1. Reading goes on with a seek.
    virtual int64_t findBreak() { return -1; }
    // After this the file may be prepared again.
    virtual void close() = 0;

    virtual bool hasStream(bool audio) const = 0;
    // Leaves the record as it is when there is no such stream.
    virtual void getAVStreamParameters(AVStreamParameters& params, bool audio) const = 0;
    AVStreamParameters getAVStreamParameters(bool audio) const;

    void discardStream(bool audio);
    void reselectDemuxMode(DemuxMode mode);

    // The times of the key frames in a range; false when they can't be read, or once cancel() says
    // true. Gives up the audio stream for good.
    bool findKeyFrameTimes(const duzevuzuve::AVTimeRange& range, std::vector<int64_t>& out,
                           const std::function<bool()>& cancel = {});
    // The media's facts as "key:value;key:value".
    std::string getVideoInfo(bool detailed) const;

    int64_t duration() const { return duration_; }                     // us
    const std::vector<MediaPiece>& pieces() const { return pieces_; }  // none where it is just one
    DemuxMode mode() const { return mode_; }
    const std::string& sourcePath() const { return sourcePath_; }  // a plain path, without "file:"

    // Null while closed, and for files that FFmpeg doesn't read.
    AVFormatContext* formatContext() const { return context_; }
    // Whether FFmpeg has searched the file for what its header doesn't tell.
    bool isProbed() const { return probed_; }

protected:
    // Makes the streams follow mode_.
    virtual void changeDemuxMode() = 0;

    const std::string givenPath_;
    const std::string sourcePath_;
    DemuxMode mode_ = kDemuxBoth;
    int64_t duration_ = 0;
    std::vector<MediaPiece> pieces_;
    AVFormatContext* context_ = nullptr;
    bool probed_ = false;
};
