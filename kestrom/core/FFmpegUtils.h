#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/VideoOrientation.h"

void avpacket_delete(AVPacket* packet);
void avioDelete(AVIOContext* io);

// Moves src into dst, whatever dst held. Data that src only points at is copied.
int avframe_move_ref_wrapper(AVFrame* dst, AVFrame* src);
// The same into a new frame, which the caller owns; null when that fails.
AVFrame* avframe_new_move(AVFrame* src);
// Makes dst another reference to src, whatever dst held.
int av_frame_ref_safe(AVFrame* dst, const AVFrame* src);

// Shows fewer samples of the data that the frame holds.
void avframe_cut_samples(AVFrame* frame, int head, int tail);

// A frame's time in its file, which it keeps while its pts moves on to the clip's time.
int64_t avframe_get_raw_pts(const AVFrame* frame);
void avframe_set_raw_pts(AVFrame* frame, int64_t pts);

int avframe_get_audio_buffer(AVFrame* frame, int sampleRate, int channels, uint64_t layout,
                             int format, int nbSamples);
int avframe_get_video_buffer(AVFrame* frame, int width, int height, int format);

void avpacket_init(AVPacket* packet);
int avpacket_move_ref_wrapper(AVPacket* dst, AVPacket* src);
// A flag of packets whose pts is a guess, as their container tells only when they are decoded.
constexpr int kPacketPtsGuessed = 1 << 30;
// Another recording begins here, which has nothing to do with the packets before.
constexpr int kPacketBeginsRecording = 1 << 29;
// The smaller of pts and dts; the largest int64 when the packet has neither.
int64_t avpacket_get_min_ts(const AVPacket* packet);

// A stream's time in microseconds; whatever the file claims, it stays within the reach of films.
int64_t stream_time_us(int64_t time, const AVStream* stream);

// An open file that closes itself; empty when it can't be opened.
std::shared_ptr<AVIOContext> make_shared_avio(const char* path, int flags);

bool is_supported_pix_fmts(const AVPixelFormat* list, AVPixelFormat format);
const char* getMediaTypeString(AVMediaType type);
std::string avErrorString(int error);

// Adds src into dst, each sum clamped to -1..1. Offsets count sample frames; integer formats stay
// as they are.
int av_samples_add(uint8_t** dst, uint8_t* const* src, int dstOffset, int srcOffset, int nbSamples,
                   int channels, AVSampleFormat format);

VideoOrientation rotateToOrientation(double degrees);
// num / den, where either counts as 1 when it is below 2: unknown rates never divide by zero.
double av_q2d_wrapper(AVRational q);
