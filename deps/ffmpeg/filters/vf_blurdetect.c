/*
 * blurdetect: writes how blurred a frame is into its metadata as "lavfi.blur".
 *
 * The measure is the mean width of the edges, in pixels (P. Marziliano et al., "A no-reference
 * perceptual blur metric", 2002): from each edge pixel, walk along the gradient for as long as the
 * luma keeps rising on one side and falling on the other. It is taken block by block, and only the
 * sharpest blocks count, so that an out-of-focus background does not.
 */
#include <math.h>

#include "libavutil/opt.h"
#include "libavutil/pixdesc.h"
#include "libavutil/qsort.h"
#include "formats.h"
#include "internal.h"

typedef struct BlurContext {
    const AVClass *class;
    float low, high;    /* gradients from which a pixel may be, and surely is, an edge (0..1) */
    int radius;         /* the widest half edge that is measured */
    int block_pct;      /* how many of the blocks count */
    int block_width, block_height;  /* -1: the whole frame */

    uint16_t *gradient;
    uint8_t *direction; /* an index of `steps` */
    float *blocks;
} BlurContext;

#define OFFSET(x) offsetof(BlurContext, x)
#define FLAGS AV_OPT_FLAG_VIDEO_PARAM | AV_OPT_FLAG_FILTERING_PARAM

static const AVOption blurdetect_options[] = {
    { "high", "set high threshold", OFFSET(high), AV_OPT_TYPE_FLOAT, { .dbl = 30 / 255. }, 0, 1, FLAGS },
    { "low",  "set low threshold",  OFFSET(low),  AV_OPT_TYPE_FLOAT, { .dbl = 15 / 255. }, 0, 1, FLAGS },
    { "radius", "search radius for maxima detection", OFFSET(radius), AV_OPT_TYPE_INT, { .i64 = 50 }, 1, 100, FLAGS },
    { "block_pct", "block pooling threshold when calculating blurriness", OFFSET(block_pct), AV_OPT_TYPE_INT, { .i64 = 80 }, 1, 100, FLAGS },
    { "block_width",  "block size for block-based abbreviation of blurriness", OFFSET(block_width),  AV_OPT_TYPE_INT, { .i64 = -1 }, -1, INT_MAX, FLAGS },
    { "block_height", "block size for block-based abbreviation of blurriness", OFFSET(block_height), AV_OPT_TYPE_INT, { .i64 = -1 }, -1, INT_MAX, FLAGS },
    { NULL }
};
AVFILTER_DEFINE_CLASS(blurdetect);

static const int8_t steps[4][2] = { { 1, 0 }, { 1, 1 }, { 0, 1 }, { -1, 1 } };

static int query_formats(AVFilterContext *ctx)
{
    static const enum AVPixelFormat formats[] = {
        AV_PIX_FMT_GRAY8, AV_PIX_FMT_YUV420P, AV_PIX_FMT_YUVJ420P, AV_PIX_FMT_YUV422P,
        AV_PIX_FMT_YUVJ422P, AV_PIX_FMT_YUV444P, AV_PIX_FMT_YUVJ444P, AV_PIX_FMT_YUVA420P,
        AV_PIX_FMT_NV12, AV_PIX_FMT_NV21, AV_PIX_FMT_NONE
    };
    return ff_set_common_formats(ctx, ff_make_format_list((const int *)formats));
}

static av_cold void uninit(AVFilterContext *ctx)
{
    BlurContext *s = ctx->priv;

    av_freep(&s->gradient);
    av_freep(&s->direction);
    av_freep(&s->blocks);
}

static int config_input(AVFilterLink *inlink)
{
    AVFilterContext *ctx = inlink->dst;
    BlurContext *s = ctx->priv;
    int w = inlink->w, h = inlink->h;

    uninit(ctx);
    if (s->block_width < 1 || s->block_height < 1) {
        s->block_width = w;
        s->block_height = h;
    }
    s->gradient = av_calloc((size_t)w * h, sizeof(*s->gradient));
    s->direction = av_calloc(w, h);
    s->blocks = av_calloc((size_t)(w / s->block_width + 1) * (h / s->block_height + 1),
                          sizeof(*s->blocks));
    return s->gradient && s->direction && s->blocks ? 0 : AVERROR(ENOMEM);
}

