#pragma once

#include <memory>

#include "kestrom/media/clip/AVPacketReader.h"

namespace duzevuzuve {

// Opens the file once for each stream, so that sound and picture never wait for each other.
class AVIndependPacketReader : public AVPacketReader {
public:
    AVIndependPacketReader(const std::string& path, DemuxMode mode,
                           const SourceSettingAttribute& settings);

    bool readPacket(AVMediaType media, AVPacketWithMetadata& packet,
                    AVPacketPtsInfo& info) override;
    void discardStream(AVMediaType media) override;

private:
    void openDemuxers();
    std::shared_ptr<AVDemuxer>& demuxerOf(AVMediaType media) {
        return media == AVMEDIA_TYPE_AUDIO ? audioDemuxer_ : videoDemuxer_;
    }

    std::shared_ptr<AVDemuxer> audioDemuxer_;  // each belongs to its stream's decode thread
    std::shared_ptr<AVDemuxer> videoDemuxer_;
};

}  // namespace duzevuzuve
