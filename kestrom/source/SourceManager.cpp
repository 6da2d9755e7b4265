/*
 * Makes sources and remembers them as weak pointers in two lists, apart by whether their picture
 * size follows the canvas. The render rate and the sound format go to both lists, the canvas size
 * only to the first. A new source takes the current values and enters its list under the same lock
 * that guards every change, so no change can slip between the two steps. Sources that their
 * holders have let go are skipped in a walk and swept out when the next one is made.
 */
#include "kestrom/source/SourceManager.h"

#include <array>
#include <filesystem>
#include <mutex>
#include <utility>

#include "kestrom/core/PathUtils.h"

namespace duzevuzuve {
namespace {

// The pointer from lock() keeps a source alive through its action, even if the last holder lets go
// of it meanwhile.
template <class Lists, class Action>
void forEachLive(const Lists& lists, Action&& action) {
    for (const auto* list : lists) {
        for (const std::weak_ptr<Source>& weak : *list) {
            if (const auto source = weak.lock()) action(*source);
        }
    }
}

}  // namespace

SourceManager::SourceManager(std::shared_ptr<StreamingStates> states,
                             std::shared_ptr<CustomTaskThread> tasks)
    : states_(std::move(states)), tasks_(std::move(tasks)) {}

std::shared_ptr<Source> SourceManager::createSource(const std::string& path, SourceType type,
                                                    bool loop, bool ownSize) {
    // Made before lock_ is taken, so the other calls don't wait for it. A failure leaves both
    // lists untouched.
    auto source = Source::createMediaSource(states_, tasks_, path, type, loop);
    if (!source) return nullptr;

    std::lock_guard lock(lock_);
    clearExpiredLocked();
    source->setVideoRenderRate(getRenderRate());
    if (!ownSize) source->adjustVideoRenderSizeFromCanvasSize(getCanvasSize());
    source->setAudioOutputAttr(audioFormat_);
    (ownSize ? ownSizeSources_ : canvasSizeSources_).push_back(source);
    return source;
}

bool SourceManager::plays(const std::string& path) {
    std::lock_guard lock(lock_);
    bool found = false;
    forEachLive(std::array{&canvasSizeSources_, &ownSizeSources_}, [&](const Source& source) {
        std::error_code error;
        const std::string played = translateFilePath(source.getRawAttribute().path);
        // Given an error code, equivalent() answers false instead of throwing when a file can't be
        // looked up, so such a source just doesn't match. After a match no more files are
        // compared.
        found = found || std::filesystem::equivalent(played, path, error);
    });
    return found;
}

void SourceManager::changeRenderRate(int rate) {
    std::lock_guard lock(lock_);
    if (!updateRenderRate(rate)) return;
    av_log(nullptr, AV_LOG_INFO, "SourceManager::changeRenderRate rate=%d newRate=%d\n", rate,
           getRenderRate());
    forEachLive(std::array{&canvasSizeSources_, &ownSizeSources_},
                [this](Source& source) { source.setVideoRenderRate(getRenderRate()); });
}

void SourceManager::changeCanvasSize(KGL::Extent2D size) {
    std::lock_guard lock(lock_);
    if (!updateCanvasSize(size)) return;
    av_log(nullptr, AV_LOG_INFO, "SourceManager::changeCanvasSize canvasSize=%dx%d\n", size.width,
           size.height);
    forEachLive(std::array{&canvasSizeSources_},
                [size](Source& source) { source.adjustVideoRenderSizeFromCanvasSize(size); });
}

void SourceManager::setAudioFormat(const AVSampleAttributes& format) {
    std::lock_guard lock(lock_);
    if (format.equal(audioFormat_)) return;
    // Kept for createSource() as well, which hands it to sources made later.
    audioFormat_ = format;
    av_log(nullptr, AV_LOG_INFO,
           "SourceManager::setAudioFormat sample_rates=%d:sample_fmts=%s:channels=%d",
           format.sampleRate, av_get_sample_fmt_name(static_cast<AVSampleFormat>(format.format)),
           format.channels);
    forEachLive(std::array{&canvasSizeSources_, &ownSizeSources_},
                [&](Source& source) { source.setAudioOutputAttr(format); });
}

void SourceManager::closeSounds() {
    std::lock_guard lock(lock_);
    forEachLive(std::array{&canvasSizeSources_, &ownSizeSources_}, [](const Source& source) {
        if (const auto& sound = source.getAudioRender()) sound->activeStream(false, true);
    });
}

void SourceManager::clearExpiredLocked() {
    const auto expired = [](const std::weak_ptr<Source>& source) { return source.expired(); };
    canvasSizeSources_.remove_if(expired);
    ownSizeSources_.remove_if(expired);
}

}  // namespace duzevuzuve
