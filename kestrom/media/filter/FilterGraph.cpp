#include "kestrom/media/filter/FilterGraph.h"

#include "kestrom/core/Assert.h"
#include "kestrom/core/FFmpegUtils.h"

extern "C" {
#include <libavfilter/avfilter.h>
}

namespace duzevuzuve {

int insert_filter(AVFilterContext** last, int* pad, const char* filter, const char* instance,
                  const char* args, bool after) {
    AVFilterContext* created = nullptr;
    int result =
        avfilter_graph_create_filter(&created, avfilter_get_by_name(filter),
                                     instance ? instance : filter, args, nullptr, (*last)->graph);
    if (result < 0) return result;
    result =
        after ? avfilter_link(*last, *pad, created, 0) : avfilter_link(created, 0, *last, *pad);
    if (result < 0) return result;
    *last = created;
    *pad = 0;
    return 0;
}

int insert_filter(AVFilterContext** last, int* pad, const char* filter, const char* args,
                  bool after) {
    return insert_filter(last, pad, filter, nullptr, args, after);
}

int connect_filter(AVFilterInOut* output, AVFilterInOut* input) {
    return avfilter_link(output->filter_ctx, output->pad_idx, input->filter_ctx, input->pad_idx);
}

int configure_input_filter(AVFilterContext** source, const AVSampleAttributes& format, bool video,
                           AVFilterContext* next, int pad) {
    const bool pictures = video && format.type == AVMEDIA_TYPE_VIDEO;
    KESTROM_ASSERT(pictures || format.type == AVMEDIA_TYPE_AUDIO);
    const std::string args = pictures ? format.getVideoBufferArgs() : format.getAudioBufferArgs();
    const int result =
        insert_filter(&next, &pad, pictures ? "buffer" : "abuffer", args.c_str(), false);
    *source = result < 0 ? nullptr : next;
    if (result < 0)
        av_log(nullptr, AV_LOG_ERROR, "configure_input_filter error: %s\n",
               avErrorString(result).c_str());
    return result;
}

int configure_input_filter(AVFilterContext** source, const AVSampleAttributes& format, bool video,
                           AVFilterInOut* input) {
    return configure_input_filter(source, format, video, input->filter_ctx, input->pad_idx);
}

int configure_output_filter(AVFilterContext** sink, AVFilterInOut* output, bool video) {
    AVFilterContext* last = output->filter_ctx;
    int pad = output->pad_idx;
    const int result =
        insert_filter(&last, &pad, video ? "buffersink" : "abuffersink", nullptr, true);
    *sink = result < 0 ? nullptr : last;
    return result;
}

int avfilter_inouts_count(const AVFilterInOut* list) {
    int count = 0;
    for (; list; list = list->next) count++;
    return count;
}

}  // namespace duzevuzuve
