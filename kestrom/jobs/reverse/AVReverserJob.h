#pragma once

#include <functional>
#include <string>
#include <vector>

#include "kestrom/core/EncSetting.h"
#include "kestrom/jobs/VideoHandlerCommon.h"
#include "kestrom/jobs/reverse/FrameStack.h"
#include "kestrom/media/encode/AVStreamEncoder.h"
#include "kestrom/media/encode/AVStreamMuxer.h"

namespace duzevuzuve {

// Writes the pictures of one range of a film in the opposite order. The range is walked backwards
// in segments from key frame to key frame. A segment is decoded forwards, once; its pictures are
// encoded in batches that each begin with a key frame, the newest picture first, and the batches
// are written the newest first:
//
//     read      1 2 3 4 5 6 7 8
//     encoded   3 2 1 6 5 4 8 7     in batches of three
//     written   8 7 6 5 4 3 2 1
//
// So no more than a batch of pictures waits, and a segment of packets: for each picture that is
// encoded, one of the next batch is decoded, which keeps both sides at work.
class AVReverserJob : public VideoHandlerCommon, private AVEncodedDataReceiver {
public:
    struct Callbacks {
        std::function<bool()> cancel;
        std::function<void(int64_t)> onProgress;  // how much more of the film is done, us
    };

    AVReverserJob(const JobInput& input, const VideoEncSetting& setting,
                  const std::string& outputPath, const Callbacks& callbacks);

    // On the caller's thread. Returns what went wrong, or an empty text.
    std::string run();

    const std::string& outputPath() const { return outputPath_; }
    // The input's time of the picture that the output begins with.
    int64_t newestPts() const { return newestPts_; }

private:
    // Pictures that refer to no others, in the order of the output.
    struct Batch {
        int64_t sourcePts = 0;   // of the newest picture
        int64_t encoderPts = 0;  // the same picture's time for the encoder
        std::vector<AVPacketPtr> packets;
    };

    bool reverse();
    bool reverseSegment(const AVTimeRange& range);
    bool readAhead();
    bool readFrame(std::shared_ptr<AVFrame>& frame);
    bool encodeBatch();
    bool encode(AVFrame* frame);
    bool writeSegment();
    void advance(int64_t position);
    bool fail(const std::string& reason);

    void onEncodedDataRecvCB(AVPacket* packet) override;
    bool onEncoderCallerExit() override { return callbacks_.cancel(); }

    const VideoEncSetting setting_;
    const std::string outputPath_;
    const Callbacks callbacks_;
    std::string error_;
    AVStreamMuxer muxer_;
    int64_t newestPts_ = AV_NOPTS_VALUE;
    int64_t position_ = 0;  // of the progress told so far

    // Of the segment.
    size_t batchSize_ = 0;
    bool readAll_ = false;
    FrameStack waiting_;  // the batch that is being encoded
    FrameStack next_;     // and the one after it
    std::unique_ptr<AVStreamEncoder> encoder_;
    int64_t encoderPts_ = 0;  // of the picture encoded last
    std::vector<Batch> batches_;
    size_t arriving_ = 0;  // the batch whose packets come out of the encoder
};

}  // namespace duzevuzuve
