/*
 * Probes a media file once and answers questions from what it found. The init method sorts the
 * path by source type: films and sounds go through a demuxer into a MediaInfo, other known sources
 * give a picture's raw attributes. The getters read that stored result, and many choose the
 * description by `streamed`. Only getSpotTimeUs goes back to the file, through the demuxer that
 * init keeps on request.
 */
#include "kestrom/app/OrielMediaInfo.h"

#include <algorithm>
#include <cstdlib>

#include "kestrom/app/Numbers.h"
#include "kestrom/app/Registrations.h"
#include "kestrom/core/AVPtr.h"
#include "kestrom/core/SaturatingCast.h"
#include "kestrom/jobs/EncSettingFromMedia.h"
#include "kestrom/source/Source.h"

// Films and sounds are described by `info`, pictures by `picture`; the other one stays empty.
struct OrielMediaInfo::Media {
    // Follows from the type of the path, before the file is opened, so it stays true for a film
    // that can't be read.
    bool streamed = false;
    MediaInfo info;
    duzevuzuve::SourceRawAttribute picture;
    std::shared_ptr<AVDemuxer> demuxer;  // reads the video; null when it wasn't to be kept
};

OrielMediaInfo::OrielMediaInfo(std::unique_ptr<Media> media) : media_(std::move(media)) {}
// Media is complete only here, and unique_ptr needs the complete type to delete it, so the header
// can't default this.
OrielMediaInfo::~OrielMediaInfo() = default;

std::shared_ptr<OrielMediaInfo> OrielMediaInfo::init(const std::string& path, bool keepDemuxer) {
    registerEngine();
    auto media = std::make_unique<Media>();
    const duzevuzuve::SourceType type = duzevuzuve::parseSourceType(path);
    media->streamed = duzevuzuve::isAVSourceType(type);
    if (media->streamed) {
        const auto demuxer = AVDemuxer::createDemuxer(path);
        if (demuxer->prepare(kDemuxBoth) >= 0) {
            media->info.updateInfo(demuxer.get());
            if (keepDemuxer) {
                demuxer->discardStream(true);
                media->demuxer = demuxer;
            }
        }
    } else if (type != duzevuzuve::kSourceNone) {
        const auto source =
            duzevuzuve::Source::createMediaSource(nullptr, nullptr, path, type, false);
        if (source) media->picture = source->getRawAttribute();
    }
    // The constructor is private, out of make_shared's reach. A failed probe also ends here, with
    // an empty description instead of a null pointer.
    return std::shared_ptr<OrielMediaInfo>(new OrielMediaInfo(std::move(media)));
}

bool OrielMediaInfo::hasStream(bool audio) const {
    if (media_->streamed)
        return audio ? mediaInfo_ContainAudio(media_->info) : mediaInfo_ContainVideo(media_->info);
    return !audio && width() != 0 && height() != 0;
}

int64_t OrielMediaInfo::durationMs() const {
    const int64_t us =
        media_->streamed ? mediainfo_MediaDuration(media_->info) : media_->picture.duration;
    return us / 1000;
}

int OrielMediaInfo::width() const {
    return media_->streamed ? media_->info.width : int(media_->picture.video.size.width);
}

int OrielMediaInfo::height() const {
    return media_->streamed ? media_->info.height : int(media_->picture.video.size.height);
}

int OrielMediaInfo::displayWidth() const {
    return media_->streamed ? media_->info.displayWidth : width();
}

int OrielMediaInfo::displayHeight() const {
    return media_->streamed ? media_->info.displayHeight : height();
}

int OrielMediaInfo::rotation() const {
    // A picture's orientation counts quarter turns, so 1 gives 90. The film's values below turn
    // the opposite way: 270 gives 90, and 90 gives -90.
    if (!media_->streamed) return media_->picture.video.orientation * 90;
    switch (media_->info.rotation) {
        case kOrientation90:
            return -90;
        case kOrientation180:
            return 180;
        case kOrientation270:
            return 90;
        default:
            return 0;
    }
}

float OrielMediaInfo::frameRate() const {
    return mediaInfo_ContainVideo(media_->info) ? media_->info.frameRate : 0;
}

float OrielMediaInfo::gopSize() const {
    return media_->streamed ? mediaInfo_GopSize(media_->info) : 0;
}

int OrielMediaInfo::channels() const {
    return media_->info.channels;
}

int OrielMediaInfo::sampleRate() const {
    return media_->info.sampleRate;
}

std::string OrielMediaInfo::getCodecName(bool audio) const {
    const int id = audio ? media_->info.audioCodecId : media_->info.videoCodecId;
    return id ? avcodec_get_name(AVCodecID(id)) : "";
}

int64_t OrielMediaInfo::getBitRate(bool audio) const {
    return audio ? media_->info.audioBitRate : media_->info.videoBitRate;
}

std::string OrielMediaInfo::getInfoString() const {
    return media_->streamed ? mediaInfo_ToString(media_->info) : "";
}

int64_t OrielMediaInfo::getSpotTimeUs(int64_t time, int type) {
    AVDemuxer* demuxer = media_->demuxer.get();
    const AVPacketPtr packet = newAVPacket();
    // Without a kept demuxer the time comes back as given; after a failed seek or read, as
    // usableTime left it.
    if (!demuxer || demuxer->seekToUs(time = usableTime(time)) < 0 ||
        !demuxer->read(packet.get(), false))
        return time;
    const int64_t reached = packet->pts;
    if (type != 1 && type != 2) return reached;
    int64_t next = reached;
    // Reads on to the first key frame with another time than the one reached. If the file ends
    // before that, `next` still equals `reached`, and both types return it.
    do {
        av_packet_unref(packet.get());
        if (!demuxer->read(packet.get(), false)) break;
        if (packet->flags & AV_PKT_FLAG_KEY) next = packet->pts;
    } while (next == reached);
    // If a seek to 3 s reaches 2 s and the next key frame is at 4.5 s, type 1 gives 4.5 s and type
    // 2 gives 2 s. At equal distance type 2 takes the next one.
    const bool reachedIsNearer = std::abs(time - reached) < std::abs(next - time);
    return type == 2 && reachedIsNearer ? reached : next;
}

int64_t OrielMediaInfo::getLosslessCompressedSize(int64_t startMs, int64_t endMs) const {
    const MediaInfo& info = media_->info;
    if (!mediaInfo_VideoValid(info)) return 0;
    const int64_t start = std::min(usableTimeMs(startMs) * 1000, info.duration);
    const int64_t end = std::min(usableTimeMs(endMs) * 1000, info.duration);
    int64_t bitRate = duzevuzuve::video_compress_get_bitrate(info);
    if (mediaInfo_AudioValid(info))
        bitRate += mediaInfo_NeedTranscodeAudio(info) ? 128000 : info.audioBitRate;
    // Microseconds times bit/s, over 8 bits and a million: 10 s at 4,128,000 bit/s make 5,160,000
    // bytes. The product is formed in double because it could overflow an int64_t; a range that
    // ends before it starts counts as 0.
    return saturatedInt64(double(std::max<int64_t>(end - start, 0)) * double(bitRate) / 8e6);
}
