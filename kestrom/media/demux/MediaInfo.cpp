/*
 * Gathers what a media file holds into a MediaInfo and answers questions about it. Control goes
 * from the path to a demuxer, and from there to FFmpeg's context or, where the demuxer has none,
 * to the stream parameters it offers. A context is read once from the header and a second time
 * after probing, if the header left something open. The question functions just read the filled
 * struct and build on one another: whether a stream is there, whether it can be used, whether it
 * needs a new encoding. The class at the end stands apart and gathers the best sound quality over
 * several such structs.
 */
#include "kestrom/media/demux/MediaInfo.h"

#include <algorithm>
#include <cinttypes>
#include <cstdlib>
#include <string_view>
#include <vector>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/media/demux/VideoStreamGeometry.h"

extern "C" {
#include <libavutil/avstring.h>
}

namespace {

// No decoder is asked for, so a stream that can't be decoded is found as well and canDecode()
// judges it later. The stream belongs to the context; null when there is none of that type.
AVStream* bestStream(AVFormatContext* context, AVMediaType type) {
    const int index = av_find_best_stream(context, type, -1, -1, nullptr, 0);
    return index >= 0 ? context->streams[index] : nullptr;
}

bool canDecode(const AVStream* stream) {
    const AVCodecID id = stream->codecpar->codec_id;
    // FFmpeg's placeholder for a codec that it hasn't recognised yet, logged apart from a known
    // codec without a decoder.
    if (id == AV_CODEC_ID_PROBE) {
        av_log(nullptr, AV_LOG_WARNING, "Failed to probe codec for input stream %d\n",
               stream->index);
        return false;
    }
    if (avcodec_find_decoder(id)) return true;
    av_log(nullptr, AV_LOG_WARNING, "Unsupported codec with id %d for input stream %d\n", id,
           stream->index);
    return false;
}

void readAudio(MediaInfo& info, const AVStream* stream) {
    const AVCodecParameters* codec = stream->codecpar;
    info.audioStreamValid = true;
    info.audioCodecValid = canDecode(stream);
    info.audioCodecId = codec->codec_id;
    info.audioProfile = codec->profile;
    // The sample format is -1 until it is known, which a header often leaves so. Either a channel
    // layout or a channel count is enough.
    info.audioFormatValid = info.audioCodecValid && codec->format >= 0 &&
                            codec->format < AV_SAMPLE_FMT_NB && codec->sample_rate > 0 &&
                            (codec->channel_layout || codec->channels > 0);
    // The numbers below then stay as they were, which is 0 after a reset.
    if (!info.audioFormatValid) return;
    info.audioBitRate = codec->bit_rate;
    info.channels = codec->channels;
    info.sampleRate = codec->sample_rate;
    info.frameSize = codec->frame_size;
}

// Takes the stream's mean rate, else frames over the file's length in us, else a plain guess. 300
// frames in 10000000 us give 300 * 1e6 / 10000000 = 30.
float frameRate(const AVStream* stream, int64_t duration) {
    const AVRational rate = stream->avg_frame_rate;
    if (rate.num && rate.den) return float(av_q2d(rate));
    if (stream->nb_frames && duration) return float(double(stream->nb_frames) * 1e6 / duration);
    return 25;
}

// Counts just what the index holds at this moment.
int countKeyFrames(const AVStream* stream) {
    int count = 0;
    for (int i = 0; i < stream->nb_index_entries; ++i)
        count += (stream->index_entries[i].flags & AVINDEX_KEYFRAME) != 0;
    return count;
}

// A number that the MP4 reader leaves in the stream's metadata; 0 when it isn't there.
int64_t mp4Fact(const AVStream* stream, const char* key) {
    const AVDictionaryEntry* entry = av_dict_get(stream->metadata, key, nullptr, 0);
    if (!entry) return 0;
    // Text without a number gives 0 too, so callers can't tell it from a missing entry.
    const int64_t value = std::atoll(entry->value);
    av_log(nullptr, AV_LOG_INFO, "%s = %" PRId64 "\n", key, value);
    return value;
}

// MP4 lists the frames of each track. Edits may shorten a track or let it begin after the other.
void readTrack(MediaInfo& info, const AVStream* video, const AVStream* audio) {
    // Read ahead of the return below, as it needs neither start nor length. The index must have an
    // entry before its first one is looked at.
    info.hidesBeginning =
        video->nb_index_entries > 0 && video->index_entries[0].flags & AVINDEX_DISCARD_FRAME;
    // videoDuration stays as it was, and a 0 there makes the demuxer overload of updateInfo()
    // probe the file.
    if (video->start_time == AV_NOPTS_VALUE || video->duration <= 0) return;
    const int64_t length = stream_time_us(video->duration, video);
    // Pictures that begin after the sound end later by as much: 10 s of them, beginning 0.5 s
    // behind the sound, end at 10.5 s. When they begin first, the difference is negative and
    // counts as 0.
    int64_t late = 0;
    if (audio && audio->start_time != AV_NOPTS_VALUE)
        late = stream_time_us(video->start_time, video) - stream_time_us(audio->start_time, audio);
    info.videoDuration = length + std::max<int64_t>(late, 0);

    // Milliseconds, limited before they are multiplied into us, so that a huge or negative number
    // in the file can't overflow.
    const int64_t wholeTrack =
        std::clamp<int64_t>(mp4Fact(video, "mov_s_duration"), 0, duzevuzuve::kFarthestUs / 1000) *
        1000;
    const int64_t keyFrames = mp4Fact(video, "mov_s_keyframes");
    // The stored count is for the track without its edits, so it is scaled as if key frames were
    // spread evenly: 10 in 20 s, of which 10 s are left, make 5. With either number missing, the
    // index is counted.
    info.keyFrameCount = keyFrames && wholeTrack ? int(av_rescale(keyFrames, length, wholeTrack))
                                                 : countKeyFrames(video);
}

void readColors(MediaInfo& info, const AVCodecParameters& codec) {
    info.pixelFormat = codec.format;
    info.colorRange = codec.color_range;
    info.colorPrimaries = codec.color_primaries;
    info.colorTrc = codec.color_trc;
    info.colorSpace = codec.color_space;
}

void readVideo(MediaInfo& info, AVFormatContext* context, AVStream* stream) {
    const AVCodecParameters* codec = stream->codecpar;
    info.videoStreamValid = true;
    info.attachedPicture = stream->disposition & AV_DISPOSITION_ATTACHED_PIC;
    info.videoCodecValid = canDecode(stream);
    info.videoCodecId = codec->codec_id;
    info.width = codec->width;
    info.height = codec->height;
    info.videoBitRate = codec->bit_rate;
    // Needs info.duration, which must be set before this call.
    info.frameRate = frameRate(stream, info.duration);
    const AVRational highest = stream->r_frame_rate;
    if (highest.num && highest.den) info.quickestRate = float(av_q2d(highest));
    // With a mean of 29.97, a quickest rate of 30 is below 32.97 and counts as steady; with a mean
    // of 24, 60 is above 26.4 and doesn't. An unknown quickest rate is 0 and so not steady.
    info.steadyRate = info.quickestRate > 0 && info.quickestRate < 1.1F * info.frameRate;
    info.videoFormatValid = info.videoCodecValid && codec->width && codec->height;
    if (info.videoFormatValid) {
        readColors(info, *codec);
        vieostream_get_display_size(context, stream, codec->width, codec->height,
                                    &info.displayWidth, &info.displayHeight);
    }
    info.rotation = videostream_get_rotation(stream);
    // FFmpeg names this demuxer by a list that begins with "mov" and goes on with "mp4" and
    // others, hence the comparison of the beginning only.
    if (info.containerName.starts_with("mov"))
        readTrack(info, stream, bestStream(context, AVMEDIA_TYPE_AUDIO));
}

// For demuxers without an FFmpeg context. hasStream() and getAVStreamParameters() take true for
// sound and false for pictures.
void readParameters(MediaInfo& info, const AVDemuxer& demuxer) {
    info.duration = demuxer.duration();
    if (demuxer.hasStream(true)) {
        const AVStreamParameters stream = demuxer.getAVStreamParameters(true);
        // No decoder is looked for here: a stream that the demuxer offers counts as usable.
        info.audioStreamValid = info.audioCodecValid = info.audioFormatValid = true;
        info.audioBitRate = stream.codecpar->bit_rate;
        info.audioCodecId = stream.codecpar->codec_id;
        info.sampleRate = stream.codecpar->sample_rate;
        info.channels = stream.codecpar->channels;
        info.frameSize = stream.codecpar->frame_size;
    }
    if (demuxer.hasStream(false)) {
        const AVStreamParameters stream = demuxer.getAVStreamParameters(false);
        info.videoStreamValid = info.videoCodecValid = info.videoFormatValid = true;
        info.videoBitRate = stream.codecpar->bit_rate;
        info.videoCodecId = stream.codecpar->codec_id;
        info.width = stream.codecpar->width;
        info.height = stream.codecpar->height;
        info.displayWidth = stream.displayWidth;
        info.displayHeight = stream.displayHeight;
        readColors(info, *stream.codecpar);
        info.frameRate = float(stream.frameRate.num / std::max(stream.frameRate.den, 1));
        info.quickestRate = info.frameRate;
        info.steadyRate = true;
        info.rotation = stream.rotation;
        info.videoDelay = stream.codecpar->video_delay;
        // No length of the track itself is read here, so the whole file's stands in. When above 0,
        // it also lets the caller estimate the key frames.
        info.videoDuration = info.duration;
    }
}

int findX264Build(const AVDemuxer& demuxer) {
    const AVStreamParameters video = demuxer.getAVStreamParameters(false);
    // Empty options, a missing key and text without a number all give 0.
    const AVDictionaryEntry* option = av_dict_get(video.options, "x264_build", nullptr, 0);
    return option ? std::atoi(option->value) : 0;
}

// Taken to go on as in the first seconds.
int estimateKeyFrames(AVDemuxer& demuxer, int64_t duration) {
    // The duration must be above 0, or the division at the end would be by zero; the caller checks
    // that.
    const int64_t window = std::min<int64_t>(duration, 16000000);
    // The search may leave the demuxer elsewhere or in another mode, so the mode is noted here and
    // put back, and a successful search is followed by a seek to the beginning.
    const DemuxMode mode = demuxer.mode();
    std::vector<int64_t> times;
    if (demuxer.findKeyFrameTimes({0, window}, times)) demuxer.seekToUs(0);
    demuxer.reselectDemuxMode(mode);
    // 8 key frames in the first 16 s of a 60 s film give 8 * 60 / 16 = 30. In a film shorter than
    // the window both lengths are equal and the count stays as found.
    return int(uint64_t(times.size()) * uint64_t(duration) / uint64_t(window));
}

}  // namespace

