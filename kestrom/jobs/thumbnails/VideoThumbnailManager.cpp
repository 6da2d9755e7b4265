#include "kestrom/jobs/thumbnails/VideoThumbnailManager.h"

#include <algorithm>
#include <filesystem>

#include "kestrom/core/PathUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/jobs/thumbnails/ImageThumbReader.h"
#include "kestrom/jobs/thumbnails/VideoThumbReader.h"

namespace duzevuzuve {
namespace {

uint32_t toMultipleOf4(uint32_t side) {
    return (side + 3) / 4 * 4;
}

// `description` tells a file from another one that had its name before.
std::string findCacheFile(const std::string& path, const std::string& description,
                          const std::string& cacheDir, const std::string& cachePath) {
    const std::string key = path + "," + description;
    std::error_code missing;
    const bool isFilm = std::filesystem::equivalent(translateFilePath(path), cachePath, missing);
    const std::string file =
        cachePath.empty() || isFilm ? joinPath(cacheDir, calMd5String(key) + ".thumb") : cachePath;
    av_log(nullptr, AV_LOG_INFO, "createThumbReader %s : %s\n", key.c_str(), file.c_str());
    return file;
}

ThumbReader* refuse(const std::string& path, const char* why) {
    av_log(nullptr, AV_LOG_ERROR, "createThumbReader %s %s\n", path.c_str(), why);
    return nullptr;
}

}  // namespace

VideoThumbnailManager& VideoThumbnailManager::getInstance() {
    static auto* const manager = new VideoThumbnailManager;  // readers may outlive all statics
    return *manager;
}

void VideoThumbnailManager::setExtractMaxcount(int count) {
    count = std::max(count, 1);
    av_log(nullptr, AV_LOG_INFO, "setExtractMaxcount to %d\n", count);
    limiter_.setMaxCount(count);
}

std::shared_ptr<VideoThumbnailManager::Place> VideoThumbnailManager::findPlace(
    const std::string& version) {
    std::lock_guard lock(mutex_);
    std::erase_if(places_, [](const auto& entry) { return entry.second.use_count() == 1; });
    auto& place = places_[version];
    if (!place) place = std::make_shared<Place>();
    return place;
}

std::shared_ptr<ThumbReader> VideoThumbnailManager::getThumbReader(const std::string& path,
                                                                   const std::string& cacheDir,
                                                                   int rate, KGL::Extent2D size,
                                                                   const std::string& cachePath) {
    if (path.empty()) return nullptr;
    size = {toMultipleOf4(size.width), toMultipleOf4(size.height)};
    const auto place = findPlace(fileVersion(path));
    std::lock_guard lock(place->mutex);
    if (auto reader = place->reader.lock()) return reader;

    const auto hold = [&place](auto* made) {
        const auto end = [place = place](ThumbReader* reader) mutable {
            const auto last = std::move(place);
            std::lock_guard lock(last->mutex);
            delete reader;
        };
        std::shared_ptr<ThumbReader> reader(made, end);
        place->reader = reader;
        return reader;
    };
    const auto open = [&](SourceType type) -> std::shared_ptr<ThumbReader> {
        if (isImageSourceType(type)) return hold(new ImageThumbReader(imageThread_, path, size));
        ThumbReader* const made =
            isStickerSourceType(type)
                ? createStickerReader(path, type, cacheDir, rate, size, cachePath)
            : isAVSourceType(type) && type != kSourceAudio
                ? createVideoReader(path, cacheDir, rate, size, cachePath)
                : refuse(path, "is not video or image file");
        return made ? hold(made) : nullptr;
    };
    // The ending may promise a sound where there is a film, or a GIF where there is a photo.
    const auto reader = open(checkSourceType(path, kSourceNone));
    return reader ? reader : open(parseFileType(path));
}

ThumbReader* VideoThumbnailManager::createVideoReader(const std::string& path,
                                                      const std::string& cacheDir, int rate,
                                                      KGL::Extent2D size,
                                                      const std::string& cachePath) {
    const auto demuxer = AVDemuxer::createDemuxer(path);
    if (demuxer->prepare(kDemuxBoth) < 0 || !demuxer->hasStream(false))
        return refuse(path, "failed : invalid video file");
    const std::string file = findCacheFile(path, demuxer->getVideoInfo(false), cacheDir, cachePath);
    JobInput source(path);
    source.checkInput(demuxer.get());
    return new VideoThumbReader(
        limiter_, source, kSourceVideo,
        std::make_unique<VideoThumbCacher>(demuxer->sourcePath(), file, size, *demuxer), rate,
        size);
}

ThumbReader* VideoThumbnailManager::createStickerReader(const std::string& path, SourceType type,
                                                        const std::string& cacheDir, int rate,
                                                        KGL::Extent2D size,
                                                        const std::string& cachePath) {
    const StickerDecoder decoder(path, type);
    if (!decoder.valid()) return refuse(path, "failed : invalid sticker file");
    const std::string file = findCacheFile(path, decoder.getVideoInfo(), cacheDir, cachePath);
    return new VideoThumbReader(limiter_, JobInput(path), type,
                                std::make_unique<VideoThumbCacher>(path, file, size, decoder), rate,
                                size);
}

}  // namespace duzevuzuve
