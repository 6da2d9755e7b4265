// The engine's clips, and the files that they play.
#include <filesystem>

#include "kestrom/app/OrielClip.h"
#include "kestrom/app/OrielMediaInfo.h"
#include "kestrom/app/UxEffectManagers.h"
#include "kestrom/core/PlainText.h"
#include "lumbrey/clip/DrawingOrder.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/clip/JqPlayerClip.h"
#include "lumbrey/clip/MediaFacts.h"
#include "platform/Device.h"

using namespace lumbrey;
using Kind = JqMediaType;

namespace {

bool contains(const std::string& text, const char* part) {
    return text.find(part) != std::string::npos;
}

// The part before the first "#", unless it is the whole that names a file.
std::string withoutSuffix(const std::string& path) {
    const std::string file = path.substr(0, path.find('#'));
    // "a.mov#2" gives "a.mov" when that file exists, and also when neither does. The whole is kept
    // when it alone is there.
    return !JqPlayerClip::fileExists(file) && JqPlayerClip::fileExists(path) ? path : file;
}

std::string fileUrl(const std::string& path) {
    std::string url = "file://";
    for (const char c : path) {
        const bool isPlain = plain::isLetter(c) || plain::isDigit(c) ||
                             std::string_view("/-_.~").find(c) != std::string_view::npos;
        // Works on bytes, so a letter outside ASCII becomes several escapes in UTF-8. The cast
        // keeps bytes above 127 from turning negative; a space becomes %20.
        url += isPlain ? std::string(1, c) : "%" + plain::toUpper(plain::toHex(uint8_t(c), 2));
    }
    return url;
}

}  // namespace

// Every clip gets these, in this order: what mixes it with others, and what cuts it out.
void JqPlayerClip::bindEffects(const std::shared_ptr<OrielVideoClip>& clip) {
    OrielVideoClip& bound = orNone(clip);
    normEffect = bound.getNormEffect();
    orNone(normEffect).setAlwaysDrawBG(true);
    adjustEffect_ = bound.getAdjustEffect();
    UxVideoEffectManager& effects = orNone(bound.getVideoPreNormEffectMgr());
    blendMaskerEffect = effects.addMaskShapeEffect(ClipLayer::kMask);
    mattingEffect = effects.addVideoMattingEffect(ClipLayer::kMatte);
}

void JqPlayerClip::setVideoClip(std::shared_ptr<OrielVideoClip> clip) {
    videoClip = std::move(clip);
    bindEffects(videoClip());
    bindVolume();
    // The old look belonged to the clip before. With no filter here, the next showFilter() adds an
    // effect to the new clip instead of changing that one.
    filter_ = nullptr;
    isDressed = false;
    if (!videoClip() || clipBKType != 0) return;
    setBkColor(lumbrey::Color{0, 0, 0, 1});
    clipBKType = kColor;  // also of a picture in the picture that became a clip
}

void JqPlayerClip::setOverlayVideoClip(std::shared_ptr<OrielVideoClip> clip) {
    overlayVideoClip = std::move(clip);
    bindEffects(overlayVideoClip());
}

int64_t JqPlayerClip::clipUUID() const {
    return orNone(videoClip()).getUUID();
}

std::string JqPlayerClip::mediaFile() const {
    return withoutSuffix(clipFilePath());
}

void JqPlayerClip::setClipFilePath(const std::string& path) {
    const bool isElsewhere = contains(path, "mobile/Media") || contains(path, "ipod-library:") ||
                             contains(path, "bundle") || contains(path, "Bundle");
    clipFilePath = isElsewhere || !needReplacePath ? path : relativeSandboxDocPath(path);
    // Takes the first path that isn't empty; later changes of the file leave it alone.
    if (originStrFilePath.empty()) originStrFilePath = clipFilePath();
    // Dropped so that getmpAsset() opens the new file and not the one before.
    media_ = nullptr;

    const bool hasMedia = hasTrack() || isMediaSticker() || mediaType == Kind::kTextWatermark;
    // The path is kept either way, but without media the size, rotation and aspect stay as they
    // were.
    if (path.empty() || !hasMedia) return;

    const std::string file = mediaFile();
    trackClip().setFilePath(file);
    const MediaFacts& facts = mediaFacts(file);
    clipInfoWidth = facts.width;
    clipInfoHeight = facts.height;
    clipInfoRotation = facts.rotation;
    clipAspect = facts.height > 0 ? facts.width / facts.height : 0;
    if (!isPhoto()) overlayVideoDuration = facts.duration;
    // A photo may have taken the place of a film, or the other way round.
    constexpr double kPhotoLength = 3;
    // A photo has no length of its own and gets 3 seconds unless a minimum is set already. A
    // film's goes back to 0.
    if (isPhoto() && minDuration() == 0) setMinDuration(kPhotoLength);
    if (!isPhoto() && minDuration() != 0) setMinDuration(0);
}

