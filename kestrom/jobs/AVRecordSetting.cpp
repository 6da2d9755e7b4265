#include "kestrom/jobs/AVRecordSetting.h"

#include <algorithm>

#include "kestrom/core/SizeUtils.h"

void AVRecordSetting::normalize() {
    const KGL::Extent2D size = duzevuzuve::limitMaxSize(
        {uint32_t(std::max(vsetting.width, 0)), uint32_t(std::max(vsetting.height, 0))}, 3840);
    vsetting.width = int32_t(size.width + 3) / 4 * 4;
    vsetting.height = int32_t(size.height + 1) / 2 * 2;
    if (vsetting.framerate < 1) vsetting.framerate = 30;
    if (vsetting.hwbitrate <= 100000)
        vsetting.hwbitrate = int64_t(std::max(vsetting.framerate / 30.0, 0.1) * vsetting.width *
                                     vsetting.height * 17 / 3);
    vsetting.checkBitrate();

    if (asetting.channels < 1) asetting.channels = 2;
    if (asetting.samplerate < 1) asetting.samplerate = 44100;
    if (asetting.bitrate < 1) asetting.bitrate = std::min(asetting.channels, 2) * 64000;
    av_log(nullptr, AV_LOG_INFO,
           "AVRecordSetting normalize mov=%s, meta=%s, hasAudioMic=%d, hasAudioApp=%d, "
           "hasVideo=%d\n",
           file.c_str(), meta.c_str(), hasAudioMic, hasAudioApp, hasVideo);
    vsetting.print();
    asetting.print();
}

AVSampleAttributes AVRecordSetting::getAudioAttributes() const {
    return {AV_SAMPLE_FMT_FLTP, asetting.samplerate, asetting.channels};
}
