#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "kestrom/core/Export.h"
#include "kestrom/core/FFmpegObjects.h"
#include "kestrom/host/SampleBuffers.h"

// Conversions between FFmpeg's frames and a host's own pictures and samples. What can't be
// converted gives null, or no value. One thread at a time.
class KESTROM_API utils_oc {
public:
    using PixelBufferPtr = std::shared_ptr<platform::PixelBuffer>;
    using AudioSampleBuffer = duzevuzuve::AudioSampleBuffer;
    using VideoSampleBuffer = duzevuzuve::VideoSampleBuffer;
    using EncodedSampleBuffer = duzevuzuve::EncodedSampleBuffer;
    using FormatPtr = std::shared_ptr<const duzevuzuve::VideoFormatDescription>;

    static double getCurrentTimestamp();  // seconds of the monotonic clock

    // Video.

    // What the next function makes: kPixelFormatBGRA, as at the start, or kPixelFormatNV12. 0, or
    // -1 for a negative format.
    static int SetVideoOutFormat(int format);
    static PixelBufferPtr VideoAVFrame2PixelBuffer(const AVFrame* frame);

    // These take NV12 or BGRA.
    static AVFramePtr VideoSampleBuffer2AVFrame(const PixelBufferPtr& buffer);  // NV12
    static PixelBufferPtr VideoSmapleBuffer2NV12Buffer(const PixelBufferPtr& buffer);
    static PixelBufferPtr VideoSmapleBuffer2BGRABuffer(const PixelBufferPtr& buffer);
    static PixelBufferPtr PixelBufferNV122RGBA(const PixelBufferPtr& buffer);  // BGRA, too

    // From packed planes of 4:2:0 colours to NV12: in video range, each plane on its own (mind the
    // order), or in full range, one behind the other as Y, U and V.
    static PixelBufferPtr yuv420Buffer2PixelBuffer(const uint8_t* y, const uint8_t* v,
                                                   const uint8_t* u, int width, int height);
    static PixelBufferPtr yuv420Frame2PixelBuffer(const uint8_t* data, int width, int height);

    // In NV12 and with a timestamp, there and back.
    static std::optional<VideoSampleBuffer> AVFrame2CMSampleBuffer(const AVFrame* frame,
                                                                   int64_t pts);
    static AVFramePtr CMSampleBuffer2AVFrame(const VideoSampleBuffer& sample);
    // Stamped with the wall clock's time since 1970.
    static std::optional<VideoSampleBuffer> PixelBuffer2SampleBuffer(PixelBufferPtr buffer);

    // Coded video: H.264 or HEVC. The record is copied, a sample's bytes aren't.
    static FormatPtr CreateFormatDescriptionFromCodecData(uint32_t codecType, int width, int height,
                                                          const uint8_t* extra, int extraSize);
    static std::optional<EncodedSampleBuffer> CreateSampleBufferFrom(FormatPtr format,
                                                                     const uint8_t* data,
                                                                     int bytes);

    // Audio. A new frame's pts counts the samples of all that were made before it.

    // The first 1024 samples of each channel; 16 bits and interleaved, as they come.
    static AVFramePtr AudioPcmData2AVFrame(const uint8_t* data, int bytes, int sampleRate,
                                           int channels);
    // All of its samples, as planar floats.
    static AVFramePtr AudioSampleBuffer2AVFrame(const AudioSampleBuffer& sample);
    static AVFramePtr CMSampleBuffer2AVFrame(const AudioSampleBuffer& sample);  // the same
    static std::optional<AudioSampleBuffer> AudioAVFrame2PixelBuffer(const AVFrame* frame);
    static int GetAudioFrameBytes(const AVFrame* frame);  // per sample; -1 without a frame

    static const void* SampleBuffer2AudioData(const AudioSampleBuffer& sample);  // lent
    static std::vector<uint8_t> AudioSampleBuffer2PcmData(const AudioSampleBuffer& sample);

    // Raw dumps in the folder "Documents" of the home directory, in the slots 0 to 4. The name must
    // be a plain file name. 0, or -1 on failure.
    static int CreateFile(int slot, const std::string& name, const std::string& extension);
    static int WriteFile(int slot, const void* data, int bytes);
    static int WriteFile(int slot, const AVFrame* frame);  // packed planar 4:2:0
    static void CloseFile(int slot);
};
