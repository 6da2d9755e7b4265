#pragma once

#include <memory>

#include "kestrom/media/demux/AVAssetPacketParser.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "platform/AssetReader.h"

// Reads what only the device can open, above all items of its media library.
class AVAssetDemuxer : public AVDemuxer {
public:
    explicit AVAssetDemuxer(const std::string& path) : AVDemuxer(path) {}

    int prepare(DemuxMode mode, bool probe) override;
    int seekToUs(int64_t us) override;
    bool read(AVPacket* packet, bool audio) override;
    int64_t findBreak() override;
    void close() override;

    bool hasStream(bool audio) const override;
    using AVDemuxer::getAVStreamParameters;
    void getAVStreamParameters(AVStreamParameters& params, bool audio) const override;

protected:
    void changeDemuxMode() override {}

private:
    void checkStoredSound();
    bool readSample(AVPacket* packet, bool audio);
    bool readSound(AVPacket* packet);

    std::unique_ptr<platform::AssetReader> reader_;
    std::unique_ptr<AVAssetPacketParser> parser_;
    bool decoded_ = false;              // the device hands out samples instead of the stored sound
    bool parseFromStart_ = false;       // FLAC alone can't be entered in the middle
    int64_t preRollStart_ = INT64_MIN;  // sound that ends before it is skipped
    int64_t reached_ = 0;               // the end of what was read, us
};
