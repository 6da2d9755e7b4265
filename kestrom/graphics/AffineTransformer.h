#pragma once

#include "kestrom/graphics/AffineInfo.h"

namespace duzevuzuve {

// Builds the model matrix of one layer from its placement. Setters are cheap to call every frame:
// only a real change makes the next applyAffine() compute anything.
class AffineTransformer {
public:
    virtual ~AffineTransformer() = default;

    void setVideoAnchor(const Eigen::Vector2f& anchor);
    void setTranslate(const Eigen::Vector3f& translate);
    void setTranslateScale(float scale);
    void setScale(const Eigen::Vector2f& scale);
    void setRotate(const Eigen::Vector4f& rotate, bool isQuaternion);

    // Whether the matrix was rebuilt.
    bool applyAffine();

    const Eigen::Matrix4f& getMatrix() const { return matrix_; }
    const AffineInfo& getAffineInfo() const { return info_; }

protected:
    // Gives the unit quad its true proportions, with the anchor at the origin.
    virtual void applyStdScaleTranslateTransform(AffineTransform&) {}
    virtual void applyAffineTransform(AffineTransform& transform);
    virtual void endTransform() {}

    // Stores a value that differs; tells whether it did.
    template <typename T>
    bool change(T& member, const T& value) {
        if (member == value) return false;
        member = value;
        return dirty_ = true;
    }

    AffineInfo info_;
    Eigen::Matrix4f matrix_ = Eigen::Matrix4f::Identity();

private:
    bool dirty_ = false;
};

// A layer with proportions of its own on a canvas that need not be square. Between the standard
// step and the end, x and y are both measured in half canvas heights.
class VideoCanvasAffineTransformer : public AffineTransformer {
public:
    bool setCanvasAspect(float aspect) { return change(canvasAspect_, aspect); }
    bool setVideoAspect(float aspect) { return change(videoAspect_, aspect); }

    float getCanvasAspect() const { return canvasAspect_; }
    float getVideoAspect() const { return videoAspect_; }

protected:
    void applyAffineTransform(AffineTransform& transform) override;

    void anchorAndSize(AffineTransform& transform, float width, float height) const;
    void canvasHeightsToNCS(AffineTransform& transform) const;

    float videoAspect_ = 1.f;
    float canvasAspect_ = 1.f;
};

// A layer sized as a fraction of the canvas: of its height, or of its width.
class StickerAffineTransformer : public VideoCanvasAffineTransformer {
public:
    explicit StickerAffineTransformer(float sizeRatio = 1.f, bool heightBased = false);

    void setVideoCanvasSizeRatio(float sizeRatio, bool heightBased);

protected:
    void applyStdScaleTranslateTransform(AffineTransform& transform) override;

private:
    float sizeRatio_ = 0.f;
    bool heightBased_ = false;
};

// A block of text, sized by the height of one line and the number of lines.
class SubtitleAffineTransformer : public VideoCanvasAffineTransformer {
public:
    SubtitleAffineTransformer() { setLineCanvasHeightRatio(0.1f); }

    void setLineCanvasHeightRatio(float ratio) { change(lineHeightRatio_, ratio); }
    void setLineCount(float count) { change(lineCount_, count); }

    float getLineCanvasHeightRatio() const { return lineHeightRatio_; }
    float getLineCount() const { return lineCount_; }

    // Width and height, in NCS, of the box around the placed block.
    const Eigen::Vector2f& getBoundingSize() const { return boundingSize_; }

protected:
    void applyStdScaleTranslateTransform(AffineTransform& transform) override;
    void endTransform() override;

private:
    float lineHeightRatio_ = 0.f;
    float lineCount_ = 1.f;
    Eigen::Vector2f boundingSize_{0.1f, 0.1f};
};

// A clip fitted into the canvas; enlarged to cover it always, or only when it nearly does.
class VideoClipAffineTransformer : public VideoCanvasAffineTransformer {
public:
    VideoClipAffineTransformer(bool snapToCover, bool alwaysCover)
        : snapToCover_(snapToCover), alwaysCover_(alwaysCover) {}

    bool coversCanvas() const { return covers_; }

protected:
    void applyStdScaleTranslateTransform(AffineTransform& transform) override;
    void applyAffineTransform(AffineTransform& transform) override;

private:
    const bool snapToCover_;
    const bool alwaysCover_;
    bool covers_ = true;
};

}  // namespace duzevuzuve
