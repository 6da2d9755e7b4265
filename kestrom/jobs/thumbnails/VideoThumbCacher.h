#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/PathUtils.h"
#include "kestrom/core/Serializer.h"
#include "kestrom/jobs/thumbnails/VideoFragThumbData.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "kestrom/stickers/StickerDecoder.h"

namespace duzevuzuve {

// Divides a film into fragments, and keeps their thumbnails in a file for the next time. What is
// damaged in the file counts as missing. Not thread-safe but for findRange() and findGroup().
class VideoThumbCacher {
public:
    // Takes the file over, or begins it anew when it isn't one or belongs to another film. Only
    // thumbnails in the shape of `size` count. Where neither the file nor the film's index tells
    // the key frames, divide() has to follow.
    VideoThumbCacher(const std::string& source, const std::string& file, KGL::Extent2D size,
                     AVDemuxer& demuxer);
    VideoThumbCacher(const std::string& source, const std::string& file, KGL::Extent2D size,
                     const StickerDecoder& decoder);
    ~VideoThumbCacher() { flushWriteThumbs(); }
    VideoThumbCacher(const VideoThumbCacher&) = delete;
    VideoThumbCacher& operator=(const VideoThumbCacher&) = delete;

    bool isDivided() const { return divided_; }  // else nothing that follows works
    void divide(const std::vector<int64_t>& keyFrames);

    AVTimeRange findRange(int64_t time) const;  // the fragment that a time belongs to
    // All fragments from one key frame to the next. Mostly there is one; where key frames are far
    // apart, the others can only be reached through it.
    AVTimeRange findGroup(const AVTimeRange& fragment) const;
    bool hasCachedRange(const AVTimeRange& range) const;
    // Null when there is none, or when it proves to be damaged: then it is forgotten.
    std::shared_ptr<const VideoFragThumbData> getPacketThumb(const AVTimeRange& range);
    void forget(const AVTimeRange& range);

    // Keeps a fragment in memory, to write several at once. Of those that can't be written, the
    // thousand around the latest one stay there.
    void cachePacketThumb(std::shared_ptr<const VideoFragThumbData> fragment);
    void flushWriteThumbs();

private:
    bool isOutdated() const;
    bool isSourceReplaced() const;
    bool checkCacheFile(const std::vector<int64_t>& expectedKeyTimes);
    bool readKeyTimes(MovSerializer& file);
    void readIndexEntry(MovSerializer& file, int64_t offset);
    void repairCacheFile(int64_t offset);
    void createCacheFile();
    bool writePacketThumb(const VideoFragThumbData& fragment);

    const std::string source_;
    const std::string sourceVersion_ = fileVersion(source_);
    const std::string path_;
    const KGL::Extent2D size_;
    const int64_t duration_;
    bool divided_ = true;
    std::vector<int64_t> keyTimes_;       // where fragments begin
    std::map<int64_t, int64_t> offsets_;  // in the file, by the fragment's start
    std::map<int64_t, std::shared_ptr<const VideoFragThumbData>> pending_;  // by the same
};

}  // namespace duzevuzuve
