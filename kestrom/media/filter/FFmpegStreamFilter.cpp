#include "kestrom/media/filter/FFmpegStreamFilter.h"

#include <utility>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/media/filter/FilterGraph.h"

extern "C" {
#include <libavfilter/avfilter.h>
#include <libavfilter/buffersink.h>
#include <libavfilter/buffersrc.h>
#include <libavutil/opt.h>
}

namespace duzevuzuve {

namespace {

std::string joined(const AVDictionary* options) {
    std::string text;
    const AVDictionaryEntry* entry = nullptr;
    while ((entry = av_dict_get(options, "", entry, AV_DICT_IGNORE_SUFFIX)))
        appendFilterString(text, ":", std::string(entry->key) + "=" + entry->value);
    return text;
}

}  // namespace

FFmpegStreamFilter::FFmpegStreamFilter(std::string description, bool video,
                                       const AVDictionary* options)
    : AVStreamFilter(video), description_(std::move(description)), graphOptions_(joined(options)) {
    if (!description_.empty())
        av_log(nullptr, AV_LOG_INFO, "FFmpegStreamFilter(%s)\n", description_.c_str());
}

FFmpegStreamFilter::~FFmpegStreamFilter() {
    FFmpegStreamFilter::close();
    av_log(nullptr, AV_LOG_INFO, "~FFmpegStreamFilter");
}

int FFmpegStreamFilter::push(AVFrame* frame) {
    if (inputEnded_) return AVERROR_EOF;
    if (!frame) {
        if (!source_) return AVERROR_EOF;
        av_buffersrc_close(source_, AV_NOPTS_VALUE, AV_BUFFERSRC_FLAG_KEEP_REF);
        inputEnded_ = true;
        return 0;
    }
    const bool otherSpeakers =
        frame->channel_layout && frame->channel_layout != inputFormat_.channelLayout;
    if (!source_ || otherSpeakers || !inputFormat_.equal(frame)) {
        inputFormat_.updateFromAVFrame(frame);
        if (inputFormat_.type != (video_ ? AVMEDIA_TYPE_VIDEO : AVMEDIA_TYPE_AUDIO)) {
            inputEnded_ = true;
            return AVERROR_EOF;
        }
        if (const int result = reconfigure(); result < 0) return result;
    }
    const int result = av_buffersrc_add_frame_flags(source_, frame, AV_BUFFERSRC_FLAG_KEEP_REF);
    if (result < 0 && result != AVERROR(EAGAIN))
        av_log(nullptr, result == AVERROR_EOF ? AV_LOG_INFO : AV_LOG_ERROR,
               "av_buffersrc_add_frame_flags %s error: %s\n", stringPtr(description_),
               avErrorString(result).c_str());
    return result;
}

int FFmpegStreamFilter::recv(AVFrame* frame) {
    av_frame_unref(frame);  // the sink overwrites what is there
    if (outputEnded_ || !sink_) return AVERROR_EOF;
    const int result = av_buffersink_get_frame_flags(sink_, frame, 0);
    if (result >= 0) {
        if (frame->pts != AV_NOPTS_VALUE)
            frame->pts = av_rescale_q(frame->pts, av_buffersink_get_time_base(sink_), {1, 1000000});
        return 0;
    }
    if (result == AVERROR(EAGAIN)) return result;
    outputEnded_ = true;
    if (result == AVERROR_EOF)
        av_log(nullptr, AV_LOG_INFO, "%s end of buffer sink\n", stringPtr(description_));
    else
        av_log(nullptr, AV_LOG_WARNING, "av_buffersink_get_frame_flags %s error: %s\n",
               stringPtr(description_), avErrorString(result).c_str());
    return result;
}

int FFmpegStreamFilter::flush() {
    FFmpegStreamFilter::close();
    return 0;
}

void FFmpegStreamFilter::close() {
    AVStreamFilter::close();
    dropGraph();
}

void FFmpegStreamFilter::dropGraph() {
    avfilter_graph_free(&graph_);
    source_ = sink_ = nullptr;
    inputEnded_ = outputEnded_ = false;
}

int FFmpegStreamFilter::reconfigure() {
    dropGraph();
    const int result = buildGraph();
    if (result < 0) dropGraph();
    return result;
}

int FFmpegStreamFilter::buildGraph() {
    graph_ = avfilter_graph_alloc();
    if (!graph_) {
        av_log(nullptr, AV_LOG_ERROR, "avfilter_graph_alloc failed\n");
        return AVERROR(ENOMEM);
    }
    if (!graphOptions_.empty()) {
        if (video_)
            graph_->scale_sws_opts = av_strdup(graphOptions_.c_str());
        else
            av_opt_set(graph_, "aresample_swr_opts", graphOptions_.c_str(), 0);
    }
    graph_->nb_threads = 1;
    av_log(nullptr, AV_LOG_INFO, "FFmpegStreamFilter reconfigure: %s\n", description_.c_str());

    AVFilterInOut* inputs = nullptr;
    AVFilterInOut* outputs = nullptr;
    const auto checked = [this](const char* step, int result) {
        if (result < 0)
            av_log(nullptr, AV_LOG_ERROR, "%s %s error: %s\n", step, stringPtr(description_),
                   avErrorString(result).c_str());
        return result;
    };
    const auto connect = [&] {
        int result =
            checked("avfilter_graph_parse2",
                    avfilter_graph_parse2(graph_, description_.c_str(), &inputs, &outputs));
        if (result < 0) return result;
        if (avfilter_inouts_count(inputs) != 1 || avfilter_inouts_count(outputs) != 1) {
            av_log(nullptr, AV_LOG_ERROR,
                   "Simple filtergraph '%s' does not have exactly one input and output.\n",
                   description_.c_str());
            return AVERROR(EINVAL);
        }
        result = checked("configure_input_filter",
                         configure_input_filter(&source_, inputFormat_, video_, inputs));
        if (result >= 0)
            result = checked("configure_output_filter",
                             configure_output_filter(&sink_, outputs, video_));
        if (result >= 0)
            result = checked("avfilter_graph_config", avfilter_graph_config(graph_, nullptr));
        return result;
    };
    const int result = connect();
    avfilter_inout_free(&inputs);
    avfilter_inout_free(&outputs);
    if (result < 0) return result;

    if (!video_ && outputFrameSize_) av_buffersink_set_frame_size(sink_, outputFrameSize_);
    outputFormat_.updateFromFilterSink(sink_);
    return 0;
}

}  // namespace duzevuzuve