// Container name and duration come first because readVideo() uses both. What the context doesn't
// tell is left as it was, so a second call on the same info adds to the first.
void updateInfo(MediaInfo& info, AVFormatContext* context) {
    if (context->iformat) info.containerName = context->iformat->name;
    // An unknown duration is AV_NOPTS_VALUE, a negative number, and becomes 0.
    info.duration = std::clamp<int64_t>(context->duration, 0, duzevuzuve::kFarthestUs);
    info.durationEstimation = context->duration_estimation_method;
    if (const auto* brand = av_dict_get(context->metadata, "major_brand", nullptr, 0))
        av_log(nullptr, AV_LOG_INFO, "major_brand is %s\n", brand->value);
    if (const AVStream* audio = bestStream(context, AVMEDIA_TYPE_AUDIO)) readAudio(info, audio);
    if (AVStream* video = bestStream(context, AVMEDIA_TYPE_VIDEO)) readVideo(info, context, video);
}

void MediaInfo::updateInfo(const std::string& path) {
    // Cleared first, so that an empty path or a failed prepare() leaves it false. The other fields
    // then still hold what an earlier call put there.
    valid = false;
    if (path.empty()) {
        av_log(nullptr, AV_LOG_ERROR, "MediaInfo::updateInfo file is empty\n");
        return;
    }
    const auto demuxer = AVDemuxer::createDemuxer(path);
    if (demuxer->prepare(kDemuxBoth) >= 0) updateInfo(demuxer.get());
}

