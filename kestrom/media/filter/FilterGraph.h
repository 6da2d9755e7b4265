#pragma once

#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/core/FFmpeg.h"

// Steps for building a filter graph by hand. A place in the graph is a filter and one of its pads.
namespace duzevuzuve {

// Makes a filter and links it behind the place, or in front of it; the place moves to the new
// filter. Without an instance name it is called after the filter.
int insert_filter(AVFilterContext** last, int* pad, const char* filter, const char* instance,
                  const char* args, bool after);
int insert_filter(AVFilterContext** last, int* pad, const char* filter, const char* args,
                  bool after);
int connect_filter(AVFilterInOut* output, AVFilterInOut* input);

// The graph's ends: a source that takes frames of the format, and a sink.
int configure_input_filter(AVFilterContext** source, const AVSampleAttributes& format, bool video,
                           AVFilterContext* next, int pad);
int configure_input_filter(AVFilterContext** source, const AVSampleAttributes& format, bool video,
                           AVFilterInOut* input);
int configure_output_filter(AVFilterContext** sink, AVFilterInOut* output, bool video);

int avfilter_inouts_count(const AVFilterInOut* list);

}  // namespace duzevuzuve
