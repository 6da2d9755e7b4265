#pragma once

#include <deque>

#include "kestrom/core/VideoPacketQueue.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "kestrom/media/demux/ContainerHabits.h"
#include "kestrom/media/demux/EmptyAudioPackets.h"
#include "platform/MediaFile.h"

// Reads files through FFmpeg. Both streams come from one place in the file, so the packets of one
// are kept while the other is read.
class AVStreamDemuxer : public AVDemuxer {
public:
    explicit AVStreamDemuxer(const std::string& path, const platform::FilePart& part = {})
        : AVDemuxer(path), part_(part) {}
    ~AVStreamDemuxer() override;

    int prepare(DemuxMode mode, bool probe) override;
    int seekToUs(int64_t us) override;
    bool isNear(int64_t us) const override;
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
    int64_t findStart();
    int64_t findFirstTime(bool audio);
    int findX264Build();
    int64_t findDuration();
    int64_t countedPadding() const;
    int64_t findEnd(const AVStream& stream) const;  // where its header tells
    int64_t findLastEnd();

    int seekFile(int64_t us, int flags = 0);
    bool reachWholePicture(int64_t us);
    bool missesAudio();
    bool readFile(AVPacket* packet, bool audio);
    bool reachesEnd(int64_t promised);
    bool lacksOnlyFragment() const;
    // In us from the start; AV_NOPTS_VALUE stays what it is.
    int64_t fileTime(int64_t time, const AVStream* stream) const;
    void adjustPacketTs(AVPacket* packet, const AVStream* stream);
    int64_t exactSoundTime(int64_t time) const;
    int64_t findEarliest(int64_t shown);

    AVStream* streamOf(bool audio) const { return audio ? audio_ : video_; }
    AVDataQueue<AVPacket>& cacheOf(bool audio);
    void flush();

    const platform::FilePart part_;
    ContainerHabits habits_;
    AVStream* audio_ = nullptr;
    AVStream* video_ = nullptr;
    int64_t start_ = 0;                    // when the media begins by the file's own clock, us
    int64_t firstSound_ = AV_NOPTS_VALUE;  // when it begins, from there
    int64_t reordering_ = 0;               // from a picture's decoding to its showing, at most, us
    // Packets met while the other stream was read, with the file's own times.
    AVDataQueue<AVPacket> audioCache_;
    VideoPacketQueue videoCache_;
    duzevuzuve::EmptyAudioPackets emptyAudio_;
    std::deque<int64_t> latestShown_;  // where pictures have no decoding times, us
    int x264Build_ = 0;                // where decoders must be told
    int frameRate_ = 30;               // sets how much video is kept
    int64_t lead_ = 0;                 // how far back the last seek had to begin, us
    int64_t readTo_ = AV_NOPTS_VALUE;  // the latest decoding time of a picture since the seek, us
    int64_t reached_ = 0;  // the end of the latest packet that was ever read, of any stream
    int64_t lastShown_ = AV_NOPTS_VALUE;  // when the last picture is shown that was read, us
    int64_t longestStep_ = 0;             // from one to the next, us
    bool failed_ = false;                 // the last read found something else than the file's end
};
