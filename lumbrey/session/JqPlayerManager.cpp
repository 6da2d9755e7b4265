#include "lumbrey/session/JqPlayerManager.h"

#include "kestrom/app/KestromEnvironment.h"

std::shared_ptr<JqPlayerManager> JqPlayerManager::create() {
    KestromEnvironment::initEnv();
    // Once: after that, the host may choose.
    [[maybe_unused]] static const bool isSet = (KestromEnvironment::setLogLevel(1), true);
    const std::shared_ptr<JqPlayerManager> session(new JqPlayerManager);
    session->playContext_->editorDelegate = session;
    session->playContext_->exporterDelegate = session;
    return session;
}

JqPlayerManager::JqPlayerManager()
    : playContext_(UxTimelineContext::create()), timeline_(playContext_->getTimeline()) {
    playContext_->setSubtileMode(true);
    videoTrack_ = timeline_->appendVideoTrack();
    musicTrack_ = timeline_->appendAudioTrack();
    soundTrack_ = timeline_->appendAudioTrack();
    dubTrack_ = timeline_->appendAudioTrack();
    audioTrack_ = timeline_->appendAudioTrack();
    audioChangeTrack_ = timeline_->appendAudioTrack();
    pipVideoTrack_ = timeline_->appendAuxVideoTrack();
}

JqPlayerManager::~JqPlayerManager() = default;

void JqPlayerManager::printTrackInfo() const {
    for (const OrielTrack* track : std::initializer_list<const OrielTrack*>{
             videoTrack_.get(), pipVideoTrack_.get(), audioTrack_.get(), musicTrack_.get(),
             soundTrack_.get(), dubTrack_.get(), audioChangeTrack_.get()})
        track->dumpInfo();
}
