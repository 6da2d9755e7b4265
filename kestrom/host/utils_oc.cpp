/*
 * Converts between FFmpeg frames and the platform's pixel and sample buffers, and writes raw data
 * to dump files. Video goes through toFrame() and toPixelBuffer(), which copy pixels in main
 * memory and change the format where needed; audio goes through nextAudioFrame() and
 * inSampleFormat(). The output format, the running sample count and the dump slots are shared by
 * all callers and have no lock, so calls that touch them must not overlap. Failures come back as
 * null, an empty optional or -1.
 */
#include "kestrom/host/utils_oc.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/host/AudioCapturer.h"

extern "C" {
#include <libswresample/swresample.h>
}

using duzevuzuve::AudioCapturer;
using platform::PixelBuffer;
using platform::PixelFormat;

namespace {

constexpr int kSamplesPerFrame = 1024;

// A unique_ptr doesn't call its deleter on null, so empty slots never reach fclose().
struct CloseDump {
    void operator()(std::FILE* file) const { std::fclose(file); }
};

// An AVPixelFormat. Only BGRA is told apart; with another value VideoAVFrame2PixelBuffer() makes
// NV12.
int videoOutFormat = AV_PIX_FMT_BGRA;
int64_t audioSamples = 0;  // of all frames that were made
std::array<std::unique_ptr<std::FILE, CloseDump>, 5> dumps;

std::FILE* dumpAt(int slot) {
    return slot >= 0 && slot < int(dumps.size()) ? dumps[slot].get() : nullptr;
}

// A pixel buffer's memory as FFmpeg's image functions take it.
struct Planes {
    // Entries past the last plane stay null with a stride of zero. The pointers are borrowed, so
    // the buffer has to outlive this object.
    explicit Planes(const PixelBuffer& buffer) {
        for (int i = 0; i < buffer.planeCount(); ++i) {
            data[i] = buffer.data(i);
            strides[i] = int(buffer.bytesPerRow(i));
        }
    }

