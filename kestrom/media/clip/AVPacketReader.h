#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <shared_mutex>
#include <string>

#include "kestrom/core/AVStreamParameters.h"
#include "kestrom/media/clip/AVPacketPtsInfo.h"
#include "kestrom/media/clip/AVPacketWithMetadata.h"
#include "kestrom/media/clip/SourceFacts.h"
#include "kestrom/media/clip/SourceSettingApplyer.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "kestrom/media/demux/PictureRefresh.h"

namespace duzevuzuve {

// A decoder of sound begins so much before the first wanted sample: what the packets there leave
// behind in it is a part of that sample. In an MP3, quiet frames lie within up to eight before
// them.
inline constexpr int64_t kSoundLeadUs = 300000;

// Reads the packets of a clip's media as the clip wants them: trimmed, looping, and placed in clip
// time. Each stream is read by one decode thread, which also moves its place in the file. Settings
// and seeks come from any thread, return at once, and take effect with the next packet.
class AVPacketReader : public SourceSettingApplyer {
public:
    // Decode thread of that stream. False at the end of the stream, until the next seek.
    virtual bool readPacket(AVMediaType media, AVPacketWithMetadata& packet,
                            AVPacketPtsInfo& info) = 0;
    virtual void discardStream(AVMediaType media) = 0;  // it is read no more
    // Gives the stream's file back until the next packet is read, which starts at the last seek.
    virtual void closeStream(AVMediaType /*media*/) {}

    // The source period starts at the target in clip time. Stale and repeated seeks are ignored.
    void seekStream(AVMediaType media, const PlayPeriod& parent, const PlayPeriod& source);
    // Whether the next packet will follow a newer seek or setting than the last one.
    bool seekInfoChanged(AVMediaType media, const AVPacketPtsInfo& info) const;
    bool settingInfoChanged(const AVPacketPtsInfo& info) const {
        return info.settingGeneration != settingGeneration_;
    }

    bool getStreamParamters(AVMediaType media, AVStreamParameters& params) const;
    SourceRawAttribute getSourceRawAttribute() const;
    // Once a stream has ended: where the file breaks off, as AVDemuxer::findBreak(). Any thread.
    int64_t getBreak(AVMediaType media) const;

    void setSettingAttr(const SourceSettingAttribute& settings) override;
    SourceSettingAttribute getSettingAttr() const override { return getContext().get(); }
    // The same, and returns the clip time at which the media now is that it had at the given one.
    int64_t setSettingAttr(const SourceSettingAttribute& settings, int64_t clipTime);

    int64_t getRealDuration() const override;
    int64_t getRawPts(int64_t clipTime) const override;
    int64_t getRealPts(int64_t rawTime) const override;

protected:
    struct Stream {
        AVStreamParameters params;

        std::mutex seekLock;                 // taken before settingLock_
        std::atomic<int> seekGeneration{0};  // grows under the lock
        PlayPeriod parentPeriod;
        PlayPeriod sourcePeriod;

        // The decode thread's own.
        int takenSeek = 0;
        int wraps = 0;  // passes that ended since the seek
        bool ended = false;
        bool discarded = false;
        bool endChecked = false;
        std::optional<PictureRefresh> refresh;  // until a whole picture was read since the seek
        std::atomic<int64_t> brokenAt{-1};
    };

    AVPacketReader(const std::string& path, DemuxMode mode, const SourceSettingAttribute& settings);

    // With null the file couldn't be opened: no streams, no length.
    void initMediaInfo(std::shared_ptr<const SourceFacts> facts);

    // Bring a decode thread's copy up to date: the settings first. After a true answer the demuxer
    // must go to the new place, and the stream begins anew.
    void updateSettingContext(AVPacketPtsInfo& info) const;
    bool updateSeekContext(AVPacketPtsInfo& info, Stream& stream) const;
    static void beginAnew(Stream& stream);
    // False at the demuxer's end and past the end of the trimmed part. Films that begin in the
    // midst of a stream have no picture at first: a part that is there goes on to the first one.
    static bool readFromDemuxer(AVDemuxer& demuxer, AVMediaType media, AVPacketWithMetadata& packet,
                                const AVPacketPtsInfo& info, Stream& stream);

    Stream* findStream(AVMediaType media);
    const Stream* findStream(AVMediaType media) const;

    const std::string path_;
    const DemuxMode mode_;
    std::string openError_;

private:
    AVSourceSettingContext getContext() const;

    mutable std::shared_mutex settingLock_;
    AVSourceSettingContext context_;            // under the lock
    std::atomic<int> settingGeneration_{0};     // grows under the lock
    int64_t duration_ = 0;                      // us
    std::map<AVMediaType, Stream> streams_;     // fixed once the file is open
    std::shared_ptr<const SourceFacts> facts_;  // kept for other clips of the file
};

}  // namespace duzevuzuve