void MediaInfo::updateInfo(AVDemuxer* demuxer, bool headerOnly) {
    *this = {};
    if (AVFormatContext* context = demuxer->formatContext()) {
        valid = true;
        ::updateInfo(*this, context);
        // A file without sound has no valid audio format either, so it is probed as well unless
        // the header alone is wanted.
        const bool known =
            headerOnly || (videoFormatValid && audioFormatValid && videoDuration > 0);
        if (!demuxer->isProbed() && !known) {
            av_log(nullptr, AV_LOG_INFO,
                   "MediaInfo::updateInfo vFmtValid=%d audioFmtValid=%d vDur=%" PRId64 "\n",
                   videoFormatValid, audioFormatValid, videoDuration);
            // It may have taken the first packets, which tell most. A jump would lose a cover.
            if (!attachedPicture) demuxer->seekToUs(0);
            const int result = avformat_find_stream_info(context, nullptr);
            if (result < 0)
                av_log(nullptr, AV_LOG_ERROR, "%s find stream error: %s\n", stringPtr(context->url),
                       avErrorString(result).c_str());
            valid = result >= 0;
            // Read again, since probing fills in formats, rates and lengths in the same context.
            // After a failure the values from the header stay, with valid false.
            if (valid) ::updateInfo(*this, context);
        }
        av_log(nullptr, AV_LOG_INFO,
               "mediaInfo_Get %s mfvalid=%d asvalid=%d acvalid=%d afvalid=%d, afs=%d\n",
               stringPtr(context->url), valid, audioStreamValid, audioCodecValid, audioFormatValid,
               frameSize);
        // Replaces the context's duration, with which the frame rate may have been worked out
        // above.
        duration = demuxer->duration();
        pieces = demuxer->pieces();
        x264Build = findX264Build(*demuxer);
        return;
    }
    valid = demuxer->hasStream(true) || demuxer->hasStream(false);
    if (valid) readParameters(*this, *demuxer);
    if (videoDuration > 0) keyFrameCount = estimateKeyFrames(*demuxer, videoDuration);
}

