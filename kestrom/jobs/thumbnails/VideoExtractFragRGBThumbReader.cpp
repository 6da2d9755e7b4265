/*
 * Collects the thumbnails of a fragment while they are extracted, answers those who wait for them
 * and encodes the same pictures for the cache. The extractor calls storeThumb() for each picture
 * and finish() at the end, while clients ask from other threads. The mutex guards frames_,
 * requests_ and done_; the encoder and data_ work outside it, so that a slow encoder doesn't hold
 * up clients.
 */
#include "kestrom/jobs/thumbnails/VideoExtractFragRGBThumbReader.h"

#include <algorithm>
#include <utility>

#include "kestrom/media/encode/LibX2645Encoder.h"

namespace duzevuzuve {

bool VideoExtractFragRGBThumbReader::requestThumb(const ThumbRequest& request) {
    std::lock_guard lock(mutex_);
    // Looking and queueing under one lock keeps storeThumb() from adding the awaited picture in
    // between, which would leave the request without its answer.
    const bool waits = !isReady(request.time);
    if (waits) requests_.push_back(request);
    return waits;
}

void VideoExtractFragRGBThumbReader::clearThumbReq(const std::shared_ptr<EventReporter>& client) {
    std::lock_guard lock(mutex_);
    std::erase_if(requests_, [&](const ThumbRequest& each) { return each.isFrom(client); });
}

bool VideoExtractFragRGBThumbReader::hasThumbReq() const {
    std::lock_guard lock(mutex_);
    return !requests_.empty();
}

bool VideoExtractFragRGBThumbReader::isReady(int64_t time) const {
    // The caller holds the mutex. Times rise, so a picture at or after the wanted time settles the
    // matter: with the last one at 400000, a request for 400000 is ready and one for 410000 waits
    // for the next picture or the end.
    return !frames_.empty() && (done_ || time <= frames_.back()->pts);
}

std::shared_ptr<AVFrame> VideoExtractFragRGBThumbReader::getThumb(int64_t time) {
    std::lock_guard lock(mutex_);
    if (!isReady(time)) return nullptr;
    const auto next = std::upper_bound(frames_.begin(), frames_.end(), time,
                                       [](int64_t t, const auto& frame) { return t < frame->pts; });
    return next == frames_.begin() ? frames_.front() : next[-1];
}

bool VideoExtractFragRGBThumbReader::storeThumb(const AVFrame& thumb, int rate) {
    // Two clones, because the encoder's has its picture type changed below while clients may
    // already read the other.
    const AVFramePtr encoded(av_frame_clone(&thumb));
    std::shared_ptr<AVFrame> shown(av_frame_clone(&thumb), AVFrameDeleter());
    // An encoder reads a frame as large as the first one.
    if (!encoded || !shown ||
        (data_ && (thumb.width != data_->width || thumb.height != data_->height)))
        return false;
    ThumbRequests answered;
    {
        std::lock_guard lock(mutex_);
        frames_.push_back(std::move(shown));
        // Those who must wait on move to the front; the answered ones follow, still in their
        // order.
        const auto first =
            std::stable_partition(requests_.begin(), requests_.end(),
                                  [this](const ThumbRequest& each) { return !isReady(each.time); });
        answered.assign(first, requests_.end());
        requests_.erase(first, requests_.end());
    }
    // Reported without the lock: a client that calls getThumb() from its event would otherwise
    // block on it for ever.
    for (const ThumbRequest& each : answered) each.report(kThumbReady);

    if (!encoder_ && !openEncoder(thumb, rate)) return false;
    // Otherwise the type that the source's decoder left in the frame would tell the encoder which
    // kind of picture to make.
    encoded->pict_type = AV_PICTURE_TYPE_NONE;
    return encoder_->encodePushRecv(encoded.get(), this) >= 0;
}

ThumbRequests VideoExtractFragRGBThumbReader::finish() {
    // Draining brings the last packets into data_, so it has to come before the encoder goes.
    if (encoder_) encoder_->encodeEOF(this);
    encoder_.reset();
    std::lock_guard lock(mutex_);
    done_ = true;
    return std::exchange(requests_, {});
}

bool VideoExtractFragRGBThumbReader::openEncoder(const AVFrame& first, int rate) {
    data_ = std::make_shared<VideoFragThumbData>();
    data_->range = range();
    data_->width = first.width;
    data_->height = first.height;
    data_->frameRate = rate;
    data_->setMetaDictFromAVFrame(first);

    // Small, quick, and with key frames so close that any thumbnail is soon decoded.
    VideoEncSetting setting;
    setting.width = first.width;
    setting.height = first.height;
    setting.framerate = rate;
    setting.rcmode = kRateConstantQuality;
    setting.crf = 27;
    setting.forceIdr = true;
    setting.gopsec = 0.2F;
    setting.preset = "ultrafast";
    setting.pixfmt = first.format;
    setting.threads = 1;
    setting.checkBitrate();
    setting.print();
    encoder_ = std::make_unique<LibX2645Encoder>();
    const bool opened =
        encoder_->open(AV_CODEC_ID_H264, setting, [&first](AVStreamParameters& stream) {
            AVCodecParameters& codec = *stream.codecpar;
            codec.color_range = first.color_range;
            codec.color_primaries = first.color_primaries;
            codec.color_trc = first.color_trc;
            codec.color_space = first.colorspace;
            codec.chroma_location = first.chroma_location;
        });
    // A failed encoder is dropped, so the next storeThumb() opens another one and starts with
    // fresh data_.
    if (opened)
        data_->extradata = encoder_->getStreamParameters().getCodecExtradata();
    else
        encoder_.reset();
    return opened;
}

void VideoExtractFragRGBThumbReader::onEncodedDataRecvCB(AVPacket* packet) {
    if (AVPacket* kept = av_packet_clone(packet))
        data_->packets.emplace_back(kept, AVPacketDeleter());
}

}  // namespace duzevuzuve
