#include "kestrom/media/demux/AVStreamDemuxer.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <string_view>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/Assert.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/media/demux/MediaEnd.h"
#include "kestrom/media/demux/NalUnits.h"
#include "kestrom/media/demux/PictureRefresh.h"
#include "kestrom/media/demux/VideoStreamGeometry.h"

extern "C" {
#include <libavutil/crc.h>
}

namespace {

using Times = ContainerHabits::Times;

// Encoders put a little padding before the sound. Where the sound gets no farther ahead of the
// picture than this, the film begins with its first picture.
constexpr int64_t kPaddingUs = 50000;

constexpr int64_t kUnnoticedLoss = 100000;

// Some containers round all times to this.
constexpr int64_t kMillisecond = 1000;

// How long each frame of sound lasts, in seconds; 0 where it varies.
AVRational soundFrame(AVCodecParameters& sound) {
    if (sound.codec_id == AV_CODEC_ID_OPUS) return {1, 400};  // or a multiple of that
    constexpr int kAacFrame = 1024;
    const int samples =
        sound.codec_id == AV_CODEC_ID_AAC ? kAacFrame : av_get_audio_frame_duration2(&sound, 0);
    return {samples, std::max(sound.sample_rate, 1)};
}

// An event that only our FFmpeg tells, of Matroska files: what lies behind the last packet of the
// streams that are read is damaged.
constexpr int kEndLost = 0x200;

// Headers promise a little too much, and players pass over a last second that is missing.
int64_t usualSurplus(int64_t promised) {
    return std::clamp<int64_t>(promised / 4, kUnnoticedLoss, AV_TIME_BASE);
}

// A song that was cut from a longer one ends with such a packet, though its header may still tell
// of the longer one. A download that broke off ends anywhere.
bool isWholeFlac(const AVPacket& packet, const AVStream& stream) {
    return stream.codecpar->codec_id == AV_CODEC_ID_FLAC &&
           av_crc(av_crc_get_table(AV_CRC_16_ANSI), 0, packet.data, size_t(packet.size)) == 0;
}

// WebM keeps a picture's transparency beside it, from an encoder of its own that sets key frames
// where it likes.
bool needsEarlierAlpha(const AVPacket& packet, AVCodecID codec) {
    constexpr int kNumber = 8;  // of the kind of data, in bytes
    int size = 0;
    const uint8_t* data =
        av_packet_get_side_data(&packet, AV_PKT_DATA_MATROSKA_BLOCKADDITIONAL, &size);
    if (!data || size <= kNumber) return false;
    const int first = data[kNumber];
    if (codec == AV_CODEC_ID_VP8) return first & 1;
    const bool hasLongProfile = (first >> 4 & 3) == 3;
    return codec == AV_CODEC_ID_VP9 && first >> (hasLongProfile ? 1 : 2) & 1;
}

// AAC may tell its channels within the stream only. FFmpeg chooses no such stream.
bool hasAudioOfUnknownChannels(const AVFormatContext& context) {
    return std::any_of(
        context.streams, context.streams + context.nb_streams, [](const AVStream* stream) {
            return stream->codecpar->codec_id == AV_CODEC_ID_AAC && stream->codecpar->channels <= 0;
        });
}

}  // namespace

AVStreamDemuxer::~AVStreamDemuxer() {
    close();
    av_log(nullptr, AV_LOG_INFO, "%s\n", "~AVStreamDemuxer");
}

int AVStreamDemuxer::prepare(DemuxMode mode, bool probe) {
    KESTROM_ASSERT(!context_);
    if (sourcePath_.empty()) return -1;
    if (const int result = open(probe); result < 0) {
        close();
        return result;
    }
    // All readers of a file must agree on its times, whichever streams they want.
    reselectDemuxMode(kDemuxBoth);
    start_ = findStart();
    if (audio_ && av_cmp_q(audio_->time_base, {1, 1000}) == 0) firstSound_ = findFirstTime(true);
    x264Build_ = findX264Build();
    duration_ = std::min(findDuration(), duzevuzuve::kFarthestUs);
    reselectDemuxMode(mode);
    return 0;
}

