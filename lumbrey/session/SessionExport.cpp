#include "lumbrey/session/JqPlayerManager.h"
#include "platform/MainQueue.h"

void JqPlayerManager::startExportWithSettings(const std::shared_ptr<JqExportData>& settings) {
    if (isExporting()) return;
    if (!settings) {
        platform::MainQueue::post([host = playExportDelegate] {
            if (const auto listener = host.lock()) listener->jqplayerExportError();
        });
        return;
    }
    exportSettings = settings;
    hasRestartedExport_ = false;
    compile();
}

void JqPlayerManager::compile() {
    const JqExportData& wanted = *exportSettings;
    const auto settings = ExportSettings::create();
    settings->path = wanted.filePath;
    settings->exportType = wanted.exportMode;

    UxVideoEncSetting& video = *settings->vsetting;
    const bool hasSize = wanted.videoSize.width != 0 && wanted.videoSize.height != 0;
    const double aspect = wanted.aspect > 0 ? wanted.aspect : stage_.timeline->getVideoAspect();
    const lumbrey::Size size = hasSize ? wanted.videoSize
                                       : UxVideoEncSetting::getExportSizeFromResMode(
                                             float(aspect), wanted.resolutionMode, false);
    video.width = int(size.width);
    video.height = int(size.height);
    video.framerate = wanted.framerate;
    video.hwencoder = true;
    constexpr int kEncodersChoice = 3;
    if (wanted.bitMode != kEncodersChoice)
        video.hwbitrate = UxVideoEncSetting::getExportHwDefaultBitrateFromMode(
            wanted.resolutionMode, wanted.bitMode, wanted.framerate);
    playContext_->compile(settings);
}

void JqPlayerManager::cancelExportWorking() {
    removeClipWithType(JqMediaType::kWatermark);
    playContext_->abortExport();
}

bool JqPlayerManager::isExporting() const {
    return playContext_->isCompiling();
}

const std::string& JqPlayerManager::getErrorText() const {
    return playContext_->getErrorText();
}

double JqPlayerManager::exportSpaceSize(int resolutionMode, int bitMode, int framerate) {
    exportBitrate = double(
        UxVideoEncSetting::getExportHwDefaultBitrateFromMode(resolutionMode, bitMode, framerate));
    return timelineDuration() * exportBitrate;
}

void JqPlayerManager::onUpdateCurExportPosition(int64_t duration, int64_t position) {
    if (const auto host = playExportDelegate.lock())
        host->jqplayerExportProgress(double(position) / double(duration));
}

// The host may play or export again as soon as it hears of the end, so the engine's export is
// closed first.
void JqPlayerManager::onExportEnd() {
    playContext_->stop();
    if (const auto host = playExportDelegate.lock()) host->jqplayerDidFinishExport();
}

void JqPlayerManager::onExportError(const std::string&) {
    playContext_->stop();
    if (const auto host = playExportDelegate.lock()) host->jqplayerExportError();
}

// The device's encoder may have been taken away for a moment, by a call for example.
void JqPlayerManager::onHwVideoEncodeError() {
    if (std::exchange(hasRestartedExport_, true)) return onExportError({});
    playContext_->stop();
    compile();
}
