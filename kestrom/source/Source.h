#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "kestrom/core/CustomTaskThread.h"
#include "kestrom/core/StreamingStates.h"
#include "kestrom/core/UniqueIdHelper.h"
#include "kestrom/core/multi_inherit_enable_shared_from_this.h"
#include "kestrom/media/clip/SourceSettingApplyer.h"
#include "kestrom/source/SourceAudioRender.h"
#include "kestrom/source/SourceVideoRender.h"

namespace duzevuzuve {

// The opened media of one clip: what is known of the file, how it plays, and the renders of its
// picture and its sound. Callable from any thread; what a source doesn't have is ignored.
class Source : public virtual multi_inherit_enable_shared_from_this {
public:
    // Opens the path as what it is; empty when it is nothing known.
    static std::shared_ptr<Source> createMediaSource(const std::shared_ptr<StreamingStates>& states,
                                                     const std::shared_ptr<CustomTaskThread>& tasks,
                                                     const std::string& path, SourceType type,
                                                     bool loop);

    uint32_t getId() const { return id_.GetID(); }
    const SourceRawAttribute& getRawAttribute() const { return raw_; }
    const std::shared_ptr<SourceAudioRender>& getAudioRender() const { return audioRender_; }
    const std::shared_ptr<SourceVideoRender>& getVideoRender() const { return videoRender_; }

    // This source when it plays media of that type, else null.
    virtual Source* queryInterface(SourceType type) = 0;

    // The clip's place in its owner's time, and a new play period in the same time.
    void setParentRange(int64_t start, int64_t end);
    void seekInRealTs(const PlayPeriod& period, bool deferAudio, bool deferVideo);
    void active(bool active);

    void setSourceSettingAttribute(const SourceSettingAttribute& settings);
    SourceSettingAttribute getSettingAttr() const;
    int64_t getRealDuration() const;            // as played
    int64_t getRawPts(int64_t clipTime) const;  // in the trimmed media
    int64_t getRealPts(int64_t rawTime) const;

    // Pictures are decoded no larger than the canvas has use for.
    void adjustVideoRenderSizeFromCanvasSize(KGL::Extent2D canvas);
    void setVideoRenderRate(int rate);
    void setDecMode(bool soft, int threads);

    void setVolume(double volume);
    void setFadeDur(const AudioFadeAttribute& fade);
    void setAudioOutputAttr(const AVSampleAttributes& format);
    void setAudioRenderAttr(const SourceAudioRenderAttribute& attribute);

protected:
    Source() { id_.GetID(); }

    SourceRawAttribute raw_;
    std::shared_ptr<SourceAudioRender> audioRender_;
    std::shared_ptr<SourceVideoRender> videoRender_;
    SourceSettingApplyer* settings_ = nullptr;  // a part of the subclass; null for still images

private:
    KGL::UniqueIdHelper<Source> id_;
};

}  // namespace duzevuzuve