int AVStreamDemuxer::open(bool probe) {
    int result = platform::openMediaFile(&context_, sourcePath_, part_);
    if (result < 0) {
        av_log(nullptr, AV_LOG_ERROR, "%s open error: %s\n", sourcePath_.c_str(),
               avErrorString(result).c_str());
        return result;
    }
    habits_ = findContainerHabits(context_->iformat->name);
    if (probe || habits_.times == Times::kOfDecoding || context_->duration == AV_NOPTS_VALUE)
        result = findStreamInfo();
    if (result >= 0 && !selectStreams() && !probed_) {
        result = findStreamInfo();
        selectStreams();
    }
    if (result < 0) return result;
    if (video_ || audio_) return 0;
    av_log(nullptr, AV_LOG_ERROR, "%s: no a/v stream\n", sourcePath_.c_str());
    return -1;
}

int AVStreamDemuxer::findStreamInfo() {
    const int result = avformat_find_stream_info(context_, nullptr);
    if (result < 0)
        av_log(nullptr, AV_LOG_ERROR, "%s find stream error: %s\n", sourcePath_.c_str(),
               avErrorString(result).c_str());
    probed_ = result >= 0;
    return result;
}

// False when reading further into the file may tell more about its streams.
bool AVStreamDemuxer::selectStreams() {
    const auto best = [this](AVMediaType type) -> AVStream* {
        const int index = av_find_best_stream(context_, type, -1, -1, nullptr, 0);
        return index >= 0 ? context_->streams[index] : nullptr;
    };
    video_ = best(AVMEDIA_TYPE_VIDEO);
    audio_ = best(AVMEDIA_TYPE_AUDIO);
    // Most containers list all streams at the start; in the others a missing one may yet turn up.
    const bool listed = !(context_->ctx_flags & AVFMTCTX_NOHEADER);
    const bool complete = (listed || (video_ && audio_)) &&
                          !(audio_ && audio_->codecpar->sample_rate <= 0) &&
                          (audio_ || !hasAudioOfUnknownChannels(*context_));
    if (audio_) av_log(nullptr, AV_LOG_INFO, "%s: find audio stream\n", sourcePath_.c_str());
    if (!video_) return complete;

    av_log(nullptr, AV_LOG_INFO, "%s: find video stream\n", sourcePath_.c_str());
    const AVRational rate = video_->avg_frame_rate;
    frameRate_ = std::clamp(rate.num / std::max(rate.den, 1), 30, 60);
    if (rate.num > 0)
        reordering_ = av_rescale(video_->codecpar->video_delay * 1000000LL, rate.den, rate.num);
    if (video_->disposition & AV_DISPOSITION_ATTACHED_PIC) {
        av_log(nullptr, AV_LOG_INFO, "%s: video stream is attached pic\n", sourcePath_.c_str());
        video_ = nullptr;
        return complete;
    }
    return complete && video_->codecpar->width > 0 && video_->codecpar->height > 0;
}

int64_t AVStreamDemuxer::findStart() {
    const int64_t picture = findFirstTime(false), sound = findFirstTime(true);
    int64_t start = context_->start_time;
    if (start == AV_NOPTS_VALUE) start = picture;
    if (start == AV_NOPTS_VALUE || (sound != AV_NOPTS_VALUE && sound < start)) start = sound;
    if (start == AV_NOPTS_VALUE) return 0;
    if (picture != AV_NOPTS_VALUE && std::abs(picture - start) <= kPaddingUs) return picture;
    return start < 0 && start >= -kPaddingUs ? 0 : start;
}

// Looks into the first packets where the header doesn't tell, and keeps them.
int64_t AVStreamDemuxer::findFirstTime(bool audio) {
    const AVStream* stream = streamOf(audio);
    if (!stream) return AV_NOPTS_VALUE;
    if (stream->start_time == AV_NOPTS_VALUE && cacheOf(audio).empty()) {
        if (stream->nb_index_entries > 0)
            return fileTime(stream->index_entries[0].timestamp, stream);
        const AVPacketPtr packet = newAVPacket();
        if (readFile(packet.get(), audio)) cacheOf(audio).push(packet.get());
    }
    if (stream->start_time != AV_NOPTS_VALUE) return fileTime(stream->start_time, stream);
    const AVPacket* first = cacheOf(audio).front();
    return first ? fileTime(first->pts, stream) : AV_NOPTS_VALUE;
}

