/*
 * asndtouch: plays sound faster or slower at its own pitch.
 * avariantspeed: the same along a curve of speeds.
 */
#include "libavutil/channel_layout.h"
#include "libavutil/opt.h"
#include "audio.h"
#include "formats.h"
#include "internal.h"
#include "speed_common.h"

/* Both filters use this one struct. The handle belongs to whichever engine object the filter made
   in its config function, and is null until then. */
typedef struct SpeedContext {
    const AVClass *class;
    double speed;       /* asndtouch */
    int64_t start;      /* avariantspeed: where in the source the sound begins, in us */
    char *curve;        /* avariantspeed */
    const SpeedFunctions *engine;
    void *handle;
    /* Samples per channel sent so far. Output timestamps come from this alone, so they start at 0
       and follow one another without gaps, whatever the input's were. */
    int64_t samples_out;
    /* Set at the first end of input, so that the engine is told of the end only once. */
    int flushed;
} SpeedContext;

static int query_formats(AVFilterContext *ctx)
{
    /* Signed 16-bit interleaved: all channels lie in data[0], the one plane the filters hand to
       the engine. */
    static const enum AVSampleFormat formats[] = { AV_SAMPLE_FMT_S16, AV_SAMPLE_FMT_NONE };
    static const int64_t layouts[] = { AV_CH_LAYOUT_MONO, AV_CH_LAYOUT_STEREO, -1 };
    int ret = ff_set_common_formats(ctx, ff_make_format_list((const int *)formats));

    if (ret >= 0)
        ret = ff_set_common_channel_layouts(ctx, avfilter_make_format64_list(layouts));
    return ret >= 0 ? ff_set_common_samplerates(ctx, ff_all_samplerates()) : ret;
}

/* Sends what the handle has ready, `room` samples at the most; returns their number. */
static int send_ready(AVFilterContext *ctx, const AVFrame *in, int room,
                      int (*receive)(SpeedContext *s, uint8_t *samples, int max))
{
    SpeedContext *s = ctx->priv;
    AVFilterLink *outlink = ctx->outputs[0];
    AVFrame *out;
    int count, ret;

    /* No room gives the same answer as nothing ready, before a buffer of no samples is asked for. */
    if (room < 1)
        return 0;
    out = ff_get_audio_buffer(outlink, room);
    if (!out)
        return AVERROR(ENOMEM);
    /* The input frame only lends its properties and stays the caller's. When flushing there is
       none. */
    ret = in ? av_frame_copy_props(out, in) : 0;
    /* A failed copy skips the engine and puts the error in count, so the branch below frees the
       buffer for errors and for an empty answer alike. */
    count = ret < 0 ? ret : receive(s, out->data[0], room);
    if (count <= 0) {
        av_frame_free(&out);
        return count;
    }
    /* Replaces the timestamp copied from the input. At 48000 Hz, 24000 samples sent before mean
       0.5 s, expressed in the link's time base. */
    out->pts = av_rescale_q(s->samples_out, (AVRational){ 1, outlink->sample_rate },
                            outlink->time_base);
    out->sample_rate = outlink->sample_rate;
    /* The buffer was made for `room` samples; this cuts the frame to those really received. */
    out->nb_samples = count;
    /* ff_filter_frame takes over the frame even when it fails, so it must not be freed here. The
       counter moves on only after success. */
    ret = ff_filter_frame(outlink, out);
    if (ret < 0)
        return ret;
    s->samples_out += count;
    return count;
}

#define OFFSET(x) offsetof(SpeedContext, x)
#define FLAGS AV_OPT_FLAG_AUDIO_PARAM | AV_OPT_FLAG_FILTERING_PARAM

/* One speed */

static const AVOption asndtouch_options[] = {
    { "speed", "set speed scale factor", OFFSET(speed), AV_OPT_TYPE_DOUBLE, { .dbl = 1.0 },
      0.25, 4.0, FLAGS },
    { NULL }
};
/* The macro builds asndtouch_class from asndtouch_options by name, so the two names must keep
   matching. */
AVFILTER_DEFINE_CLASS(asndtouch);

