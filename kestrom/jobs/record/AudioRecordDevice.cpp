#include "kestrom/jobs/record/AudioRecordDevice.h"

// There is no microphone behind it yet.
bool AudioRecordDevice::startRecording(const std::shared_ptr<AVRecordSetting>& setting) {
    setting_ = setting;
    reporter_->reportError(duzevuzuve::EngineError("start audio capture failed"));
    return true;
}
