#pragma once

#include <memory>
#include <string>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/Export.h"
#include "platform/PixelBuffer.h"

// Helpers for a host that handles frames and the platform's pictures itself. What can't be
// converted gives null. One thread at a time.
class KESTROM_API utils_oc {
public:
    using PixelBufferPtr = std::shared_ptr<platform::PixelBuffer>;

    // What the next function makes: AV_PIX_FMT_BGRA, as at the start, or AV_PIX_FMT_NV12. 0, or -1
    // for a negative format.
    static int SetVideoOutFormat(int format);
    static PixelBufferPtr VideoAVFrame2PixelBuffer(const AVFrame* frame);
    static AVFramePtr VideoSampleBuffer2AVFrame(const PixelBufferPtr& buffer);  // NV12
    static PixelBufferPtr PixelBufferNV122RGBA(const PixelBufferPtr& buffer);
    static PixelBufferPtr VideoSmapleBuffer2NV12Buffer(const PixelBufferPtr& buffer);

    // From packed planes of 4:2:0 colours to NV12: in video range, each plane on its own (mind the
    // order), or in full range, one behind the other as Y, U and V.
    static PixelBufferPtr yuv420Buffer2PixelBuffer(const uint8_t* y, const uint8_t* v,
                                                   const uint8_t* u, int width, int height);
    static PixelBufferPtr yuv420Frame2PixelBuffer(const uint8_t* data, int width, int height);

    // 1024 samples of 16 bits, interleaved; each frame's time follows on the one before.
    static AVFramePtr AudioPcmData2AVFrame(const uint8_t* data, int bytes, int sampleRate,
                                           int channels);
    static int GetAudioFrameBytes(const AVFrame* frame);  // per sample; -1 without a frame

    // Raw dumps in the folder "Documents" of the home directory, in the slots 0 to 4. The name must
    // be a plain file name. 0, or -1 on failure.
    static int CreateFile(int slot, const std::string& name, const std::string& extension);
    static int WriteFile(int slot, const void* data, int bytes);
    static int WriteFile(int slot, const AVFrame* frame);  // packed planar 4:2:0
    static void CloseFile(int slot);
};