static int sndtouch_receive(SpeedContext *s, uint8_t *samples, int max)
{
    return s->engine->sndtouch_receive(s->handle, samples, max);
}

/* May run again when the input is configured anew: the old handle goes first, while samples_out
   stays, so timestamps run on. */
static int sndtouch_config(AVFilterLink *inlink)
{
    AVFilterContext *ctx = inlink->dst;
    SpeedContext *s = ctx->priv;
    int ret = ff_speed_functions(ctx, &s->engine);

    if (ret < 0)
        return ret;
    if (s->handle)
        s->engine->sndtouch_destroy(s->handle);
    av_log(ctx, AV_LOG_INFO, "sample_rate=%d, channels=%d, speed =%f\n", inlink->sample_rate,
           inlink->channels, s->speed);
    s->handle = s->engine->sndtouch_create_set_properties(inlink->sample_rate, inlink->channels,
                                                          s->speed);
    return s->handle ? 0 : AVERROR(ENOMEM);
}

static int sndtouch_filter(AVFilterLink *inlink, AVFrame *in)
{
    AVFilterContext *ctx = inlink->dst;
    SpeedContext *s = ctx->priv;
    /* Output expected from this frame plus a margin, but at least what 1024 input samples would
       give. At speed 2, 1024 samples give max(640, 512) = 640; at speed 0.5, 100 samples give
       max(328, 2048) = 2048. */
    int room = FFMAX(in->nb_samples / s->speed + 128, 1024 / s->speed);
    int ret;

    s->engine->sndtouch_put(s->handle, in->data[0], in->nb_samples);
    ret = send_ready(ctx, in, room, sndtouch_receive);
    av_frame_free(&in);
    /* send_ready answers with a sample count, which must not leave here as a status: positive
       becomes 0, errors pass. */
    return FFMIN(ret, 0);
}

static int sndtouch_request(AVFilterLink *outlink)
{
    AVFilterContext *ctx = outlink->src;
    SpeedContext *s = ctx->priv;
    int ret = ff_request_frame(ctx->inputs[0]);

    if (ret == AVERROR_EOF && !s->flushed && s->handle) {
        /* Asked before the end is announced. It only sets the size of each frame, since the loop
           goes on until nothing comes: 4096 samples waiting at speed 2 make room for 2048. */
        int expected = FFMAX(s->engine->sndtouch_unprocessed(s->handle) / s->speed + 0.5,
                             1024 / s->speed);
        int sent;

        s->flushed = 1;
        s->engine->sndtouch_eof(s->handle);
        while ((sent = send_ready(ctx, NULL, expected, sndtouch_receive)) > 0)
            ;
        /* The flushed frames have already gone downstream, so the end of the stream can be
           answered at once. */
        return sent < 0 ? sent : ret;
    }
    return ret;
}

static av_cold void sndtouch_uninit(AVFilterContext *ctx)
{
    SpeedContext *s = ctx->priv;

    /* The handle is null if the input was never configured. */
    if (s->handle)
        s->engine->sndtouch_destroy(s->handle);
}

static const AVFilterPad sndtouch_inputs[] = {
    { .name = "default", .type = AVMEDIA_TYPE_AUDIO, .config_props = sndtouch_config,
      .filter_frame = sndtouch_filter },
    { NULL }
};
static const AVFilterPad sndtouch_outputs[] = {
    { .name = "default", .type = AVMEDIA_TYPE_AUDIO, .request_frame = sndtouch_request },
    { NULL }
};

AVFilter ff_af_asndtouch = {
    .name          = "asndtouch",
    .description   = NULL_IF_CONFIG_SMALL("Change the speed of sound and keep its pitch."),
    .priv_size     = sizeof(SpeedContext),
    .priv_class    = &asndtouch_class,
    .query_formats = query_formats,
    .uninit        = sndtouch_uninit,
    .inputs        = sndtouch_inputs,
    .outputs       = sndtouch_outputs,
};

/* A curve of speeds */

