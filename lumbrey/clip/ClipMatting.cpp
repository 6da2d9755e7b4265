// Cutting a clip out of its background, and covering what moves through it.
#include "kestrom/app/OrielClip.h"
#include "kestrom/app/UxEffectManagers.h"
#include "kestrom/app/UxVideoLayoutAssistant.h"
#include "lumbrey/clip/DrawingOrder.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/clip/JqPlayerClip.h"
#include "lumbrey/clip/MediaFacts.h"
#include "lumbrey/records/Times.h"

using namespace lumbrey;
using Kind = JqMediaType;

namespace {

constexpr Point kMiddle{0.5, 0.5};

}  // namespace

void JqPlayerClip::mattingVideoWithPath(const std::string& path, double begin, double end) {
    // Path and times are stored before the file is checked, so applyMatting() can try again later
    // with the same values. A missing file leaves the effect and the switch as they were.
    mattingPath = relativeSandboxDocPath(path);
    mattingStartTime = begin;
    mattingEndTime = end;
    if (mattingPath.empty() || !fileExists(mattingPath)) return;
    orNone(mattingEffect).setMattingConfig(mattingPath, microseconds(begin), microseconds(end));
    setSwitchMatting(true);
    orNone(normEffect).setAlwaysDrawBG(true);
}

void JqPlayerClip::setSwitchMatting(bool on) {
    switchMatting = on;
    orNone(mattingEffect).setEnable(on);
}

void JqPlayerClip::applyMatting() {
    // Read first, because mattingVideoWithPath() switches the matting on. A matte that was off is
    // loaded and then switched off again.
    const bool on = switchMatting();
    if (!mattingPath.empty()) mattingVideoWithPath(mattingPath, mattingStartTime, mattingEndTime);
    setSwitchMatting(on);
}

std::shared_ptr<JqPlayerClip> JqPlayerClip::addAiMosaicItemWithMeshFile(const std::string& mesh,
                                                                        const std::string& material,
                                                                        double start, double end) {
    const auto item = create();
    // The type must be set before the file path, since setClipFilePath() decides by it whether
    // there is media to load.
    item->mediaType = Kind::kMosaic;
    item->isRelateAi = item->creatFromClip = true;
    item->aiMosaicMinToClip = start;
    item->aiMosaicMaxToClip = end;
    item->meshFilePath = mesh;
    item->setClipFilePath(material);
    item->setClipPositionToZero(kMiddle);
    showAiMosaic(item);
    return item;
}

std::shared_ptr<JqPlayerClip> JqPlayerClip::addAiMosaicItemLike(const JqPlayerClip& other) {
    const auto item = other.copy();
    // Older drafts say nothing of the place of one that nobody has moved.
    if (item->clipPositionToZero() == Point()) item->setClipPositionToZero(kMiddle);
    showAiMosaic(item);
    item->syncData();
    return item;
}

void JqPlayerClip::renewAiMosaics() {
    // The array is emptied before the loop: addAiMosaicItemLike() appends to it, and a loop over
    // the array itself would run on items that it adds. The old items live until the loop ends.
    for (const auto& old : std::exchange(aiMosaicArray, {})) addAiMosaicItemLike(*old);
}

void JqPlayerClip::showAiMosaic(const std::shared_ptr<JqPlayerClip>& item) {
    item->canvasSize = canvasSize;
    item->meshFilePath = relativeSandboxDocPath(item->meshFilePath);
    // The direction that the clip had when the mesh was made. Older drafts don't say.
    if (item->reverseStatus == 0) item->reverseStatus = reverseStatus == 1 ? 1 : 2;
    const auto manager = orNone(videoClip()).getVideoPreNormEffectMgr();
    // The effect has to be there before showMesh() and the covering below, which both work on it.
    item->amAdvanceMosAicEffect =
        orNone(manager).addAdvanceMosaicEffect(ClipLayer::kFollowingMosaics);
    showMesh(*item);
    if (item->clipFilePath().empty())
        item->mosaicClip = orNone(item->amAdvanceMosAicEffect).createDefaultMosAic();
    else
        item->coverWithMaterial(item->clipFilePath());
    aiMosaicArray.push_back(item);
}

