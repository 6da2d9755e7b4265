#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/jobs/JobDesc.h"
#include "kestrom/media/decode/AVStreamDecoder.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "kestrom/media/filter/AVStreamFilter.h"

namespace duzevuzuve {

struct AVReadingOptions {
    bool useHwDecoder = false;      // where the device has one for the stream
    bool convertFps = false;        // at most the wanted frame rate, and never above 60
    bool hwDecoderFlag = false;     // the device's frames keep their pixel buffers
    bool applyRotation = false;     // turn pictures upright
    bool rebaseTimestamps = false;  // the trim's start becomes 0
    bool useFilter = false;         // convert to the wanted format; else frames come as decoded
    std::string filter;             // then what frames pass first
    // A last picture that stands for a while comes once more at its end: encoders hear only when a
    // picture begins. One that stands since before the range comes at the range's beginning.
    bool repeatLast = false;
    // That one comes even if the range is short, or lies behind the film's last picture.
    bool neverEmpty = false;
};

// Decodes one stream of a job's input, cut to its trim range, sound to the sample: prepareReader(),
// then read() until no frame comes. Frames are timed in microseconds. One thread at a time.
class AVRawFrameReader : private AVDecodedDataReceiver, private AVStreamFilterDataReceiver {
public:
    // The wanted format chooses between sound and pictures. `cancel` may be empty.
    AVRawFrameReader(const JobInput& input, const AVSampleAttributes& wantedFormat,
                     std::function<bool()> cancel, const AVReadingOptions& options);
    ~AVRawFrameReader() override = default;

    // Goes to the beginning of the range. False when the file can't be read or has no such stream:
    // ask, because from there on it looks like a file that has ended.
    bool prepareReader();
    bool prepareReader(const AVTimeRange& range) {
        return prepareReader(range, options_.repeatLast);
    }
    // Whether a picture that stands since before the range comes at its beginning.
    bool prepareReader(const AVTimeRange& range, bool showsStanding);
    // True without a frame is the end; false is an error, AVERROR_EXIT when cancelled. Damage is
    // passed over, unless the file breaks off or too much is refused: see RefusedPackets.
    bool read(std::shared_ptr<AVFrame>& out, bool collectStats = false);
    int errorCode() const { return errorCode_; }

    // What the packets read so far tell of the stream, where it was asked for.
    struct Statistics {
        int64_t bits = 0;
        int packetCount = 0;
        int64_t minPts = INT64_MAX;
        int64_t maxPts = INT64_MIN;
    };
    const Statistics& statistics() const { return statistics_; }

    bool findKeyFrameTimes(const AVTimeRange& range, std::vector<int64_t>& out);
    bool getRawStreamParameters(AVStreamParameters& out);
    // The filter that brings such a frame to the wanted format.
    std::string getVideoFilterDesc(const AVFrame* frame) const;

protected:
    // At the end of each prepareReader().
    virtual void prepareAdditonal() {}
    void errorHappen(int code) { errorCode_ = code; }

    JobInput input_;
    AVStreamParameters streamParams_;
    std::shared_ptr<AVDemuxer> demuxer_;  // once the file is open

private:
    int64_t seekTarget() const;
    bool openDemuxerIfNeed();
    bool openDecoderIfNeed();
    bool openDecoder(std::unique_ptr<AVStreamDecoder> decoder);
    bool readPacket(bool collectStats);
    void collect(const AVPacket& packet);
    void decodePacket();
    void drain();
    int64_t picturesEnd() const;
    void repeatLast();
    void beginWithStanding(int64_t next);
    void show(AVFrame* frame);
    void deliver(AVFrame* frame);
    void queue(const AVFrame* frame);
    std::shared_ptr<AVStreamFilter> makeFilter(const AVFrame* frame) const;

    bool cutToRange(AVFrame* sound) const;
    void onDecodedDataRecvCB(AVFrame* frame) override;
    bool onDecoderCallerExit() override { return cancel_ && cancel_(); }
    void onAVStreamFilterReceived(AVStreamFilter*, AVFrame* frame) override { queue(frame); }

    const AVSampleAttributes wantedFormat_;
    const bool isAudio_;
    const std::function<bool()> cancel_;
    const AVReadingOptions options_;

    std::unique_ptr<AVStreamDecoder> decoder_;
    std::shared_ptr<AVStreamFilter> filter_;
    AVPacketPtr packet_ = newAVPacket();
    std::deque<std::shared_ptr<AVFrame>> frames_;  // ready to be handed out
    bool eof_ = true;
    bool showsStanding_ = options_.repeatLast;
    AVFramePtr last_;      // where it may be repeated; as decoded
    AVFramePtr standing_;  // the latest one before the range, until one is in it
    bool goesOn_ = false;  // the film, behind the range
    int errorCode_ = 0;
    Statistics statistics_;
};

}  // namespace duzevuzuve
