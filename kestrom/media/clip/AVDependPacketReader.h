#pragma once

#include <array>
#include <deque>
#include <memory>
#include <mutex>

#include "kestrom/media/clip/AVPacketReader.h"

namespace duzevuzuve {

// Opens the file once for both streams, for sources where a second opening is dear; no source is
// one yet. The decode threads take turns.
class AVDependPacketReader : public AVPacketReader {
public:
    AVDependPacketReader(const std::string& path, DemuxMode mode,
                         const SourceSettingAttribute& settings);

    bool readPacket(AVMediaType media, AVPacketWithMetadata& packet,
                    AVPacketPtsInfo& info) override;
    void discardStream(AVMediaType media) override;

private:
    using Cache = std::deque<AVPacketWithMetadata>;

    static constexpr std::array kMedia = {AVMEDIA_TYPE_AUDIO, AVMEDIA_TYPE_VIDEO};

    bool readOn(AVMediaType media, Stream& stream, AVPacketWithMetadata& packet,
                const AVPacketPtsInfo& info);
    void seekDemuxer(AVMediaType media, const AVPacketPtsInfo& info);
    void endLooping();
    void startNextPass(AVMediaType media, const AVPacketPtsInfo& info);
    Cache& cacheOf(AVMediaType media) { return caches_[media == AVMEDIA_TYPE_AUDIO ? 0 : 1]; }

    std::mutex mutex_;  // guards everything below
    std::shared_ptr<AVDemuxer> demuxer_;
    PlayPeriod parentPeriod_;  // of the demuxer's last seek, as is its target in clip time
    int64_t target_ = 0;
    int wraps_ = 0;
    std::array<Cache, 2> caches_;  // what one stream left behind when the other began a new pass
};

}  // namespace duzevuzuve
