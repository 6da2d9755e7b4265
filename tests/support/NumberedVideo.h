/*
 * Draws a number into each frame as ten vertical bands of brightness, reads it back from a decoded
 * frame or a window's picture, and encodes whole films of such frames. Drawing and reading divide
 * the width in the same way, so a number can be recovered at another size.
 */
#pragma once

#include <cstring>
#include <random>
#include <string>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/media/encode/AVStreamMuxer.h"
#include "kestrom/media/encode/LibX2645Encoder.h"
#include "platform/Layer.h"

// A film whose frames carry their own number: black and white squares, the lowest bit first, along
// the picture's middle. They survive scaling and encoding.
namespace numbered_video {

// Numbers from 0 to 1023 fit; higher bits are not drawn, so 1024 reads as 0.
constexpr int kBits = 10;

// The number also seeds the grain, so the same number and size give the same picture.
inline AVFramePtr drawNumber(int number, int width, int height) {
    AVFramePtr frame = newAVFrame();
    frame->format = AV_PIX_FMT_YUV420P;
    frame->width = width;
    frame->height = height;
    // Needs format, width and height set before it, as they determine the size of the planes.
    av_frame_get_buffer(frame.get(), 0);
    memset(frame->data[1], 128, size_t(frame->linesize[1]) * size_t(height) / 2);
    // Grain gives the file a film's size; the numbers don't touch this plane.
    std::minstd_rand grain(unsigned(number) + 1);
    // Values from 112 to 143, close around the neutral 128, so the colour shifts only slightly.
    for (int i = 0; i < frame->linesize[2] * height / 2; ++i)
        frame->data[2][i] = uint8_t(112 + grain() % 32);
    // At a width of 320 each band is 32 pixels wide. For 5, binary 101, columns 0 to 31 are
    // bright, 32 to 63 dark and 64 to 95 bright.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            frame->data[0][y * frame->linesize[0] + x] =
                number >> (x * kBits / width) & 1 ? 220 : 30;
    return frame;
}

inline int readNumber(const AVFrame& frame) {
    int number = 0;
    const bool rgb = frame.format == AV_PIX_FMT_BGRA || frame.format == AV_PIX_FMT_RGBA;
    const int bytesPerPixel = rgb ? 4 : 1;
    const uint8_t* row = frame.data[0] + frame.height / 2 * frame.linesize[0];
    for (int bit = 0; bit < kBits; ++bit) {
        // The centre of the band, farthest from edges that scaling blurs: 16, 48, 80 and so on at
        // a width of 320.
        const int x = (2 * bit + 1) * frame.width / (2 * kBits);
        // 125 lies midway between the drawn 30 and 220.
        if (row[x * bytesPerPixel] > 125) number |= 1 << bit;
    }
    return number;
}

// As it was drawn into a window.
inline int readNumber(const platform::LayerPicture& picture) {
    int number = 0;
    const uint8_t* row = picture.rowFromTop(picture.height / 2);
    for (int bit = 0; bit < kBits; ++bit) {
        const int x = (2 * bit + 1) * picture.width / (2 * kBits);
        if (row[x * 4 + 2] > 125) number |= 1 << bit;  // blue has no grain
    }
    return number;
}

inline bool write(const std::string& path, int width, int height, int fps, int frames) {
    struct Writer : duzevuzuve::AVEncodedDataReceiver {
        explicit Writer(const std::string& path) : muxer(path) {}
        void onEncodedDataRecvCB(AVPacket* packet) override { muxer.write(packet, 0); }
        duzevuzuve::AVStreamMuxer muxer;
    } writer(path);
    VideoEncSetting setting;
    setting.width = width;
    setting.height = height;
    setting.framerate = fps;
    duzevuzuve::LibX2645Encoder encoder;
    // The encoder opens first, because the muxer is prepared with its stream parameters.
    if (!encoder.open(AV_CODEC_ID_H264, setting) ||
        !writer.muxer.prepare(encoder.getStreamParameters()) || !writer.muxer.start())
        return false;
    for (int i = 0; i < frames; ++i) {
        const AVFramePtr frame = drawNumber(i, width, height);
        // Microseconds: at 30 frames a second, frame 1 is at 33333.
        frame->pts = i * 1000000LL / fps;
        encoder.encodePushRecv(frame.get(), &writer);
    }
    // Lets the encoder hand over its remaining packets while the muxer is still open.
    encoder.encodeEOF(&writer);
    return writer.muxer.close() == 0;
}

}  // namespace numbered_video
