/* variantspeed: moves the times of frames along a curve of speeds. */
#include "libavutil/opt.h"
#include "formats.h"
#include "internal.h"
#include "speed_common.h"

typedef struct VariantSpeedContext {
    const AVClass *class;
    int64_t start;      /* where in the source the stream begins, in us */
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
    uninit(ctx);
    ff_speed_unescape(s->curve);
    av_log(ctx, AV_LOG_INFO, "varaintspeed str_points =%s\n", s->curve ? s->curve : "");
    s->calculator = s->engine->varSpeedCalc_create();
    if (!s->calculator)
        return AVERROR(ENOMEM);
    if (s->curve)
        s->engine->varSpeedCalc_setPointsStr(s->calculator, s->curve);
    s->real_start = s->engine->varSpeedCalc_getRealPtsUs(s->calculator, s->start);
    s->first_pts = AV_NOPTS_VALUE;
    return 0;
}

static int filter_frame(AVFilterLink *inlink, AVFrame *frame)
{
    AVFilterContext *ctx = inlink->dst;
    VariantSpeedContext *s = ctx->priv;
    AVFilterLink *outlink = ctx->outputs[0];
    int64_t pts = frame->pts == AV_NOPTS_VALUE
                      ? 0 : av_rescale_q(frame->pts, inlink->time_base, AV_TIME_BASE_Q);

    if (s->first_pts == AV_NOPTS_VALUE)
        s->first_pts = pts;
    pts = s->engine->varSpeedCalc_getRealPtsUs(s->calculator,
                                               FFMAX(pts - s->first_pts, 0) + s->start);
    frame->pts = av_rescale_q(FFMAX(pts - s->real_start, 0), AV_TIME_BASE_Q, outlink->time_base);
    return ff_filter_frame(outlink, frame);
}

static const AVFilterPad inputs[] = {
    { .name = "default", .type = AVMEDIA_TYPE_VIDEO, .config_props = config_input,
      .filter_frame = filter_frame },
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
    .inputs      = inputs,
    .outputs     = outputs,
};
