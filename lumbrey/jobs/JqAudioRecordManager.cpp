#include "lumbrey/jobs/JqAudioRecordManager.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <syslog.h>
#include <unistd.h>

#include <filesystem>
#include <string>
#include <utility>

#include "kestrom/app/KestromEnvironment.h"
#include "lumbrey/utils/safeMoveFile.h"
#include "platform/MainQueue.h"

namespace fs = std::filesystem;

namespace {

constexpr char kFile[] = "audiorecord.m4a", kMeta[] = "audiorecord.meta";

// Whether a crash left a recording there that can be repaired.
bool isBroken(const fs::path& file, const fs::path& meta) {
    std::error_code error;
    return fs::exists(file, error) && fs::exists(meta, error) &&
           !UxAudioRecordDevice::validMovFile(file);
}

// One of the user's folders for recordings that no other running process has: the first with a
// broken recording, or else the first. The lock ends with the process, however that ends: so the
// next one finds what a crash left, and nobody takes a recording that is still being made.
fs::path claimFolder() {
    std::error_code error;
    fs::path shared = fs::temp_directory_path(error);
    if (error) shared = "/tmp";  // TMPDIR names no folder
    for (const bool toRepair : {true, false}) {
        for (int number = 1; number <= 100; ++number) {
            const fs::path own =
                shared / ("voice-" + std::to_string(getuid()) + "-" + std::to_string(number));
            if (!toRepair) mkdir(own.c_str(), S_IRWXU);
            const int folder = open(own.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
            struct stat status {};
            if (folder >= 0 && fstat(folder, &status) == 0 && status.st_uid == getuid() &&
                flock(folder, LOCK_EX | LOCK_NB) == 0 &&
                (!toRepair || isBroken(own / kFile, own / kMeta)))
                return own;
            if (folder >= 0) close(folder);
        }
    }
    return shared;
}

}  // namespace

const std::shared_ptr<JqAudioRecordManager>& JqAudioRecordManager::shared() {
    // Never destroyed: apps may still stop it while they end. A recording that nobody stops stays
    // as after a crash, and the next start can repair it.
    static const auto& manager = *new auto([] {
        KestromEnvironment::initEnv();
        KestromEnvironment::setLogLevel(1);
        const auto created = std::make_shared<JqAudioRecordManager>();
        created->audioRecDev_ = UxAudioRecordDevice::create();
        created->audioRecDev_->listener = created;
        const fs::path folder = claimFolder();
        created->defaultFilePath = folder / kFile;
        created->defaultFileMetaPath = folder / kMeta;
        return created;
    }());
    return manager;
}

bool JqAudioRecordManager::startRecorder() {
    if (isRecording()) {
        syslog(LOG_INFO, "JqAudioRecorManager : RecordTask isStarted");
        return false;
    }
    if (!setting) {
        syslog(LOG_INFO, "JqAudioRecorManager : setting nil");
        return false;
    }
    std::error_code error;
    fs::remove(defaultFilePath, error);
    fs::remove(defaultFileMetaPath, error);
    UxAVRecordSetting record;
    record.file = defaultFilePath;
    record.meta = defaultFileMetaPath;
    record.audioEncSetting->samplerate = setting->samplerate;
    record.audioEncSetting->channels = setting->channels;
    record.audioEncSetting->bitrate = setting->bitrate;
    awaited_ = ++recordings_;
    audioRecDev_->start(&record);  // the delegate hears why it can't
    return true;
}

void JqAudioRecordManager::pauseRecorder() {
    audioRecDev_->pause();
}

void JqAudioRecordManager::resumeRecorder() {
    audioRecDev_->resume();
}

void JqAudioRecordManager::stopRecorder() {
    if (!isRecording()) return;
    audioRecDev_->close();
    if (UxAudioRecordDevice::validMovFile(defaultFilePath)) return convertOrComplete();
    // The device has just posted why, if it knows: that is heard first.
    platform::MainQueue::post([self = shared_from_this(), recording = awaited_] {
        if (recording != 0 && self->awaited_ == recording) self->convertOrComplete();
    });
}

bool JqAudioRecordManager::isRecording() const {
    return audioRecDev_->isStarted();
}

float JqAudioRecordManager::getAudioAmplitude(bool microphone) const {
    const float amplitude = audioRecDev_->getLatestAudioSample(microphone);
    syslog(LOG_DEBUG, "JqAudioRecordManager---%f", double(amplitude));
    return amplitude;
}

// Without a delegate the recording stays where it is.
void JqAudioRecordManager::convertOrComplete() {
    awaited_ = 0;
    const auto host = delegate.lock();
    if (!host) return;
    JqError error;
    const bool isMoved = safeMoveFile(defaultFilePath, setting->filePath, &error);
    syslog(LOG_INFO, "JqAudioRecorManager : onRecDevEventComplete-%d", isMoved);
    if (isMoved)
        host->onRecDevEventComplete();
    else
        host->onRecDevEventError(true, error.localizedDescription);
}

void JqAudioRecordManager::repareRecorder(const std::string& path,
                                          const std::function<void(bool)>& complete) {
    const auto finish = [&](bool isRepaired) {
        if (complete) complete(isRepaired);
    };
    if (isRecording() || !isBroken(defaultFilePath, defaultFileMetaPath)) return finish(false);
    const auto host = delegate.lock();
    if (host) host->onRecDevEventStartRepair();
    if (UxAudioRecordDevice::recoveryMovFileFromMeta(defaultFilePath, defaultFileMetaPath))
        return finish(safeMoveFile(defaultFilePath, path));
    if (host) host->onRecDevEventRecord("录音_恢复文件_失败");
    finish(false);
}

void JqAudioRecordManager::onRecDevEvent(const std::shared_ptr<UxAudioRecordDevice>& device,
                                         bool error, const std::string& value) {
    if (!error) return;
    device->close();
    if (std::exchange(awaited_, 0) == 0) return;
    if (const auto host = delegate.lock()) host->onRecDevEventError(error, value);
}

void JqAudioRecordManager::onRecDevInterruption(const std::shared_ptr<UxAudioRecordDevice>& device,
                                                bool resume) {
    if (resume) return;  // the host decides when the voice goes on
    device->pause();
    if (const auto host = delegate.lock()) host->onRecDevEventInterrupted();
}
