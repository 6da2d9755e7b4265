#pragma once

#include <cstdint>

#include "kestrom/core/Export.h"
#include "kestrom/core/FFmpegObjects.h"

// Voice, speed and speed curves as plain functions on opaque handles, for code that can't use the
// engine's classes: its own filters inside FFmpeg, and C callers.
//
// Samples are signed 16-bit and interleaved, counts are sample frames, times are microseconds.
// A null handle is accepted everywhere, without effect. A handle belongs to one thread.
extern "C" {

// Pitch, tempo and rate.
KESTROM_API void* voicechanger_create();
KESTROM_API void voicechanger_destroy(void* handle);
KESTROM_API void voicechanger_set_audio_parameter(void* handle, int rate, int channels);
KESTROM_API void voicechanger_set_voicechanger_parameter(void* handle, double pitch, double tempo,
                                                         double rate);
KESTROM_API int voicechanger_put(void* handle, const uint8_t* data, int frames);
KESTROM_API int voicechanger_numsamples(void* handle);
KESTROM_API int voicechanger_receive(void* handle, uint8_t* out, int max);
// Calls back once with all that is ready; the callback returns how many frames it took.
KESTROM_API int voicechange_receive_with_cb(void* handle, void* user,
                                            int (*callback)(void* user, int rate, int channels,
                                                            uint8_t* data, int frames));
KESTROM_API int voicechanger_unprocessed(void* handle);
KESTROM_API void voicechanger_eof(void* handle);
KESTROM_API void voicechanger_clear(void* handle);

// One speed that keeps the pitch.
KESTROM_API void* sndtouch_create();
KESTROM_API void* sndtouch_create_set_properties(int rate, int channels, double speed);
// The first rate and channel count stay; later calls change the speed only.
KESTROM_API void sndtouch_set_properties(void* handle, int rate, int channels, double speed);
KESTROM_API int sndtouch_put(void* handle, const uint8_t* data, int frames);
KESTROM_API int sndtouch_receive(void* handle, uint8_t* out, int max);
KESTROM_API int sndtouch_unprocessed(void* handle);
KESTROM_API void sndtouch_eof(void* handle);
KESTROM_API void sndtouch_clear(void* handle);
KESTROM_API void sndtouch_destroy(void* handle);
// Changes the speed of a piece of sound in place, as far as the result fits into the buffer;
// returns its bytes.
KESTROM_API int sndtouch_translate(void* handle, uint8_t* data, int bytes, int rate, int channels,
                                   double speed);

// The times of a speed curve.
KESTROM_API void* varSpeedCalc_create();
KESTROM_API void varSpeedCalc_release(void* handle);
KESTROM_API void varSpeedCalc_setPoints(void* handle, const int64_t* rawUs, const float* speeds,
                                        int count);
KESTROM_API void varSpeedCalc_setPointsStr(void* handle, const char* curve);
// The text of a curve, to be freed with avstring_delete(); null when the points make none.
KESTROM_API char* varSpeedCalc_getPointsStr(const int64_t* rawUs, const float* speeds, int count);
KESTROM_API int64_t varSpeedCalc_getRealPtsUs(void* handle, int64_t raw);
KESTROM_API int64_t varSpeedCalc_getRawPtsUs(void* handle, int64_t real);
KESTROM_API int varSpeedCalc_getPointNum(void* handle);
KESTROM_API int64_t varSpeedCalc_getPointPtsUs(void* handle, int index);
KESTROM_API float varSpeedCalc_getPointSpeed(void* handle, int index);

// Sound along a speed curve. Without a usable curve there is no handle.
KESTROM_API void* varSpeed_create(const int64_t* rawUs, const float* speeds, int count);
KESTROM_API void* varSpeed_createWithPointsStr(const char* curve);
KESTROM_API void varSpeed_release(void* handle);
KESTROM_API void varSpeed_setAudioParameters(void* handle, int rate, int channels);  // once
// Subtracted from the times of later seeks.
KESTROM_API void varSpeed_setOffset(void* handle, int64_t us);
KESTROM_API int varSpeed_seek(void* handle, int64_t rawUs);
KESTROM_API int varSpeed_put(void* handle, const short* samples, int frames);
KESTROM_API int varSpeed_getOutputSize(void* handle);
KESTROM_API int varSpeed_receive(void* handle, short* out, int max);
// When the next frame to be received is played.
KESTROM_API int64_t varSpeed_receivedRealPtsUs(void* handle);
KESTROM_API int64_t varSpeed_getRealPtsUs(void* handle, int64_t raw);
KESTROM_API int64_t varSpeed_getRawPtsUs(void* handle, int64_t real);
KESTROM_API void varSpeed_eof(void* handle);
KESTROM_API void varSpeed_clear(void* handle);

// Puts another character in the place of each such one. In a filter description, a curve has "F"
// for
// ";" and "E" for "=".
KESTROM_API void varstr_replace(char* text, char from, char to);
}

namespace duzevuzuve {

// Hands these functions to the speed filters inside FFmpeg. To be called before the first graph
// that uses one; calling it again does nothing.
KESTROM_API void registerSpeedFilters();

}  // namespace duzevuzuve