// Before build 151, x264 coded 4:4:4 in a way of its own. Only the first packet tells the build,
// and a decoder that begins behind it makes green pictures. Keeps that packet.
int AVStreamDemuxer::findX264Build() {
    if (!video_ || video_->codecpar->codec_id != AV_CODEC_ID_H264) return 0;
    const AVCodecParameters& stream = *video_->codecpar;
    const int profile =
        duzevuzuve::nalLengthSize(stream) > 0 ? stream.extradata[1] : stream.profile;
    if ((profile & ~FF_PROFILE_H264_INTRA) != FF_PROFILE_H264_HIGH_444_PREDICTIVE) return 0;
    const AVPacketPtr packet = newAVPacket();
    if (videoCache_.empty() && readFile(packet.get(), false)) videoCache_.push(packet.get());
    const AVPacket* first = videoCache_.front();
    if (!first) return 0;
    constexpr std::string_view kSignature = "x264 - core ";
    const std::string_view data(reinterpret_cast<const char*>(first->data), size_t(first->size));
    int build = 0;
    if (const size_t at = data.find(kSignature); at != data.npos)
        std::from_chars(data.data() + at + kSignature.size(), data.data() + data.size(), build);
    return build;
}

int64_t AVStreamDemuxer::findDuration() {
    // Without any times they can't be played, so that it isn't worth reading them to their end.
    if (habits_.times == Times::kOfNone) return 0;
    const bool guessed = context_->duration_estimation_method == AVFMT_DURATION_FROM_BITRATE &&
                         !habits_.countsPictures;
    // Until a recording ends, an FLV and a WMV say 0, and an AVI may say a billion pictures.
    const AVStream* first = video_ ? video_ : audio_;
    const bool doubtful = first->duration == 0 || (habits_.times == Times::kOfDecoding &&
                                                   first->nb_index_entries < first->nb_frames);
    const bool unfinished = doubtful && !isWholeFile(sourcePath_, part_);
    if (context_->duration <= 0 || guessed || unfinished) {
        const int64_t end = findMediaEnd(sourcePath_, part_);
        return end == AV_NOPTS_VALUE ? 0 : end - start_;
    }
    if (start_ > kPaddingUs && habits_.hasVagueLength) {
        const bool fromFirst = findMediaEnd(sourcePath_, part_) > context_->duration + start_ / 2;
        return std::max<int64_t>(context_->duration - (fromFirst ? 0 : start_), 0);
    }
    int64_t duration = 0;
    for (const AVStream* stream : {video_, audio_}) {
        if (!stream) continue;
        const bool told = stream->start_time != AV_NOPTS_VALUE && stream->duration > 0;
        if (!told) return std::max<int64_t>(context_->duration - countedPadding(), duration);
        duration = std::max(duration, findEnd(*stream));
    }
    const bool lastGrouped =
        habits_.times == Times::kOfSome || (habits_.times == Times::kOfPictures && !video_);
    return lastGrouped ? std::max(duration, findLastEnd()) : duration;
}

int64_t AVStreamDemuxer::countedPadding() const {
    if (!habits_.countsPadding || video_ || audio_->codecpar->sample_rate <= 0) return 0;
    const AVCodecParameters& sound = *audio_->codecpar;
    return av_rescale(sound.initial_padding, AV_TIME_BASE, sound.sample_rate);
}

// An MP3 tells how many samples its encoder has put before and behind the sound.
int64_t AVStreamDemuxer::findEnd(const AVStream& stream) const {
    if (stream.first_discard_sample > 0 && stream.codecpar->sample_rate > 0) {
        const int64_t samples = std::min(stream.first_discard_sample, stream.last_discard_sample);
        return av_rescale(samples, AV_TIME_BASE, stream.codecpar->sample_rate) - start_;
    }
    return fileTime(av_sat_add64(stream.start_time, stream.duration), &stream) - countedPadding();
}

