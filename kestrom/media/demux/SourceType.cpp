/*
 * Sorts paths into kinds of source, going from cheap tests to costly ones. The extension is asked
 * first; WebP and PNG files are opened to see whether they are animated, and a full demuxer is
 * used only where the extension tells nothing. Content URIs are judged by their folders instead.
 * Finding nothing, or failing to open, gives kSourceNone, which is 0, so that results can be
 * tested as conditions.
 */
#include "kestrom/media/demux/SourceType.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <string_view>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PathUtils.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "kestrom/media/demux/SimpleVideoDemuxer.h"
#include "platform/ImageFile.h"

namespace {

constexpr std::string_view kVideoExtensions[] = {
    ".3gp", ".mp4", ".avi",  ".mov", ".flv", ".rmvb", ".mkv", ".rm",  ".m4v", ".ts",
    ".vob", ".mts", ".webm", ".asf", ".asx", ".divx", ".f4v", ".wmv", ".mpg",
};
constexpr std::string_view kAudioExtensions[] = {
    ".mp3", ".aac", ".3ga", ".m4a",  ".3gp", ".wav", ".ape", ".flac",
    ".ogg", ".vqf", ".mod", ".aiff", ".au",  ".wma", ".ac3", ".amr",
};
constexpr std::string_view kImageExtensions[] = {
    ".jpg", ".jpeg", ".png", ".bmp", ".heif", ".heic", ".webp",
};

bool hasExtension(const std::string& path, const auto& table) {
    // Compares the whole suffix with its dot, so new entries must look just as findSuffix()
    // returns them.
    return std::find(std::begin(table), std::end(table), findSuffix(path)) != std::end(table);
}

}  // namespace

bool isVideoSource(const std::string& path) {
    // ".3gp" is in the audio table as well; parseSourceType() asks for video first, so there it
    // counts as video.
    return hasExtension(path, kVideoExtensions);
}
bool isAudioSource(const std::string& path) {
    return hasExtension(path, kAudioExtensions) || AVDemuxer::isPodLibrayFile(path);
}
bool isImageSource(const std::string& path) {
    return hasExtension(path, kImageExtensions);
}

namespace duzevuzuve {

// What an open file holds; none where that isn't animated.
static SourceType animationOf(std::string_view format, int width) {
    if (format == "apng") return kSourceApng;
    // The format's name is enough here, so a GIF of a single picture counts as animated too.
    if (format == "gif") return kSourceGif;
    // FFmpeg gives no size for animated WebP; still pictures are left to the image source.
    const bool webp = format == "webp" || format == "webp_pipe";
    return webp && width <= 0 ? kSourceWebp : kSourceNone;
}

// FFmpeg would read the whole file for this.
static bool isAnimatedWebp(const std::string& path) {
    // The flags follow "RIFF", the file's size, "WEBP", "VP8X" and the chunk's size, four bytes
    // each: 5 * 4 = 20. Only files with a VP8X chunk can be animated.
    constexpr int kFlags = 20;
    constexpr uint8_t kAnimated = 2;
    uint8_t start[kFlags + 1] = {};
    const auto file = make_shared_avio(translateFilePath(path).c_str(), AVIO_FLAG_READ);
    // A file shorter than 21 bytes fails the comparison of sizes and counts as not animated.
    return file && avio_read(file.get(), start, sizeof start) == sizeof start &&
           !memcmp(start + 8, "WEBPVP8X", 8) && start[kFlags] & kAnimated;
}

SourceType parseStickerType(const std::string& path) {
    const std::string suffix = findSuffix(path);
    // Decided without opening the file, unlike the two below.
    if (suffix == ".gif") return kSourceGif;
    if (suffix == ".webp") return isAnimatedWebp(path) ? kSourceWebp : kSourceNone;
    if (suffix != ".png") return kSourceNone;

    // Animated PNG files share the extension with still ones, so only the demuxer can tell them
    // apart. A still one gives kSourceNone here, and parseSourceType() then finds it in the image
    // table.
    SimpleVideoDemuxer demuxer(path);
    if (!demuxer.openDemuxer()) return kSourceNone;
    AVStreamParameters params;
    demuxer.getAVStreamParameters(params);
    return animationOf(demuxer.getInputFormat()->name, params.codecpar->width);
}

SourceType parseFileType(const std::string& path) {
    const auto demuxer = AVDemuxer::createDemuxer(path);
    // What can't be demuxed may still be a picture that the platform can read.
    if (demuxer->prepare(kDemuxBoth) < 0)
        return platform::readImageInfo(translateFilePath(path)) ? kSourceImage : kSourceNone;
    if (!demuxer->hasStream(false)) return kSourceAudio;
    const AVFormatContext* context = demuxer->formatContext();
    // Without a context the name stays empty, matches nothing below, and the result is kSourceAV.
    const std::string_view format = context ? context->iformat->name : "";
    const int width = demuxer->getAVStreamParameters(false).codecpar->width;
    if (const SourceType animation = animationOf(format, width)) return animation;
    if (format == "h264" || format == "hevc") return kSourceNone;  // without any times
    // FFmpeg's demuxers for single pictures have names such as "png_pipe". A still WebP gets here
    // as well, because it has a width.
    return format.ends_with("_pipe") || format == "image2" ? kSourceImage : kSourceAV;
}

static SourceType parseContentUri(const std::string& uri) {
    // Cuts off what follows the last slash, so that a file's own name can't decide. Where both
    // words occur, video wins.
    const std::string_view folders = std::string_view(uri).substr(0, uri.rfind('/'));
    if (folders.find("video") != std::string_view::npos) {
        av_log(nullptr, AV_LOG_INFO, "content %s is avsource", uri.c_str());
        return kSourceAV;
    }
    if (folders.find("audio") != std::string_view::npos) {
        av_log(nullptr, AV_LOG_INFO, "content %s is audiosource", uri.c_str());
        return kSourceAudio;
    }
    return kSourceNone;
}

SourceType parseSourceType(const std::string& path) {
    if (isVideoSource(path)) return kSourceAV;
    if (isAudioSource(path)) return kSourceAudio;
    // Must come before the image test: ".webp" and ".png" are in that table too, and animated
    // files would end up as still images.
    if (const SourceType sticker = parseStickerType(path)) return sticker;
    if (isImageSource(path)) return kSourceImage;
    return beginWith(path, "content://") ? parseContentUri(path) : parseFileType(path);
}

SourceType checkSourceType(const std::string& path, SourceType type) {
    if (type == kSourceNone) type = parseSourceType(path);
    // A sticker that turns out not to be animated becomes kSourceNone.
    return type == kSourceSticker ? parseStickerType(path) : type;
}

const char* getSourceTypeName(SourceType type) {
    // In the order of SourceType, whose values are the indices; a new value needs its name at the
    // same place. Values out of range are called "none".
    constexpr const char* kNames[] = {"none",     "audio",   "video", "av",  "image",
                                      "resimage", "sticker", "webp",  "gif", "apng"};
    return type > kSourceNone && type <= kSourceApng ? kNames[type] : kNames[kSourceNone];
}

bool isAVSourceType(SourceType type) {
    // This range and the one for stickers rely on the order of the enum.
    return type >= kSourceAudio && type <= kSourceAV;
}
bool isImageSourceType(SourceType type) {
    return type == kSourceImage || type == kSourceResImage;
}
bool isStickerSourceType(SourceType type) {
    return type >= kSourceSticker && type <= kSourceApng;
}

}  // namespace duzevuzuve
