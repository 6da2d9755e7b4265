#pragma once

#include "kestrom/core/VideoPacketQueue.h"
#include "kestrom/media/demux/AVDemuxer.h"

// Reads files through FFmpeg. Both streams come from one place in the file, so the packets of one
// are kept while the other is read.
class AVStreamDemuxer : public AVDemuxer {
public:
    explicit AVStreamDemuxer(const std::string& path) : AVDemuxer(path) {}
    ~AVStreamDemuxer() override;

    int prepare(DemuxMode mode, bool probe) override;
    int seekToUs(int64_t us) override;
    bool read(AVPacket* packet, bool audio) override;
    int64_t findBreak() override;
    void close() override;

    bool hasStream(bool audio) const override;
    using AVDemuxer::getAVStreamParameters;
    void getAVStreamParameters(AVStreamParameters& params, bool audio) const override;

protected:
    void changeDemuxMode() override;

private:
    int open(bool probe);
    int findStreamInfo();
    bool selectStreams();
    bool readFile(AVPacket* packet, bool audio);
    void adjustPacketTs(AVPacket* packet, const AVStream* stream);
    int64_t startTime() const;
    AVStream* stream(bool audio) const { return audio ? audio_ : video_; }
    void flush();

    AVStream* audio_ = nullptr;
    AVStream* video_ = nullptr;
    AVDataQueue<AVPacket> audioCache_;
    VideoPacketQueue videoCache_;
    int frameRate_ = 30;   // sets how much video is kept
    int64_t reached_ = 0;  // the end of the latest packet that was ever read, of any stream
    bool failed_ = false;  // the last read found something else than the file's end
};