    uint8_t* data[4] = {};
    int strides[4] = {};
};

AVFramePtr inFormat(const AVFrame* frame, AVPixelFormat format) {
    // For a frame with reference-counted buffers the clone shares the pixels, so nothing is copied
    // when the format already fits. The result is a frame of its own either way, and the input is
    // left as it was.
    AVFramePtr same(av_frame_clone(frame));
    if (!same || same->format == format) return same;
    return AVFramePtr(ChangeVideoFormat(same.get(), format));
}

// A copy, in the buffer's own format.
AVFramePtr toFrame(const utils_oc::PixelBufferPtr& buffer) {
    if (!buffer) return nullptr;
    const bool bgra = buffer->format() == PixelFormat::bgra;
    const bool nv12 =
        buffer->format() == PixelFormat::nv12Video || buffer->format() == PixelFormat::nv12Full;
    // Other formats aren't converted; callers get null for them.
    if (!bgra && !nv12) return nullptr;

    AVFramePtr frame = newAVFrame();
    const AVPixelFormat format = bgra ? AV_PIX_FMT_BGRA : AV_PIX_FMT_NV12;
    if (avframe_get_video_buffer(frame.get(), buffer->width(), buffer->height(), format) < 0) {
        return nullptr;
    }
    Planes planes(*buffer);
    av_image_copy(frame->data, frame->linesize, const_cast<const uint8_t**>(planes.data),
                  planes.strides, format, frame->width, frame->height);
    // Both NV12 formats become the same FFmpeg format, so the range is all that tells them apart
    // later. toPixelBuffer() reads it to choose between them again.
    if (nv12) frame->color_range = buffer->fullRange() ? AVCOL_RANGE_JPEG : AVCOL_RANGE_MPEG;
    return frame;
}

utils_oc::PixelBufferPtr toPixelBuffer(const AVFrame* frame, bool bgra) {
    if (!frame || !frame->data[0]) return nullptr;
    // A frame that doesn't state its range counts as video range.
    const bool fullRange = frame->color_range == AVCOL_RANGE_JPEG;
    const PixelFormat nv12 = fullRange ? PixelFormat::nv12Full : PixelFormat::nv12Video;
    auto buffer = PixelBuffer::create(bgra ? PixelFormat::bgra : nv12, frame->width, frame->height);
    const AVFramePtr source = inFormat(frame, bgra ? AV_PIX_FMT_BGRA : AV_PIX_FMT_NV12);
    // Either step can fail, and both results are tested here before any pixel is touched.
    if (!buffer || !source) return nullptr;

    Planes planes(*buffer);
    av_image_copy(planes.data, planes.strides, const_cast<const uint8_t**>(source->data),
                  source->linesize, AVPixelFormat(source->format), frame->width, frame->height);
    // The frame's colour tags go along with the pixels, so that a display can interpret them. The
    // chroma location isn't taken from the frame: it is set to left for each buffer.
    buffer->colors = {.primaries = frame->color_primaries,
                      .transfer = frame->color_trc,
                      .matrix = frame->colorspace,
                      .chromaLocation = AVCHROMA_LOC_LEFT};
    return buffer;
}

utils_oc::PixelBufferPtr fromPlanes(const uint8_t* y, const uint8_t* u, const uint8_t* v, int width,
                                    int height, AVColorRange range) {
    if (!y || !u || !v) return nullptr;
    const AVFramePtr frame = newAVFrame();
    frame->format = AV_PIX_FMT_YUV420P;
    frame->width = width;
    frame->height = height;
    frame->color_range = range;
    const uint8_t* planes[] = {y, u, v};
    for (int i = 0; i < 3; ++i) {
        // The frame only borrows the caller's planes: it has no buffer references, so freeing it
        // leaves them alone. They need to stay valid just for this call, as toPixelBuffer() copies
        // the pixels.
        frame->data[i] = const_cast<uint8_t*>(planes[i]);
        // Rows are taken to be packed without padding. Chroma rows round up, so a width of 5 has 3
        // bytes for each.
        frame->linesize[i] = i ? (width + 1) / 2 : width;
    }
    return toPixelBuffer(frame.get(), false);
}

// Of interleaved samples; the next one in time.
AVFramePtr nextAudioFrame(const void* data, int samples, int sampleRate, int channels) {
    AVFramePtr frame = newAVFrame();
    if (avframe_get_audio_buffer(frame.get(), sampleRate, channels,
                                 av_get_default_channel_layout(channels), AV_SAMPLE_FMT_S16,
                                 samples) < 0) {
        return nullptr;
    }
    // Two bytes for each 16-bit value: 1024 stereo samples are 4096 bytes. The interleaved format
    // has a single plane, so data[0] holds all channels.
    std::copy_n(static_cast<const uint8_t*>(data), size_t(samples) * channels * 2, frame->data[0]);
    // Time is counted in samples, not seconds. Three frames of 1024 start at 0, 1024 and 2048,
    // whichever function made them, because the count is shared. A frame that couldn't be
    // allocated doesn't move it.
    frame->pts = frame->pkt_dts = audioSamples;
    audioSamples += samples;
    return frame;
}

AVFramePtr inSampleFormat(const AVFrame* frame, AVSampleFormat format) {
    if (!frame) return nullptr;
    AVFramePtr converted = newAVFrame();
    // Carries the timestamps over to the new frame.
    av_frame_copy_props(converted.get(), frame);
    converted->channel_layout = frame->channel_layout;
    converted->format = format;
    // The converter is left unconfigured on purpose: swr_convert_frame() sets it up from the two
    // frames and allocates the output, which is why layout and format must be filled in before the
    // call.
    SwrContext* converter = swr_alloc();
    const int status = swr_convert_frame(converter, converted.get(), frame);
    swr_free(&converter);
    return status < 0 ? nullptr : std::move(converted);
}

}  // namespace

double utils_oc::getCurrentTimestamp() {
    // A clock for measuring intervals, in seconds; its value says nothing about the time of day.
    return double(av_gettime_relative()) / 1e6;
}

int utils_oc::SetVideoOutFormat(int format) {
    // Refuses AV_PIX_FMT_NONE, which is negative, and keeps the earlier choice.
    if (format < 0) return -1;
    videoOutFormat = format;
    return 0;
}

utils_oc::PixelBufferPtr utils_oc::VideoAVFrame2PixelBuffer(const AVFrame* frame) {
    return toPixelBuffer(frame, videoOutFormat == AV_PIX_FMT_BGRA);
}

AVFramePtr utils_oc::VideoSampleBuffer2AVFrame(const PixelBufferPtr& buffer) {
    const AVFramePtr frame = toFrame(buffer);
    // A buffer that is NV12 already only gets another reference here; BGRA is converted.
    return frame ? inFormat(frame.get(), AV_PIX_FMT_NV12) : nullptr;
}

utils_oc::PixelBufferPtr utils_oc::VideoSmapleBuffer2NV12Buffer(const PixelBufferPtr& buffer) {
    // The temporary frame lives until the call has returned, and a null one simply comes out as
    // null.
    return toPixelBuffer(toFrame(buffer).get(), false);
}

