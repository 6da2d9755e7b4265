#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "kestrom/core/AVDataQueue.h"
#include "kestrom/jobs/AVRawFrameReader.h"
#include "kestrom/media/encode/AVStreamEncoder.h"

namespace duzevuzuve {

// A stream for the muxer, and the bitstream filter that its packets need there.
struct ConvertedStream {
    AVStreamParameters parameters;
    std::string bsf;
};

// Gives the packets of one stream of one input, timed as in the input.
class PacketConverter {
public:
    virtual ~PacketConverter() = default;

    // False is an error or a cancel; true without `got` is the end.
    virtual bool readPkt(AVPacket* packet, bool& got) = 0;
    // Known once the first packet was read.
    virtual ConvertedStream getStreamInfo() const = 0;
    // Of the error, in words for people.
    const std::string& cause() const { return cause_; }

protected:
    bool fail(const std::string& cause) {
        cause_ = cause;
        return false;
    }

private:
    std::string cause_;
};

// Encodes the stream anew. A kind of stream opens its encoder for the first frame.
class AVConverter : public PacketConverter, private AVEncodedDataReceiver {
public:
    // Opens the input. Then, and again after each further call, reading begins with the trim range.
    bool prepareConvert();
    // For one of several pieces, behind prepareConvert(): the encoder of the piece before, if any,
    // goes on with this one. Else each would put some silence before and behind its sound, and
    // count its pictures for itself. `at`: where the trim range begins in the output.
    void follow(AVConverter* before, int64_t at, bool last);
    int64_t end() const { return end_; }  // of what was read so far, in the output

    bool readPkt(AVPacket* packet, bool& got) override;
    ConvertedStream getStreamInfo() const override { return {encoder_->getStreamParameters(), {}}; }

protected:
    // Frames come from the reader with times that begin with the trim range: filters count from
    // there.
    AVConverter(const JobInput& input, const AVSampleAttributes& format,
                std::function<bool()> cancel, const AVReadingOptions& options);

    // The frames of the trim range, from its beginning: as AVRawFrameReader gives them.
    virtual bool openInput() { return reader_.prepareReader(); }
    virtual bool readFrame(std::shared_ptr<AVFrame>& frame) { return reader_.read(frame); }
    // The frame as the encoder takes it, valid until the next one; null when that fails.
    virtual AVFrame* adapt(AVFrame* frame) { return frame; }
    virtual std::unique_ptr<AVStreamEncoder> openEncoder(const AVFrame* frame) = 0;

private:
    bool encodeFrame();
    void keepTimesRising(AVFrame* frame);

    void onEncodedDataRecvCB(AVPacket* packet) override {
        packets_.push(packet);
        flows_ = true;
    }
    bool onEncoderCallerExit() override { return cancel_ && cancel_(); }

    const std::function<bool()> cancel_;
    const int64_t start_;          // of the trim range
    const int64_t pictureLength_;  // us
    AVRawFrameReader reader_;
    std::unique_ptr<AVStreamEncoder> encoder_;
    bool inputEnded_ = false;
    AVDataQueue<AVPacket> packets_;
    int64_t lastPts_ = INT64_MIN;
    int64_t begin_;  // of the trim range, by the encoder's clock
    int64_t end_ = 0;
    bool last_ = true;
    bool flows_ = false;      // the encoder has given a packet, which describes the stream
    bool handsOver_ = false;  // the encoder to the next piece
};

// Copies the stream as it is.
class DemuxerConverter : public PacketConverter {
public:
    // Null when the input can't be read or has no such stream.
    static std::shared_ptr<DemuxerConverter> create(const JobInput& input, bool audio);

    bool readPkt(AVPacket* packet, bool& got) override;
    ConvertedStream getStreamInfo() const override;

private:
    DemuxerConverter(std::shared_ptr<AVDemuxer> demuxer, const JobInput& input, bool audio)
        : demuxer_(std::move(demuxer)), input_(input), audio_(audio) {}

    const std::shared_ptr<AVDemuxer> demuxer_;
    const JobInput input_;
    const bool audio_;
};

}  // namespace duzevuzuve
