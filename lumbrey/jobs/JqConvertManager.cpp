/*
 * Runs a single conversion job for a host and reports it through a weak delegate. The factories
 * fill the job description and settings, startConversion builds a new converter from them each
 * time, and the job's callbacks are turned into the host's start, progress, end and cancel calls.
 * isConverting_ ties these together: it bars a second start and lets a cancel act only while a job
 * runs. The static helpers at the end touch no instance.
 */
#include "lumbrey/jobs/JqConvertManager.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <utility>

#include "kestrom/core/PlainText.h"

namespace fs = std::filesystem;

std::shared_ptr<JqConvertManager> JqConvertManager::initAudioConverterWithInputPath(
    const std::string& input, const std::string& output,
    std::shared_ptr<UxAudioEncSetting> audioSettings) {
    // Shares the video factory with null video settings; the type set afterwards is what makes
    // startConversion choose the audio converter.
    auto manager =
        initVideoConverterWithInputPath(input, output, std::move(audioSettings), nullptr);
    manager->conversionType_ = kAudio;
    return manager;
}

std::shared_ptr<JqConvertManager> JqConvertManager::initVideoConverterWithInputPath(
    const std::string& input, const std::string& output,
    std::shared_ptr<UxAudioEncSetting> audioSettings,
    std::shared_ptr<UxVideoEncSetting> videoSettings) {
    const auto manager = std::make_shared<JqConvertManager>();
    // There is exactly one input, and validateInputFile reads index 0 without a check, so a
    // manager has to come from one of the factories.
    manager->jobDescriptor_.inputs = {UxJobInput::create()};
    manager->jobDescriptor_.inputs[0]->inFile = input;
    manager->jobDescriptor_.outFile = output;
    manager->audioSettings_ = std::move(audioSettings);
    manager->videoSettings_ = std::move(videoSettings);
    return manager;
}

bool JqConvertManager::validateInputFile() const {
    // The error_code overloads keep a path that can't be examined from throwing; it counts as
    // missing.
    std::error_code error;
    return fs::exists(jobDescriptor_.inputs[0]->inFile, error) &&
           !fs::is_directory(jobDescriptor_.inputs[0]->inFile, error);
}

bool JqConvertManager::startConversion() {
    if (isConverting_ || !validateInputFile()) return false;
    converter_ = conversionType_ == kVideo
                     ? UxAVConverter::initVideoConverter(&jobDescriptor_, audioSettings_.get(),
                                                         videoSettings_.get())
                     : UxAVConverter::initAudioConverter(&jobDescriptor_, audioSettings_.get());
    // Set before startJob, so that the job has its listener from the beginning.
    converter_->cbDelegate = weak_from_this();
    // Each start clears the length the host gave for the previous run. It has to be set again
    // afterwards, for example in conversionDidStart, or no progress is reported.
    totalDuration = lastReportedPosition_ = 0;
    isConverting_ = converter_->startJob();
    if (const auto host = delegate.lock(); host && isConverting_) host->conversionDidStart();
    return isConverting_;
}

void JqConvertManager::cancelConversion() {
    // Clearing the flag while testing it makes a second cancel, or one after the end, do nothing.
    if (!std::exchange(isConverting_, false)) return;
    converter_->stopJob();
    if (const auto host = delegate.lock()) host->conversionDidCancel();
}

void JqConvertManager::onJobProgress(const std::shared_ptr<UxJobRunner>&, int64_t position,
                                     int64_t) {
    if (totalDuration <= 0) return;
    constexpr int64_t kStep = 100000;
    const float progress = std::clamp(float(double(position) / double(totalDuration)), 0.0F, 1.0F);
    // Reports closer together than 0.1 s of media are dropped, except at the end. With a total of
    // 10000000 and a last report at 2500000, position 2550000 is skipped, while 2700000 is
    // reported as 0.27.
    if (position - lastReportedPosition_ <= kStep && progress < 1) return;
    lastReportedPosition_ = position;
    if (const auto host = delegate.lock()) host->conversionDidProgress(progress);
}

void JqConvertManager::onJobEnd(const std::shared_ptr<UxJobRunner>&) {
    isConverting_ = false;
    if (const auto host = delegate.lock())
        host->conversionDidCompleteWithSuccess(true, std::nullopt);
}

void JqConvertManager::onJobEvent(const std::shared_ptr<UxJobRunner>&, bool error,
                                  const std::string& value) {
    // Events that aren't errors leave the conversion running.
    if (!error) return;
    isConverting_ = false;
    const JqError reason{
        "UxMediaConverterError", 100, value.empty() ? "未知错误" : value, cause_, {}, {}};
    if (const auto host = delegate.lock()) host->conversionDidCompleteWithSuccess(false, reason);
}

void JqConvertManager::onJobError(const std::shared_ptr<UxJobRunner>& runner,
                                  const std::string& error, const std::string& text) {
    // Stored before the call below, because onJobEvent builds the JqError from cause_.
    cause_ = text;
    onJobEvent(runner, true, error);
}

std::shared_ptr<UxAudioEncSetting> JqConvertManager::defaultAudioSettingsForFormat(
    const std::string& format) {
    auto setting = UxAudioEncSetting::create();
    // The format is matched exactly, in lower case and without a dot: "MP3" or ".mp3" gets the
    // plain settings from create().
    if (format != "mp3" && format != "wav") return setting;
    const bool isMp3 = format == "mp3";
    setting->codecname = isMp3 ? "libmp3lame" : "wav";
    setting->samplerate = 44100;
    setting->channels = 2;
    setting->bitdepth = 16;
    setting->bitrate = isMp3 ? 128000 : 96000;
    setting->vbr = isMp3;
    return setting;
}

std::shared_ptr<UxVideoEncSetting> JqConvertManager::defaultVideoSettingsForResolution(
    lumbrey::Size size) {
    auto setting = UxVideoEncSetting::create();
    setting->codecname = "h264";
    // Fractions are cut off, not rounded: 1279.9 becomes 1279.
    setting->width = int(size.width);
    setting->height = int(size.height);
    setting->framerate = 30;
    setting->hwencoder = true;
    setting->hwbitrate = 4000000;
    setting->gopsec = 2;
    setting->profile = "main";
    return setting;
}

bool JqConvertManager::isFileSupported(const std::string& path) {
    constexpr std::array kEndings = {".mp4", ".mov", ".avi", ".mkv", ".mp3", ".wav", ".aac"};
    // Only the name is looked at, from its last dot: "a.b.MP4" gives ".mp4". A file named just
    // ".mp4" has no extension and is refused.
    const std::string ending = plain::toLower(fs::path(path).extension());
    return std::ranges::find(kEndings, ending) != kEndings.end();
}