utils_oc::PixelBufferPtr utils_oc::VideoSmapleBuffer2BGRABuffer(const PixelBufferPtr& buffer) {
    return toPixelBuffer(toFrame(buffer).get(), true);
}

utils_oc::PixelBufferPtr utils_oc::PixelBufferNV122RGBA(const PixelBufferPtr& buffer) {
    return VideoSmapleBuffer2BGRABuffer(buffer);
}

utils_oc::PixelBufferPtr utils_oc::yuv420Buffer2PixelBuffer(const uint8_t* y, const uint8_t* v,
                                                            const uint8_t* u, int width,
                                                            int height) {
    // Callers pass v before u while fromPlanes() takes u first, so the two change places here. The
    // samples are taken as video range, unlike those of yuv420Frame2PixelBuffer().
    return fromPlanes(y, u, v, width, height, AVCOL_RANGE_MPEG);
}

utils_oc::PixelBufferPtr utils_oc::yuv420Frame2PixelBuffer(const uint8_t* data, int width,
                                                           int height) {
    if (!data || width <= 0 || height <= 0) return nullptr;
    // The planes follow each other without gaps, and chroma rounds up both ways. For 5 by 3, u
    // starts at byte 15, has 3 * 2 = 6 bytes, and v starts at 21. The products are made in
    // ptrdiff_t so that large pictures don't overflow an int.
    const uint8_t* u = data + ptrdiff_t(width) * height;
    const uint8_t* v = u + ptrdiff_t((width + 1) / 2) * ((height + 1) / 2);
    return fromPlanes(data, u, v, width, height, AVCOL_RANGE_JPEG);
}

std::optional<utils_oc::VideoSampleBuffer> utils_oc::AVFrame2CMSampleBuffer(const AVFrame* frame,
                                                                            int64_t pts) {
    // NV12 whatever SetVideoOutFormat() has chosen.
    PixelBufferPtr buffer = toPixelBuffer(frame, false);
    if (!buffer) return std::nullopt;
    return VideoSampleBuffer{std::move(buffer), pts};
}

AVFramePtr utils_oc::CMSampleBuffer2AVFrame(const VideoSampleBuffer& sample) {
    AVFramePtr frame = VideoSampleBuffer2AVFrame(sample.imageBuffer);
    // The sample's time is set here because the frame made from its pixel buffer has none of its
    // own.
    if (frame) frame->pts = sample.pts;
    return frame;
}

std::optional<utils_oc::VideoSampleBuffer> utils_oc::PixelBuffer2SampleBuffer(
    PixelBufferPtr buffer) {
    if (!buffer) return std::nullopt;
    // Stamped with the wall clock in microseconds, unlike getCurrentTimestamp(), so the two can't
    // be compared.
    return VideoSampleBuffer{std::move(buffer), av_gettime()};
}

utils_oc::FormatPtr utils_oc::CreateFormatDescriptionFromCodecData(uint32_t codecType, int width,
                                                                   int height, const uint8_t* extra,
                                                                   int extraSize) {
    const bool known =
        codecType == platform::fourCC("avc1") || codecType == platform::fourCC("hvc1");
    if (!known || width <= 0 || height <= 0 || !extra || extraSize <= 0) return nullptr;
    // The vector takes a copy of the codec data, so the caller may free its own afterwards.
    return std::make_shared<duzevuzuve::VideoFormatDescription>(
        codecType, width, height, std::vector(extra, extra + extraSize));
}

std::optional<utils_oc::EncodedSampleBuffer> utils_oc::CreateSampleBufferFrom(FormatPtr format,
                                                                              const uint8_t* data,
                                                                              int bytes) {
    if (!format || !data || bytes <= 0) return std::nullopt;
    return EncodedSampleBuffer{std::move(format), {data, size_t(bytes)}};
}

AVFramePtr utils_oc::AudioPcmData2AVFrame(const uint8_t* data, int bytes, int sampleRate,
                                          int channels) {
    // Takes one full frame or nothing: stereo needs at least 4096 bytes, and bytes beyond that are
    // ignored, so the caller has to pass them again. Testing the channels first keeps the division
    // from meeting a zero.
    if (!data || channels < 1 || bytes / 2 / channels < kSamplesPerFrame) return nullptr;
    return nextAudioFrame(data, kSamplesPerFrame, sampleRate, channels);
}

