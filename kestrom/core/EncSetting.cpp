/*
 * Completes encoder settings and logs them. checkBitrate() derives missing rates from size, frame
 * rate and preset, so these must be final before it runs; checkQuality() puts back the defaults
 * for crf and qp below 1.
 */
#include "kestrom/core/EncSetting.h"

#include <cinttypes>

#include "kestrom/core/ExportDefaults.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/StringUtils.h"

void VideoEncSetting::checkBitrate() {
    constexpr int64_t unset = 100000;
    if (swbitrate <= unset) {
        const KGL::Extent2D size{uint32_t(width), uint32_t(height)};
        // The slower presets get the formula with the lower rates: 1280x720 at 30 fps comes to
        // 2,000,000 bit/s, against 6,400,000 for the others.
        const bool thorough = preset == "medium" || preset == "slow" || preset == "slower" ||
                              preset == "veryslow" || preset == "placebo";
        swbitrate = thorough ? duzevuzuve::getCompressSwBitrate(size, framerate)
                             : duzevuzuve::getSwDefaultExportBitrate(size, framerate);
    }
    // Comes last, since an open hardware rate copies the software one, whether that was given or
    // just derived.
    if (hwbitrate <= unset) hwbitrate = swbitrate;
}

void VideoEncSetting::checkQuality() {
    // A fresh object supplies the default, so the number needs no second copy here.
    if (crf < 1) crf = VideoEncSetting().crf;
    if (qp < 1) qp = VideoEncSetting().qp;
}

void VideoEncSetting::print() const {
    av_log(nullptr, AV_LOG_INFO,
           "encode video codename=%s, width=%d, height=%d, framerate=%d, hwencoder=%d\n",
           codecname.c_str(), width, height, framerate, hwencoder);
    av_log(nullptr, AV_LOG_INFO,
           "encode video rcmode=%d, crf=%d, qp=%d, hwbitrate=%" PRId64 ", swbitrate=%" PRId64
           ", swmaxrate=%" PRId64 ", swbufsize=%" PRId64 "\n",
           rcmode, crf, qp, hwbitrate, swbitrate, swmaxrate, swbufsize);
    av_log(nullptr, AV_LOG_INFO,
           "encode video gop=%f, maxbframes=%d, refs=%d, profile=%s, preset=%s", gopsec, maxbframes,
           refs, stringPtr(profile), stringPtr(preset));
}

void AudioEncSetting::print() const {
    av_log(nullptr, AV_LOG_INFO,
           "encode audio codename=%s, samplerate=%d, channels=%d, bitrate=%" PRId64 "\n",
           codecname.c_str(), samplerate, channels, bitrate);
}
