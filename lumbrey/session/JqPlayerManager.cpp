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
    : playContext_(UxTimelineContext::create()), stage_(playContext_->getTimeline()) {
    playContext_->setSubtileMode(true);
}

// The host's view holds the window, too, and may go on to show other films.
JqPlayerManager::~JqPlayerManager() {
    if (window_) window_->removeFromSuperview();
}

void JqPlayerManager::printTrackInfo() const {
    for (const OrielTrack* track : std::initializer_list<const OrielTrack*>{
             stage_.videoTrack.get(), stage_.pipVideoTrack.get(), stage_.audioTrack.get(),
             stage_.musicTrack.get(), stage_.soundTrack.get(), stage_.dubTrack.get(),
             stage_.audioChangeTrack.get()})
        track->dumpInfo();
}
