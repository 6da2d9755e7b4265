#pragma once

#include <stdint.h>

/*
 * The speed filters stretch sound and map times with functions that live in the engine. It hands
 * them over once, before it builds the first graph; without them the filters refuse to open.
 */
typedef struct SpeedFunctions {
    void *(*sndtouch_create_set_properties)(int rate, int channels, double speed);
    int (*sndtouch_put)(void *handle, const uint8_t *samples, int frames);
    int (*sndtouch_receive)(void *handle, uint8_t *samples, int max);
    int (*sndtouch_unprocessed)(void *handle);
    void (*sndtouch_eof)(void *handle);
    void (*sndtouch_destroy)(void *handle);

    void *(*varSpeed_createWithPointsStr)(const char *curve);
    void (*varSpeed_setAudioParameters)(void *handle, int rate, int channels);
    int (*varSpeed_seek)(void *handle, int64_t raw_us);
    int (*varSpeed_put)(void *handle, const short *samples, int frames);
    int (*varSpeed_getOutputSize)(void *handle);
    int (*varSpeed_receive)(void *handle, short *samples, int max);
    void (*varSpeed_eof)(void *handle);
    void (*varSpeed_release)(void *handle);

    void *(*varSpeedCalc_create)(void);
    void (*varSpeedCalc_setPointsStr)(void *handle, const char *curve);
    int64_t (*varSpeedCalc_getRealPtsUs)(void *handle, int64_t raw_us);
    void (*varSpeedCalc_release)(void *handle);
} SpeedFunctions;

#ifdef __cplusplus
extern "C" {
#endif

void avfilter_set_speed_functions(const SpeedFunctions *functions);

#ifdef __cplusplus
}
#endif
