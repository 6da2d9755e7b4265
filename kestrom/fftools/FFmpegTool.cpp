#include "kestrom/fftools/FFmpegTool.h"

#include <fftool.h>

#include <algorithm>
#include <chrono>
#include <cstdarg>
#include <cstdio>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/media/decode/DamageWatch.h"
#include "kestrom/media/decode/PacketCheck.h"
#include "kestrom/media/decode/TornBeginning.h"
#include "kestrom/media/demux/CutBeginning.h"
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

struct CommandLeft {};

// Of a checked run: by input stream.
struct Checks {
    std::map<const void*, duzevuzuve::DamageWatch> decoded;
    std::map<const void*, duzevuzuve::PacketCheck> copied;
    std::set<const void*> ended;
};
std::optional<Checks> s_checks;

// The recording that a stream's packets belong to, where several are read as one film.
class Recording {
public:
    // Whether another one begins. Their reader marks each packet with its own.
    bool changes(const AVPacket& packet) {
        int size = 0;
        const uint8_t* mark = av_packet_get_side_data(&packet, AV_PKT_DATA_STRINGS_METADATA, &size);
        if (!mark) return false;
        const std::string before = std::exchange(name_, std::string(mark, mark + size));
        return !before.empty() && before != name_;
    }

    bool begins = false;                                // with the packet at hand
    std::optional<duzevuzuve::TornBeginning> first;     // of the first one
    std::optional<duzevuzuve::CutBeginning> beginning;  // of the pictures of a later one

private:
    std::string name_;
};
std::map<const void*, Recording> s_recordings;  // of a run, by input stream

void reportDamage() {
    report_cmd_event(AV_LOG_FATAL, "decode", "%s", avErrorString(AVERROR_INVALIDDATA).c_str());
}

void end(duzevuzuve::DamageWatch& watch, bool goesOn) {
    if (goesOn) watch.onRangeEnd();
    watch.onEnd();
}

// Decodes what it still has.
void end(duzevuzuve::PacketCheck& check, bool goesOn) {
    check.onEnd(goesOn);
}

template <class Check>
void endCheck(std::map<const void*, Check>& checks, const void* stream, bool goesOn) {
    const auto found = checks.find(stream);
    if (found == checks.end() || found->second.damaged()) return;  // which is known
    end(found->second, goesOn);
    if (found->second.damaged()) reportDamage();
}

void endChecks(const void* stream, bool goesOn) {
    if (!s_checks->ended.insert(stream).second) return;
    endCheck(s_checks->decoded, stream, goesOn);
    endCheck(s_checks->copied, stream, goesOn);
}

// The tool stops reading where the outputs are complete.
void finishChecks() {
    for (const auto& [stream, watch] : s_checks->decoded) endChecks(stream, true);
    for (const auto& [stream, check] : s_checks->copied) endChecks(stream, true);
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
    char text[1024];
    const int head = snprintf(text, sizeof(text), "%s:", stage);
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text + head, sizeof(text) - head, format, arguments);
    va_end(arguments);

    AVDictionary* event = nullptr;
    av_dict_set(&event, "error", text, 0);
    s_callbacks->event_cb(s_callbacks->opaque, event);
    av_dict_free(&event);
}

void report_cmd_progress(int64_t microseconds) {
    if (s_callbacks && s_callbacks->progress_cb && microseconds >= 1)
        s_callbacks->progress_cb(s_callbacks->opaque, microseconds);
}

void report_cmd_decoding(const void* stream, int64_t time, int damaged, int64_t packetTime) {
    if (!s_checks || s_checks->ended.contains(stream)) return;
    duzevuzuve::DamageWatch& watch = s_checks->decoded[stream];
    if (watch.damaged()) return;
    watch.onRead(damaged, time, packetTime);
    if (watch.damaged()) reportDamage();
}

void report_cmd_end(const void* stream, int goesOn) {
    if (s_checks) endChecks(stream, goesOn);
}

namespace {

void checkPacket(const void* stream, int64_t time, const AVCodecParameters* parameters,
                 const AVPacket* packet, bool decoded, bool begins) {
    if (!s_checks || s_checks->ended.contains(stream)) return;
    if (decoded) {
        duzevuzuve::DamageWatch& watch =
            s_checks->decoded
                .try_emplace(stream, parameters->codec_type == AVMEDIA_TYPE_VIDEO
                                         ? duzevuzuve::DamageWatch(*parameters)
                                         : duzevuzuve::DamageWatch())
                .first->second;
        if (watch.damaged()) return;
        if (begins) watch.onBegin();
        watch.onPacket(*packet, time);
        if (watch.damaged()) reportDamage();
        return;
    }
    duzevuzuve::PacketCheck& check =
        s_checks->copied.try_emplace(stream, *parameters).first->second;
    if (check.damaged()) return;
    if (begins) check.onBegin();
    check.onRead(*packet, time);
    if (check.damaged()) reportDamage();
}

}  // namespace

int take_cmd_packet(const void* stream, int64_t time, const AVCodecParameters* parameters,
                    const AVPacket* packet, int decoded) {
    // Some AVIs have empty ones among their sound, which its decoders take for an error.
    if (parameters->codec_type == AVMEDIA_TYPE_AUDIO && packet->size == 0)
        return CMD_PACKET_LEFT_OUT;
    Recording& recording = s_recordings[stream];
    if (recording.changes(*packet)) {
        recording.begins = true;
        if (decoded && parameters->codec_type == AVMEDIA_TYPE_VIDEO)
            recording.beginning.emplace(*parameters);
        if (decoded) return CMD_PACKET_BEGINS_ANEW;
    }
    checkPacket(stream, time, parameters, packet, decoded, std::exchange(recording.begins, false));
    if (decoded && !recording.first) recording.first.emplace(*parameters);
    const bool refersBack = recording.beginning ? recording.beginning->refersBack(*packet)
                                                : decoded && recording.first->contains(*packet);
    return refersBack ? CMD_PACKET_LEFT_OUT : CMD_PACKET_GOES_ON;
}

int is_cmd_job() {
    return s_checks.has_value();
}

int64_t get_cmd_long_picture() {
    return kLongPictureUs;
}

void leave_command() {
    throw CommandLeft();
}

namespace {

int runCommand(int argc, char** argv, video_edit_callbacks* callbacks, bool checked) {
    // Who waits for another run can still be told to stop.
    std::unique_lock lock(ffmpeg_mutex, std::defer_lock);
    while (!lock.try_lock_for(std::chrono::milliseconds(20)))
        if (callbacks && callbacks->abort_cb && callbacks->abort_cb(callbacks->opaque)) return 0;
    if (checked) s_checks.emplace();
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
    if (checked && !veNeedAbort()) finishChecks();
    s_checks.reset();
    s_recordings.clear();

    if (callbacks) callbacks->running = 0;
    s_callbacks = nullptr;
    av_log(nullptr, AV_LOG_INFO, "ffmpeg end");
    return 0;
}

}  // namespace

int video_edit_with_cb(int argc, char** argv, video_edit_callbacks* callbacks) {
    return runCommand(argc, argv, callbacks, false);
}

int video_edit_checked_with_cb(int argc, char** argv, video_edit_callbacks* callbacks) {
    return runCommand(argc, argv, callbacks, true);
}

void ffmpeg_set_loglevel(int level) {
    av_log_set_level(level);
}
