/*
 * Turns the packets of one stream into frames, one packet a step. A step takes up changed
 * attributes, asks under waitMutex_ whether reading makes sense, reads, and compares the
 * generations and pass count that came along with those taken last, so that flushes and drains
 * fall between the packets of different seeks and passes. Only then does the packet go to a
 * decoder, which is made on demand, in hardware first and in software after failures, until the
 * stream is given up. Seeks and rests from other threads merely wake the loop.
 */
#include "kestrom/source/AVSourceCommonRender.h"

#include <utility>

#include "kestrom/core/EngineError.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"
#include "platform/Memory.h"

namespace duzevuzuve {

AVSourceCommonRender::AVSourceCommonRender(AVSourceContext context, AVMediaType media,
                                           Threading threading)
    : CustomThread(true),
      context_(std::move(context)),
      ownThread_(threading == Threading::kOwnThread),
      media_(media) {
    // Source 7 names its thread "7_vhandle" for pictures, "7_ahandle" otherwise.
    const char* suffix = media == AVMEDIA_TYPE_VIDEO ? "_vhandle" : "_ahandle";
    threadName_ = std::to_string(context_.sourceId) + suffix;
}

void AVSourceCommonRender::seekStream(const PlayPeriod& parent, const PlayPeriod& source,
                                      bool /*onRenderThread*/) {
    // Must come before the notify: the woken thread asks the reader whether the seek changed, and
    // would sleep on if the reader didn't know yet.
    context_.reader->seekStream(media_, parent, source);
    std::lock_guard lock(waitMutex_);  // a decoder about to sleep mustn't miss this
    notify();
}

void AVSourceCommonRender::switchStream(bool active, bool onRenderThread) {
    if (ownThread_) {
        if (active) {
            startThread();
        } else {
            stopThread();
        }
    } else if (onRenderThread) {
        // Without a thread of its own, the decoder belongs to the render thread, so a switch from
        // elsewhere does nothing. The exchange lets only the change from active to inactive tear
        // down.
        if (std::exchange(activeOnCaller_, active) && !active) decodeRenderEnd();
    }
}

void AVSourceCommonRender::giveWay(bool rests) {
    std::lock_guard lock(waitMutex_);
    // Only the end of a rest needs a wake-up; its beginning is noticed by mayReadLocked() before
    // the next read.
    if (std::exchange(rests_, rests) && !rests) notify();
}

void AVSourceCommonRender::threadLoopInternal() {
    while (!isQuit()) {
        ++loopCount_;
        if (decodeRenderLoop()) continue;
        std::unique_lock lock(waitMutex_);
        sleep(lock, [this] { return mayReadLocked(); });
    }
    decodeRenderEnd();
    // The play point is far away. What a decoder frees lies between small pieces that stay.
    platform::returnFreeMemory();
}

bool AVSourceCommonRender::decodeRenderLoop() {
    // Called on its own line so that the subclass takes its attributes even when contextDirty_
    // alone would lead to the update.
    const bool attributeChanged = checkRenderAttribute();
    if (attributeChanged || contextDirty_) {
        contextDirty_ = false;
        doRenderEvent(RenderEvent::kUpdate);
    }
    {
        // The lock covers the test alone, so the render thread needn't wait while a packet is read
        // and decoded.
        std::lock_guard lock(waitMutex_);
        if (!mayReadLocked()) return false;
    }
    const bool got = readPacket();
    // Needed without a packet, too: a seek right to the end must reach seekTaken_, or
    // decodeEndOfStream() would take the end for that of the seek before.
    checkReadPtsInfo();
    if (!got) {
        decodeEndOfStream();
    } else if (packet_.packet->size > 0) {  // to a decoder, an empty one is the end of the stream
        decodePacket();
    }
    return true;
}

bool AVSourceCommonRender::mayReadLocked() const {
    if (rests_) return false;
    // Nothing has been queued for the newest seek yet, so whether the queue is full or complete
    // tells only about an older one.
    if (queue().seek().generation != seekTaken_.generation) return true;
    if (context_.reader->seekInfoChanged(media_, ptsInfo_)) return true;
    return !queue().isComplete() && queue().hasAvailSpace();
}

void AVSourceCommonRender::decodeRenderEnd() {
    decoder_.reset();
    packet_.reset();
    context_.reader->closeStream(media_);
    needKeyFrame_ = true;
    doRenderEvent(RenderEvent::kDelete);
    contextDirty_ = true;
    // Hardware gets its tries again at the next start, whereas unsupported_ and forceSoftware_
    // outlast this.
    hwFailures_ = 0;
    badPackets_ = 0;
}

bool AVSourceCommonRender::readPacket() {
    return context_.reader->readPacket(media_, packet_, ptsInfo_);
}

void AVSourceCommonRender::checkReadPtsInfo() {
    if (std::exchange(settingTaken_, ptsInfo_.settingGeneration) != ptsInfo_.settingGeneration) {
        contextDirty_ = false;
        doRenderEvent(RenderEvent::kUpdate);
    }
    // The order matters: kFlush clears what belongs to the old seek, then seekTaken_ changes, and
    // only then may goOn() hand out frames, since they are queued under seekTaken_.
    if (ptsInfo_.seekGeneration != seekTaken_.generation) {
        if (!ptsInfo_.goesOn) flushDecoder();
        doRenderEvent(RenderEvent::kFlush);
        seekTaken_ = SeekInfo(ptsInfo_);
        badPackets_ = 0;
        if (ptsInfo_.goesOn) goOn();
    } else if (packet_.wraps != wrapsTaken_) {
        reportBreak();
        // The frames drained here belong to the pass that ends. wrapsTaken_ keeps its old value
        // until the last line because their times are worked out with it.
        decPkt(nullptr);
        doRenderEvent(RenderEvent::kLoopSwitch);
        flushDecoder();
    }
    wrapsTaken_ = packet_.wraps;
}

void AVSourceCommonRender::flushDecoder() {
    // The noise that AAC fills bands with goes on from whatever was decoded before, even behind a
    // flush: only a new decoder gives the same sound every time.
    if (media_ == AVMEDIA_TYPE_AUDIO) {
        decoder_.reset();
    } else if (decoder_) {
        decoder_->flush();
    }
    needKeyFrame_ = true;
}

void AVSourceCommonRender::decodePacket() {
    if (!decoder_) createDecoder();
    const AVPacket* packet = packet_.packet.get();
    // Tries the same packet again with each new decoder. As createDecoder() asks for a key frame,
    // any other packet is discarded then, and decoding resumes at the next key frame.
    while (decoder_) {
        if (forceSoftware_ && !decoder_->isSoftware()) {
            createDecoder();
            continue;
        }
        needKeyFrame_ = needKeyFrame_ && !(packet->flags & AV_PKT_FLAG_KEY);
        if (needKeyFrame_ || !doFilterPacket(packet_)) {
            av_log(nullptr, AV_LOG_INFO, "discard pkt %f flag=%d, size=%d\n", packet->pts / 1e6,
                   packet->flags, packet->size);
            return;
        }
        if (!isStreamError(decPkt(packet))) return;
        if (decoder_->isSoftware()) {
            // It goes on behind a damaged spot by itself.
            constexpr int kHopeless = 500;
            // Compared with == so that a bad stretch is reported once; a decoded frame sets the
            // count back to 0.
            if (++badPackets_ == RefusedPackets::kLongStretch) reportUndecodable();
            if (badPackets_ == kHopeless) giveUp();
            return;
        }
        ++hwFailures_;
        createDecoder();
    }
}

void AVSourceCommonRender::decodeEndOfStream() {
    // Handles the end once for each seek. Both values start at -1, so an end before the first seek
    // does nothing.
    if (std::exchange(eofHandled_, seekTaken_.generation) == seekTaken_.generation) return;
    // Drained first, so that the last frames are queued before the subclass hears that nothing
    // more comes.
    decPkt(nullptr);
    doRenderEvent(RenderEvent::kEndOfStream);
    // An export never goes back, and the next clips' decoders need the memory.
    if (context_.states && context_.states->compiling()) decoder_.reset();
    av_log(nullptr, AV_LOG_INFO, "%s %s reach eof\n",
           context_.reader->getSourceRawAttribute().path.c_str(), getMediaTypeString(media_));
}

void AVSourceCommonRender::createDecoder() {
    constexpr int kMostHwFailures = 3;
    decoder_.reset();
    needKeyFrame_ = true;
    if (unsupported_) return;
    AVStreamParameters params;
    context_.reader->getStreamParamters(media_, params);
    if (!forceSoftware_ && hwFailures_ < kMostHwFailures) {
        decoder_ = createHwDecoder(params);
        // No decoder, or a software one, counts as a failure, too. After three without a hardware
        // frame between them, hardware isn't asked any more.
        if (!decoder_ || decoder_->isSoftware()) ++hwFailures_;
    }
    if (!decoder_) decoder_ = createSoftDecoder(params);
    if (!decoder_) giveUp();
}

void AVSourceCommonRender::giveUp() {
    decoder_.reset();
    // Reports and discards only once. The empty decoder_ also ends the loop in decodePacket().
    if (std::exchange(unsupported_, true)) return;
    reportUndecodable();
    context_.reader->discardStream(media_);
}

void AVSourceCommonRender::reportUndecodable() const {
    AVStreamParameters params;
    context_.reader->getStreamParamters(media_, params);
    const AVCodecID codec = params.codecpar->codec_id;
    reportError(avcodec_find_decoder(codec)
                    ? std::string("its ") + (media_ == AVMEDIA_TYPE_VIDEO ? "picture" : "sound") +
                          " is damaged and can't be decoded"
                    : std::string("this build can't decode ") + avcodec_get_name(codec));
}

void AVSourceCommonRender::reportError(const std::string& reason) const {
    if (!context_.states) return;
    const std::string path = context_.reader->getSourceRawAttribute().path;
    context_.states->mediaErrors().report(path, reason);
}

// The file ends before the clip's part of it does. A clip that needs nothing from behind the break
// never asks for it.
void AVSourceCommonRender::reportBreak() const {
    // Negative means no break. A break at 12340000 us in a file of 60 s reads "breaks off after
    // 12.3 of 60 seconds".
    const int64_t at = context_.reader->getBreak(media_);
    if (at < 0) return;
    const std::string reason =
        vformat2string("breaks off after %.1f of %.0f seconds", double(at) / 1e6,
                       double(context_.reader->getSourceRawAttribute().duration) / 1e6);
    // It may be gone by now.
    reportError(describeUnreadableFile(context_.reader->getSourceRawAttribute().path, reason));
}

std::shared_ptr<AVStreamDecoder> AVSourceCommonRender::createHwDecoder(
    const AVStreamParameters& params) {
    return createSoftDecoder(params);
}

std::shared_ptr<AVStreamDecoder> AVSourceCommonRender::createSoftDecoder(
    const AVStreamParameters& params) {
    auto decoder = std::make_shared<FFmpegAVStreamDecoder>();
    return decoder->open(params) ? decoder : nullptr;
}

int AVSourceCommonRender::decPkt(const AVPacket* packet) {
    if (!decoder_) return 0;
    return packet ? decoder_->decodePushRecv(packet, this) : decoder_->decodeEOF(this);
}

void AVSourceCommonRender::onDecodedDataRecvCB(AVFrame* /*frame*/) {
    badPackets_ = 0;
    // A software frame proves nothing about the hardware, so it leaves that count alone.
    if (decoder_ && !decoder_->isSoftware()) hwFailures_ = 0;
}

bool AVSourceCommonRender::onDecoderCallerExit() {
    return ownThread_ && isQuit();
}

}  // namespace duzevuzuve
