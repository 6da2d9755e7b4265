#include "kestrom/jobs/FFmpegCommandLineRunner.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>

#include "kestrom/core/EngineError.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PathUtils.h"
#include "kestrom/fftools/JobCommandLine.h"
#include "kestrom/jobs/CmdTable.h"
#include "kestrom/jobs/JobOutput.h"

namespace duzevuzuve {
namespace {

// One stream may reach the end though the last of the other is lost: that shows only to who reads
// the end of each alone.
bool isCutOff(const JobInput& input, bool audio) {
    // It has no header to promise more, and probing it again would cost a third of a copy's time.
    if (input.info.containerName == "mpegts") return false;
    const auto demuxer = AVDemuxer::createDemuxer(input.path);
    if (!demuxer || demuxer->prepare(audio ? kDemuxAudio : kDemuxVideo) < 0 ||
        !demuxer->hasStream(audio))
        return false;
    const int64_t end = input.trim.getEndUs();
    constexpr int64_t kLead = 2000000;  // more than a file may lack without breaking off
    demuxer->seekToUs(std::max<int64_t>(std::min(end, demuxer->duration()) - kLead, 0));
    for (const AVPacketPtr packet = newAVPacket(); demuxer->read(packet.get(), audio);
         av_packet_unref(packet.get()))
        if (packet->pts >= end) return false;
    return input.isCutOff(*demuxer);
}

// The tool tells an error by its text alone.
std::string describeToolError(const std::string& text) {
    if (text == avErrorString(AVERROR(EINVAL))) return "this kind of file can't hold the film";
    for (const int error : {AVERROR_INVALIDDATA, AVERROR(ENOSPC), AVERROR(EFBIG), AVERROR(EIO)})
        if (text == avErrorString(error)) return describeError(error);
    return text;
}

// It doesn't say which one it means.
std::string nameInputs(const CmdTable& table) {
    std::string names;
    for (const CmdTable::Input& input : table.inputs())
        names += (names.empty() ? "" : " or ") + input.path;
    return names;
}

}  // namespace

FFmpegCommandLineRunner::FFmpegCommandLineRunner(std::shared_ptr<EventReporter> reporter)
    : reporter(std::move(reporter), *this) {
    threadName_ = "ffcmdrunner";
    callbacks_ = {
        .opaque = this,
        .event_cb =
            [](void* opaque, AVDictionary* event) {
                const auto runner = static_cast<FFmpegCommandLineRunner*>(opaque);
                const char* error = avdictionary_value(event, "error");
                if (error && runner->toolError_.empty()) runner->toolError_ = error;
            },
        .progress_cb =
            [](void* opaque, int64_t us) {
                const auto runner = static_cast<FFmpegCommandLineRunner*>(opaque);
                runner->hasOutput_ = true;
                runner->onFFmpegProgress(us);
            },
        .abort_cb =
            [](void* opaque) {
                const auto runner = static_cast<FFmpegCommandLineRunner*>(opaque);
                return int(!runner->toolError_.empty() || runner->reporter.isOver());
            },
        .running = 0,
    };
}

FFmpegCommandLineRunner::~FFmpegCommandLineRunner() {
    clearFileCache();
}

void FFmpegCommandLineRunner::resetTaskDur() {
    totalDur_ = doneDur_ = curTaskDur_ = 0;
    spared_.clear();
    reporter.restart();
}

void FFmpegCommandLineRunner::spareFile(const std::string& path) {
    spared_.emplace_back(path);
}

bool FFmpegCommandLineRunner::runCmdTable(const std::shared_ptr<CmdTable>& table,
                                          int64_t expectedUs) {
    if (reporter.isOver()) return false;
    if (!table || table->arguments().empty()) return reporter.fail("input invalid");
    enterTask(expectedUs);
    const bool complete = runTool(*table);
    leaveTask();
    return complete;
}

bool FFmpegCommandLineRunner::runTool(const CmdTable& table) {
    spared_.insert(spared_.end(), table.inputs().begin(), table.inputs().end());
    JobOutput output;
    if (const std::string error = output.open(table.outFile(), spared_); !error.empty())
        return reporter.fail(error);

    std::vector<std::string> texts = table.arguments();
    texts.back() = fileArgument(output.partPath());
    // The tool would take a slide that stands for more than ten seconds for a mistake in the times.
    const int64_t longest = platform::kLongestPictureUs / AV_TIME_BASE;
    texts.insert(texts.begin() + 1, {"-dts_delta_threshold", std::to_string(longest)});
    std::vector<char*> arguments;
    for (std::string& text : texts) arguments.push_back(text.data());
    hasOutput_ = false;
    toolError_.clear();
    runJobCommandLine(int(arguments.size()), arguments.data(), &callbacks_);

    if (reporter.isOver()) return false;
    if (!toolError_.empty()) return failTool(table);
    // The tool takes that place for the file's end, and another input may go on behind it.
    for (const CmdTable::Input& input : table.inputs())
        for (const bool audio : {false, true})
            if (table.takes(input, audio) && isCutOff(input, audio))
                return reporter.failInput(input.path + " breaks off", input.path,
                                          describeError(AVERROR_INVALIDDATA));
    constexpr int64_t kSinglePicture = 200000;  // may have no length of its own
    if (!hasOutput_ && curTaskDur_ > kSinglePicture)
        return reporter.fail("there is nothing that can be decoded",
                             nameInputs(table) + ": there is nothing that can be decoded");
    const std::string error = output.finish();
    return error.empty() || reporter.fail(error);
}

// The tool says "stage:reason", and the file in between is a hidden one.
bool FFmpegCommandLineRunner::failTool(const CmdTable& table) {
    const std::string stage = toolError_.substr(0, toolError_.find(':'));
    const std::string reason = toolError_.substr(toolError_.rfind(':') + 1);
    const bool reads =
        stage == "open_input" || stage == "read" || reason == avErrorString(AVERROR_INVALIDDATA);
    return reporter.fail(toolError_, (reads ? nameInputs(table) : table.outFile()) + ": " +
                                         describeToolError(reason));
}

void FFmpegCommandLineRunner::leaveTask() {
    doneDur_ += curTaskDur_;
    curTaskDur_ = 0;
    reporter.reportProgress(kExportPosition, std::min(doneDur_, totalDur_), totalDur_);
}

void FFmpegCommandLineRunner::onFFmpegProgress(int64_t us) {
    const int64_t position = doneDur_ + std::min(us, curTaskDur_);
    reporter.reportProgress(kPlayPosition, std::min(position, totalDur_), totalDur_);
}

std::string FFmpegCommandLineRunner::newTemporaryFile(const std::string& folder,
                                                      const std::string& prefix, int number,
                                                      const std::string& suffix) {
    std::error_code missing;  // then the file can't be written, and the job says so
    const std::string dir =
        folder.empty() ? std::filesystem::temp_directory_path(missing).string() : folder;
    // Another job may ask within the same millisecond: whoever creates the file has the name.
    std::string path;
    FILE* file = nullptr;
    do {
        path = GenerateFilePath(dir, prefix, number, suffix);
        file = fopen(path.c_str(), "wx");
    } while (!file && errno == EEXIST);
    if (file) fclose(file);
    fileCache_.push_back(path);
    return path;
}

void FFmpegCommandLineRunner::clearFileCache() {
    for (const std::string& path : fileCache_) {
        av_log(nullptr, AV_LOG_INFO, "remove %s\n", path.c_str());
        remove(path.c_str());
    }
    fileCache_.clear();
}

}  // namespace duzevuzuve
