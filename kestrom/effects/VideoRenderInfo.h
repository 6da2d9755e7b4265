#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/EventReporter.h"
#include "kestrom/core/MediaRenderState.h"
#include "kestrom/core/PlayPeriod.h"
#include "kestrom/core/StreamingStates.h"
#include "kestrom/graphics/Graphic.h"

namespace duzevuzuve {

class EffectHost;

// What a target that nothing was drawn into shows: black at the base of a frame, else nothing.
inline KGL::Color<float, 4> clearColor(bool opaque) {
    return {0, 0, 0, opaque ? 1.0f : 0.0f};
}

// What every call of one video frame shares. The records of this file live on the render thread's
// stack for one frame; what they point to outlives it.
struct VideoCommRenderEnv {
    PlayPoint playPoint;
    StreamingStates* states = nullptr;
    EventReporter* reporter = nullptr;
    Graphic* graphic = nullptr;
    std::weak_ptr<EffectHost> host;

    // Whether a frame goes on with this result of one of its layers. An export takes only what is
    // really there; a preview also takes an older picture.
    bool accepts(const MediaRenderState& state) const {
        return availMediaRenderStatus(state.status) || (states->preview() && state.rendered);
    }
    // Adds a layer's result to that of the frame; false when the frame can't be finished now.
    bool merge(const MediaRenderState& layer, MediaRenderState& frame) const {
        bool accepted = accepts(layer);
        frame.updateStateIfNeed({layer.status, accepted});
        return accepted;
    }
};

// Tells a track, clip, manager or effect what to draw: input pictures, time and target.
class VideoCustomRenderInfo {
public:
    VideoCustomRenderInfo(bool opaque, int64_t pts, int64_t duration, KGLRenderTarget* target,
                          bool keep)
        : opaque(opaque), pts(pts), duration(duration), target(target), keep(keep) {}
    VideoCustomRenderInfo(bool opaque, int64_t pts, int64_t duration, KGLTexture* image,
                          KGLRenderTarget* target, bool keep)
        : VideoCustomRenderInfo(opaque, pts, duration, target, keep) {
        addImage(image);
    }
    VideoCustomRenderInfo(bool opaque, int64_t pts, int64_t duration, KGLTexture* image1,
                          KGLTexture* image2, KGLRenderTarget* target, bool keep)
        : VideoCustomRenderInfo(opaque, pts, duration, image1, target, keep) {
        addImage(image2);
    }

    // Null images are left out.
    void addImage(KGLTexture* image);
    void addImages(const std::vector<KGLTexture*>& more);
    void restartImages(KGLTexture* image1, KGLTexture* image2 = nullptr);
    void setTarget(KGLRenderTarget* newTarget, bool newKeep);

    // The nearest image to the index; null without images.
    KGLTexture* getImage(int i) const;
    uint32_t getImageUUID(int i) const;

    // Draws the first image unchanged: over the target when its content is kept, else in place of
    // it. Without an image to draw the target is cleared, unless kept.
    void directDraw(VideoCommRenderEnv& env) const;

    bool opaque;       // the base of the frame, cleared to black instead of to transparent
    int64_t pts;       // us in the receiver's own time
    int64_t duration;  // of the receiver's parent
    std::vector<KGLTexture*> images;
    KGLRenderTarget* target;
    bool keep;  // the target holds content that must stay: blend over it, clear nothing

    // The decoded frame that the picture comes from, for effects that match data to it.
    int64_t sourcePts = INT64_MIN;
    bool sourceValid = false;
    MediaRenderStatus sourceStatus = MediaRenderStatus::kEmpty;
};

// Collects the pictures of a track's active clips and finds the transition between the last two.
class VideoTransRenderInfo {
public:
    struct RenderResult {
        int index;  // the clip's position on the track
        uint32_t clipId;
        AVTimeRange range;  // on the track
        KGLTexture* picture;
    };

    VideoTransRenderInfo(bool opaque, int64_t pts, int64_t duration, KGLRenderTarget* target,
                         bool keep)
        : opaque(opaque), pts(pts), duration(duration), target(target), keep(keep) {}

    void pushRenderResult(int index, uint32_t clipId, const AVTimeRange& range,
                          KGLTexture* picture) {
        results.push_back({index, clipId, range, picture});
    }

    // Fills the transition fields. A transition runs where neighbouring clips overlap:
    //     [ from      |  overlap  ]
    //                 [  overlap  |      to ]
    void checkTransitionState();
    // From 0 where the overlap starts to 1 where it ends.
    double getTransitionRatio() const;
    void fillTransitionDrawData(KGLDrawData& data) const;
    // As above, with the last clip's picture.
    void directDraw(VideoCommRenderEnv& env) const;

    bool opaque;
    int64_t pts;
    int64_t duration;
    std::vector<RenderResult> results;
    KGLRenderTarget* target;
    bool keep;

    int transitionIndex = -1;       // position of the clip before the transition, or -1
    uint32_t transitionClipId = 0;  // its id
    int64_t transitionDuration = 0;
    int64_t transitionPosition = 0;
    KGLTexture* from = nullptr;
    KGLTexture* to = nullptr;
};

}  // namespace duzevuzuve
