// What the user lays over the film.
#include <algorithm>
#include <cstdlib>

#include "kestrom/app/UxEffectManagers.h"
#include "lumbrey/clip/DrawingOrder.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/session/JqPlayerManager.h"

using namespace lumbrey;
using Kind = JqMediaType;

JqFilm::Clip JqPlayerManager::addItem(int mediaType, const std::string& path) {
    const Clip clip = JqPlayerClip::create();
    clip->mediaType = mediaType;
    clip->setClipFilePath(path);
    insertClipAtLast(clip);
    return clip;
}

// In the middle, in its natural size: a line of text is a tenth of the film high, and packages say
// how large they are.
JqFilm::Clip JqPlayerManager::addOverlay(int mediaType, const std::string& path) {
    const Clip clip = addItem(mediaType, path);
    clip->setClipPositionToZero({0.5, 0.5});
    const bool isText = mediaType == Kind::kSubtitle || mediaType == Kind::kDynSubtitle;
    const double size = isText               ? 0.1
                        : clip->subtitleData ? clip->subtitleData->scale
                        : clip->fxLocalData  ? clip->fxLocalData->scale
                                             : 0;
    if (size > 0) clip->setClipSizeToZero({size, size});
    return clip;
}

JqFilm::Clip JqPlayerManager::addPIPWithFilePath(const std::string& path, bool isVideo) {
    return addOverlay(isVideo ? Kind::kPipVideo : Kind::kPipImage, path);
}

JqFilm::Clip JqPlayerManager::addStickerWithPath(const std::string& path, int mediaType) {
    // This text comes as a picture.
    if (mediaType == Kind::kTextWatermark) mediaType = Kind::kImageWatermark;
    return addOverlay(mediaType, path);
}

void JqPlayerManager::removeStickerWith(const std::string& path) {
    const auto found = std::ranges::find_if(
        stickerArray, [&](const Clip& clip) { return clip->clipFilePath() == path; });
    if (found != stickerArray.end()) removeClip(*found);
}

JqFilm::Clip JqPlayerManager::addSubTitleWithText(const std::string& text) {
    const Clip clip = addOverlay(Kind::kSubtitle, "");
    clip->setClipText(text);
    return clip;
}

JqFilm::Clip JqPlayerManager::addDynSubtitleWithText(const std::string& text) {
    const Clip clip = addOverlay(Kind::kDynSubtitle, "");
    clip->setClipText(text);
    return clip;
}

JqFilm::Clip JqPlayerManager::addFxSubtitleWithfxPath(const std::string& folder,
                                                      const std::string& text, int mediaType) {
    const bool isWatermark = mediaType == Kind::kTextWatermark;
    const Clip clip = addOverlay(isWatermark ? Kind::kTextWatermark : Kind::kFxSubtitle, folder);
    clip->setClipText(text);
    return clip;
}

JqFilm::Clip JqPlayerManager::addFXClipWithFilePath(const std::string& folder) {
    const Clip clip = addOverlay(Kind::kFx, folder);
    clip->mediaID = findMediaIDWithPath(folder);
    return clip;
}

JqFilm::Clip JqPlayerManager::addMosicaClipWithFilePath(const std::string& folder) {
    return addOverlay(Kind::kMosaic, folder);
}

int JqPlayerManager::findMediaIDWithPath(const std::string& path) {
    const size_t end = path.rfind('/');
    if (end == path.npos || end == 0) return 0;
    const size_t begin = path.rfind('/', end - 1);
    return std::atoi(path.substr(begin == path.npos ? 0 : begin + 1).c_str());
}

void JqPlayerManager::updateCustomWaterMarkDuration(double end) {
    for (const Clip& clip : customWarterMarkArray) clip->setClipInTrackOut(end);
}

void JqPlayerManager::photoMoveMode(bool) {
    if (const Clip clip = currentVideoClip())
        orNone(orNone(clip->videoClip()).getVideoEffectMgr())
            .addMoveZoomEffect(ClipLayer::kMoveAndZoom);
}
