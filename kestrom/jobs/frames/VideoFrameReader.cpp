#include "kestrom/jobs/frames/VideoFrameReader.h"

#include "kestrom/core/SizeUtils.h"

namespace duzevuzuve {

VideoFrameReader::VideoFrameReader(const std::string& path, const FrameExtractionConfig& config,
                                   std::function<bool()> cancel)
    : input_(path), config_(config), cancel_(std::move(cancel)) {}

bool VideoFrameReader::open() {
    if (!extractFramesInfo()) {
        av_log(nullptr, AV_LOG_ERROR, "VideoFrameReader: Failed to extract frame information\n");
        return false;
    }
    Extent2D size{uint32_t(input_.info.displayWidth), uint32_t(input_.info.displayHeight)};
    const Extent2D largest{uint32_t(config_.width), uint32_t(config_.height)};
    if (config_.width > 0 && config_.height > 0 &&
        uint64_t{largest.width} * largest.height < uint64_t{size.width} * size.height)
        size = zoomResolution(size, largest, false);
    const AVSampleAttributes format(config_.pixFmt, int(size.width), int(size.height), {0, 1});
    rawReader_ = std::make_unique<AVRawFrameReader>(
        input_, format, cancel_, AVReadingOptions{.useHwDecoder = true, .applyRotation = true});
    return true;
}

bool VideoFrameReader::extractFramesInfo() {
    const auto demuxer = AVDemuxer::createDemuxer(input_.path);
    if (!demuxer || demuxer->prepare(kDemuxBoth) < 0 || !demuxer->hasStream(false)) return false;
    input_.checkInput(demuxer.get());
    return mediaInfo_VideoValid(input_.info) && tsMgr_.extractTimeInfos(*demuxer);
}

std::shared_ptr<AVFrame> VideoFrameReader::readFrame(int index) {
    if (!rawReader_ || tsMgr_.getTimestampByIndex(index) == AV_NOPTS_VALUE) return nullptr;
    const bool ahead = index >= next_ && tsMgr_.getNearestKeyframeIndex(index) <= next_;
    if (!ahead) next_ = seek(index) ? index : INT_MAX;
    std::shared_ptr<AVFrame> frame;
    while (next_ <= index) frame = readNext();
    if (frame && next_ == index + 1) return postProcessing(frame.get());
    av_log(nullptr, AV_LOG_ERROR, "VideoFrameReader: Failed to read frame %d\n", index);
    return nullptr;
}

bool VideoFrameReader::seek(int index) {
    return rawReader_->prepareReader({tsMgr_.frameTimes[index], INT64_MAX});
}

// A picture is known by its time: some that a file holds can't be decoded and never come.
std::shared_ptr<AVFrame> VideoFrameReader::readNext() {
    std::shared_ptr<AVFrame> frame;
    rawReader_->read(frame);
    next_ = frame ? tsMgr_.getIndexByTimestamp(frame->pts) + 1 : INT_MAX;
    return frame;
}

std::shared_ptr<AVFrame> VideoFrameReader::postProcessing(AVFrame* frame) {
    if (!postFilter_)
        postFilter_ = std::make_unique<SafeFilter>(rawReader_->getVideoFilterDesc(frame));
    const AVFrame* converted = postFilter_->sendRecvFrameWithoutKeepInput(frame);
    return converted ? std::shared_ptr<AVFrame>(av_frame_clone(converted), AVFrameDeleter())
                     : nullptr;
}

}  // namespace duzevuzuve
