#pragma once

#include <memory>

#include "kestrom/media/clip/AVPacketReader.h"

namespace duzevuzuve {

// Opens the file once for each stream, so that sound and picture never wait for each other. It is
// open only while packets are read: a film has more clips than a process may have files.
class AVIndependPacketReader : public AVPacketReader {
public:
    AVIndependPacketReader(const std::string& path, DemuxMode mode,
                           const SourceSettingAttribute& settings);

    bool readPacket(AVMediaType media, AVPacketWithMetadata& packet,
                    AVPacketPtsInfo& info) override;
    void discardStream(AVMediaType media) override;
    void closeStream(AVMediaType media) override;

private:
    AVDemuxer* openDemuxer(AVMediaType media, Stream& stream);
    std::shared_ptr<AVDemuxer>& demuxerOf(AVMediaType media) {
        return media == AVMEDIA_TYPE_AUDIO ? audioDemuxer_ : videoDemuxer_;
    }

    // Each belongs to its stream's decode thread; null while nothing is read.
    std::shared_ptr<AVDemuxer> audioDemuxer_;
    std::shared_ptr<AVDemuxer> videoDemuxer_;
};

}  // namespace duzevuzuve
