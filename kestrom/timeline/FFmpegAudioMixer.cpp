/*
 * Builds an FFmpeg filter graph from a text description, feeds frames into its inputs and pulls
 * the mixed sound from its sink. configure replaces the graph, and the pointers to its inputs and
 * sink stay valid only until close frees it. The names given to the filters in the description are
 * how the other methods find them again.
 */
#include "kestrom/timeline/FFmpegAudioMixer.h"

extern "C" {
#include <libavfilter/avfilter.h>
#include <libavfilter/buffersink.h>
#include <libavfilter/buffersrc.h>
}

#include "kestrom/core/Assert.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PlainText.h"

namespace duzevuzuve {

// abuffer@0, volume@0 [0]; abuffer@1, volume@1 [1]; [0][1] amix, chain, abuffersink@out
std::string FFmpegAudioMixer::describe(const std::vector<AVSampleAttributes>& formats) const {
    // Two inputs give
    // "abuffer@0=...,volume@0=1.0[0];abuffer@1=...,volume@1=1.0[1];[0][1]amix=inputs=2:normal=0,"
    // and then the chain and the sink. With normal=0 amix adds the inputs at full level instead of
    // scaling them down by their number.
    std::string inputs, labels;
    for (size_t i = 0; i < formats.size(); ++i) {
        const std::string id = std::to_string(i), label = "[" + id + "]";
        inputs += "abuffer@" + id + "=" + formats[i].getAudioBufferArgs() + ",volume@" + id +
                  "=1.0" + label + ";";
        labels += label;
    }
    return inputs + labels + "amix=inputs=" + std::to_string(formats.size()) + ":normal=0," +
           chain_ + ",abuffersink@out";
}

int FFmpegAudioMixer::configure(const std::vector<AVSampleAttributes>& formats) {
    close();
    graph_ = avfilter_graph_alloc();
    if (!graph_) return AVERROR(ENOMEM);
    // Has to be set before the parser adds filters to the graph.
    graph_->nb_threads = 1;
    const std::string description = describe(formats);
    int result = avfilter_graph_parse_ptr(graph_, description.c_str(), nullptr, nullptr, nullptr);
    if (result >= 0) result = avfilter_graph_config(graph_, nullptr);
    if (result < 0) {
        av_log(nullptr, AV_LOG_ERROR, "avfilter_graph_config %s error: %s\n", description.c_str(),
               avErrorString(result).c_str());
        close();
        return result;
    }
    // Filled only after the graph is configured, so inputCount stays 0 on every failure. The order
    // matches the formats, which makes an index valid for pushAudio and setVolume alike.
    for (size_t i = 0; i < formats.size(); ++i)
        sources_.push_back(
            avfilter_graph_get_filter(graph_, ("abuffer@" + std::to_string(i)).c_str()));
    sink_ = avfilter_graph_get_filter(graph_, "abuffersink@out");
    return 0;
}

int FFmpegAudioMixer::pushAudio(int input, AVFrame* frame) {
    KESTROM_ASSERT(input >= 0 && input < inputCount());
    // KEEP_REF makes the graph take a reference of its own, so the caller's frame is left as it
    // was. A frame that comes after the input has ended gives AVERROR_EOF, logged only as
    // information.
    const int result =
        av_buffersrc_add_frame_flags(sources_[input], frame, AV_BUFFERSRC_FLAG_KEEP_REF);
    if (result < 0 && result != AVERROR(EAGAIN))
        av_log(nullptr, result == AVERROR_EOF ? AV_LOG_INFO : AV_LOG_ERROR,
               "av_buffersrc_add_frame_flags %s error: %s\n", chain_.c_str(),
               avErrorString(result).c_str());
    return result;
}

bool FFmpegAudioMixer::recv(AVFrame* frame) {
    if (!sink_) return false;
    // False covers no graph, a need for more input and the end of the stream alike; only other
    // errors are logged.
    const int result = av_buffersink_get_frame(sink_, frame);
    if (result < 0 && result != AVERROR(EAGAIN) && result != AVERROR_EOF)
        av_log(nullptr, AV_LOG_WARNING, "av_buffersink_get_frame_flags %s error: %s\n",
               chain_.c_str(), avErrorString(result).c_str());
    return result >= 0;
}

// Reaches the volume filter by its name in the running graph. A new graph starts at 1.0 again, so
// levels have to be set anew after configure.
void FFmpegAudioMixer::setVolume(int input, float volume) {
    KESTROM_ASSERT(input >= 0 && input < inputCount());
    avfilter_graph_send_command(graph_, ("volume@" + std::to_string(input)).c_str(), "volume",
                                plain::toText(volume).c_str(), nullptr, 0, AVFILTER_CMD_FLAG_ONE);
}

void FFmpegAudioMixer::close() {
    // Frees the filters too and nulls graph_, so closing twice is harmless; the pointers into the
    // graph must go with it.
    avfilter_graph_free(&graph_);
    sources_.clear();
    sink_ = nullptr;
}

}  // namespace duzevuzuve
