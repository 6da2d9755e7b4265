/*
 * Converts one sound file at a time with a UxAVConverter. startAVConv keeps the completion,
 * describes the job and starts it; the job's end and its events then lead to finish, which frees
 * the manager and hands over the result. A non-null audioConv_ marks the manager as busy, and
 * block_ holds the completion that is still owed.
 */
#include "lumbrey/jobs/JqAudioConvertManager.h"

#include <syslog.h>

#include <utility>

#include "kestrom/app/KestromEnvironment.h"

std::shared_ptr<JqAudioConvertManager> JqAudioConvertManager::init() {
    KestromEnvironment::initEnv();
    KestromEnvironment::setLogLevel(1);
    return std::make_shared<JqAudioConvertManager>();
}

void JqAudioConvertManager::startAVConv(const std::string& output, const std::string& input,
                                        Completion complete) {
    // A refused call hears false at once and must leave before block_ is touched, or the running
    // job would lose its completion.
    if (audioConv_) {
        syslog(LOG_INFO, "JqAudioRecorManager : RecordTask Convert Prossing");
        if (complete) complete(false);
        return;
    }
    syslog(LOG_INFO, "JqAudioRecorManager : RecordTask Convert Start--%s", output.c_str());
    block_ = std::move(complete);
    UxJobDesc job;
    job.inputs = {UxJobInput::create()};
    job.inputs[0]->inFile = input;
    job.outFile = output;
    UxAudioEncSetting sound;
    // Without a setting the defaults apply, so sample rate, channels and bit rate go out as 0.
    const JqAudioRecordSetting wanted = setting ? *setting : JqAudioRecordSetting();
    sound.samplerate = wanted.samplerate;
    sound.channels = wanted.channels;
    sound.bitrate = wanted.bitrate;
    syslog(LOG_INFO,
           "jqffmpeg startAVConv: samplerate--:%d--:%d --channels---: %d--:%d --- bitrate--: "
           "%lld--:%lld",
           sound.samplerate, wanted.samplerate, sound.channels, wanted.channels,
           (long long)sound.bitrate, (long long)wanted.bitrate);
    audioConv_ = UxAVConverter::initAudioConverter(&job, &sound);
    // Needs an owning shared_ptr, as init() returns; otherwise the weak pointer is empty.
    audioConv_->cbDelegate = weak_from_this();
    // A job that doesn't start is reported from within this call, so the completion can run before
    // startAVConv returns.
    if (!audioConv_->startJob()) finish(false);
}

void JqAudioConvertManager::onJobProgress(const std::shared_ptr<UxJobRunner>&, int64_t position,
                                          int64_t) {
    syslog(LOG_DEBUG, "JqAudioRecorManager : RecordTask Convert Progress:%lld",
           (long long)position);
}

void JqAudioConvertManager::onJobEnd(const std::shared_ptr<UxJobRunner>&) {
    syslog(LOG_INFO, "JqAudioRecorManager : RecordTask Convert End");
    finish(true);
}

void JqAudioConvertManager::onJobEvent(const std::shared_ptr<UxJobRunner>&, bool,
                                       const std::string&) {
    syslog(LOG_INFO, "JqAudioRecorManager : RecordTask Convert Error");
    finish(false);
}

// The host may start the next file when it hears of the end.
void JqAudioConvertManager::finish(bool converted) {
    audioConv_ = nullptr;
    // The exchange empties block_ before the call: a completion that starts the next file stores
    // its own there, and clearing afterwards would wipe it.
    if (const auto complete = std::exchange(block_, nullptr)) complete(converted);
}
