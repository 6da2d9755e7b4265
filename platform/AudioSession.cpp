#include "platform/AudioSession.h"

#include <map>
#include <mutex>

namespace platform {
namespace {

struct Observers {
    std::mutex mutex;
    std::map<int, AudioSession::Observer> all;
    int latest = 0;
};

Observers& observers() {
    static auto* const observers = new Observers;  // a recorder may outlive all statics
    return *observers;
}

void tell(const AudioSession::Interruption& interruption) {
    std::unique_lock lock(observers().mutex);
    const auto all = observers().all;
    lock.unlock();  // an observer may remove itself
    for (const auto& [number, observer] : all) observer(interruption);
}

}  // namespace

void AudioSession::beginInterruption() {
    tell({.began = true});
}

void AudioSession::endInterruption(bool shouldResume) {
    tell({.shouldResume = shouldResume});
}

int AudioSession::addObserver(Observer observer) {
    std::lock_guard lock(observers().mutex);
    observers().all[++observers().latest] = std::move(observer);
    return observers().latest;
}

void AudioSession::removeObserver(int number) {
    std::lock_guard lock(observers().mutex);
    observers().all.erase(number);
}

}  // namespace platform
