#include "kestrom/fftools/FFmpegTool.h"

#include <fftool.h>

#include <algorithm>
#include <chrono>
#include <cstdarg>
#include <cstdio>
#include <map>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/fftools/JobCommandLine.h"
#include "kestrom/media/decode/RefusedPackets.h"
#include "kestrom/media/decode/TornBeginning.h"
#include "kestrom/media/demux/CutBeginning.h"
#include "kestrom/media/demux/EmptyAudioPackets.h"
#include "kestrom/media/demux/MediaInfo.h"

extern "C" {
#include <libavutil/dict.h>
#include <libavutil/log.h>

// The linker's names for the ends of the tool's variables.
[[gnu::visibility("hidden")]] extern char __start_fftool_state[];
[[gnu::visibility("hidden")]] extern char __stop_fftool_state[];
}

namespace {

std::timed_mutex ffmpeg_mutex;
video_edit_callbacks* s_callbacks;  // Of the run that holds the lock; may be null.
bool s_isJob;                       // The same: whether the command line is the engine's own.

struct CommandLeft {};

// What the engine keeps of an input stream during a run.
class ToolStream {
public:
    // Where several recordings are read as one film: whether another one begins. Their reader marks
    // each packet with its own.
    bool changesRecording(const AVPacket& packet) {
        int size = 0;
        const uint8_t* mark = av_packet_get_side_data(&packet, AV_PKT_DATA_STRINGS_METADATA, &size);
        if (!mark) return false;
        const std::string before = std::exchange(recording_, std::string(mark, mark + size));
        return !before.empty() && before != recording_;
    }

    std::optional<duzevuzuve::TornBeginning> first;     // of the first recording
    std::optional<duzevuzuve::CutBeginning> beginning;  // of the pictures of a later one
    duzevuzuve::EmptyAudioPackets empty;
    duzevuzuve::RefusedPackets refused;

private:
    std::string recording_;
};
std::map<const void*, ToolStream> s_streams;  // by the tool's own record

void reportUndecodable() {
    report_cmd_event(AV_LOG_FATAL, "decode", "%s", avErrorString(AVERROR_INVALIDDATA).c_str());
}

// Options and counters stay in the tool's variables after a run. Every run gets them as a new
// process would.
void resetToolVariables() {
    static const std::vector<char> fresh(__start_fftool_state, __stop_fftool_state);
    std::copy(fresh.begin(), fresh.end(), __start_fftool_state);
}

}  // namespace

int veNeedAbort() {
    return s_callbacks && s_callbacks->abort_cb ? s_callbacks->abort_cb(s_callbacks->opaque) : 0;
}

void report_cmd_event(int level, const char* stage, const char* format, ...) {
    if (!s_callbacks || !s_callbacks->event_cb || level > AV_LOG_ERROR) return;
    va_list arguments;
    va_start(arguments, format);
    const std::string text = std::string(stage) + ":" + formatArguments(format, arguments);
    va_end(arguments);

    AVDictionary* event = nullptr;
    av_dict_set(&event, "error", text.c_str(), 0);
    s_callbacks->event_cb(s_callbacks->opaque, event);
    av_dict_free(&event);
}

void report_cmd_progress(int64_t microseconds) {
    if (s_callbacks && s_callbacks->progress_cb && microseconds >= 1)
        s_callbacks->progress_cb(s_callbacks->opaque, microseconds);
}

void report_cmd_decoding(const void* stream, int refused) {
    duzevuzuve::RefusedPackets& packets = s_streams[stream].refused;
    if (!s_isJob || packets.hadLongStretch()) return;
    refused ? packets.onRefused() : packets.onFrame();
    if (packets.hadLongStretch()) reportUndecodable();
}

int take_cmd_packet(const void* stream, const AVStream* source, AVPacket* packet, int decoded) {
    const AVCodecParameters* parameters = source->codecpar;
    ToolStream& input = s_streams[stream];
    if (input.changesRecording(*packet) && decoded) {
        if (parameters->codec_type == AVMEDIA_TYPE_VIDEO) input.beginning.emplace(*parameters);
        return CMD_PACKET_BEGINS_ANEW;
    }
    if (input.empty.skips(*packet, *source)) return CMD_PACKET_LEFT_OUT;
    if (!decoded) return CMD_PACKET_GOES_ON;
    if (!input.first) input.first.emplace(*parameters);
    input.refused.onPacket(*packet);
    const bool refersBack =
        input.beginning ? input.beginning->refersBack(*packet) : input.first->contains(*packet);
    return refersBack ? CMD_PACKET_LEFT_OUT : CMD_PACKET_GOES_ON;
}

int is_cmd_job() {
    return s_isJob;
}

int64_t get_cmd_long_picture() {
    return kLongPictureUs;
}

void leave_command() {
    throw CommandLeft();
}

namespace {

void runCommand(int argc, char** argv, video_edit_callbacks* callbacks, bool isJob) {
    // Who waits for another run can still be told to stop.
    std::unique_lock lock(ffmpeg_mutex, std::defer_lock);
    while (!lock.try_lock_for(std::chrono::milliseconds(20)))
        if (callbacks && callbacks->abort_cb && callbacks->abort_cb(callbacks->opaque)) return;
    s_isJob = isJob;
    for (int i = 0; i < argc; ++i) av_log(nullptr, AV_LOG_INFO, "argv[%d] = %s ", i, argv[i]);
    av_log(nullptr, AV_LOG_INFO, "ffmpeg begin");
    s_callbacks = callbacks;
    if (callbacks) callbacks->running = 1;

    std::vector<char*> arguments(argv, argv + argc);
    arguments.push_back(nullptr);
    resetToolVariables();
    try {
        fftool_run(argc, arguments.data());
    } catch (const CommandLeft&) {
    }
    fftool_clean_up();
    const auto leftNothing = [](const auto& stream) { return stream.second.refused.leftNothing(); };
    if (!veNeedAbort() && std::ranges::any_of(s_streams, leftNothing)) reportUndecodable();
    s_streams.clear();

    if (callbacks) callbacks->running = 0;
    s_callbacks = nullptr;
    av_log(nullptr, AV_LOG_INFO, "ffmpeg end");
}

}  // namespace

int video_edit_with_cb(int argc, char** argv, video_edit_callbacks* callbacks) {
    runCommand(argc, argv, callbacks, false);
    return 0;
}

void duzevuzuve::runJobCommandLine(int argc, char** argv, video_edit_callbacks* callbacks) {
    runCommand(argc, argv, callbacks, true);
}

void ffmpeg_set_loglevel(int level) {
    av_log_set_level(level);
}
