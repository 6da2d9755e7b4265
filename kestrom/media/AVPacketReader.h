#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <shared_mutex>
#include <string>

#include "kestrom/core/AVStreamParameters.h"
#include "kestrom/media/AVDemuxer.h"
#include "kestrom/media/AVPacketPtsInfo.h"
#include "kestrom/media/AVPacketWithMetadata.h"
#include "kestrom/media/SourceSettingApplyer.h"

namespace duzevuzuve {

// Reads the packets of a clip's media as the clip wants them: trimmed, looping, and placed in clip
// time. Each stream has its decode thread; settings and seeks come from other threads and reach a
// decoder with its next packet.
class AVPacketReader : public SourceSettingApplyer {
public:
    // What each decode thread calls. False at the end of the stream, until the next seek.
    virtual bool readPacket(AVMediaType media, AVPacketWithMetadata& packet,
                            AVPacketPtsInfo& info) = 0;
    virtual bool seekInfoChanged(AVMediaType media, const AVPacketPtsInfo& info) const = 0;
    bool settingInfoChanged(const AVPacketPtsInfo& info) const {
        return info.settingGeneration != settingGeneration_;
    }
    virtual void discardStream(AVMediaType media) = 0;  // it is read no more

    // The source period starts at the target in clip time. Stale and repeated seeks are ignored.
    void seekStream(AVMediaType media, const PlayPeriod& parent, const PlayPeriod& source);

    bool getStreamParamters(AVMediaType media, AVStreamParameters& params) const;
    SourceRawAttribute getSourceRawAttribute() const;

    void setLoop(bool loop) override;
    void setSpeed(double speed) override;  // 0.01 to 100
    void setTone(const VoiceChangerParameter& tone) override;
    void setVariableSpeed(const std::string& curve) override;
    void setChangePitch(bool change) override;
    void setTrimPoint(int64_t in, int64_t out, unsigned mask) override;
    // These return the clip time at which the media now is that it had at the given one.
    int64_t setSpeed(double speed, int64_t clipTime);
    int64_t setVariableSpeed(const std::string& curve, int64_t clipTime);

    int64_t getRealDuration() const override;
    int64_t getRawPts(int64_t clipTime) const override;
    int64_t getRealPts(int64_t rawTime) const override;

protected:
    struct StreamState {
        std::atomic<int> seekGeneration{0};
        AVSourceSeekContext seek;
        int wraps = 0;  // passes that ended since the seek
        bool ended = false;

        void reset(const AVSourceSeekContext& to);
    };
    struct Stream : StreamState {
        mutable std::shared_mutex lock;  // one seek or read at a time; taken before settingLock_
        AVStreamParameters params;
    };

    AVPacketReader(const std::string& path, DemuxMode mode, const SourceSettingAttribute& settings);

    // With null the file couldn't be opened: no streams, no length. The trim becomes all of it.
    void initMediaInfo(const AVDemuxer* demuxer);

    // Moves the subclass's demuxer to the state's seek; the stream is locked.
    virtual void seekStreamLocked(AVMediaType media, const AVSourceSettingContext& settings,
                                  StreamState& state) = 0;

    void updateSettingContext(AVPacketPtsInfo& info) const;
    static void updateSeekContext(AVPacketPtsInfo& info, const StreamState& state);
    // False at the demuxer's end and past the end of the trimmed part.
    static bool readPacketFromDemuxerLocked(AVDemuxer& demuxer, AVMediaType media,
                                            AVPacketWithMetadata& packet,
                                            const AVPacketPtsInfo& info, const StreamState& state);

    Stream* findStream(AVMediaType media);
    const Stream* findStream(AVMediaType media) const;

    const std::string path_;
    const DemuxMode mode_;

private:
    template <class Change>
    void changeContext(Change&& change);
    template <class Change>
    int64_t keepMoment(int64_t clipTime, Change&& change);
    void setTrimRangeLocked(int64_t in, int64_t out);
    AVSourceSettingContext getContext() const;

    std::atomic<int> settingGeneration_{0};
    AVSourceSettingContext context_;  // under settingLock_
    int64_t duration_ = 0;            // us
    std::map<AVMediaType, Stream> streams_;  // fixed once the file is open
};

}  // namespace duzevuzuve