// Programme streams time only some of their pictures, and transport streams only every few frames
// of sound: counts those behind the last time.
int64_t AVStreamDemuxer::findLastEnd() {
    constexpr int64_t kLastBytes = 1 << 19;
    const int64_t place = std::max<int64_t>(avio_size(context_->pb) - kLastBytes, 0);
    flush();
    avformat_seek_file(context_, -1, INT64_MIN, place, INT64_MAX, AVSEEK_FLAG_BYTE);
    int64_t end = 0;
    const AVStream* stream = video_ ? video_ : audio_;
    const AVPacketPtr packet = newAVPacket();
    for (; readFile(packet.get(), stream == audio_); av_packet_unref(packet.get())) {
        if (packet->dts != AV_NOPTS_VALUE) end = fileTime(packet->dts, stream) + reordering_;
        if (end > 0) end += stream_time_us(packet->duration, stream);
    }
    flush();
    seekFile(0);
    return end;
}

void AVStreamDemuxer::close() {
    flush();
    audio_ = video_ = nullptr;
    start_ = reordering_ = 0;
    firstSound_ = AV_NOPTS_VALUE;
    probed_ = false;
    reached_ = longestStep_ = 0;
    avformat_close_input(&context_);
}

AVDataQueue<AVPacket>& AVStreamDemuxer::cacheOf(bool audio) {
    if (audio) return audioCache_;
    return videoCache_;
}

void AVStreamDemuxer::flush() {
    audioCache_.clear();
    videoCache_.clear();
    latestShown_.clear();
    emptyAudio_ = {};
    readTo_ = AV_NOPTS_VALUE;
}

void AVStreamDemuxer::changeDemuxMode() {
    if (!context_) return;
    for (unsigned i = 0; i < context_->nb_streams; i++) {
        AVStream* each = context_->streams[i];
        const bool wanted =
            (each == audio_ && (mode_ & kDemuxAudio)) || (each == video_ && (mode_ & kDemuxVideo));
        each->discard = wanted ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
    }
    if (!(mode_ & kDemuxAudio)) audioCache_.clear();
    if (!(mode_ & kDemuxVideo)) videoCache_.clear();
}

bool AVStreamDemuxer::hasStream(bool audio) const {
    return streamOf(audio) && (mode_ & (audio ? kDemuxAudio : kDemuxVideo));
}

// Some containers lead to any packet, others to a key frame that is shown after pictures which
// follow it, or to one that is no whole picture. Then it goes farther back, until the picture at
// the time can be decoded.
int AVStreamDemuxer::seekToUs(int64_t us) {
    constexpr int64_t kStep = 500000;
    flush();
    if (!context_) return -1;
    av_log(nullptr, AV_LOG_INFO, "seek %s: seek time = %f\n", sourcePath_.c_str(), us / 1e6);
    us = std::min(us, INT64_MAX / 2);  // steps back grow to twice as much
    for (int64_t back = 0; back < us; back += std::max(back, kStep)) {
        if (seekFile(us - back) >= 0 &&
            (hasStream(false) ? reachWholePicture(us) : !missesAudio())) {
            lead_ = back;
            return 0;
        }
        flush();
    }
    lead_ = us;
    int result = seekFile(0);
    if (result < 0) result = seekFile(0, AVSEEK_FLAG_ANY);  // it begins without a key frame
    if (result < 0) result = av_seek_frame(context_, -1, start_, 0);  // or a little later
    if (result < 0)
        av_log(nullptr, AV_LOG_ERROR, "%s: %s while seeking, seek time : %f\n", sourcePath_.c_str(),
               avErrorString(result).c_str(), us / 1e6);
    return result;
}

// Only where the index tells of all key frames up to there.
bool AVStreamDemuxer::isNear(int64_t us) const {
    constexpr int64_t kRestart = 200000;  // a decoder takes a while to begin anew
    if (!video_ || readTo_ == AV_NOPTS_VALUE || video_->nb_index_entries == 0) return false;
    const int64_t time = av_rescale_q(us + start_, AV_TIME_BASE_Q, video_->time_base);
    const AVIndexEntry* entries = video_->index_entries;
    const int key = av_index_search_timestamp(video_, time, AVSEEK_FLAG_BACKWARD);
    return key >= 0 && entries[video_->nb_index_entries - 1].timestamp >= time &&
           fileTime(entries[key].timestamp, video_) <= readTo_ + std::max(lead_, kRestart);
}

