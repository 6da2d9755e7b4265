#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/media/demux/AVDemuxer.h"

// What a media file holds. Codec ids, pixel formats and profiles are FFmpeg's numbers.
struct MediaInfo {
    bool valid = false;    // opened and probed
    int64_t duration = 0;  // us
    int32_t durationEstimation = 0;

    bool audioStreamValid = false;  // there is a stream,
    bool audioCodecValid = false;   // a decoder for it,
    bool audioFormatValid = false;  // and its format can be used
    int32_t audioCodecId = 0;
    int64_t audioBitRate = 0;
    int32_t sampleRate = 0;
    int32_t frameSize = 0;  // samples a coded frame
    int32_t channels = 0;
    int32_t audioProfile = FF_PROFILE_UNKNOWN;

    bool videoStreamValid = false;
    bool videoCodecValid = false;
    bool videoFormatValid = false;
    int32_t width = 0;
    int32_t height = 0;
    int32_t pixelFormat = AV_PIX_FMT_NONE;
    int32_t colorRange = AVCOL_RANGE_UNSPECIFIED;
    int32_t colorPrimaries = AVCOL_PRI_UNSPECIFIED;
    int32_t colorTrc = AVCOL_TRC_UNSPECIFIED;
    int32_t colorSpace = AVCOL_SPC_UNSPECIFIED;
    float frameRate = 0;      // the mean
    bool steadyRate = false;  // no picture comes much sooner than that says
    float quickestRate = 0;   // where pictures come soonest; 0 where it isn't known
    int32_t rotation = 0;     // a VideoOrientation
    int32_t videoCodecId = 0;
    int32_t videoDelay = 0;  // frames of reordering; known for media-library files only
    int32_t x264Build = 0;   // of the encoder, where a decoder must be told; else 0
    int64_t videoBitRate = 0;
    int32_t keyFrameCount = 0;
    int64_t videoDuration = 0;    // us
    bool hidesBeginning = false;  // first pictures that are decoded, but not shown
    bool attachedPicture = false;
    int32_t displayWidth = 0;  // after the sample aspect ratio
    int32_t displayHeight = 0;

    std::string containerName;
    std::vector<MediaPiece> pieces;  // as AVDemuxer::pieces()

    // Both leave `valid` false when the file can't be read.
    void updateInfo(const std::string& path);
    // The header alone doesn't tell the formats that only decoding shows.
    void updateInfo(AVDemuxer* demuxer, bool headerOnly = false);
};

void updateInfo(MediaInfo& info, AVFormatContext* context);
std::string mediaInfo_ToString(const MediaInfo& info);

// Contain: there is such a stream. Valid: it can be decoded too. A cover is no video.
bool mediaInfo_ContainAudio(const MediaInfo& info);
bool mediaInfo_ContainVideo(const MediaInfo& info);
bool mediaInfo_AudioValid(const MediaInfo& info);
bool mediaInfo_VideoValid(const MediaInfo& info);
bool mediaInfo_Valid(const MediaInfo& info);

// Longer than from one picture to the next in a film that moves: such a picture stands.
constexpr int64_t kLongPictureUs = 250000;

int64_t mediainfo_MediaDuration(const MediaInfo& info);  // of the video where it is known
int64_t mediaInfo_PicturesEnd(const MediaInfo& info);    // us; 0 where it isn't known
float mediaInfo_GopSize(const MediaInfo& info);          // seconds between key frames
int mediaInfo_ACodecFrameDurationMs(const MediaInfo& info);
bool mediaInfo_SeekIsValid(const MediaInfo& info);
bool mediaInfo_AllPicturesTimed(const MediaInfo& info);  // else they must be decoded
// Whether the pictures of some joined recording can't be copied behind those of the one before.
bool mediaInfo_GoesOnAtJoints(const MediaInfo& info);

// Whether an MP4 file that phones play needs a new encoding of the stream.
bool mediaInfo_NeedTranscode(const MediaInfo& info);
bool mediaInfo_NeedTranscodeAudio(const MediaInfo& info);
bool mediaInfo_NeedTranscodeAudio_SMALL(const MediaInfo& info);  // any AAC profile will do
bool mediaInfo_NeedTranscodeVideo(const MediaInfo& info);
bool mediaInfo_MP4CanContainACodec(const MediaInfo& info);
bool mediaInfo_MP4CanContainVCodec(const MediaInfo& info);

bool mediaInfo_ACodecIsMp3(const MediaInfo& info);
bool mediaInfo_ACodecIsFlac(const MediaInfo& info);
bool mediaInfo_IsRawADTSAAC(const MediaInfo& info);
bool mediaInfo_ContainerIsMp3(const MediaInfo& info);
bool mediaInfo_ContainerIsMov(const MediaInfo& info);
bool mediaInfo_ContainerIsRawH264(const MediaInfo& info);

// The quality of sound that is merged from several files: as good as the best of them.
class AudioOutputPropCtrl {
public:
    void update(const MediaInfo& input);
    int64_t getBitRate() const;  // of the channels together, at 44100 Hz

    int64_t sampleRate = 44100;
    static constexpr int64_t channels = 2;

private:
    int64_t bitRate_ = 1451248;  // millionths of a bit for each sample of a channel
};
