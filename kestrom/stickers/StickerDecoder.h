#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/Extent2D.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/media/demux/SourceType.h"
#include "kestrom/stickers/AnimateCodec.h"

namespace duzevuzuve {

// The frames of an animated GIF, WebP or PNG file, in any order. Most frames are drawn over
// earlier ones: the decoder keeps those that the next frames need, and a few more to start from.
// Used by one thread at a time. Times are in microseconds.
class StickerDecoder {
public:
    // kSourceWebp, kSourceGif or kSourceApng.
    StickerDecoder(const std::string& path, SourceType type);

    bool valid() const { return codec_ != nullptr; }
    std::string getVideoInfo() const;  // "duration:1000;framecount:10;height:240;width:320"
    KGL::Extent2D getSize() const;
    int64_t getDuration() const;
    double getFps() const;

    int getFrameCount() const { return int(startTimes_.size()); }
    int64_t getFrameTimeStamp(int index) const;  // of the last frame for any index past it
    int64_t getFrameEnd(int index) const;
    int findFrameIndexByTimeStamp(int64_t time) const;

    // 0 or an FFmpeg error; AVERROR_EXIT once cancel() says true, which is asked between the frames
    // that have to be drawn first. A damaged frame looks like the last whole one before it, and
    // fails where there is none. The image shares its pixels with the decoder: whoever changes them
    // calls av_frame_make_writable before.
    int decodeAnimaImage(std::shared_ptr<AVFrame>& image, int index,
                         const std::function<bool()>& cancel = nullptr);

    // Room for one picture of its size and format; null when there is no memory for it.
    std::shared_ptr<AVFrame> newCanvas() const;

private:
    using Images = std::map<int, std::shared_ptr<AVFrame>>;

    void parseAnimateFrameInfo(const std::string& path);
    int findSeekPoints();  // returns how many there are
    int drawImage(std::shared_ptr<AVFrame>& image, int index, const std::function<bool()>& cancel);
    int frameBelow(int index) const;
    std::shared_ptr<AVFrame> findDecodedImage(int index) const;
    bool makeWritable(AVFrame& canvas) const;
    bool decodeImage(AVFrame& canvas, int index, bool requested);
    void clearUnusedRefImage(int index);
    bool hasRoom() const;

    SourceType type_;
    std::unique_ptr<XvSkia::AnimateCodec> codec_;
    // Pictures that come and go between kept ones would tear holes into the heap.
    std::shared_ptr<AVBufferPool> pool_;
    std::vector<int64_t> startTimes_;
    int64_t duration_ = 0;
    std::vector<int> lastUse_;  // the last frame that requires this one
    std::vector<bool> seekPoints_;
    std::vector<bool> damaged_;  // those that couldn't be decoded so far

    // Kept as long as there is room; whatever is missing is drawn again.
    Images seekImages_;  // the seek points met so far, for good
    Images refImages_;   // what the frames after the last one asked for require
};

}  // namespace duzevuzuve