AVFramePtr utils_oc::AudioSampleBuffer2AVFrame(const AudioSampleBuffer& sample) {
    if (sample.channels < 1) return nullptr;
    // The vector counts single values: 2048 of them in stereo are 1024 samples. An incomplete last
    // group is dropped.
    const int samples = int(sample.samples.size()) / sample.channels;
    const AVFramePtr frame =
        nextAudioFrame(sample.samples.data(), samples, sample.sampleRate, sample.channels);
    // Gives planar float, one plane for each channel. A null frame passes through as null.
    return inSampleFormat(frame.get(), AV_SAMPLE_FMT_FLTP);
}

AVFramePtr utils_oc::CMSampleBuffer2AVFrame(const AudioSampleBuffer& sample) {
    return AudioSampleBuffer2AVFrame(sample);
}

std::optional<utils_oc::AudioSampleBuffer> utils_oc::AudioAVFrame2PixelBuffer(
    const AVFrame* frame) {
    // Packed 16-bit puts all channels into data[0], which the byte count below relies on.
    const AVFramePtr packed = inSampleFormat(frame, AV_SAMPLE_FMT_S16);
    if (!packed) return std::nullopt;
    return AudioCapturer::AudioData2SampleBuffer(
        packed->data[0], uint32_t(packed->nb_samples * packed->channels * 2), packed->sample_rate,
        packed->channels);
}

int utils_oc::GetAudioFrameBytes(const AVFrame* frame) {
    // The size of one value of one channel, such as 4 for AV_SAMPLE_FMT_FLTP, however many samples
    // the frame holds.
    return frame ? av_get_bytes_per_sample(AVSampleFormat(frame->format)) : -1;
}

const void* utils_oc::SampleBuffer2AudioData(const AudioSampleBuffer& sample) {
    return AudioCapturer::SampleBuffer2AudioData(sample);
}

std::vector<uint8_t> utils_oc::AudioSampleBuffer2PcmData(const AudioSampleBuffer& sample) {
    const auto bytes = static_cast<const uint8_t*>(SampleBuffer2AudioData(sample));
    // Two bytes for each value, copied, so the result doesn't depend on the sample's lifetime.
    return {bytes, bytes + sample.samples.size() * 2};
}

int utils_oc::CreateFile(int slot, const std::string& name, const std::string& extension) {
    const std::string file = name + extension;
    const char* home = std::getenv("HOME");
    // The name must stay a plain one inside the Documents folder. The length of 3 is given because
    // the set itself ends in a zero character, which would otherwise be cut off; in a name, such a
    // character would end the path early at c_str().
    const bool plain = !name.empty() && file != "." && file != ".." &&
                       file.find_first_of(std::string("/\\\0", 3)) == std::string::npos;
    if (slot < 0 || slot >= int(dumps.size()) || !home || !plain) return -1;
    // Closes the file that the slot held before, even when the new one can't be opened. The
    // refusals above leave it open.
    dumps[slot].reset(std::fopen((std::string(home) + "/Documents/" + file).c_str(), "wb"));
    return dumps[slot] ? 0 : -1;
}

int utils_oc::WriteFile(int slot, const void* data, int bytes) {
    std::FILE* file = dumpAt(slot);
    if (!file || !data || bytes <= 0) return -1;
    // A partial write counts as a failure, though the bytes that got through stay in the file.
    return std::fwrite(data, 1, bytes, file) == size_t(bytes) ? 0 : -1;
}

int utils_oc::WriteFile(int slot, const AVFrame* frame) {
    // Looks at the slot first, so that no frame is converted for a dump that isn't open.
    if (!frame || !dumpAt(slot)) return -1;
    const AVFramePtr planar = inFormat(frame, AV_PIX_FMT_YUV420P);
    if (!planar) return -1;
    // An alignment of 1 leaves out the padding at the ends of rows: 4 by 2 pixels take 8 + 2 + 2 =
    // 12 bytes.
    std::vector<uint8_t> packed(
        av_image_get_buffer_size(AV_PIX_FMT_YUV420P, frame->width, frame->height, 1));
    av_image_copy_to_buffer(packed.data(), int(packed.size()), planar->data, planar->linesize,
                            AV_PIX_FMT_YUV420P, frame->width, frame->height, 1);
    return WriteFile(slot, packed.data(), int(packed.size()));
}

void utils_oc::CloseFile(int slot) {
    // Emptying the slot closes the file through CloseDump, which also writes out what is still
    // buffered.
    if (dumpAt(slot)) dumps[slot] = nullptr;
}
