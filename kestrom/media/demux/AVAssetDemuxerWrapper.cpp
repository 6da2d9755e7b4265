/*
 * Picks a demuxer in prepare() and forwards the other calls to it. FFmpeg's comes first, and a
 * joined one takes its place where the file has more than one piece; the device's reader is the
 * last resort. Until one is prepared, reads and seeks fail.
 */
#include "kestrom/media/demux/AVAssetDemuxerWrapper.h"

#include "kestrom/core/Assert.h"
#include "kestrom/media/demux/AVAssetDemuxer.h"
#include "kestrom/media/demux/AVStreamDemuxer.h"
#include "kestrom/media/demux/JoinedDemuxer.h"
#include "kestrom/media/demux/MediaPieces.h"

int AVAssetDemuxerWrapper::prepare(DemuxMode mode, bool probe) {
    KESTROM_ASSERT(!demuxer_);
    if (sourcePath_.empty()) return -1;
    if (tryFFmpeg_ && use(std::make_unique<AVStreamDemuxer>(sourcePath_), mode, probe) >= 0) {
        auto parts = findMediaPieces(sourcePath_, context_->iformat->name);
        // The result can be ignored: if the joined demuxer fails, use() leaves the first one in
        // place.
        if (parts.size() > 1)
            use(std::make_unique<JoinedDemuxer>(sourcePath_, std::move(parts)), mode, probe);
        return 0;
    }
    tryFFmpeg_ = false;
    av_log(nullptr, AV_LOG_INFO, "%s fallback to AVAssetDemuxer\n", givenPath_.c_str());
    return use(std::make_unique<AVAssetDemuxer>(givenPath_), mode, probe);
}

// Changes nothing on failure. The fields are copied because code of the base class, such as
// getVideoInfo(), reads them from this object.
int AVAssetDemuxerWrapper::use(std::unique_ptr<AVDemuxer> demuxer, DemuxMode mode, bool probe) {
    if (const int result = demuxer->prepare(mode, probe); result < 0) return result;
    demuxer_ = std::move(demuxer);
    duration_ = demuxer_->duration();
    pieces_ = demuxer_->pieces();
    context_ = demuxer_->formatContext();
    probed_ = demuxer_->isProbed();
    mode_ = mode;
    return 0;
}

void AVAssetDemuxerWrapper::close() {
    demuxer_.reset();
    context_ = nullptr;
    pieces_.clear();
    probed_ = false;
}

void AVAssetDemuxerWrapper::changeDemuxMode() {
    // reselectDemuxMode() has already stored the new mode in mode_.
    if (demuxer_) demuxer_->reselectDemuxMode(mode_);
}

int AVAssetDemuxerWrapper::seekToUs(int64_t us) {
    return demuxer_ ? demuxer_->seekToUs(us) : -1;
}

bool AVAssetDemuxerWrapper::read(AVPacket* packet, bool audio) {
    return demuxer_ && demuxer_->read(packet, audio);
}

bool AVAssetDemuxerWrapper::hasStream(bool audio) const {
    return demuxer_ && demuxer_->hasStream(audio);
}

void AVAssetDemuxerWrapper::getAVStreamParameters(AVStreamParameters& params, bool audio) const {
    if (demuxer_) demuxer_->getAVStreamParameters(params, audio);
}
