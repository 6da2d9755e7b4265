/*
 * Builds descriptions of audio filters that end in a wanted format, and changes the volume of a
 * graph while it runs. The caller's filters stand in the middle: a channel mix may go before them,
 * and the output format comes last.
 */
#include "kestrom/media/filter/VolumeAdjuster.h"

#include "kestrom/core/StringUtils.h"
#include "kestrom/media/filter/FilterDescriptions.h"

extern "C" {
#include <libavfilter/avfilter.h>
}

namespace duzevuzuve {

static std::string endingIn(const AVSampleAttributes& out, std::string description) {
    appendFilterString(description, ",", out.getAudioFormatString());
    return description;
}

static std::string placingChannels(const AVSampleAttributes& in, const AVSampleAttributes& out,
                                   const std::string& description) {
    // A layout of 0 doesn't say which speaker a channel belongs to; that matters only when the
    // number of channels has to change.
    if (in.channelLayout != 0 || in.channels == out.channels) return description;
    std::string filters = getUnplacedChannelsMixDesc(in.channels);
    if (!description.empty()) appendFilterString(filters, ",", description);
    return filters;
}

AudioFFmpegStreamFilter::AudioFFmpegStreamFilter(const AVSampleAttributes& in,
                                                 const AVSampleAttributes& out,
                                                 const std::string& description)
    : FFmpegStreamFilter(endingIn(out, placingChannels(in, out, description)), false) {
    setSampleFormat(in);
    // Kept because setVolume() needs the format again to write a new ending.
    outputFormat_ = out;
}

VolumeAdjuster::VolumeAdjuster(const AVSampleAttributes& in, const AVSampleAttributes& out)
    : AudioFFmpegStreamFilter(in, out, "volume=1.0") {}

void VolumeAdjuster::setVolume(float volume) {
    // volume_ starts at the same 1.0 as the constructor's description, so the two must be changed
    // together.
    if (volume == volume_) return;
    volume_ = volume;
    const std::string value = vformat2string("%f", volume);
    description_ = endingIn(outputFormat_, "volume=" + value);
    av_log(nullptr, AV_LOG_INFO, "setVolume(%s)\n", description_.c_str());
    // Without a graph there is nothing to command, and the new description alone carries the
    // volume.
    if (graph_)
        avfilter_graph_send_command(graph_, "volume", "volume", value.c_str(), nullptr, 0,
                                    AVFILTER_CMD_FLAG_ONE);
}

}  // namespace duzevuzuve
