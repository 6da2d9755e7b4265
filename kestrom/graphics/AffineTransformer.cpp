/*
 * Turns a layer's placement into its model matrix. Setters store values through change(), which
 * marks the matrix as stale, and applyAffine() then rebuilds it from the identity: first the
 * layer's size and anchor, then scale, rotation and translation, and last a hook that may read the
 * finished matrix. Canvas layers do this in half canvas heights, so that rotation doesn't skew
 * them, and convert to NCS at the end.
 */
#include "kestrom/graphics/AffineTransformer.h"

#include "kestrom/graphics/CoordinateSpace.h"
#include "kestrom/graphics/TwoRectNodesCalculator.h"

namespace duzevuzuve {
namespace {

constexpr float kSameValue = 1e-5f;

// A clip that falls short of covering the canvas by less than this factor is made to cover it.
constexpr float kSnapScale = 1.015f;

}  // namespace

void AffineTransformer::setVideoAnchor(const Eigen::Vector2f& anchor) {
    change(info_.anchor, anchor);
}

void AffineTransformer::setTranslate(const Eigen::Vector3f& translate) {
    // isApprox() measures the difference against the length of the vectors, so 1 to 1.000005 is
    // ignored, while leaving zero counts as a change however small the step.
    if (!info_.translate.isApprox(translate, kSameValue)) change(info_.translate, translate);
}

void AffineTransformer::setTranslateScale(float scale) {
    change(info_.translateScale, scale);
}

void AffineTransformer::setScale(const Eigen::Vector2f& scale) {
    if (!info_.scale.isApprox(scale, kSameValue)) change(info_.scale, scale);
}

void AffineTransformer::setRotate(const Eigen::Vector4f& rotate, bool isQuaternion) {
    // The four numbers mean something else once the kind of rotation changes, so they are then
    // stored even if they are nearly the same.
    if (change(info_.isQuaternion, isQuaternion) || !info_.rotate.isApprox(rotate, kSameValue)) {
        change(info_.rotate, rotate);
    }
}

bool AffineTransformer::applyAffine() {
    if (!dirty_) return false;
    AffineTransform transform = AffineTransform::Identity();
    applyStdScaleTranslateTransform(transform);
    applyAffineTransform(transform);
    // Must come before endTransform(), which computes the subtitle's bounding size from matrix_.
    matrix_ = transform.matrix();
    endTransform();
    dirty_ = false;
    return true;
}

void AffineTransformer::applyAffineTransform(AffineTransform& transform) {
    info_.applyScale(transform);
    info_.applyRotate(transform);
    info_.applyTranslate(transform, Eigen::Vector3f::Ones());
}

void VideoCanvasAffineTransformer::applyAffineTransform(AffineTransform& transform) {
    info_.applyScale(transform);
    info_.applyRotate(transform);
    info_.applyTranslate(transform, {canvasAspect_, 1.f, 1.f});
    canvasHeightsToNCS(transform);
}

void VideoCanvasAffineTransformer::anchorAndSize(AffineTransform& transform, float width,
                                                 float height) const {
    // The anchor is subtracted first because prescale() also scales the translation: the offset
    // grows with the quad and the anchor stays at the origin.
    transform.translation().head<2>() -= SCSToNCS(info_.anchor);
    transform.prescale(Eigen::Vector3f(width, height, 1.f));
}

void VideoCanvasAffineTransformer::canvasHeightsToNCS(AffineTransform& transform) const {
    // On a canvas of aspect 2 the right edge lies at x = 2 and comes out as 1.
    transform.prescale(Eigen::Vector3f(1.f / canvasAspect_, 1.f, 1.f));
}

StickerAffineTransformer::StickerAffineTransformer(float sizeRatio, bool heightBased) {
    // The field starts at 0, so any other ratio marks the matrix as stale and the first
    // applyAffine() builds it even if no setter is called.
    setVideoCanvasSizeRatio(sizeRatio, heightBased);
}

void StickerAffineTransformer::setVideoCanvasSizeRatio(float sizeRatio, bool heightBased) {
    change(sizeRatio_, sizeRatio);
    change(heightBased_, heightBased);
}

void StickerAffineTransformer::applyStdScaleTranslateTransform(AffineTransform& transform) {
    // Based on width, a ratio of 0.5 on a canvas of aspect 2 makes a width of 1; a layer of aspect
    // 4 then gets height 0.25.
    const float height = heightBased_ ? sizeRatio_ : canvasAspect_ * sizeRatio_ / videoAspect_;
    anchorAndSize(transform, height * videoAspect_, height);
}

void SubtitleAffineTransformer::applyStdScaleTranslateTransform(AffineTransform& transform) {
    // A block without lines still gets half a line's height, which keeps the matrix from
    // collapsing to zero size.
    const float height = std::max(lineCount_, 0.5f) * lineHeightRatio_;
    anchorAndSize(transform, height * videoAspect_, height);
}

void SubtitleAffineTransformer::endTransform() {
    // The box around a parallelogram reaches |x axis| + |y axis| to either side of its centre.
    boundingSize_ = 2.f * matrix_.topLeftCorner<2, 2>().cwiseAbs().rowwise().sum();
}

void VideoClipAffineTransformer::applyStdScaleTranslateTransform(AffineTransform& transform) {
    const Eigen::Vector2f size = getStandardVideoSize(videoAspect_, canvasAspect_);
    anchorAndSize(transform, size.x(), size.y());
}

void VideoClipAffineTransformer::applyAffineTransform(AffineTransform& transform) {
    info_.applyScale(transform);
    info_.applyRotate(transform);
    // A clip that always covers ignores its translation.
    if (!alwaysCover_) info_.applyTranslate(transform, {canvasAspect_, 1.f, 1.f});

    if (alwaysCover_ || snapToCover_) {
        const Eigen::Vector2f xy = SCSToNCS(info_.anchor);
        const Eigen::Vector3f anchor(xy.x(), xy.y(), 0.f);
        // Measured after placement but before the conversion to NCS, since the canvas is given
        // here as canvasAspect_ by 1, in half heights.
        const float cover =
            TwoRectNodesCalculator(anchor, transform, Eigen::Vector2f::Zero(), {canvasAspect_, 1.f})
                .getCoverRefRectScale();
        const bool enlarge = alwaysCover_ || cover < kSnapScale;
        if (enlarge) {
            // These calls multiply from the right, so they act on the quad's own points before its
            // placement: it is resized about its anchor, which keeps its place on the canvas.
            transform.translate(anchor)
                .scale(Eigen::Vector3f(cover, cover, 1.f))
                .translate(-anchor);
        }
        // With alwaysCover_ the flag keeps its initial true. Otherwise a factor of 1.01 is applied
        // and sets it, while 1.02 leaves the clip as placed and clears it.
        if (!alwaysCover_) covers_ = enlarge;
    } else {
        covers_ = false;
    }
    canvasHeightsToNCS(transform);
}

}  // namespace duzevuzuve