int AVStreamDemuxer::seekFile(int64_t us, int flags) {
    lastShown_ = AV_NOPTS_VALUE;
    if (us == 0 && habits_.needsPlaceOfStart)
        return avformat_seek_file(context_, -1, 0, 0, 0, AVSEEK_FLAG_BYTE);
    int64_t target = 0;
    if (__builtin_add_overflow(us, start_, &target)) target = us;
    // Sound may have a packet before its start, which the decoder needs for the next one.
    if (us == 0 && audio_ && audio_->nb_index_entries > 0)
        target = std::min(target, stream_time_us(audio_->index_entries[0].timestamp, audio_));
    int stream = -1;  // whichever is read
    if (habits_.countsPictures && video_) {
        stream = video_->index;
        target = av_rescale_q(target, AV_TIME_BASE_Q, video_->time_base);
    }
    return avformat_seek_file(context_, stream, INT64_MIN, target, target, flags);
}

// Reads on to the first whole picture, and keeps what that needs, unless it is shown after the
// time. One that was renewed bit by bit took a while: a key frame behind it is a shorter way.
bool AVStreamDemuxer::reachWholePicture(int64_t us) {
    constexpr int64_t kRoundingUs = 1000;  // in milliseconds, by some containers
    constexpr int kMostStoredLate = 4;     // pictures that are shown before the key frame
    // Programme streams time only some of the pictures. The others follow one another.
    int64_t next = AV_NOPTS_VALUE;
    using duzevuzuve::PictureRefresh;
    PictureRefresh refresh(*video_->codecpar, PictureRefresh::Want::kFlawless);
    const AVPacketPtr packet = newAVPacket();
    bool reached = false;
    for (bool late = false; !late && readFile(packet.get(), false); av_packet_unref(packet.get())) {
        if (avpacket_get_min_ts(packet.get()) == INT64_MAX && habits_.times == Times::kOfSome) {
            if (next == AV_NOPTS_VALUE) continue;
            packet->dts = next;
            packet->pts = next + av_rescale_q(reordering_, AV_TIME_BASE_Q, video_->time_base);
        }
        if (packet->dts != AV_NOPTS_VALUE) next = packet->dts + packet->duration;
        const bool whole = refresh.completes(*packet);
        int64_t time = whole ? packet->pts : packet->dts;
        if (time == AV_NOPTS_VALUE && packet->dts != AV_NOPTS_VALUE)
            time = packet->dts + kMostStoredLate * packet->duration;
        late = fileTime(time, video_) > us + kRoundingUs;
        const bool isKeyFrame = whole && !refresh.hasBegun();
        if (isKeyFrame && !late) videoCache_.clear();
        if (whole || refresh.hasBegun()) videoCache_.push(packet.get());
        if (isKeyFrame && !late) return true;
        reached |= whole && !late;
    }
    return reached;
}

// By timestamps that are too early, a seek leads too far. Keeps the packets that it looks at.
bool AVStreamDemuxer::missesAudio() {
    constexpr int kPackets = 8;
    if (!hasStream(true) || audio_->codecpar->codec_id != AV_CODEC_ID_VORBIS) return false;
    const AVPacketPtr packet = newAVPacket();
    while (audioCache_.count() < kPackets && readFile(packet.get(), true))
        audioCache_.push(packet.get());
    return emptyAudio_.mends();
}

bool AVStreamDemuxer::read(AVPacket* packet, bool audio) {
    if (!hasStream(audio)) return false;
    if (!cacheOf(audio).read(packet) && !readFile(packet, audio)) return false;
    adjustPacketTs(packet, streamOf(audio));
    if (!audio && packet->dts != AV_NOPTS_VALUE) readTo_ = packet->dts;
    constexpr int kKeptSeconds = 60;
    if (audio && videoCache_.count() > frameRate_ * kKeptSeconds) videoCache_.clearPFrames();
    return true;
}

