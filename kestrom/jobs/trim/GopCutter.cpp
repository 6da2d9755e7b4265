#include "kestrom/jobs/trim/GopCutter.h"

#include <algorithm>
#include <cstring>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/jobs/JobDesc.h"
#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"
#include "kestrom/media/demux/MediaInfo.h"
#include "kestrom/media/demux/NalUnits.h"
#include "kestrom/media/encode/LibX2645Encoder.h"

namespace duzevuzuve {
namespace {

// Puts its parameter sets in front of every key frame.
class TrimSyncEncoder : public LibX2645Encoder {
    bool init_avctx(AVCodecContext* context, const EncSetting& setting) override {
        context->flags &= ~AV_CODEC_FLAG_GLOBAL_HEADER;
        return LibX2645Encoder::init_avctx(context, setting);
    }
};

bool isError(int status) {
    return status < 0 && status != AVERROR_EOF && status != AVERROR(EAGAIN);
}

const char* encoderName(AVCodecID codec) {
    return codec == AV_CODEC_ID_HEVC ? "libx265" : "libx264";
}

// H.264 keeps red, green and blue as it does brightness and colours in full: only the film's
// description tells the difference. x264 doesn't know them by their own name.
int formatInFile(AVCodecID codec, int format) {
    if (codec != AV_CODEC_ID_H264) return format;
    return format == AV_PIX_FMT_GBRP     ? AV_PIX_FMT_YUV444P
           : format == AV_PIX_FMT_GBRP10 ? AV_PIX_FMT_YUV444P10
                                         : format;
}

// The stream's own parameter sets, as units of a packet.
std::vector<uint8_t> parameterSets(const AVCodecParameters& stream) {
    const int lengthSize = nalLengthSize(stream);
    NalUnit sets{stream.extradata, size_t(stream.extradata_size)};
    AVBSFContext* bsf = nullptr;
    if (lengthSize > 0) {
        const bool hevc = stream.codec_id == AV_CODEC_ID_HEVC;
        av_bsf_alloc(av_bsf_get_by_name(hevc ? "hevc_mp4toannexb" : "h264_mp4toannexb"), &bsf);
        avcodec_parameters_copy(bsf->par_in, &stream);
        av_bsf_init(bsf);
        sets = {bsf->par_out->extradata, size_t(bsf->par_out->extradata_size)};
    }
    std::vector<uint8_t> units;
    for (const NalUnit unit : splitNalUnits(sets, 0)) appendNalUnit(units, unit, lengthSize);
    av_bsf_free(&bsf);
    return units;
}

}  // namespace

bool GopCutter::suits(const AVCodecParameters& film) {
    if (film.codec_id != AV_CODEC_ID_H264 && film.codec_id != AV_CODEC_ID_HEVC) return false;
    const AVCodec* encoder = avcodec_find_encoder_by_name(encoderName(film.codec_id));
    const int wanted = formatInFile(film.codec_id, film.format);
    for (const AVPixelFormat* known = encoder ? encoder->pix_fmts : nullptr;
         known && *known != AV_PIX_FMT_NONE; ++known)
        if (*known == wanted) return true;
    return wanted == AV_PIX_FMT_NONE;  // not known before it is decoded
}

GopCutter::GopCutter(AVDemuxer& demuxer, AVStreamMuxer& muxer, int64_t start, int64_t end)
    : demuxer_(demuxer),
      muxer_(muxer),
      start_(start),
      end_(end),
      stream_(demuxer.getAVStreamParameters(false)),
      lengthSize_(nalLengthSize(*stream_.codecpar)) {}

int GopCutter::run() {
    // Earlier than needed: the first group may refer to the one before it.
    constexpr int64_t kMargin = 1000000;
    // A film that begins within a group has no key frame to seek to at its beginning.
    if (start_ > kMargin) check(demuxer_.seekToUs(start_ - kMargin));
    for (Gop gop; status_ >= 0 && !done_ && readGop(gop); remember(std::move(gop))) place(gop);
    if (!begun_) begin(findEnd());
    finishStretch();
    writeLast();
    return status_;
}

bool GopCutter::readGop(Gop& gop) {
    gop = {};
    const auto add = [&gop](AVPacketPtr packet) {
        gop.min = std::min(gop.min, packet->pts);
        gop.max = std::max(gop.max, packet->pts);
        gop.packets.push_back(std::move(packet));
    };
    if (next_) add(std::move(next_));
    for (AVPacketPtr packet = newAVPacket(); demuxer_.read(packet.get(), false);
         packet = newAVPacket()) {
        if (packet->flags & AV_PKT_FLAG_KEY && !gop.packets.empty()) {
            next_ = std::move(packet);
            break;
        }
        add(std::move(packet));
    }
    return !gop.packets.empty();
}

// Live streams may have groups that only renew the picture bit by bit.
bool GopCutter::beginsWhole(const Gop& gop) const {
    return PictureRefresh(*stream_.codecpar, PictureRefresh::Want::kWhole)
        .completes(*gop.packets[0]);
}

void GopCutter::remember(Gop gop) {
    constexpr size_t kRenewals = 3;  // after so many of them, a picture is flawless
    if (beginsWhole(gop)) earlier_.clear();
    earlier_.push_back(std::move(gop));
    if (earlier_.size() > kRenewals) earlier_.pop_front();
}

void GopCutter::place(const Gop& gop) {
    int64_t next = INT64_MAX;
    for (const AVPacketPtr& packet : gop.packets)
        if (packet->pts >= start_)
            next = std::min(next, packet->pts);
        else
            lastBefore_ = std::max(lastBefore_, packet->pts);
    if (gop.max < start_) return;
    goesOn_ = gop.max > end_;
    if (!begun_) begin(next, gop.min < start_);
    if (gop.min > end_) {
        done_ = true;
        return;
    }
    const bool anew = isTrueKeyFrame(*stream_.codecpar, *gop.packets[0]);
    const bool joined = gop.packets[0]->flags & kPacketBeginsRecording;
    const bool torn = !(gop.packets[0]->flags & AV_PKT_FLAG_KEY);
    if (gop.min <= start_ || gop.max >= end_ || torn || (joined && !anew)) {
        encode(gop);
    } else if (lastCopied_ || anew) {
        finishStretch();
        copy(gop, true);
    } else if (stream_.codecpar->codec_id == AV_CODEC_ID_HEVC) {
        encodeLeading(gop);
        finishStretch();
        copy(gop, false);
    } else {
        encode(gop);  // behind other pictures, H.264 can't begin with such a key frame
    }
}

// The picture that stands when the range begins is shown from there on, unless the next one follows
// soon. It lies in the group that comes now, or in the one before.
void GopCutter::begin(int64_t next, bool liesInNext) {
    begun_ = true;
    if (lastBefore_ == INT64_MIN || next - start_ <= kLongPictureUs || status_ < 0) return;
    standing_ = lastBefore_;
    if (liesInNext || earlier_.empty()) return;
    Gop before = std::move(earlier_.back());
    earlier_.pop_back();
    encode(before);
    finishStretch();
    earlier_.push_back(std::move(before));
}

void GopCutter::copy(const Gop& gop, bool withLeading) {
    for (const AVPacketPtr& packet : gop.packets) {
        if (!withLeading && gop.isLeading(*packet)) continue;
        std::vector<uint8_t> data;
        if (foreignSets_) data = parameterSets(*stream_.codecpar);
        foreignSets_ = false;
        data.insert(data.end(), packet->data, packet->data + packet->size);
        lastDecodeTime_ = packet->dts;
        write(*packet, data);
    }
    lastCopied_ = true;
}

void GopCutter::encode(const Gop& gop) {
    if (!decoder_ && !startStretch(gop)) return;
    for (const AVPacketPtr& packet : gop.packets) {
        if ((packet->pts >= start_ && packet->pts <= end_) || packet->pts == standing_) {
            wanted_.insert(packet->pts);
            decodeTimes_.push_back(lastDecodeTime_ = packet->dts);
        }
        decoder_->decodePushRecv(packet.get(), this);
    }
}

// The pictures that are shown before the key frame. The group's others are copied behind them, so
// these are decoded before the key frame's own time.
void GopCutter::encodeLeading(const Gop& gop) {
    int64_t count = 0;
    for (const AVPacketPtr& packet : gop.packets) count += gop.isLeading(*packet);
    if (count == 0 || earlier_.empty()) return;  // without that, no player shows them
    if (!decoder_ && !startStretch(gop)) return;

    const int64_t limit = gop.packets[0]->dts;
    const int64_t from = std::max(lastDecodeTime_, limit - 10000 * (count + 1));
    for (int64_t i = 1; i <= count; ++i)
        decodeTimes_.push_back(from + (limit - from) * i / (count + 1));
    for (const AVPacketPtr& packet : gop.packets) {
        if (gop.isLeading(*packet)) wanted_.insert(packet->pts);
        // They refer to nothing else.
        if (packet->pts <= gop.packets[0]->pts) decoder_->decodePushRecv(packet.get(), this);
    }
}

bool GopCutter::startStretch(const Gop& gop) {
    decoder_ = std::make_unique<FFmpegAVStreamDecoder>();
    lastCopied_ = false;
    if (!decoder_->open(stream_)) {
        check(AVERROR_DECODER_NOT_FOUND);
        return false;
    }
    if (needsEarlier(gop))
        for (const Gop& before : earlier_)
            for (const AVPacketPtr& packet : before.packets)
                decoder_->decodePushRecv(packet.get(), this);
    return true;
}

void GopCutter::finishStretch() {
    if (!decoder_) return;
    decoder_->decodeEOF(this);
    if (decoder_->refused().hadLongStretch()) check(AVERROR_INVALIDDATA);
    if (encoder_) check(encoder_->encodeEOF(this));
    decoder_.reset();
    encoder_.reset();
    wanted_.clear();
    decodeTimes_.clear();
}

void GopCutter::onDecodedDataRecvCB(AVFrame* frame) {
    if (wanted_.erase(frame->pts) == 0 || status_ < 0) return;
    // Torn pictures at the film's beginning don't come out of the decoder.
    while (!wanted_.empty() && *wanted_.begin() < frame->pts && !decodeTimes_.empty()) {
        wanted_.erase(wanted_.begin());
        decodeTimes_.pop_front();
    }
    if (frame->pts == standing_) frame->pts = start_;
    frame->format = formatInFile(stream_.codecpar->codec_id, frame->format);
    if (!encoder_) {
        const AVCodecParameters& source = *stream_.codecpar;
        VideoEncSetting setting;
        setting.codecname = encoderName(source.codec_id);
        setting.width = frame->width;
        setting.height = frame->height;
        // What pictures may cost is reckoned by it: nothing, at less than one a second.
        constexpr int kSlow = 10, kUsual = 25;
        const int rate = int(av_q2d_wrapper(stream_.frameRate));
        setting.framerate = rate < kSlow ? kUsual : rate;
        setting.pixfmt = frame->format;
        const auto adjust = [&source](AVStreamParameters& stream) {
            stream.codecpar->sample_aspect_ratio = source.sample_aspect_ratio;
            stream.codecpar->color_range = source.color_range;
            stream.codecpar->color_primaries = source.color_primaries;
            stream.codecpar->color_trc = source.color_trc;
            stream.codecpar->color_space = source.color_space;
            stream.codecpar->chroma_location = source.chroma_location;
        };
        auto encoder = std::make_unique<TrimSyncEncoder>();
        if (!encoder->open(source.codec_id, setting, adjust))
            return check(AVERROR_ENCODER_NOT_FOUND);
        encoder_ = std::move(encoder);
    }
    check(encoder_->encodePushRecv(frame, this));
}

void GopCutter::onEncodedDataRecvCB(AVPacket* packet) {
    if (!decodeTimes_.empty()) {
        packet->dts = std::min(decodeTimes_.front(), packet->pts);
        decodeTimes_.pop_front();
    }
    // Whoever copies HEVC on puts the film's parameter sets behind the encoder's.
    const bool rename = stream_.codecpar->codec_id == AV_CODEC_ID_HEVC;
    std::vector<uint8_t> data;
    for (const NalUnit unit : splitNalUnits({packet->data, size_t(packet->size)}, 0))
        appendNalUnit(data, rename ? NalUnit(withSetsRenamed(unit)) : unit, lengthSize_);
    foreignSets_ = true;
    write(*packet, data);
}

void GopCutter::write(const AVPacket& packet, const std::vector<uint8_t>& data) {
    if (status_ < 0) return;
    if (!muxer_.prepared() && !(muxer_.prepare(stream_) && muxer_.start()))
        return check(AVERROR(EIO));
    if (last_) check(muxer_.write(last_.get(), 0));
    last_ = newAVPacket();
    check(av_new_packet(last_.get(), int(data.size())));
    if (status_ < 0) return;
    memcpy(last_->data, data.data(), data.size());
    av_packet_copy_props(last_.get(), &packet);
}

// Where the pictures of the range end, as far as that is known.
int64_t GopCutter::findEnd() {
    if (goesOn_) return end_;
    MediaInfo film;
    film.updateInfo(&demuxer_);
    return std::min(end_, mediaInfo_PicturesEnd(film));
}

void GopCutter::writeLast() {
    if (!last_ || status_ < 0) return;
    const int64_t length = findEnd() - last_->pts;
    if (length > kLongPictureUs) last_->duration = length;
    check(muxer_.write(last_.get(), 0));
}

// Keeps the first error.
void GopCutter::check(int status) {
    if (isError(status) && status_ >= 0) status_ = status;
}

}  // namespace duzevuzuve
