#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/media/decode/AVDecodedDataReceiver.h"
#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "kestrom/media/filter/VolumeAdjuster.h"

namespace duzevuzuve {

// Which part of a file's sound is wanted, and how.
struct ReaderTaskDescriptor {
    std::string path;
    int64_t start = 0;  // us
    int64_t end = INT64_MAX;
    AVSampleAttributes format;  // as decoded unless it is an audio format
};

// Decodes a stretch of a file's sound in one call, cut to the sample. Nobody inside needs that yet.
class AudioSourceReader : public AVDecodedDataReceiver, public AVStreamFilterDataReceiver {
public:
    int run(const ReaderTaskDescriptor& task);  // 0 or a negative error

    void onDecodedDataRecvCB(AVFrame* frame) override;
    void onAVStreamFilterReceived(AVStreamFilter*, AVFrame* frame) override {
        handlerAudioData(frame);
    }

protected:
    virtual void handlerAudioData(AVFrame*) {}

private:
    int prepare();

    ReaderTaskDescriptor task_;
    std::shared_ptr<AVDemuxer> demuxer_;
    std::unique_ptr<FFmpegAVStreamDecoder> decoder_;
    std::unique_ptr<AudioFFmpegStreamFilter> converter_;
    int64_t untimedSamples_ = 0;
};

// Keeps a whole file's sound in memory: one channel of floats at 44100 Hz.
class Audio44100R1CLoader : private AudioSourceReader {
public:
    int run(const std::string& path);  // in place of what was loaded before
    int64_t getSize() const;
    int getData(float* out, int max) const;  // from the beginning; returns the count
    void clear() { blocks_.clear(); }

private:
    void handlerAudioData(AVFrame* frame) override;

    std::vector<std::vector<float>> blocks_;  // of a minute each, so that nothing is ever moved
};

}  // namespace duzevuzuve