bool AVStreamDemuxer::readFile(AVPacket* packet, bool audio) {
    // Sound that doesn't turn up among this many pictures isn't waited for any longer.
    const int longestGap = std::max(60, 3 * frameRate_);
    int result = 0;
    for (int cached = 0; (result = av_read_frame(context_, packet)) >= 0;) {
        const AVStream* from = context_->streams[packet->stream_index];
        if (from == video_ && needsEarlierAlpha(*packet, from->codecpar->codec_id))
            packet->flags &= ~AV_PKT_FLAG_KEY;
        const bool empty = from == audio_ && emptyAudio_.skips(*packet, *from);
        if (from == streamOf(audio) && !empty) return true;
        if (empty || from != streamOf(!audio) || !hasStream(!audio)) {
            av_packet_unref(packet);
            continue;
        }
        cacheOf(!audio).push(packet);
        if (audio && ++cached > longestGap) {
            discardStream(true);
            return false;
        }
    }
    failed_ = result != AVERROR_EOF;
    for (unsigned i = 0; !failed_ && habits_.misnotesEnd && i < context_->nb_streams; ++i)
        context_->streams[i]->nb_index_entries = 0;
    av_log(nullptr, failed_ ? AV_LOG_ERROR : AV_LOG_INFO, "%s read eror: %s\n", sourcePath_.c_str(),
           avErrorString(result).c_str());
    return false;
}

int64_t AVStreamDemuxer::findBreak() {
    if (!context_) return -1;
    // However little a disk can't read, it isn't the file's end.
    if (context_->pb && context_->pb->error < 0) return reached_;

    // The last picture of a slow film may have no length of its own.
    const AVRational rate = video_ ? video_->avg_frame_rate : AVRational{};
    const int64_t frame = rate.num > 0 ? av_rescale(AV_TIME_BASE, rate.den, rate.num) : 0;
    const int64_t lost = habits_.forgetsLostEnd ? findLostLength(sourcePath_, part_) : 0;
    const int64_t promised = std::max(duration_, lost) - frame;
    if (reached_ >= promised - usualSurplus(promised) || lacksOnlyFragment()) return -1;
    if (failed_ || (context_->event_flags & kEndLost && reached_ > 0)) return reached_;
    if (habits_.times == Times::kOfSome) return -1;  // its length is that of its last packets

    for (unsigned i = 0; i < context_->nb_streams; ++i)
        context_->streams[i]->discard = AVDISCARD_DEFAULT;
    flush();
    const int64_t at = reachesEnd(promised) ? -1 : reached_;
    changeDemuxMode();
    return at;
}

// Whether all that the film's length promises is there.
bool AVStreamDemuxer::reachesEnd(int64_t promised) {
    if (habits_.times == Times::kOfPictures) return true;  // its length is that of its last packets
    const int64_t expected = promised - usualSurplus(promised);
    // One stream may be shorter than the others: do those reach the end?
    constexpr int64_t kStep = 500000;
    bool found = false;  // some containers lead to no place behind the last picture
    bool wasCut = false;
    for (int64_t back = 0; back < expected; back += std::max(back, kStep)) {
        if (seekFile(expected - back) < 0) continue;
        for (const AVPacketPtr packet = newAVPacket();
             reached_ < expected && av_read_frame(context_, packet.get()) >= 0;
             av_packet_unref(packet.get())) {
            adjustPacketTs(packet.get(), context_->streams[packet->stream_index]);
            found = true;
            wasCut = isWholeFlac(*packet, *context_->streams[packet->stream_index]);
        }
        if (reached_ >= expected || (found && (longestStep_ > 0 || !video_))) break;
    }
    if (wasCut || !found || reached_ >= expected) return true;
    if (context_->event_flags & kEndLost) return false;

    // The last picture may stand for a while.
    constexpr int64_t kLongestStand = 3600 * int64_t{AV_TIME_BASE};  // some headers are wrong
    const std::optional<bool> whole = isWholeFile(sourcePath_, part_);
    if (whole) return *whole && reached_ >= promised - kLongestStand;
    const int64_t usual = habits_.times == Times::kOfAll ? longestStep_ : 0;
    return reached_ >= expected - usual;
}

// An MP4 that is recorded in fragments ends within one when the recorder crashes. Nothing else
// tells of what is missing there; a film that was only loaded in part has a longer one in its
// header.
bool AVStreamDemuxer::lacksOnlyFragment() const {
    bool lacks = false;
    for (const AVStream* stream : {video_, audio_}) {
        const int entries = stream ? stream->nb_index_entries : 0;
        const AVDictionaryEntry* header =
            entries > 0 ? av_dict_get(stream->metadata, "mov_s_duration", nullptr, 0) : nullptr;
        if (!header) continue;
        const AVIndexEntry& last = stream->index_entries[entries - 1];
        const int64_t listed = stream_time_us(last.timestamp, stream);
        if (std::atoll(header->value) * 1000 >= listed ||
            stream_time_us(stream->duration, stream) > listed + AV_TIME_BASE)
            return false;
        lacks |= last.pos + last.size > avio_size(context_->pb);
    }
    return lacks;
}