void JqPlayerClip::showMesh(const JqPlayerClip& item) const {
    const bool isBackwards = reverseStatus == 1;
    // True when the directions differ. A mesh made forwards (2) on a clip that now runs backwards
    // (1) is turned and gets the length of the reversed media; if both are 1, it gets 0.
    const bool isTurned = isBackwards != (item.reverseStatus == 1);
    const double reversed =
        isBackwards ? mediaDuration() : mediaFacts(videoReverseFileStr).duration;
    orNone(item.amAdvanceMosAicEffect)
        .setMeshConfig(item.meshFilePath, microseconds(item.aiMosaicMinToClip),
                       microseconds(item.aiMosaicMaxToClip), false,
                       isTurned ? microseconds(reversed) : 0);
}

// What is hidden stays hidden when the clip plays in the other direction. The items' times count
// from where the clip begins.
//   |-[ab]------|  ->  |------[ba]-|
void JqPlayerClip::turnAiMosaics() {
    const double length = duration();
    for (const auto& item : aiMosaicArray) {
        showMesh(*item);
        // Both times are read before either is set, as each new one comes from the other old one.
        // In a clip of 10 seconds, 2 to 5 becomes 5 to 8, and 0 to 4 becomes 6 to the open end.
        // The clip's own direction must have changed before this runs, since showMesh() reads it.
        const double in = item->clipInTrackIn(), out = item->clipInTrackOut();
        // An item that covers the whole clip covers it in either direction.
        if (in <= 0 && out >= length) continue;
        item->setClipInTrackIn(out < length ? length - out : 0);
        item->setClipInTrackOut(in > 0 ? length - in : kOpenEnd);
    }
}

void JqPlayerClip::coverWithMaterial(const std::string& folder) {
    initFXJsonWithFolderPath(folder);
    const auto sticker = orNone(amAdvanceMosAicEffect).createEngineMosAic(2);
    fxClip = sticker;
    if (!sticker) return;
    sticker->setEng23VideoFxFile(checkBestVideofxFilePath(clipFilePath()));
    sticker->setJsonPlayMode(1);
    // Without this data the sticker still has its file and play mode; just aspect, scale and
    // duration aren't set here.
    if (!fxLocalData) return;
    sticker->setJsonAspect({fxLocalData->width, fxLocalData->height});
    sticker->setJsonScale(fxLocalData->scale);
    // The cast comes before the multiplication to keep the product in 64 bits: 3000000 gives
    // 3000000000, more than a signed 32-bit integer holds.
    sticker->setJsonDuration(int64_t(fxLocalData->duration) * 1000);
}

Rect JqPlayerClip::getAiMosaicPosition(double time) const {
    const UxVec4 area = orNone(amAdvanceMosAicEffect).getMosaicArea(microseconds(time));
    return {area.x, area.y, area.z, area.w};
}

std::vector<Point> JqPlayerClip::getFxCGRectScreenToVideo(const JqPlayerClip& video,
                                                          double canvasAspect) const {
    const UxVideoNormEffect& place = orNone(video.normEffect);
    UxVideoLayoutAssistant layout;
    layout.setCanvasVideoAspect(float(canvasAspect), float(video.clipAspect));
    layout.changeAffine(place.getRotateDegree(), place.getScale(), place.getPosition(), true);

    const Point center = clipPositionToZero();
    const double right = clipSizeToZero().width / 2, down = clipSizeToZero().height / 2;
    // The corners go round the rectangle. A centre of (0.5, 0.5) and a size of 0.2 by 0.1 give
    // (0.4, 0.45), (0.6, 0.45), (0.6, 0.55) and (0.4, 0.55), which are then converted with the
    // video's rotation, scale and position.
    UxVecArray corners;
    for (const auto& [x, y] : {Point{-right, -down}, {right, -down}, {right, down}, {-right, down}})
        corners.addVec3({float(center.x + x), float(center.y + y), 0});
    const UxVecArray inVideo = layout.screen2VideoPoint(corners, false);

    std::vector<Point> points;
    for (int i = 0; i < inVideo.count3(); ++i)
        points.push_back({inVideo.getVec3(i).x, inVideo.getVec3(i).y});
    return points;
}
