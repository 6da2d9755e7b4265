#pragma once

#include "avfilter.h"
#include "speed_functions.h"

/* The engine's functions; an error, logged, when it has not handed them over. */
int ff_speed_functions(AVFilterContext *ctx, const SpeedFunctions **functions);

/* A curve travels through filter descriptions with "F" for ";" and "E" for "=". */
void ff_speed_unescape(char *curve);
