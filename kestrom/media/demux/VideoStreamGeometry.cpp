/*
 * Works out how a stored picture is turned and stretched for display, and gathers this with the
 * codec's parameters into one record. The rotation comes from the metadata or else from the
 * display matrix, and is brought into one turn. The display size comes from the shape of the
 * pixels alone; rotation doesn't swap its sides.
 */
#include "kestrom/media/demux/VideoStreamGeometry.h"

#include <cmath>
#include <cstdlib>
#include <cstring>

#include "kestrom/core/FFmpegUtils.h"

extern "C" {
#include <libavutil/display.h>
#include <libavutil/eval.h>
}

namespace {

double rotateEntry(const AVStream* stream) {
    const AVDictionaryEntry* entry = av_dict_get(stream->metadata, "rotate", nullptr, 0);
    if (!entry || !*entry->value) return 0;
    char* end = nullptr;
    const double degrees = av_strtod(entry->value, &end);
    // Text left behind the number makes the whole entry count as 0, so that the matrix is asked
    // instead.
    return *end ? 0 : degrees;
}

double displayMatrixRotation(const AVStream* stream) {
    const uint8_t* matrix = av_stream_get_side_data(stream, AV_PKT_DATA_DISPLAYMATRIX, nullptr);
    if (!matrix) return 0;
    // FFmpeg gives counterclockwise degrees; the minus makes them clockwise, like those of the
    // "rotate" entry.
    const double degrees = -av_display_rotation_get(reinterpret_cast<const int32_t*>(matrix));
    return std::isfinite(degrees) ? degrees : 0;  // a matrix of zeros turns nothing
}

}  // namespace

double get_rotation(const AVStream* stream) {
    double theta = rotateEntry(stream);
    if (!theta) theta = displayMatrixRotation(stream);
    // Brings -90 to 270. The 0.9 lets angles just short of a full turn end up near 0: 359.5
    // becomes -0.5, so the result can lie slightly below 0.
    theta -= 360 * std::floor(theta / 360 + 0.9 / 360);
    // Only warns; the odd angle is returned as it is.
    if (std::abs(theta - 90 * std::round(theta / 90)) > 2)
        av_log(nullptr, AV_LOG_WARNING, "Odd rotation angle. %f is no quarter turn.\n", theta);
    return theta;
}

VideoOrientation videostream_get_rotation(const AVStream* stream) {
    const double rotation = get_rotation(stream);
    av_log(nullptr, AV_LOG_INFO, "video counterclockwise rotation %f\n", 360 - rotation);
    return rotateToOrientation(rotation);
}

void vieostream_get_display_size(AVFormatContext* context, AVStream* stream, int width, int height,
                                 int* displayWidth, int* displayHeight) {
    *displayWidth = width;
    *displayHeight = height;
    AVRational pixel = av_guess_sample_aspect_ratio(context, stream, nullptr);
    // An unknown shape, which FFmpeg gives as 0/1, counts as square.
    if (pixel.num <= 0 || pixel.den <= 0) pixel = {1, 1};
    const int64_t wide = int64_t(width) * pixel.num;
    const int64_t high = int64_t(height) * pixel.den;
    if (wide <= 0 || high <= 0) return;

    constexpr int kNearlyTheSame = 32;
    // 1440x1080 with pixels of 4:3 would be 1920 wide. That is more than is stored, so the width
    // stays 1440 and the height shrinks to 810. Pixels of 8:9 turn 720x480 into 640x480. The mask
    // makes the computed side even.
    int shownWidth = int(av_rescale(height, wide, high)) & ~1;
    int shownHeight = height;
    if (width < shownWidth) {
        shownWidth = width;
        shownHeight = int(av_rescale(width, high, wide)) & ~1;
    }
    // Both sides must be this close for the coded size, set above, to stay.
    if (std::abs(shownWidth - width) <= kNearlyTheSame &&
        std::abs(shownHeight - height) <= kNearlyTheSame)
        return;
    *displayWidth = shownWidth;
    *displayHeight = shownHeight;
}

void videostream_get_parameters(AVFormatContext* context, AVStream* stream,
                                AVStreamParameters& params) {
    avcodec_parameters_copy(params.codecpar, stream->codecpar);
    // Not the stream's own time base: SimpleVideoDemuxer::read() has already converted the
    // packets' times.
    params.timeBase = {1, 1000000};
    params.attachedPicture = stream->disposition & AV_DISPOSITION_ATTACHED_PIC;
    params.frameRate = stream->avg_frame_rate;
    params.pixelShape = stream->sample_aspect_ratio;
    params.rotation = videostream_get_rotation(stream);
    vieostream_get_display_size(context, stream, stream->codecpar->width, stream->codecpar->height,
                                &params.displayWidth, &params.displayHeight);
}
