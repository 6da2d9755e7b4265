/*
 * Cuts a film's pictures to a time range in one of two ways. Where format, rotation and codec
 * allow it, cut() hands the open demuxer to GopCutter; otherwise convert() starts again from the
 * input path and encodes the pictures. Both fill one muxer on the part file of a JobOutput, which
 * run() finishes only after the muxer has closed without error.
 */
#include "kestrom/jobs/trim/VideoAccurateTrimer.h"

#include <algorithm>

#include "kestrom/jobs/JobOutput.h"
#include "kestrom/jobs/MediaFormats.h"
#include "kestrom/jobs/convert/AVConverterContext.h"
#include "kestrom/jobs/convert/VideoConverter.h"
#include "kestrom/jobs/trim/GopCutter.h"

namespace duzevuzuve {
namespace {

// H.264 or HEVC. Pictures are turned upright where the container can't tell how they lie.
VideoFormatID outputFormat(const std::string& path) {
    return carriesRotation(parseVideoFmt(path)) ? kVideoMp4 : kVideoMkv;
}

// Copied pictures can't be turned, so a rotated film passes only if the format carries rotation. A
// demuxer without a format context counts as timed.
bool isCopyable(const AVDemuxer& demuxer, VideoFormatID format) {
    const AVFormatContext* file = demuxer.formatContext();
    const bool timed = !file || std::string(file->iformat->name) != "mpeg";  // every packet is
    const AVStreamParameters stream = demuxer.getAVStreamParameters(false);
    const bool upright = stream.rotation == kOrientation0 || carriesRotation(format);
    return timed && upright && GopCutter::suits(*stream.codecpar);
}

}  // namespace

int VideoAccurateTrimer::run() {
    const auto demuxer = AVDemuxer::createDemuxer(task_.inputPath);
    if (!demuxer) return -1;
    if (const int status = demuxer->prepare(kDemuxVideo, true); status < 0) return status;
    if (!demuxer->hasStream(false)) return -1;

    JobOutput output;
    std::string error = output.open(task_.outputPath, {JobInput(task_.inputPath)});
    if (error.empty()) {
        AVStreamMuxer muxer(output.partPath());
        int status = isCopyable(*demuxer, outputFormat(task_.outputPath)) ? cut(*demuxer, muxer)
                                                                          : convert(muxer);
        // The status may still be 0 here; the minimum makes it -1 but keeps a lower error.
        if (!muxer.prepared()) status = std::min(status, -1);  // nothing lies in the range
        // Closed after a failure too, and ahead of finish(), so that the part file is complete by
        // then.
        const int closed = muxer.close();
        if (status < 0 || closed < 0) return std::min(status, closed);
        error = output.finish();
    }
    if (error.empty()) return 0;
    av_log(nullptr, AV_LOG_ERROR, "%s\n", error.c_str());
    return AVERROR(EIO);
}

int VideoAccurateTrimer::cut(AVDemuxer& demuxer, AVStreamMuxer& muxer) {
    JobInput input(task_.inputPath);
    input.trim.setRange(std::max<int64_t>(task_.trimStart, 0),
                        task_.trimEnd > 0 ? task_.trimEnd : INT64_MAX);
    const int status =
        GopCutter(demuxer, muxer, input.trim.getStartUs(), input.trim.getEndUs()).run();
    return status >= 0 && input.isCutOff(demuxer) ? AVERROR_INVALIDDATA : status;
}

int VideoAccurateTrimer::convert(AVStreamMuxer& muxer) {
    JobInput input(task_.inputPath);
    // GopCutter counts the end as inside its range; here an end of 2000000 becomes 2000001, to
    // keep a picture at exactly 2000000.
    input.trim.setRange(std::max<int64_t>(task_.trimStart, 0),
                        task_.trimEnd > 0 ? task_.trimEnd + 1 : INT64_MAX);
    VideoEncSetting setting;
    const VideoFormatID format = outputFormat(task_.outputPath);
    checkVideoEncSettingForConverter(setting, input, format);
    const auto converter = std::make_shared<VideoConverter>(input, format, setting, nullptr);
    if (!converter->prepareConvert()) return -1;
    AVConverterContext pictures(converter, input.trim.getStartUs(), input, 0);
    int status = 0;
    while (status >= 0 && pictures.readPacket()) {
        // The parameters are taken once a first packet has been read. Without one the muxer stays
        // unprepared, which run() turns into an error.
        if (!muxer.prepared() &&
            !(muxer.prepare(pictures.getStreamInfo().parameters) && muxer.start()))
            return AVERROR(EIO);
        status = muxer.write(pictures.packet(), 0);
        pictures.packetWritten();
    }
    // A failure can end the loop just as the last packet does, so it is asked for here and
    // outranks the status.
    return pictures.failed() ? AVERROR_INVALIDDATA : status;
}

}  // namespace duzevuzuve
