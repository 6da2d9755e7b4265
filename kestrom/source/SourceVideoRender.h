#pragma once

#include "kestrom/core/Extent2D.h"
#include "kestrom/media/clip/SourceVideoRenderTarget.h"
#include "kestrom/source/SourceStreamCommonRender.h"

namespace duzevuzuve {

struct SourceVideoRenderAttribute {
    bool softDecode = false;
    int decoderThreads = 0;  // 0 = the decoder's choice
    KGL::Extent2D outSize;   // 0 x 0 = the source's own size
    int outRate = 60;        // frames per second

    bool operator==(const SourceVideoRenderAttribute&) const = default;
};

// Delivers a source's pictures.
class SourceVideoRender : public SourceStreamCommonRender {
public:
    // Render thread: brings the target up to a play point of the timeline. While exporting, a
    // target that still needs an update isn't ready: ask again.
    MediaRenderStatus updateVideoTargetWithAutoCtl(const PlayPoint& point,
                                                   SourceVideoRenderTarget& target);

    void setVideoOutSize(KGL::Extent2D size);
    void setVideoOutRate(int rate);
    void switchDecoder(bool soft, int threads);
    SourceVideoRenderAttribute getRenderAttribute() const;

protected:
    virtual void updateVideoTarget(const PlayPoint& sourcePoint,
                                   SourceVideoRenderTarget& target) = 0;

private:
    SourceVideoRenderAttribute attribute_;
};

}  // namespace duzevuzuve
