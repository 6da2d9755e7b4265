#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "kestrom/core/Export.h"

// The engine's FFmpeg is hidden in the library, so that a host may link another one. The objects
// that the engine hands out are therefore opaque: a host reads and frees them with the functions
// here, never with those of its own FFmpeg, and hands in only frames that the engine has made
// (utils_oc makes them from pixels and samples).
struct AVCodecParameters;
struct AVDictionary;
struct AVFrame;
struct AVPacket;

// FFmpeg's numbers of the formats that hosts meet.
inline constexpr int kPixelFormatYUV420P = 0;
inline constexpr int kPixelFormatNV12 = 23;
inline constexpr int kPixelFormatBGRA = 28;
inline constexpr int kSampleFormatS16 = 1;
inline constexpr int kSampleFormatFloatPlanar = 8;

// What a frame holds. The pointers are the frame's and last as long as it does.
struct AVFrameView {
    int format = -1;  // of the pixels or the samples
    int64_t pts = 0;
    uint8_t* const* data = nullptr;  // by plane
    const int* linesize = nullptr;   // bytes, by plane; audio has one for all

    int width = 0;
    int height = 0;

    int sampleRate = 0;
    int channels = 0;
    int samples = 0;  // of each channel
};

KESTROM_API AVFrameView avframe_view(const AVFrame& frame);
KESTROM_API void avframe_delete(AVFrame* frame);

struct AVFrameDeleter {
    void operator()(AVFrame* frame) const { avframe_delete(frame); }
};
using AVFramePtr = std::unique_ptr<AVFrame, AVFrameDeleter>;

// For a host's platform::DecompressionSession: the coded bytes, and the stream's avcC or hvcC.
KESTROM_API std::span<const uint8_t> avpacket_data(const AVPacket& packet);
KESTROM_API std::span<const uint8_t> avcodecpar_extradata(const AVCodecParameters& stream);

extern "C" {

// The picture in another pixel format, as a new frame that the caller owns; null on failure.
KESTROM_API AVFrame* ChangeVideoFormat(AVFrame* frame, int format);

// Lasts as long as the dictionary; null when it has no such key.
KESTROM_API const char* avdictionary_value(const AVDictionary* dictionary, const char* key);

// Frees a string that the engine has made for its caller.
KESTROM_API void avstring_delete(char* text);

}  // extern "C"
