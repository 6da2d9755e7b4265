/*
 * Keeps one table of engine functions for the whole process. Only the pointer is stored, so the
 * table must outlive the filters that fetch it when they are configured.
 */
#include "speed_common.h"

static const SpeedFunctions *engine;

void avfilter_set_speed_functions(const SpeedFunctions *functions)
{
    engine = functions;
}

int ff_speed_functions(AVFilterContext *ctx, const SpeedFunctions **functions)
{
    *functions = engine;
    if (engine)
        return 0;
    av_log(ctx, AV_LOG_ERROR, "no speed functions were registered.\n");
    return AVERROR(ENOSYS);
}

void ff_speed_unescape(char *curve)
{
    for (; curve && *curve; curve++) {
        if (*curve == 'F')
            *curve = ';';
        else if (*curve == 'E')
            *curve = '=';
    }
}
