/*
 * Runs a filter graph that ends in a buffer sink and hands out its frames one by one. The
 * constructor builds the graph in a fixed order: sink, parsed description, configuration; next()
 * then pulls from the sink.
 */
#pragma once

#include <string>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/FFmpeg.h"

extern "C" {
#include <libavfilter/buffersink.h>
}

// Frames made by a filter description without inputs, such as "testsrc2=s=320x240:r=30", with times
// in microseconds.
class LavfiSource {
public:
    LavfiSource(const std::string& description, bool video) {
        const AVFilter* sink = avfilter_get_by_name(video ? "buffersink" : "abuffersink");
        avfilter_graph_create_filter(&sink_, sink, "out", nullptr, nullptr, graph_);
        // Names the sink's input as the graph's open end. An unlabelled last output of a
        // description counts as "out", so the parser links the two.
        AVFilterInOut* open = avfilter_inout_alloc();
        *open = {av_strdup("out"), sink_, 0, nullptr};
        avfilter_graph_parse_ptr(graph_, description.c_str(), &open, nullptr, nullptr);
        avfilter_inout_free(&open);
        avfilter_graph_config(graph_, nullptr);
    }
    ~LavfiSource() { avfilter_graph_free(&graph_); }
    LavfiSource(const LavfiSource&) = delete;
    LavfiSource& operator=(const LavfiSource&) = delete;

    AVFramePtr next() {
        AVFramePtr frame = newAVFrame();
        // Null at the end of the source, and on an error.
        if (av_buffersink_get_frame(sink_, frame.get()) < 0) return nullptr;
        frame->pts = av_rescale_q(frame->pts, av_buffersink_get_time_base(sink_), AV_TIME_BASE_Q);
        return frame;
    }

private:
    AVFilterGraph* graph_ = avfilter_graph_alloc();
    // Belongs to the graph and is freed with it.
    AVFilterContext* sink_ = nullptr;
};
