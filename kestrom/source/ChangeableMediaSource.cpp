#include "kestrom/source/ChangeableMediaSource.h"

#include <map>
#include <mutex>
#include <utility>

#include "kestrom/core/EngineError.h"
#include "kestrom/core/PathUtils.h"

namespace duzevuzuve {

// After two clips have exchanged their media, exchanges the pictures that they show. Whichever clip
// is rendered first does it, so it belongs to the render thread.
class VideoSourceAndTargetSwapTask {
public:
    using TargetPtr = std::shared_ptr<SourceVideoRenderTarget>;
    using Partners = std::map<const ChangeableMediaSource*, TargetPtr>;

    explicit VideoSourceAndTargetSwapTask(Partners partners) : partners_(std::move(partners)) {}

    void swapOnRenderThread(const ChangeableMediaSource* caller, uint32_t sourceId,
                            SourceVideoRenderTarget* target) {
        if (std::exchange(done_, true)) return;
        const TargetPtr& partner = partners_[caller];
        if (!partner || partner.get() == target || partner->sourceId != sourceId) return;
        std::swap(*target, *partner);
        target->setIrr();
        partner->setIrr();
    }

private:
    bool done_ = false;
    Partners partners_;  // each source with the other's target
};

ChangeableMediaSource::ChangeableMediaSource(std::weak_ptr<SourceManager> manager)
    : manager_(std::move(manager)) {
    id_.GetID();
}

bool ChangeableMediaSource::setSrcPath(const std::string& path, SourceType type) {
    const bool anyKind = type == kSourceNone;
    type = checkSourceType(path, type);
    if (anyKind && type == kSourceAudio) type = kSourceAV;  // a sound's ending rules no film out
    const std::string version = path.empty() ? "" : fileVersion(path);
    {
        std::shared_lock lock(lock_);
        const bool isSame = version == attributes_.version && type == attributes_.type;
        if (isSame && attributes_.raw.error.empty()) return false;  // else it may be there by now
    }
    std::shared_ptr<Source> source;
    if (const auto manager = manager_.lock()) {
        source = manager->createSource(path, type, false, false);
    }

    std::unique_lock lock(lock_);
    std::swap(source_, source);
    attributes_.path = path;
    attributes_.version = version;
    attributes_.type = type;
    attributes_.raw = {};
    if (source_) {
        source_->setSourceSettingAttribute(attributes_.settings);
        source_->setDecMode(attributes_.softDecode, 0);
        source_->setVolume(attributes_.volume);
        source_->setFadeDur(attributes_.fade);
        attributes_.raw = source_->getRawAttribute();
    } else if (!path.empty()) {
        attributes_.raw.error = describeUnreadableFile(path, "this kind of file can't be played");
    }
    lock.unlock();  // the old source ends its threads without holding anybody up
    countSoundEdit();
    return true;
}

void ChangeableMediaSource::countSoundEdit() const {
    if (const auto manager = manager_.lock()) manager->countSoundEdit();
}

std::string ChangeableMediaSource::getSrcPath() const {
    std::shared_lock lock(lock_);
    return attributes_.path;
}

SourceType ChangeableMediaSource::getSrcType() const {
    std::shared_lock lock(lock_);
    return attributes_.type;
}

SourceRawAttribute ChangeableMediaSource::getRawAttribute() const {
    std::shared_lock lock(lock_);
    return attributes_.raw;
}

std::shared_ptr<Source> ChangeableMediaSource::getSource() const {
    std::shared_lock lock(lock_);
    return source_;
}

void ChangeableMediaSource::changeSettings(
    const std::function<void(SourceSettingAttribute&)>& change) {
    std::lock_guard lock(lock_);
    change(attributes_.settings);
    if (source_) source_->setSourceSettingAttribute(attributes_.settings);
    countSoundEdit();
}

void ChangeableMediaSource::setFadeDur(const AudioFadeAttribute& fade) {
    std::lock_guard lock(lock_);
    attributes_.fade = fade;
    if (source_) source_->setFadeDur(fade);
    countSoundEdit();
}

void ChangeableMediaSource::setVolume(float volume) {
    std::lock_guard lock(lock_);
    attributes_.volume = volume;
    if (source_) source_->setVolume(volume);
    countSoundEdit();
}

void ChangeableMediaSource::setDecMode(bool soft) {
    std::lock_guard lock(lock_);
    attributes_.softDecode = soft;
    if (source_) source_->setDecMode(soft, 0);
}

SourceSettingAttribute ChangeableMediaSource::getSettingAttr() const {
    std::shared_lock lock(lock_);
    return attributes_.settings;
}

float ChangeableMediaSource::getVolume() const {
    std::shared_lock lock(lock_);
    return attributes_.volume;
}

bool ChangeableMediaSource::isSoftDecode() const {
    std::shared_lock lock(lock_);
    return attributes_.softDecode;
}

AudioFadeAttribute ChangeableMediaSource::getFadeDur() const {
    std::shared_lock lock(lock_);
    return attributes_.fade;
}

int64_t ChangeableMediaSource::getRealDuration() const {
    const auto source = getSource();
    return source ? source->getRealDuration() : 0;
}

int64_t ChangeableMediaSource::getRawPts(int64_t clipTime) const {
    const auto source = getSource();
    return source ? source->getRawPts(clipTime) : clipTime;
}

int64_t ChangeableMediaSource::getRealPts(int64_t rawTime) const {
    const auto source = getSource();
    return source ? source->getRealPts(rawTime) : rawTime;
}

void ChangeableMediaSource::setParentRange(int64_t start, int64_t end) {
    if (const auto source = getSource()) source->setParentRange(start, end);
    countSoundEdit();
}

void ChangeableMediaSource::setParentRange(const AVTimeRange& range) {
    setParentRange(range.getStartUs(), range.getEndUs());
}

void ChangeableMediaSource::seek(const PlayPeriod& period, bool deferred) {
    if (const auto source = getSource()) source->seekInRealTs(period, deferred, deferred);
}

void ChangeableMediaSource::deactive() {
    if (const auto source = getSource()) source->active(false);
}

std::shared_ptr<SourceAudioRender> ChangeableMediaSource::getAudioRender() const {
    const auto source = getSource();
    return source ? source->getAudioRender() : nullptr;
}

std::shared_ptr<SourceVideoRender> ChangeableMediaSource::getVideoRender(
    SourceVideoRenderTarget* target) {
    std::unique_lock lock(lock_);
    const auto source = source_;
    const auto task = target ? std::exchange(swapTask_, nullptr) : nullptr;
    lock.unlock();
    if (!source) return nullptr;
    if (task) task->swapOnRenderThread(this, source->getId(), target);
    if (target && target->sourceId != source->getId()) {
        *target = {};
        target->sourceId = source->getId();
    }
    return source->getVideoRender();
}

void ChangeableMediaSource::dupSetting(ChangeableMediaSource& copy) const {
    std::shared_lock lock(lock_);
    copy.attributes_ = attributes_;
    copy.attributes_.path.clear();
    copy.attributes_.version.clear();
    copy.attributes_.type = kSourceNone;
}

void ChangeableMediaSource::switchContent(
    ChangeableMediaSource& a, const std::shared_ptr<SourceVideoRenderTarget>& targetOfA,
    ChangeableMediaSource& b, const std::shared_ptr<SourceVideoRenderTarget>& targetOfB) {
    if (&a == &b) return;
    std::scoped_lock lock(a.lock_, b.lock_);
    std::swap(a.attributes_, b.attributes_);
    std::swap(a.source_, b.source_);
    a.swapTask_ = b.swapTask_ = std::make_shared<VideoSourceAndTargetSwapTask>(
        VideoSourceAndTargetSwapTask::Partners{{&a, targetOfB}, {&b, targetOfA}});
    a.countSoundEdit();
}

}  // namespace duzevuzuve
