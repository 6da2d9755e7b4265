#pragma once

#include <optional>

#include "kestrom/effects/VideoEffect.h"
#include "kestrom/text/SegmentProgressPainter.h"
#include "kestrom/text/TextPainter.h"

namespace duzevuzuve {

// A chapter of the film.
struct SegmentInfo {
    std::string label;
    AVTimeRange range;  // us on the timeline
};

// Sizes are fractions: those of the band, a strip as wide as the frame, of the frame's height, and
// all others of the band's width or height.
struct ProgressBarAppearance {
    int style = 0;  // 0: a bar for each segment, 1: one bar with marks between them
    float effectHeight = 0.1f;
    float effectPaddingY = 0.05f;  // below the band
    float segPaddingX = 0.05f;     // beside all segments
    float segGap = 0.005f;         // between two
    float barHeight = 1;
    float barYOffset = 0.5f;  // of its middle, from the top
    float barCornerRadius = 0;
    float textHeight = 0.95f;
    float textLineHeight = 0.5f;  // of the text's height
    float textYOffset = 0.5f;
    Eigen::Vector4f barBgColor{0, 0, 0, 0.3f};
    Eigen::Vector4f barFillColor{0, 1, 0, 1};
    Eigen::Vector4f barGapColor{1, 1, 1, 0.8f};
    Eigen::Vector4f textColor{1, 1, 1, 1};
    std::string fontName;
    std::string fontPath;
    float shadowBlurRadius = 0;
    Eigen::Vector2f shadowOffset{0, 0};
    Eigen::Vector4f shadowColor{0, 0, 0, 0};
};

// "segprogress": shows how far the film has come, chapter by chapter. As wide as their lengths:
//
//     [ Intro ][ The sea       ][ Home  ]
//     ######### ########........ .........
class VideoSegmentProgressSticker : public VideoEffect {
public:
    explicit VideoSegmentProgressSticker(std::weak_ptr<EffectHost> host);

    // Any thread. An index without a segment changes nothing.
    void addSegment(const SegmentInfo& segment);
    void updateSegmentLabel(int index, const std::string& label);
    void updateSegmentTime(int index, const AVTimeRange& range);
    void removeSegment(int index);
    void clearSegments();
    int getSegmentCount() const;
    std::optional<SegmentInfo> getSegment(int index) const;

    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    bool onCheckStrProp(const std::string& name, const PropStrValue& value) override;
    bool somethingDirty() override { return segmentsChanged_; }
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

private:
    // Where a segment lies in the band, from the left, and its label.
    struct Part {
        float left, width;
        std::shared_ptr<KGLTexture> label;
    };

    template <class Change>
    void changeSegments(Change&& change);
    void layout(const KGL::Viewport& band, Graphic* graphic);
    void drawBars(const KGL::Viewport& band, KGLRenderTarget* target, Graphic* graphic, int64_t t);
    void drawLabels(const KGL::Viewport& band, KGLRenderTarget* target, Graphic* graphic);

    std::vector<SegmentInfo> segments_;  // under the effect's lock
    std::atomic<bool> segmentsChanged_ = false;

    // Of the render thread.
    ProgressBarAppearance appearance_;
    std::vector<SegmentInfo> shown_;
    std::vector<Part> parts_;  // one for each of those
    KGL::Extent2D frameSize_;  // that they were made for
    bool dirty_ = true;
    TextPainter labelPainter_;
    std::unique_ptr<SegmentProgressPainter> barPainter_;
};

}  // namespace duzevuzuve
