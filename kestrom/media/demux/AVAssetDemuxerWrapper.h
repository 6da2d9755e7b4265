#pragma once

#include <memory>

#include "kestrom/media/demux/AVDemuxer.h"

// Reads through FFmpeg, and what FFmpeg can't open through the device's own reader.
class AVAssetDemuxerWrapper : public AVDemuxer {
public:
    explicit AVAssetDemuxerWrapper(const std::string& path) : AVDemuxer(path) {}

    int prepare(DemuxMode mode, bool probe) override;
    int seekToUs(int64_t us) override;
    bool read(AVPacket* packet, bool audio) override;
    bool isNear(int64_t us) const override { return demuxer_ && demuxer_->isNear(us); }
    int64_t findBreak() override { return demuxer_ ? demuxer_->findBreak() : -1; }
    void close() override;

    bool hasStream(bool audio) const override;
    using AVDemuxer::getAVStreamParameters;
    void getAVStreamParameters(AVStreamParameters& params, bool audio) const override;

protected:
    void changeDemuxMode() override;

private:
    int use(std::unique_ptr<AVDemuxer> demuxer, DemuxMode mode, bool probe);

    std::unique_ptr<AVDemuxer> demuxer_;
    bool tryFFmpeg_ = true;  // one failure is enough for the object's life
};
