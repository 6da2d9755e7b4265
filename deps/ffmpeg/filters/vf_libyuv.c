/* libyuv: scales 4:2:0 pictures, fast. */
#include <libyuv/scale.h>

#include "libavutil/opt.h"
#include "formats.h"
#include "internal.h"
#include "video.h"

/* The size to scale to. Zero, the default, means not given and is refused in config_output. */
typedef struct LibYuvContext {
    const AVClass *class;
    int width, height;
} LibYuvContext;

#define OFFSET(x) offsetof(LibYuvContext, x)
#define FLAGS AV_OPT_FLAG_VIDEO_PARAM | AV_OPT_FLAG_FILTERING_PARAM

/* Short and long names write the same field, so the one set last wins. */
static const AVOption libyuv_options[] = {
    { "w",      "Output video width",  OFFSET(width),  AV_OPT_TYPE_INT, { .i64 = 0 }, 0, 4096, FLAGS },
    { "width",  "Output video width",  OFFSET(width),  AV_OPT_TYPE_INT, { .i64 = 0 }, 0, 4096, FLAGS },
    { "h",      "Output video height", OFFSET(height), AV_OPT_TYPE_INT, { .i64 = 0 }, 0, 4096, FLAGS },
    { "height", "Output video height", OFFSET(height), AV_OPT_TYPE_INT, { .i64 = 0 }, 0, 4096, FLAGS },
    { NULL }
};
AVFILTER_DEFINE_CLASS(libyuv);

static int query_formats(AVFilterContext *ctx)
{
    /* One list for input and output, so both sides have the same format and scale() need only look
       at the input's. */
    static const enum AVPixelFormat formats[] = {
        AV_PIX_FMT_YUV420P, AV_PIX_FMT_NV12, AV_PIX_FMT_NONE
    };
    return ff_set_common_formats(ctx, ff_make_format_list((const int *)formats));
}

static int config_output(AVFilterLink *outlink)
{
    AVFilterContext *ctx = outlink->src;
    LibYuvContext *s = ctx->priv;
    int format = ctx->inputs[0]->format;

    if (format != AV_PIX_FMT_YUV420P && format != AV_PIX_FMT_NV12 && format != AV_PIX_FMT_NV21) {
        av_log(ctx, AV_LOG_ERROR, "input format only support yuv420p/nv12.\n");
        return AVERROR(EINVAL);
    }
    /* Both sides must be given, as none is derived from the other: w=160 alone leaves the height
       at 0 and ends in EINVAL. The proportions of the picture are not kept unless the caller works
       them out. */
    if (s->width <= 0 || s->height <= 0) {
        av_log(ctx, AV_LOG_ERROR, "scale resolution not valid.\n");
        return AVERROR(EINVAL);
    }
    outlink->w = s->width;
    outlink->h = s->height;
    return 0;
}

/* Returns libyuv's status, 0 on success. I420 has three planes; NV12 has two, with both chroma
   channels interleaved in the second. */
static int scale(const AVFrame *in, AVFrame *out)
{
    if (in->format == AV_PIX_FMT_YUV420P)
        return I420Scale(in->data[0], in->linesize[0], in->data[1], in->linesize[1], in->data[2],
                         in->linesize[2], in->width, in->height, out->data[0], out->linesize[0],
                         out->data[1], out->linesize[1], out->data[2], out->linesize[2],
                         out->width, out->height, kFilterBilinear);
    return NV12Scale(in->data[0], in->linesize[0], in->data[1], in->linesize[1], in->width,
                     in->height, out->data[0], out->linesize[0], out->data[1], out->linesize[1],
                     out->width, out->height, kFilterBilinear);
}

static int filter_frame(AVFilterLink *inlink, AVFrame *in)
{
    AVFilterLink *outlink = inlink->dst->outputs[0];
    AVFrame *out = ff_get_video_buffer(outlink, outlink->w, outlink->h);
    /* Copies timestamps and other properties but not the size, which the new buffer has from the
       output link. */
    int ret = out ? av_frame_copy_props(out, in) : AVERROR(ENOMEM);

    /* The check of ret also covers a missing buffer, so scale() never gets a null frame. */
    if (ret >= 0 && scale(in, out))
        ret = AVERROR_EXTERNAL;
    /* This filter owns the input frame, and it is no longer needed whether scaling worked or not.
       Freeing it here serves both ways out. */
    av_frame_free(&in);
    if (ret < 0) {
        /* Works without a buffer too, since av_frame_free accepts a pointer to null. */
        av_frame_free(&out);
        return ret;
    }
    /* Hands the output frame over, so it must not be touched afterwards. */
    return ff_filter_frame(outlink, out);
}

static const AVFilterPad inputs[] = {
    { .name = "default", .type = AVMEDIA_TYPE_VIDEO, .filter_frame = filter_frame },
    { NULL }
};
static const AVFilterPad outputs[] = {
    { .name = "default", .type = AVMEDIA_TYPE_VIDEO, .config_props = config_output },
    { NULL }
};

AVFilter ff_vf_libyuv = {
    .name          = "libyuv",
    .description   = NULL_IF_CONFIG_SMALL("Scale 4:2:0 pictures with libyuv."),
    .priv_size     = sizeof(LibYuvContext),
    .priv_class    = &libyuv_class,
    .query_formats = query_formats,
    .inputs        = inputs,
    .outputs       = outputs,
};
