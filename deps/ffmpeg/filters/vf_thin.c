/* thin: leaves frames out where more come than a rate allows, and changes no times. The last one before a
 * longer gap stays, for that one stands. */
#include "libavutil/opt.h"
#include "filters.h"
#include "internal.h"

typedef struct ThinContext {
    const AVClass *class;
    double rate;
    double early;    /* how much sooner than due a frame may come; this and all below in periods */
    double due;      /* when the next frame is */
    AVFrame *before; /* one that came too early: whether it goes depends on the next */
} ThinContext;

#define OFFSET(x) offsetof(ThinContext, x)
#define FLAGS AV_OPT_FLAG_VIDEO_PARAM | AV_OPT_FLAG_FILTERING_PARAM

static const AVOption thin_options[] = {
    { "rate", "most frames per second", OFFSET(rate), AV_OPT_TYPE_DOUBLE, { .dbl = 25 }, 0.001, 1000,
      FLAGS },
    { "early", "how much of a period a frame may come early", OFFSET(early), AV_OPT_TYPE_DOUBLE,
      { .dbl = 0 }, 0, 0.5, FLAGS },
    { NULL }
};
AVFILTER_DEFINE_CLASS(thin);

static av_cold void uninit(AVFilterContext *ctx)
{
    ThinContext *s = ctx->priv;

    av_frame_free(&s->before);
}

static int filter_frame(AVFilterLink *inlink, AVFrame *frame)
{
    AVFilterContext *ctx = inlink->dst;
    ThinContext *s = ctx->priv;
    const double time = frame->pts * av_q2d(inlink->time_base) * s->rate;
    AVFrame *before = s->before;
    int ret;

    s->before = NULL;
    if (before && time >= s->due + 1 - s->early) {
        s->due++;
        ret = ff_filter_frame(ctx->outputs[0], before);
        if (ret < 0) {
            av_frame_free(&frame);
            return ret;
        }
    } else {
        av_frame_free(&before);
    }
    if (time < s->due - s->early) {
        s->before = frame;
        return 0;
    }
    s->due = FFMAX(s->due + 1, time + 0.5);
    return ff_filter_frame(ctx->outputs[0], frame);
}

static const AVFilterPad inputs[] = {
    { .name = "default", .type = AVMEDIA_TYPE_VIDEO, .filter_frame = filter_frame },
    { NULL }
};
static const AVFilterPad outputs[] = {
    { .name = "default", .type = AVMEDIA_TYPE_VIDEO },
    { NULL }
};

AVFilter ff_vf_thin = {
    .name        = "thin",
    .description = NULL_IF_CONFIG_SMALL("Leave out frames above a rate, but none that stands."),
    .priv_size   = sizeof(ThinContext),
    .priv_class  = &thin_class,
    .uninit      = uninit,
    .inputs      = inputs,
    .outputs     = outputs,
};
