// The preview: its view, playing, and the pictures taken of it.
#include <algorithm>
#include <functional>

#include "lumbrey/clip/Handles.h"
#include "lumbrey/records/Times.h"
#include "lumbrey/session/ThemeBuilder.h"

using namespace lumbrey;

const std::shared_ptr<UxLiveWindow>& JqPlayerManager::window() {
    if (!window_) window_ = UxLiveWindow::create();
    return window_;
}

void JqPlayerManager::setPrepareView(const std::shared_ptr<platform::View>& view) {
    if (!view) return;
    view->addSubview(window());
    window_->onResize = [weak = weak_from_this()] {
        if (const auto session = weak.lock()) session->takeShapeOfView();
    };
    takeShapeOfView();
    playContext_->connectWindow(window_);
}

// Once for each view: the film keeps its shape when the interface moves. A view that isn't laid out
// yet has no shape to take.
void JqPlayerManager::takeShapeOfView() {
    const Size size = window_->size();
    if (size.width < 1 || size.height < 1) return;
    window_->onResize = nullptr;
    setTimelineWindowSize(size);
    renderViewSize = size;
    viewAspect = size.width / size.height;
    if (creatByDraft && fromeOldDraft) updateAllOverlayPosition();
    creatByDraft = false;
}

void JqPlayerManager::setTimelineWindowSize(Size size) {
    if (!(size.width >= 1 && size.height >= 1)) return;
    const Size before = canvasSize();
    filmSize = size;
    stage_.timeline->changeVideoSize(int(size.width), int(size.height));
    if (canvasSize() == before) return;
    for (const Clips& clips : {videoArray, fxArray, mosaicCollectionArray()})
        for (const Clip& clip : clips) stage_.takeShape(*clip);
    if (themeModel) ThemeBuilder(*this, true).takeShape(float(before.width / before.height));
}

void JqPlayerManager::playerManagerPlay() {
    playContext_->play();
}

void JqPlayerManager::playerManagerPause() {
    playContext_->pause();
}

void JqPlayerManager::playerManagerStop() {
    playContext_->stop();
}

void JqPlayerManager::playerSeek(double time) {
    playContext_->seek(microseconds(time));
}

double JqPlayerManager::timelineDuration() const {
    return seconds(stage_.timeline->getDuration());
}

double JqPlayerManager::currentTime() const {
    return seconds(std::min(position_, stage_.timeline->getDuration()));
}

namespace {

// The item whose object the engine plays at the time.
template <class Track, class GetObject>
JqFilm::Clip playing(const Track& track, double time, const JqFilm::Clips& clips,
                     GetObject object) {
    const auto played = track.getClipByTlPoint(microseconds(time));
    if (!played) return nullptr;
    const int64_t id = played->getUUID();
    const auto found = std::ranges::find_if(clips, [&](const JqFilm::Clip& clip) {
        return orNone(std::invoke(object, clip)).getUUID() == id;
    });
    return found == clips.end() ? nullptr : *found;
}

}  // namespace

JqFilm::Clip JqPlayerManager::currentVideoClip() const {
    return playing(*stage_.videoTrack, currentTime(), mainTrackVideoArray(),
                   [](const Clip& clip) { return clip->videoClip(); });
}

JqFilm::Clip JqPlayerManager::currentMusicClip() const {
    return playing(*stage_.musicTrack, currentTime(), musicArray, &JqPlayerClip::musicClip);
}

JqFilm::Clip JqPlayerManager::currentSoundClip() const {
    return playing(*stage_.soundTrack, currentTime(), soundArray, &JqPlayerClip::musicClip);
}

JqFilm::Clip JqPlayerManager::currentDubClip() const {
    return playing(*stage_.dubTrack, currentTime(), dubArray, &JqPlayerClip::musicClip);
}

void JqPlayerManager::onUpdateCurTlPosition(int64_t duration, int64_t position) {
    position_ = position;
    playerProgress = duration > 0 ? double(position) / double(duration) : 0;
    if (const auto host = playControlDelegate.lock()) host->jqplayerPlayProgress(playerProgress);
}

// A clip got longer or shorter, and all behind it have moved. The preview stays at its time.
void JqPlayerManager::onChangeTlDur(int64_t) {
    const double duration = timelineDuration();
    playerProgress = duration > 0 ? currentTime() / duration : 0;
    updateFollowers();
}

void JqPlayerManager::onEndTlPlay() {
    if (isAutoCircle) {
        playerSeek(0);
        playerManagerPlay();
    }
    if (const auto host = playControlDelegate.lock()) host->jqplayerDidFinishPlay();
}

void JqPlayerManager::capturedFrame() {
    playContext_->captureFrame();
}

std::shared_ptr<platform::Image> JqPlayerManager::getFirstFrameImage() {
    capturedFrame();
    return firstImage_;
}

void JqPlayerManager::onCapturedFrame(int, const std::shared_ptr<platform::Image>& picture) {
    if (currentTime() == 0) firstImage_ = picture;
    if (jqplayerCaptureImageBlock) jqplayerCaptureImageBlock(picture);
}

void JqPlayerManager::capturesColorWith(Point point) {
    playContext_->captureColor({float(point.x), float(1 - point.y)});  // the engine counts upwards
}

void JqPlayerManager::onCapturedColor(int, const UxVec4& color) {
    if (jqplayerCaptureColorBlock) jqplayerCaptureColorBlock(color);
}
