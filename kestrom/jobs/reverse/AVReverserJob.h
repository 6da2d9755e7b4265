#pragma once

#include <atomic>
#include <cmath>
#include <functional>
#include <string>
#include <vector>

#include "kestrom/core/EncSetting.h"
#include "kestrom/jobs/VideoHandlerCommon.h"
#include "kestrom/jobs/reverse/FrameStack.h"
#include "kestrom/jobs/reverse/ReversalPlan.h"
#include "kestrom/media/encode/AVStreamEncoder.h"
#include "kestrom/media/encode/AVStreamMuxer.h"

namespace duzevuzuve {

// Writes the pictures of one range of a film in the opposite order. Each stands as long as before:
//
//     | A | B      | C   |  ->  | C   | B      | A |
//
// The plan cuts the range into pieces. The pictures of a piece are encoded the newest first, in
// batches that each begin with a key frame, and the batches of a segment are written the newest
// first:
//
//     read      1 2 3 4 5 6 7 8
//     encoded   3 2 1 6 5 4 8 7     in batches of three, each of one piece
//     written   8 7 6 5 4 3 2 1
//
// So no more than a piece of pictures waits, and a segment of packets: for each picture that is
// encoded, one of the next piece is decoded, which keeps both sides at work.
class AVReverserJob : public VideoHandlerCommon, private AVEncodedDataReceiver {
public:
    // What the parts of a film that are reversed side by side have in common.
    struct Shared {
        VideoEncSetting setting;
        std::atomic<int64_t>& room;  // see FrameStack
        std::function<bool()> cancel;
        std::function<void(int64_t)> onProgress;  // how much more of the film is done, us
    };

    // `range` is the part of the input's trim that is reversed.
    AVReverserJob(const JobInput& input, const AVTimeRange& range, const std::string& outputPath,
                  const Shared& shared);

    // On the caller's thread. Returns what went wrong, or an empty text.
    std::string run();

    // Without any, nothing is written.
    bool hasPictures() const { return newestEnd_ != AV_NOPTS_VALUE; }
    const std::string& outputPath() const { return outputPath_; }
    // When the picture ends in the input that the output begins with.
    int64_t newestEnd() const { return newestEnd_; }

private:
    // Pictures that refer to no others, in the order of the output.
    struct Batch {
        bool beginsSegment = false;
        int64_t sourceEnd = AV_NOPTS_VALUE;  // of the newest picture, once there is one
        int64_t encoderPts = INT64_MAX;      // when the same picture begins for the encoder
        int64_t lastLength = 0;              // from the range's start to the oldest one's end
        std::vector<AVPacketPtr> packets;
    };

    bool reverse();
    bool beginReading(size_t piece);
    bool followsOn(size_t piece) const;
    int64_t frameDuration() const { return std::lround(AV_TIME_BASE / fps_); }
    bool readAhead();
    bool readFrame(std::shared_ptr<AVFrame>& frame);
    int64_t placeOf(const AVFrame& frame) const;
    int64_t findLength(const AVFrame& frame) const;
    bool encodePiece(const ReversalPiece& piece);
    bool encode(AVFrame* frame);
    void keepLastLength();
    bool writeSegment();
    bool fail(const std::string& reason);

    void onEncodedDataRecvCB(AVPacket* packet) override;
    bool onEncoderCallerExit() override { return shared_.cancel(); }

    const AVTimeRange range_;
    const std::string outputPath_;
    const Shared shared_;
    std::string error_;
    AVStreamMuxer muxer_;
    int64_t newestEnd_ = AV_NOPTS_VALUE;
    float fps_ = 0;
    bool thins_ = false;  // the film has more pictures than the output

    std::vector<ReversalPiece> pieces_;
    FrameStack waiting_;                  // the piece that is being encoded
    FrameStack next_;                     // the one after it, which is being read
    size_t reading_ = 0;                  // which one that is
    bool readAll_ = false;                // all of it
    std::shared_ptr<AVFrame> picture_;    // read, but not yet put anywhere
    std::shared_ptr<AVFrame> following_;  // the one after it

    std::unique_ptr<AVStreamEncoder> encoder_;
    int64_t encoderPts_ = 0;  // of the picture encoded last
    std::vector<Batch> batches_;
    size_t arriving_ = 0;  // the batch whose packets come out of the encoder
};

}  // namespace duzevuzuve
