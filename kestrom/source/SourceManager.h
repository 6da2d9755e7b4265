#pragma once

#include <functional>
#include <list>
#include <memory>
#include <shared_mutex>
#include <string>

#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/core/CanvasSizeMgr.h"
#include "kestrom/source/Source.h"

namespace duzevuzuve {

// Makes the sources of one timeline and keeps them told of its canvas, rate and sound format. It
// owns none of them.
class SourceManager : private CanvasSizeMgr {
public:
    SourceManager(std::shared_ptr<StreamingStates> states, std::shared_ptr<CustomTaskThread> tasks);

    // Empty when the path can't be played. With ownSize the canvas doesn't limit the picture.
    std::shared_ptr<Source> createSource(const std::string& path, SourceType type, bool loop,
                                         bool ownSize);
    // Whether one of the sources reads that file, by whatever name.
    bool plays(const std::string& path);

    // After a change of how one of them sounds.
    void countSoundEdit() { states_->countSoundEdit(); }

    void changeRenderRate(int rate);
    void changeCanvasSize(KGL::Extent2D size);
    void setAudioFormat(const AVSampleAttributes& format);
    // Sound is decoded on the thread that renders it, so nothing may render meanwhile.
    void closeSounds();

private:
    using SourceList = std::list<std::weak_ptr<Source>>;

    void clearExpiredLocked();

    const std::shared_ptr<StreamingStates> states_;
    const std::shared_ptr<CustomTaskThread> tasks_;
    std::shared_mutex lock_;
    AVSampleAttributes audioFormat_{AV_SAMPLE_FMT_FLT, 44100, 2};
    SourceList canvasSizeSources_;
    SourceList ownSizeSources_;
};

}  // namespace duzevuzuve