// Streams that aren't there are left out. Rotation is kept in quarter turns and printed in
// degrees, so 1 becomes 90.
std::string mediaInfo_ToString(const MediaInfo& info) {
    std::string text =
        vformat2string("file:%s,valid(%d),duration(%f)\n", stringPtr(info.containerName),
                       info.valid, double(info.duration) / 1e6);
    if (info.audioStreamValid)
        text +=
            vformat2string("audio:%s,svalid(%d),cvalid(%d),fmtvalid(%d), fmt(%d,%d), c(ab=%" PRId64
                           ", p=%d, fs=%d)\n",
                           avcodec_get_name(AVCodecID(info.audioCodecId)), info.audioStreamValid,
                           info.audioCodecValid, info.audioFormatValid, info.sampleRate,
                           info.channels, info.audioBitRate, info.audioProfile, info.frameSize);
    if (info.videoStreamValid)
        text += vformat2string(
            "video:%s,svalid(%d),cvalid(%d),fmtvalid(%d), fmt(%d,%d,%f), meta(rotate=%d,dur=%f), "
            "c(vb=%" PRId64 ",keyframe=%d)",
            avcodec_get_name(AVCodecID(info.videoCodecId)), info.videoStreamValid,
            info.videoCodecValid, info.videoFormatValid, info.width, info.height, info.frameRate,
            info.rotation * 90, double(info.videoDuration) / 1e6, info.videoBitRate,
            info.keyFrameCount);
    return text;
}

bool mediaInfo_ContainAudio(const MediaInfo& info) {
    return info.valid && info.audioStreamValid;
}