// The app's folder may have moved since the path was stored. A file that lies elsewhere keeps it,
// also in a folder of the same name.
std::string JqPlayerClip::relativeSandboxDocPath(const std::string& path) {
    // Existence is tested without the suffix, but the path that is returned keeps it.
    const bool isAbsolute = path.starts_with('/'), isThere = fileExists(withoutSuffix(path));
    if (path.empty() || (isAbsolute && isThere)) return path;
    const std::string_view documents = "Documents/";
    const size_t place = path.rfind(documents);
    // Counts from the last "Documents/": "/old/Documents/a/b.mov" leaves "a/b.mov", to be looked
    // for in today's folder. A path without it is taken whole.
    const std::string inside = place == path.npos ? path : path.substr(place + documents.size());
    const std::string moved = platform::Device::current().documents + "/" + inside;
    const bool isElsewhere = isThere || (isAbsolute && place == path.npos);
    // The given path stays when nothing lies at the new place and it either exists or is absolute
    // without a documents folder. Otherwise the new place is the answer, even if no file is there.
    return !fileExists(withoutSuffix(moved)) && isElsewhere ? path : moved;
}

bool JqPlayerClip::fileExists(const std::string& path) {
    std::error_code unreadable;
    // With an error code this doesn't throw: a path that can't be examined counts as missing. A
    // folder counts as there.
    return std::filesystem::exists(path, unreadable);
}

bool JqPlayerClip::currentMediaClipNeedReplaceWH() const {
    // A quarter turn either way swaps the sides: 1920 by 1080 is shown as 1080 by 1920.
    return (mediaType == Kind::kVideo || mediaType == Kind::kPipVideo) &&
           std::abs(clipInfoRotation) == 90;
}

std::shared_ptr<OrielMediaInfo> JqPlayerClip::getmpAsset() {
    if (media_ || (mediaType != Kind::kVideo && mediaType != Kind::kPipVideo)) return media_;
    // A clip that plays backwards reads its own file even if it came from the library. The media
    // is opened at the first call and then reused until setClipFilePath() drops it.
    const bool isInLibrary = mediaType == Kind::kVideo && mbFromAssetLibrary &&
                             reverseStatus != 1 && !inRecordClipURL.empty();
    media_ = OrielMediaInfo::init(isInLibrary ? inRecordClipURL : mediaFile(), true);
    return media_;
}

std::string JqPlayerClip::clipURL() const {
    if (mbFromAssetLibrary && mediaType == Kind::kVideo) return inRecordClipURL;
    // The whole path goes in, so the "#" of a suffix becomes %23 and doesn't begin a fragment.
    return clipFilePath().empty() ? "" : fileUrl(clipFilePath());
}

bool JqPlayerClip::isMovieFromShareExtension() const {
    return isMovieFromShareThirdparty() || isMovieFromShareLibrary();
}
bool JqPlayerClip::isImageFromShareExtension() const {
    // Like its neighbours, this looks at the stored text and not at the disk, so the words may
    // also stand in a folder's name.
    return contains(clipFilePath(), "shareExtension_Image_");
}
bool JqPlayerClip::isMovieFromShareThirdparty() const {
    return contains(clipFilePath(), "shareExtension_Movie_");
}
bool JqPlayerClip::isMovieFromShareLibrary() const {
    // An asset identifier rules this out even when the path is a file address.
    return clipFilePath().starts_with("file:///") && assetIdentifier.empty();
}
bool JqPlayerClip::isMovieFromItunes() const {
    return clipFilePath().starts_with("ipod-library:");
}
bool JqPlayerClip::isMovieFromSanbox() const {
    return contains(clipFilePath(), "Documents/CompressVideo/");
}
bool JqPlayerClip::isMovieFromCameraPreView() const {
    return contains(clipFilePath(), "CameraVideo");
}
