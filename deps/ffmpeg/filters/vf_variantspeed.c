/* variantspeed: moves the times of frames along a curve of speeds. */
#include "libavutil/opt.h"
#include "filters.h"
#include "formats.h"
#include "internal.h"
#include "speed_common.h"

typedef struct VariantSpeedContext {
    /* The option code of libavutil reads the class through the start of the struct, so this has to
       stay the first member. */
    const AVClass *class;
    int64_t start;      /* where in the source the stream begins, in us */
    /* Set through the options and freed with them by libavfilter, so uninit() leaves it alone. */
    char *curve;
    const SpeedFunctions *engine;
    void *calculator;
    int64_t real_start; /* where the curve plays `start` */
    int64_t first_pts;  /* of the stream, in us */
} VariantSpeedContext;

#define OFFSET(x) offsetof(VariantSpeedContext, x)
#define FLAGS AV_OPT_FLAG_VIDEO_PARAM | AV_OPT_FLAG_FILTERING_PARAM

static const AVOption variantspeed_options[] = {
    { "st", "variant begin pts in miliseconds", OFFSET(start), AV_OPT_TYPE_DURATION, { .i64 = 0 },
      0, INT64_MAX, FLAGS },
    { "vsp", "set variant points", OFFSET(curve), AV_OPT_TYPE_STRING, { .str = NULL }, 0, 0,
      FLAGS },
    { NULL }
};
AVFILTER_DEFINE_CLASS(variantspeed);

/* Also runs at the start of each configuration, hence the reset to NULL: a second call finds
   nothing to release. A calculator exists only once `engine` is set. */
static av_cold void uninit(AVFilterContext *ctx)
{
    VariantSpeedContext *s = ctx->priv;

    if (s->calculator)
        s->engine->varSpeedCalc_release(s->calculator);
    s->calculator = NULL;
}

static int config_input(AVFilterLink *inlink)
{
    AVFilterContext *ctx = inlink->dst;
    VariantSpeedContext *s = ctx->priv;
    int ret = ff_speed_functions(ctx, &s->engine);

    if (ret < 0)
        return ret;
    /* A link can be configured more than once; the calculator of the last time would leak. */
    uninit(ctx);
    ff_speed_unescape(s->curve);
    av_log(ctx, AV_LOG_INFO, "varaintspeed str_points =%s\n", s->curve ? s->curve : "");
    s->calculator = s->engine->varSpeedCalc_create();
    if (!s->calculator)
        return AVERROR(ENOMEM);
    if (s->curve)
        s->engine->varSpeedCalc_setPointsStr(s->calculator, s->curve);
    /* Needs the points in place: asked earlier, the calculator would answer without the curve, and
       all output times would be shifted. */
    s->real_start = s->engine->varSpeedCalc_getRealPtsUs(s->calculator, s->start);
    s->first_pts = AV_NOPTS_VALUE;
    return 0;
}

/* The time at which the curve plays what the stream shows at `pts`. */
static int64_t played_at(AVFilterContext *ctx, int64_t pts)
{
    VariantSpeedContext *s = ctx->priv;

    /* A missing time counts as 0. The first call, be it for a frame or for the end, fixes the
       origin for all later ones. */
    pts = pts == AV_NOPTS_VALUE ? 0 : av_rescale_q(pts, ctx->inputs[0]->time_base, AV_TIME_BASE_Q);
    if (s->first_pts == AV_NOPTS_VALUE)
        s->first_pts = pts;
    /* With first_pts 2 s and start 1 s, a frame at 5 s is at 4 s in the source. If the curve plays
       that at 2.5 s and `start` at 0.5 s, the result is 2 s. Times before the first count as the
       first. */
    pts = s->engine->varSpeedCalc_getRealPtsUs(s->calculator,
                                               FFMAX(pts - s->first_pts, 0) + s->start);
    return av_rescale_q(FFMAX(pts - s->real_start, 0), AV_TIME_BASE_Q, ctx->outputs[0]->time_base);
}

/* The end has its place on the curve too: a filter behind may fill the time up to it. */
static int activate(AVFilterContext *ctx)
{
    AVFilterLink *inlink = ctx->inputs[0];
    AVFilterLink *outlink = ctx->outputs[0];
    AVFrame *frame;
    int64_t pts;
    int status, ret;

    FF_FILTER_FORWARD_STATUS_BACK(outlink, inlink);
    ret = ff_inlink_consume_frame(inlink, &frame);
    if (ret < 0)
        return ret;
    if (ret > 0) {
        frame->pts = played_at(ctx, frame->pts);
        return ff_filter_frame(outlink, frame);
    }
    /* Reports the end only once the queued frames are consumed, so the last frame is sent before
       the status. */
    if (ff_inlink_acknowledge_status(inlink, &status, &pts)) {
        ff_outlink_set_status(outlink, status, played_at(ctx, pts));
        return 0;
    }
    /* Reached with neither frame nor status: asks for input only if the output wants a frame. */
    FF_FILTER_FORWARD_WANTED(outlink, inlink);
    return FFERROR_NOT_READY;
}

static const AVFilterPad inputs[] = {
    { .name = "default", .type = AVMEDIA_TYPE_VIDEO, .config_props = config_input },
    { NULL }
};
static const AVFilterPad outputs[] = {
    { .name = "default", .type = AVMEDIA_TYPE_VIDEO },
    { NULL }
};

AVFilter ff_vf_variantspeed = {
    .name        = "variantspeed",
    .description = NULL_IF_CONFIG_SMALL("Play frames along a curve of speeds."),
    .priv_size   = sizeof(VariantSpeedContext),
    .priv_class  = &variantspeed_class,
    .uninit      = uninit,
    .activate    = activate,
    .inputs      = inputs,
    .outputs     = outputs,
};