bool mediaInfo_ContainVideo(const MediaInfo& info) {
    return info.valid && info.videoStreamValid && !info.attachedPicture;
}

bool mediaInfo_AudioValid(const MediaInfo& info) {
    return mediaInfo_ContainAudio(info) && info.audioCodecValid && info.audioFormatValid;
}

// The codec needn't be asked for: videoFormatValid is set only together with a valid codec.
bool mediaInfo_VideoValid(const MediaInfo& info) {
    return mediaInfo_ContainVideo(info) && info.videoFormatValid;
}

// Each stream that is there must be usable: good sound beside pictures that can't be decoded gives
// false. A cover doesn't count, and a file with neither stream gives false.
bool mediaInfo_Valid(const MediaInfo& info) {
    if (!mediaInfo_ContainAudio(info)) return mediaInfo_VideoValid(info);
    return mediaInfo_AudioValid(info) && (!mediaInfo_ContainVideo(info) || info.videoFormatValid);
}

int64_t mediainfo_MediaDuration(const MediaInfo& info) {
    return info.videoDuration ? info.videoDuration : info.duration;
}

int64_t mediaInfo_PicturesEnd(const MediaInfo& info) {
    if (info.videoDuration > 0) return info.videoDuration;
    // With sound in the file, its duration may be that of the sound and tells nothing sure about
    // the pictures. Without sound it can only be theirs.
    return mediaInfo_ContainAudio(info) ? 0 : info.duration;
}

// 10 s with 5 key frames give 2. Without a video it is 1, and 3 where length or count is unknown,
// which also keeps the division from a zero.
float mediaInfo_GopSize(const MediaInfo& info) {
    if (!mediaInfo_ContainVideo(info)) return 1;
    if (!info.videoDuration || !info.keyFrameCount) return 3;
    const float seconds = float(info.videoDuration / info.keyFrameCount) / 1e6F;
    av_log(nullptr, AV_LOG_INFO, "find mov format media accurate gop_size = %f", seconds);
    return seconds;
}

int mediaInfo_ACodecFrameDurationMs(const MediaInfo& info) {
    const bool sized = info.frameSize > 0 || (info.frameSize == 0 && mediaInfo_AudioValid(info) &&
                                              info.audioCodecId == AV_CODEC_ID_AAC);
    if (!sized || info.sampleRate < 1) return 10000;
    // Rounded down: 1024 samples at 44100 Hz give 1024000 / 44100 = 23.
    return int(uint32_t(info.frameSize) * 1000U / uint32_t(info.sampleRate));
}

static bool isContainer(const MediaInfo& info, const char* name) {
    // Compares whole names between the commas, so "mpeg" doesn't match "mpegts". An empty
    // container name matches nothing.
    return av_match_name(name, info.containerName.c_str());  // a demuxer may have several
}

static bool isAudioCodec(const MediaInfo& info, AVCodecID codec) {
    return mediaInfo_AudioValid(info) && info.audioCodecId == codec;
}

bool mediaInfo_SeekIsValid(const MediaInfo& info) {
    return !isContainer(info, "mp3") && !isContainer(info, "mpegts") && !isContainer(info, "aac");
}

bool mediaInfo_AllPicturesTimed(const MediaInfo& info) {
    return !isContainer(info, "mpeg") && !isContainer(info, "mpegvideo");
}

bool mediaInfo_NeedTranscode(const MediaInfo& info) {
    return mediaInfo_NeedTranscodeAudio(info) || mediaInfo_NeedTranscodeVideo(info);
}

// The two HE profiles are encoded anew although they are AAC. An unknown profile passes as plain
// AAC, as it does for files read by readParameters(), which sets none.
bool mediaInfo_NeedTranscodeAudio(const MediaInfo& info) {
    return mediaInfo_AudioValid(info) &&
           (info.audioCodecId != AV_CODEC_ID_AAC || info.audioProfile == FF_PROFILE_AAC_HE ||
            info.audioProfile == FF_PROFILE_AAC_HE_V2);
}

