/*
 * Reads samples through the device's asset reader. prepare() first settles whether sound comes as
 * stored or decoded by the device, since the parser and the stream parameters depend on it, and
 * ends with a seek, which starts the reading. Pictures go straight to the caller, while stored
 * sound passes through the parser unless that declines the codec. reached_ follows the last timed
 * sample of either stream, for findBreak().
 */
#include "kestrom/media/demux/AVAssetDemuxer.h"

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/Assert.h"
#include "kestrom/media/demux/VideoStreamGeometry.h"

int AVAssetDemuxer::prepare(DemuxMode mode, bool) {
    KESTROM_ASSERT(!reader_);
    reader_ = std::make_unique<platform::AssetReader>(givenPath_);
    const bool audio = reader_->hasTrack(true);
    const bool video = reader_->hasTrack(false);
    if (!audio && !video) {
        close();
        return -1;
    }
    duration_ = reader_->duration();
    if (!video) checkStoredSound();
    parseFromStart_ =
        !video && !decoded_ && reader_->track(true)->codecpar->codec_id == AV_CODEC_ID_FLAC;
    if (audio) parser_ = std::make_unique<AVAssetPacketParser>(getAVStreamParameters(true));
    reselectDemuxMode(mode);
    return seekToUs(0);
}

// Reads one sample as a trial. Only a failure with an error text switches to decoded sound; an
// empty track without one stays as it is. The sample isn't lost, as prepare() seeks to 0
// afterwards.
void AVAssetDemuxer::checkStoredSound() {
    const AVPacketPtr packet = newAVPacket();
    if (reader_->copyNextSample(true, packet.get()) || reader_->error().empty()) return;
    av_log(nullptr, AV_LOG_WARNING, "%s AVAssetReader can not read: %s\n", givenPath_.c_str(),
           reader_->error().c_str());
    reader_->decodeAudio();
    decoded_ = true;
}

void AVAssetDemuxer::close() {
    reader_.reset();
    parser_.reset();
    decoded_ = parseFromStart_ = false;
}

int AVAssetDemuxer::seekToUs(int64_t us) {
    if (!reader_) return -1;
    constexpr int64_t kPreRoll = 2000000;
    // A seek to 10 s keeps sound that ends at 8 s or later. This matters most where reading
    // restarts at 0: readSound() then skips all that lies before.
    preRollStart_ = us - kPreRoll;
    if (parser_) parser_->closectx();
    reader_->startReading(parseFromStart_ ? 0 : us);
    return 0;
}

bool AVAssetDemuxer::hasStream(bool audio) const {
    return reader_ && reader_->hasTrack(audio) && (mode_ & (audio ? kDemuxAudio : kDemuxVideo));
}

bool AVAssetDemuxer::read(AVPacket* packet, bool audio) {
    if (!hasStream(audio)) return false;
    if (!audio) return readSample(packet, false);
    if (decoded_ || !parser_->open()) return readSound(packet);
    while (!parser_->getPacket(packet)) {
        const bool more = readSound(packet);
        // Null makes the parser give out what it still holds. The caller's packet carries the
        // input here, so it is emptied before a frame is put into it.
        parser_->parse(more ? packet : nullptr);
        av_packet_unref(packet);
        if (!more) return parser_->getPacket(packet);
    }
    return true;
}

int64_t AVAssetDemuxer::findBreak() {
    // An error text means that reading stopped short, at the end of the last sample; -1 means no
    // break.
    return reader_ && !reader_->error().empty() ? reached_ : -1;
}

bool AVAssetDemuxer::readSample(AVPacket* packet, bool audio) {
    if (!reader_->copyNextSample(audio, packet)) return false;
    if (packet->pts != AV_NOPTS_VALUE) reached_ = packet->pts + packet->duration;
    return true;
}

bool AVAssetDemuxer::readSound(AVPacket* packet) {
    while (readSample(packet, true)) {
        if (packet->pts == AV_NOPTS_VALUE || packet->pts + packet->duration >= preRollStart_)
            return true;
        av_packet_unref(packet);
    }
    return false;
}

void AVAssetDemuxer::getAVStreamParameters(AVStreamParameters& params, bool audio) const {
    AVStream* stream = reader_ ? reader_->track(audio) : nullptr;
    if (!stream) return;
    if (!audio) {
        videostream_get_parameters(reader_->asset(false), stream, params);
        return;
    }
    avcodec_parameters_copy(params.codecpar, stream->codecpar);
    if (!decoded_) return;
    // The description has to match the samples handed out, so the stored codec's extradata goes
    // too.
    params.setCodecTypeAndId(AVMEDIA_TYPE_AUDIO, AV_CODEC_ID_PCM_S16LE);
    params.setCodecExtradata(nullptr, 0);
    params.codecpar->format = AV_SAMPLE_FMT_S16;
    params.codecpar->bits_per_coded_sample = 16;
}