static const AVOption avariantspeed_options[] = {
    { "st", "variant begin pts in miliseconds", OFFSET(start), AV_OPT_TYPE_DURATION,
      { .i64 = 0 }, 0, INT64_MAX, FLAGS },
    { "vsp", "set variant points", OFFSET(curve), AV_OPT_TYPE_STRING, { .str = NULL }, 0, 0,
      FLAGS },
    { NULL }
};
AVFILTER_DEFINE_CLASS(avariantspeed);

static int curve_receive(SpeedContext *s, uint8_t *samples, int max)
{
    return s->engine->varSpeed_receive(s->handle, (short *)samples, max);
}

static int curve_config(AVFilterLink *inlink)
{
    AVFilterContext *ctx = inlink->dst;
    SpeedContext *s = ctx->priv;
    int ret = ff_speed_functions(ctx, &s->engine);

    if (ret < 0)
        return ret;
    if (s->handle)
        s->engine->varSpeed_release(s->handle);
    /* Changes the option's own string, and must come before the engine parses it. A second
       configuration finds nothing left to replace. */
    ff_speed_unescape(s->curve);
    av_log(ctx, AV_LOG_INFO, "sample_rate=%d, channels=%d, str_points =%s\n", inlink->sample_rate,
           inlink->channels, s->curve ? s->curve : "");
    s->handle = s->engine->varSpeed_createWithPointsStr(s->curve);
    /* Creation depends on the user's curve here, so failure is reported as a bad argument, not as
       lack of memory as in asndtouch. */
    if (!s->handle)
        return AVERROR(EINVAL);
    s->engine->varSpeed_setAudioParameters(s->handle, inlink->sample_rate, inlink->channels);
    /* AVOption stores a duration in microseconds, the unit this function takes: "1.5" arrives as
       1500000. */
    s->engine->varSpeed_seek(s->handle, s->start);
    return 0;
}

static int curve_filter(AVFilterLink *inlink, AVFrame *in)
{
    AVFilterContext *ctx = inlink->dst;
    SpeedContext *s = ctx->priv;
    int ret;

    s->engine->varSpeed_put(s->handle, (const short *)in->data[0], in->nb_samples);
    /* The size is asked after the put, so that it can take this frame into account. If it is 0,
       nothing is sent and the filter waits for more input. */
    ret = send_ready(ctx, in, s->engine->varSpeed_getOutputSize(s->handle), curve_receive);
    av_frame_free(&in);
    return FFMIN(ret, 0);
}

static int curve_request(AVFilterLink *outlink)
{
    AVFilterContext *ctx = outlink->src;
    SpeedContext *s = ctx->priv;
    int ret = ff_request_frame(ctx->inputs[0]);

    if (ret == AVERROR_EOF && !s->flushed && s->handle) {
        int sent;

        s->flushed = 1;
        s->engine->varSpeed_eof(s->handle);
        /* The engine names the size itself once it knows of the end, so there is a single send
           instead of asndtouch's loop. */
        sent = send_ready(ctx, NULL, s->engine->varSpeed_getOutputSize(s->handle), curve_receive);
        return sent < 0 ? sent : ret;
    }
    return ret;
}

static av_cold void curve_uninit(AVFilterContext *ctx)
{
    SpeedContext *s = ctx->priv;

    if (s->handle)
        s->engine->varSpeed_release(s->handle);
}

static const AVFilterPad curve_inputs[] = {
    { .name = "default", .type = AVMEDIA_TYPE_AUDIO, .config_props = curve_config,
      .filter_frame = curve_filter },
    { NULL }
};
static const AVFilterPad curve_outputs[] = {
    { .name = "default", .type = AVMEDIA_TYPE_AUDIO, .request_frame = curve_request },
    { NULL }
};

AVFilter ff_af_avariantspeed = {
    .name          = "avariantspeed",
    .description   = NULL_IF_CONFIG_SMALL("Play sound along a curve of speeds."),
    .priv_size     = sizeof(SpeedContext),
    .priv_class    = &avariantspeed_class,
    .query_formats = query_formats,
    .uninit        = curve_uninit,
    .inputs        = curve_inputs,
    .outputs       = curve_outputs,
};