bool mediaInfo_NeedTranscodeAudio_SMALL(const MediaInfo& info) {
    return mediaInfo_AudioValid(info) && info.audioCodecId != AV_CODEC_ID_AAC;
}

bool mediaInfo_GoesOnAtJoints(const MediaInfo& info) {
    // The first piece starts at 0 and has nothing before it to refer to. No pieces give false.
    return std::any_of(info.pieces.begin(), info.pieces.end(),
                       [](const MediaPiece& piece) { return piece.start > 0 && piece.refersBack; });
}

bool mediaInfo_NeedTranscodeVideo(const MediaInfo& info) {
    if (!mediaInfo_VideoValid(info)) return false;
    // Asked before the codec, because such joints need a new encoding even where the codec could
    // be copied.
    if (mediaInfo_GoesOnAtJoints(info)) return true;
    switch (info.videoCodecId) {
        case AV_CODEC_ID_MPEG4:
        case AV_CODEC_ID_H264:
        case AV_CODEC_ID_HEVC:
            return isContainer(info, "avi");
        default:
            return true;
    }
}

static bool mp4CanContain(int codec) {
    const AVOutputFormat* mp4 = av_guess_format("mp4", nullptr, nullptr);
    // FFmpeg answers 1 for yes, 0 for no and a negative number when it can't tell; the last counts
    // as yes here. Without an MP4 muxer in the FFmpeg build the answer is no.
    return mp4 && avformat_query_codec(mp4, AVCodecID(codec), FF_COMPLIANCE_NORMAL) != 0;
}

// Looks at the codec id alone, not at whether the stream is there or usable.
bool mediaInfo_MP4CanContainACodec(const MediaInfo& info) {
    return mp4CanContain(info.audioCodecId);
}
bool mediaInfo_MP4CanContainVCodec(const MediaInfo& info) {
    return mp4CanContain(info.videoCodecId);
}

bool mediaInfo_ACodecIsMp3(const MediaInfo& info) {
    return isAudioCodec(info, AV_CODEC_ID_MP3);
}
bool mediaInfo_ACodecIsFlac(const MediaInfo& info) {
    return isAudioCodec(info, AV_CODEC_ID_FLAC);
}
bool mediaInfo_IsRawADTSAAC(const MediaInfo& info) {
    return isAudioCodec(info, AV_CODEC_ID_AAC) &&
           (isContainer(info, "mpegts") || isContainer(info, "aac"));
}
bool mediaInfo_ContainerIsMp3(const MediaInfo& info) {
    return isContainer(info, "mp3");
}
bool mediaInfo_ContainerIsMov(const MediaInfo& info) {
    return isContainer(info, "mov");
}
bool mediaInfo_ContainerIsRawH264(const MediaInfo& info) {
    return isContainer(info, "h264");
}

// Bit rates are kept for each sample at this rate, in millionths so that whole numbers lose
// little. The input's own sample rate plays no part in it.
constexpr int64_t kReferenceRate = 44100;
constexpr int64_t kMillionths = 1000000;

void AudioOutputPropCtrl::update(const MediaInfo& input) {
    if (!mediaInfo_AudioValid(input)) return;
    const int64_t inputChannels = std::max(input.channels, 1);
    // 192000 bit/s in stereo: 4353741 + 1, halved, is 2176871, from which getBitRate() makes
    // 192000 again. Without the 1, rounding down would give 191999. The maximum makes the order of
    // the inputs irrelevant.
    bitRate_ =
        std::max(bitRate_, (input.audioBitRate * kMillionths / kReferenceRate + 1) / inputChannels);
    sampleRate = std::max<int64_t>(sampleRate, input.sampleRate);
}

int64_t AudioOutputPropCtrl::getBitRate() const {
    constexpr int64_t kHighest = 3401361;  // 300 kbit/s
    // The limit applies to a single channel and only to the result; bitRate_ itself may be higher.
    // Multiplying before dividing keeps the fraction: the initial 1451248 * 2 * 44100 / 1000000
    // gives 128000.
    return std::min(kHighest, bitRate_) * channels * kReferenceRate / kMillionths;
}
