/*
 * Fills the stream parameters from an encoder setting, lets the caller change them, opens the
 * codec through onOpen(), then runs the loops that feed frames and hand out packets. The loops
 * reach the codec through send() and receive(), which follow FFmpeg's protocol: EAGAIN from send()
 * means that packets must be taken first, from receive() that more input is needed. One packet is
 * reused throughout, so it is emptied after each callback. After the last frame encodeEOF() must
 * run, or what the codec still holds is lost.
 */
#include "kestrom/media/encode/AVStreamEncoder.h"

#include <algorithm>

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

bool AVStreamEncoder::open(AVCodecID codec, AudioEncSetting setting,
                           const AdjustParameters& adjust) {
    // Without a bitrate mono gets 64000, stereo 128000, and six channels also 128000.
    if (setting.bitrate < 1) setting.bitrate = 64000 * std::min(setting.channels, 2);
    streamPar_.setCodecTypeAndId(AVMEDIA_TYPE_AUDIO, codec);
    streamPar_.setCodecAudioProperties(setting.samplerate, setting.channels,
                                       av_get_default_channel_layout(setting.channels));
    streamPar_.codecpar->format = AV_SAMPLE_FMT_FLTP;
    streamPar_.codecpar->bit_rate = setting.bitrate;
    if (adjust) adjust(streamPar_);
    return onOpen(setting);
}

bool AVStreamEncoder::open(AVCodecID codec, VideoEncSetting setting,
                           const AdjustParameters& adjust) {
    if (codec == AV_CODEC_ID_NONE)
        codec = setting.codecname == "libx265" ? AV_CODEC_ID_HEVC : AV_CODEC_ID_H264;
    setting.checkBitrate();
    streamPar_.setCodecTypeAndId(AVMEDIA_TYPE_VIDEO, codec);
    streamPar_.frameRate = {setting.framerate, 1};
    AVCodecParameters* par = streamPar_.codecpar;
    par->width = setting.width;
    par->height = setting.height;
    const bool knownFormat = av_pix_fmt_desc_get(AVPixelFormat(setting.pixfmt)) != nullptr;
    par->format = codec == AV_CODEC_ID_GIF ? AV_PIX_FMT_BGR8
                  : knownFormat            ? setting.pixfmt
                                           : AV_PIX_FMT_YUV420P;
    par->bit_rate = setting.swbitrate;
    par->color_range = AVCOL_RANGE_MPEG;
    par->color_primaries = AVCOL_PRI_UNSPECIFIED;
    par->color_trc = AVCOL_TRC_UNSPECIFIED;
    par->color_space = AVCOL_SPC_UNSPECIFIED;
    // Runs after the defaults so that it can replace them, though an onOpen() may set some again,
    // as the VTB encoder does with format and bitrate.
    if (adjust) adjust(streamPar_);
    return onOpen(setting);
}

int AVStreamEncoder::encodePushRecv(AVFrame* frame, AVEncodedDataReceiver* receiver) {
    int status = send(frame);
    while (status == AVERROR(EAGAIN)) {  // full: make room, then offer the same frame again
        status = receive(packet_.get());
        if (status >= 0) {
            receiver->onEncodedDataRecvCB(packet_.get());
            av_packet_unref(packet_.get());
        } else if (status != AVERROR(EAGAIN)) {
            break;
        }
        status = receiver->onEncoderCallerExit() ? AVERROR_EXIT : send(frame);
    }
    // A filtering encoder answers the null frame with AVERROR_EOF while packets may still be
    // inside, so that status drains too.
    if (status >= 0 || status == AVERROR_EOF) status = encodeRecv(receiver);
    if (status == AVERROR(EAGAIN)) return 0;
    if (status < 0)
        av_log(nullptr, status == AVERROR_EOF ? AV_LOG_INFO : AV_LOG_ERROR, "encode %s error: %s\n",
               getMediaTypeString(streamPar_.codecpar->codec_type), avErrorString(status).c_str());
    return status;
}

int AVStreamEncoder::encodeRecv(AVEncodedDataReceiver* receiver) {
    while (!receiver->onEncoderCallerExit()) {
        const int status = receive(packet_.get());
        if (status < 0) return status;
        receiver->onEncodedDataRecvCB(packet_.get());
        av_packet_unref(packet_.get());
    }
    return AVERROR_EXIT;
}

int AVStreamEncoder::encodeEOF(AVEncodedDataReceiver* receiver) {
    // Zero here means that the codec asked for more input, so draining goes on until AVERROR_EOF,
    // an error or the receiver's exit.
    int status = encodePushRecv(nullptr, receiver);
    while (status >= 0 || status == AVERROR(EAGAIN)) status = encodeRecv(receiver);
    return status;
}

}  // namespace duzevuzuve