int64_t AVStreamDemuxer::fileTime(int64_t time, const AVStream* stream) const {
    if (time == AV_NOPTS_VALUE) return time;
    return stream_time_us(time, stream) - start_;
}

void AVStreamDemuxer::adjustPacketTs(AVPacket* packet, const AVStream* stream) {
    packet->pts = fileTime(packet->pts, stream);
    packet->dts = fileTime(packet->dts, stream);
    packet->duration = stream_time_us(packet->duration, stream);
    if (packet->pts == AV_NOPTS_VALUE && packet->dts == AV_NOPTS_VALUE) return;

    if (stream == audio_ && packet->dts == packet->pts)
        packet->pts = packet->dts = exactSoundTime(packet->pts);
    constexpr int64_t kLongestReordering = 500000;
    const bool reordered = stream == video_;
    if (reordered && !probed_ && habits_.times == Times::kOfShowing &&
        packet->pts != AV_NOPTS_VALUE)
        packet->dts = AV_NOPTS_VALUE;
    // Only on its way does their reader learn that pictures are shown in another order.
    const bool onlyDecoding = reordered && habits_.times == Times::kOfDecoding;
    if (onlyDecoding && reordering_ > 0 && packet->dts != AV_NOPTS_VALUE)
        packet->pts = AV_NOPTS_VALUE;
    if (packet->dts == AV_NOPTS_VALUE)
        packet->dts = reordered
                          ? std::min(packet->pts - kLongestReordering, findEarliest(packet->pts))
                          : packet->pts;
    if (packet->pts == AV_NOPTS_VALUE) {
        packet->pts = packet->dts + (reordered ? reordering_ : 0);
        if (reordered) packet->flags |= kPacketPtsGuessed;
    }
    // Where only decoding has times, the first picture is meant for that of the first decoding.
    if (onlyDecoding) packet->pts -= reordering_, packet->dts -= reordering_;
    reached_ = std::max(reached_, packet->pts + packet->duration);
    if (!reordered) return;
    if (lastShown_ != AV_NOPTS_VALUE)
        longestStep_ = std::max(longestStep_, std::abs(packet->pts - lastShown_));
    lastShown_ = packet->pts;
}

// As many frames behind the first one as the rounded time says. So a song that is cut in two goes
// on with the next sample.
int64_t AVStreamDemuxer::exactSoundTime(int64_t time) const {
    const AVRational frame =
        firstSound_ == AV_NOPTS_VALUE ? AVRational{} : soundFrame(*audio_->codecpar);
    if (frame.num <= 0) return time;
    const int64_t count = av_rescale_q(time - firstSound_, AV_TIME_BASE_Q, frame);
    const int64_t exact = firstSound_ + av_rescale_q(count, frame, AV_TIME_BASE_Q);
    return std::abs(exact - time) <= kMillisecond ? exact : time;
}

// No picture to come is shown before this time: none is stored behind more than 16 that follow it.
// Screen recordings may have minutes between two of them.
int64_t AVStreamDemuxer::findEarliest(int64_t shown) {
    constexpr size_t kMostReordered = 16;
    latestShown_.push_back(shown);
    if (latestShown_.size() > kMostReordered + 1) latestShown_.pop_front();
    return *std::ranges::min_element(latestShown_);
}

void AVStreamDemuxer::getAVStreamParameters(AVStreamParameters& params, bool audio) const {
    AVStream* source = streamOf(audio);
    if (!source) return;
    params.sideData.clear();
    if (audio) {
        avcodec_parameters_copy(params.codecpar, source->codecpar);
        return;
    }
    videostream_get_parameters(context_, source, params);
    if (x264Build_ > 0) av_dict_set_int(&params.options, "x264_build", x264Build_, 0);
    for (const int type : {kSideDataAmbientViewing, kSideDataDolbyVision}) {
        int size = 0;
        if (const uint8_t* data =
                av_stream_get_side_data(source, AVPacketSideDataType(type), &size))
            params.new_side_data(type)->setData(data, size);
    }
}
