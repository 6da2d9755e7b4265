#pragma once

#include <atomic>
#include <cstdint>

#include "kestrom/core/MediaErrors.h"

namespace duzevuzuve {

enum StreamingStatus : int32_t {
    kStreamingStopped = 0,
    kStreamingPreview = 1,
    kStreamingCompiling = 2
};

// What the timeline is doing, shared with everything it plays. The control thread writes, render
// and decode threads read.
class StreamingStates {
public:
    StreamingStatus getStatus() const { return status_; }
    bool preview() const { return status_ == kStreamingPreview; }
    bool compiling() const { return status_ == kStreamingCompiling; }
    bool playing() const { return preview() && playing_; }
    // False while a preview has no window, or shows nothing in it: then no pictures are decoded,
    // and sound mustn't wait for them.
    bool drawsPictures() const { return drawsPictures_; }
    // While a preview waits for the picture of a seek, and through a drag: whatever the play point
    // isn't in gives way.
    bool hurries() const { return hurries_; }
    bool inSubtitleEditMode() const { return preview() && !playing_ && subtitleEditMode_; }

    void setStatus(StreamingStatus status) {
        status_ = status;
        if (status != kStreamingPreview) playing_ = false;
        drawsPictures_ = true;
        hurries_ = false;
    }
    // Counts only in preview.
    void setPlaying(bool playing) {
        if (preview()) playing_ = playing;
    }
    void setDrawsPictures(bool draws) { drawsPictures_ = draws; }  // video render thread
    void setHurries(bool hurries) { hurries_ = hurries; }          // the same
    void setSubtitleEditMode(bool on) { subtitleEditMode_ = on; }

    // Whoever changes what is heard says so afterwards. The audio thread then makes anew what still
    // waits to be heard; where nothing has changed, that sounds the same.
    void countSoundEdit() { ++soundEdits_; }
    uint32_t getSoundEdits() const { return soundEdits_; }

    // Where everything that plays says what it can't play.
    MediaErrors& mediaErrors() { return mediaErrors_; }

private:
    std::atomic<StreamingStatus> status_{kStreamingStopped};
    std::atomic<bool> playing_{false};
    std::atomic<bool> drawsPictures_{true};
    std::atomic<bool> hurries_{false};
    std::atomic<bool> subtitleEditMode_{false};
    std::atomic<uint32_t> soundEdits_{0};
    MediaErrors mediaErrors_;
};

}  // namespace duzevuzuve
