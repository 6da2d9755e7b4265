/*
 * Decodes a film, scales and turns its pictures, and encodes them into a new file on the job's
 * thread. transcode() opens the reader and the output, and transcodeFrames() takes one picture at
 * a time; the first one opens the encoder and starts the muxer, since their settings depend on it.
 * Encoded packets come back through onEncodedDataRecvCB(), which writes them. VideoAlphaRecodec
 * keeps this path but replaces the filters, so that its result shows the transparency as grey
 * pictures.
 */
#include "kestrom/jobs/recodec/VideoRecodecCommon.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "kestrom/core/Extent2D.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/core/TimeCost.h"
#include "kestrom/jobs/JobOutput.h"
#include "kestrom/media/filter/FilterDescriptions.h"

namespace duzevuzuve {

VideoRecodecCommon::VideoRecodecCommon(const JobDesc& desc, std::shared_ptr<EventReporter> reporter,
                                       const VideoEncSetting& setting)
    : VideoHandlerCommon(desc.inputs.empty() ? JobInput() : desc.inputs[0]),
      reporter_(std::move(reporter), *this),
      desc_(desc),
      setting_(setting) {
    convertFps_ = false;
    snapSize_ = false;
    // Just one of the two given leaves the limits as they were.
    if (setting.width != 0 && setting.height != 0) {
        maxWidth_ = setting.width;
        maxHeight_ = setting.height;
    }
}

void VideoRecodecCommon::threadLoopInternal() {
    const TimeCost cost("videoRecodec");
    reporter_.restart();
    if (transcode()) reporter_.complete();
    // Let go after a failure too: transcodeFrames() takes a missing encoder_ as the sign of the
    // first picture.
    encoder_.reset();
    muxer_.reset();
    reader_.reset();
    scaleFilter_.reset();
}

bool VideoRecodecCommon::transcode() {
    if (!openReader([this] { return isQuit(); }) || !reader_->prepareReader())
        return reporter_.failInput(input_.path + " open or prepare reader failed", input_.path,
                                   "there is no film in it");
    JobOutput output;
    if (const std::string error = output.open(desc_.outFile, desc_.inputs); !error.empty())
        return reporter_.fail("open muxer failed", error);
    // Written under the part path. finish() comes after close(), once the muxer has written its
    // end, and isn't reached when an earlier step fails or the job is stopped.
    muxer_ = std::make_unique<AVStreamMuxer>(output.partPath());
    if (!transcodeFrames() || isQuit()) return false;
    const int status = muxer_->close();
    if (status < 0) return reporter_.fail("the output can't be written: " + describeError(status));
    const std::string error = output.finish();
    return error.empty() || reporter_.fail(error);
}

bool VideoRecodecCommon::transcodeFrames() {
    const int64_t start = input_.trim.getStartUs();
    constexpr int64_t kRounding = 1000;  // by containers that count milliseconds
    ProcessReportContext progress(reporter_, AVTimeRange(start, input_.getRealEnd()).getDuration(),
                                  0);
    std::shared_ptr<AVFrame> frame;
    KGL::Extent2D size;
    while (reader_->read(frame) && frame) {
        const int64_t pts = frame->pts - start;
        progress.report(pts);
        // Recordings may change their size on the way.
        const KGL::Extent2D before =
            std::exchange(size, {uint32_t(frame->width), uint32_t(frame->height)});
        // A filter built for the old size can't take the new one.
        if (size != before) scaleFilter_.reset();
        AVFrame* scaled = doFrameScale(frame.get());
        if (!scaled) return reporter_.fail(input_.path + ": a picture can't be converted");
        const bool first = !encoder_;
        if (first && !openOutput(*scaled)) return false;
        // Lets the result begin with a picture: if the first comes at 40000 us, it is encoded at 0
        // and again at 40000; at 900 us, just once.
        if (first && pts > kRounding && !encode(scaled, 0)) return false;
        if (!encode(scaled, pts)) return false;
    }
    // The loop ends the same way on an error as at the end of the film, so the code tells them
    // apart.
    if (reader_->errorCode() != 0)
        return reporter_.fail(input_.path + " can't be read to its end",
                              input_.path + ": " + describeError(reader_->errorCode()));
    if (!encoder_) return reporter_.fail(input_.path + " has no picture in the range");
    // Brings out the packets the encoder still holds, through the same callback.
    encoder_->encodeEOF(this);
    return true;
}

bool VideoRecodecCommon::openOutput(const AVFrame& frame) {
    VideoEncSetting setting = setting_;
    setting.framerate = outFps_;
    // No turn is passed on, because the filters have already turned the pictures.
    encoder_ = openFrameEncoder(setting, frame, kOrientation0);
    if (!encoder_)
        return reporter_.fail("open video encoder failed",
                              input_.path + ": there is no encoder for these settings");
    return (prepareMuxer(encoder_->getStreamParameters()) && muxer_->start()) ||
           reporter_.fail("open muxer failed", desc_.outFile + ": " + muxer_->whyNotStarted());
}

bool VideoRecodecCommon::encode(AVFrame* frame, int64_t pts) {
    frame->pts = pts;
    // The type from the source file would otherwise be forced on the encoder.
    frame->pict_type = AV_PICTURE_TYPE_NONE;
    const int status = encoder_->encodePushRecv(frame, this);
    if (status < 0 && status != AVERROR_EXIT)
        return reporter_.fail("encoding failed for interp:" + avErrorString(status));
    // The packets are written inside the callback, which returns nothing, so a failed write shows
    // here.
    return muxer_->error() >= 0 ||
           reporter_.fail("the output can't be written: " + describeError(muxer_->error()));
}

void VideoRecodecCommon::onEncodedDataRecvCB(AVPacket* packet) {
    // Containers ask this of the last picture only, which stays as long as in the film.
    const float fps = input_.info.frameRate > 0 ? input_.info.frameRate : float(outFps_);
    // At 25 a second this is 40000 us. With a range of 10 s, a packet at 9.98 s gets the 20000
    // left, and one past the end the full length.
    const int64_t length = std::lround(1e6F / fps);
    const int64_t end = std::min(input_.trim.getEndUs(), mediaInfo_PicturesEnd(input_.info));
    const int64_t left = end - input_.trim.getStartUs() - packet->pts;
    packet->duration = left > 0 ? std::min(left, length) : length;
    muxer_->write(packet, 0);
}

std::string VideoRecodecCommon::getVideoScaleFilterString(const AVFrame* frame) {
    // Scaled before it is turned, so the size is that of the picture as it lies in the file.
    std::string filters = getFFmpegImageScaleDesc(frame, outWidth_, outHeight_);
    if (needDoColorSpaceConvert(frame))
        appendFilterString(filters, ",", "colorspace=all=bt709:range=tv");
    appendFilterString(filters, ",",
                       getFFmpegImageRotateDesc(frame, VideoOrientation(input_.info.rotation)));
    appendFilterString(filters, ",", getFFmpegImageFormatDesc(frame, AV_PIX_FMT_YUV420P));
    return filters;
}

namespace {

VideoEncSetting alphaSetting() {
    VideoEncSetting setting;
    setting.gopsize = 3;
    setting.rcmode = kRateConstantQuality;
    setting.crf = 17;
    setting.hwencoder = false;
    setting.profile = "high";
    return setting;
}

}  // namespace

VideoAlphaRecodec::VideoAlphaRecodec(const JobDesc& desc, std::shared_ptr<EventReporter> reporter)
    : VideoRecodecCommon(desc, std::move(reporter), alphaSetting()) {
    maxWidth_ = maxHeight_ = 1024;
}

bool VideoAlphaRecodec::needRecodecAlpha(const std::string& path) {
    constexpr float kLongestGop = 0.3F;
    MediaInfo info;
    info.updateInfo(path);
    // H.264 with a group of 0.25 is kept; one of 0.5 is encoded again, as is any other codec.
    return info.videoCodecId != AV_CODEC_ID_H264 || mediaInfo_GopSize(info) > kLongestGop;
}

// Studio formats keep transparency in other pixel formats than those for the web.
AVSampleAttributes VideoAlphaRecodec::getReaderFormat() {
    AVSampleAttributes format = VideoRecodecCommon::getReaderFormat();
    const AVPixFmtDescriptor* decoded = av_pix_fmt_desc_get(AVPixelFormat(input_.info.pixelFormat));
    const uint64_t kinds = decoded ? decoded->flags : 0;
    // Palette formats carry the alpha flag too, but are left to the usual format. An unknown pixel
    // format has no description and counts as having no flags.
    if (kinds & AV_PIX_FMT_FLAG_ALPHA && !(kinds & AV_PIX_FMT_FLAG_PAL))
        format.format = AV_PIX_FMT_YUVA420P;
    return format;
}

std::string VideoAlphaRecodec::getVideoScaleFilterString(const AVFrame* frame) {
    // Without an alpha plane the picture's own brightness becomes the grey.
    std::string filters = frame->format == AV_PIX_FMT_YUVA420P ? "alphaextract" : "null";
    appendFilterString(
        filters, ",",
        getFFmpegImageScaleDescByFormat(frame, outWidth_, outHeight_, AV_PIX_FMT_GRAY8));
    appendFilterString(filters, ",",
                       getFFmpegImageRotateDesc(frame, VideoOrientation(input_.info.rotation)));
    appendFilterString(filters, ",", getFFmpegImageFormatDesc(frame, AV_PIX_FMT_GRAY8));
    return filters;
}

}  // namespace duzevuzuve