static void find_gradients(BlurContext *s, const uint8_t *luma, ptrdiff_t stride, int w, int h)
{
    for (int y = 1; y < h - 1; y++) {
        const uint8_t *p = luma + y * stride;

        for (int x = 1; x < w - 1; x++) {
            int above = p[x + 1 - stride] - p[x - 1 - stride], below = p[x + 1 + stride] - p[x - 1 + stride];
            int left = p[x - 1 + stride] - p[x - 1 - stride], right = p[x + 1 + stride] - p[x + 1 - stride];
            int gx = above + 2 * (p[x + 1] - p[x - 1]) + below;
            int gy = left + 2 * (p[x + stride] - p[x - stride]) + right;
            int ax = FFABS(gx), ay = FFABS(gy);

            s->gradient[y * w + x] = ax + ay;
            /* Sectors of 45 degrees: tan(22.5) is about 5/12. */
            s->direction[y * w + x] = 12 * ay < 5 * ax ? 0 : 12 * ax < 5 * ay ? 2
                                    : (gx > 0) == (gy > 0) ? 1 : 3;
        }
    }
}

/* Pixels from (x, y) along the step for which the luma keeps changing in the one direction. */
static int walk(const BlurContext *s, const uint8_t *luma, ptrdiff_t stride, int w, int h,
                int x, int y, int dx, int dy, int rising)
{
    int length = 0;

    while (length < s->radius) {
        int nx = x + dx, ny = y + dy, change;

        if (nx < 0 || ny < 0 || nx >= w || ny >= h)
            break;
        change = luma[ny * stride + nx] - luma[y * stride + x];
        if (rising ? change <= 0 : change >= 0)
            break;
        x = nx;
        y = ny;
        length++;
    }
    return length;
}

static int is_edge(const BlurContext *s, int w, int x, int y)
{
    const uint16_t *g = s->gradient + y * w + x;
    const int8_t *step = steps[s->direction[y * w + x]];
    ptrdiff_t next = step[1] * w + step[0];
    /* A full step of luma gives a gradient of 4 x 255. */
    int low = s->low * 1020, high = s->high * 1020;

    if (*g < low || !*g || *g < g[next] || *g <= g[-next])
        return 0;
    if (*g >= high)
        return 1;
    for (int dy = -1; dy <= 1; dy++)
        for (int dx = -1; dx <= 1; dx++)
            if (g[dy * w + dx] >= high)
                return 1;
    return 0;
}

/* The mean edge width of a block; 0 when it has no edge. */
static float measure_block(const BlurContext *s, const uint8_t *luma, ptrdiff_t stride,
                           int w, int h, int left, int top)
{
    int edges = 0;
    double width = 0;

    for (int y = FFMAX(top, 1); y < FFMIN(top + s->block_height, h - 1); y++) {
        for (int x = FFMAX(left, 1); x < FFMIN(left + s->block_width, w - 1); x++) {
            const int8_t *step = steps[s->direction[y * w + x]];
            int dx = step[0], dy = step[1], rising;

            if (!is_edge(s, w, x, y))
                continue;
            rising = luma[(y + dy) * stride + x + dx] > luma[(y - dy) * stride + x - dx];
            width += walk(s, luma, stride, w, h, x, y, dx, dy, rising) +
                     walk(s, luma, stride, w, h, x, y, -dx, -dy, !rising);
            edges++;
        }
    }
    return edges ? width / edges : 0;
}

static int by_value(const float *a, const float *b)
{
    return FFDIFFSIGN(*a, *b);
}

static int filter_frame(AVFilterLink *inlink, AVFrame *frame)
{
    AVFilterContext *ctx = inlink->dst;
    BlurContext *s = ctx->priv;
    int w = inlink->w, h = inlink->h, count = 0, used;
    double sum = 0;
    char text[32];

    find_gradients(s, frame->data[0], frame->linesize[0], w, h);
    for (int top = 0; top < h; top += s->block_height) {
        for (int left = 0; left < w; left += s->block_width) {
            float width = measure_block(s, frame->data[0], frame->linesize[0], w, h, left, top);

            if (width > 0)
                s->blocks[count++] = width;
        }
    }
    AV_QSORT(s->blocks, count, float, by_value);
    used = (count * s->block_pct + 99) / 100;
    for (int i = 0; i < used; i++)
        sum += s->blocks[i];

    /* A frame without edges has no width: "nan". */
    snprintf(text, sizeof(text), "%f", used ? sum / used : NAN);
    av_dict_set(&frame->metadata, "lavfi.blur", text, 0);
    return ff_filter_frame(ctx->outputs[0], frame);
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

AVFilter ff_vf_blurdetect = {
    .name          = "blurdetect",
    .description   = NULL_IF_CONFIG_SMALL("Measure how blurred a frame is."),
    .priv_size     = sizeof(BlurContext),
    .priv_class    = &blurdetect_class,
    .query_formats = query_formats,
    .uninit        = uninit,
    .inputs        = inputs,
    .outputs       = outputs,
};
