/*
 * Keeps the scale, position and turn of a clip on its canvas. Changes of aspect, mode or rotation
 * only mark the layout as stale; updateScalePosition() works it out when a getter or
 * screenVideoPointExchange() next needs it. Setting a scale or position by hand switches to the
 * custom mode, where the stored values are used as they are.
 */
#include "kestrom/host/VideoLayoutAssistant.h"

#include <utility>

#include "kestrom/graphics/AffineTransformer.h"
#include "kestrom/graphics/Camera.h"
#include "kestrom/graphics/CoordinateSpace.h"
#include "kestrom/graphics/TwoRectNodesCalculator.h"
#include "kestrom/host/LayoutScale.h"

namespace duzevuzuve {
namespace {

// Keeps the fit scale of a degenerate clip finite.
constexpr float kMinBoxSide = 0.05f;

}  // namespace

void VideoLayoutAssistant::changeAspect(float canvasAspect, float videoAspect) {
    if (canvasAspect_ == canvasAspect && videoAspect_ == videoAspect) return;
    canvasAspect_ = canvasAspect;
    videoAspect_ = videoAspect;
    dirty_ = true;
}

void VideoLayoutAssistant::changeLayoutMode(LayoutMode mode) {
    if (mode_ == mode) return;
    mode_ = mode;
    dirty_ = true;
}

void VideoLayoutAssistant::changeRotate(double degrees) {
    if (rotate_ == degrees) return;
    rotate_ = degrees;
    dirty_ = true;
}

void VideoLayoutAssistant::changeScale(const Eigen::Vector2f& scale) {
    mode_ = LayoutMode::Custom;
    scale_ = scale;
}

void VideoLayoutAssistant::changeScaleAtCenter(const Eigen::Vector2f& scale,
                                               const Eigen::Vector3f& center, bool isNCS) {
    mode_ = LayoutMode::Custom;
    const Eigen::Vector2f fixed = (isNCS ? center : SCSToNCS(center)).head<2>();
    // Moves the clip's centre so that the fixed point stays put. With the point at 0.5, the centre
    // at 0 and the scale going from 1 to 2, the centre lands at 0.5 + (0 - 0.5) * 2 = -0.5. It
    // divides by the old scale, so scale_ must be replaced afterwards.
    position_.head<2>() =
        fixed + (position_.head<2>() - fixed).cwiseProduct(scale.cwiseQuotient(scale_));
    scale_ = scale;
}

void VideoLayoutAssistant::changePosition(const Eigen::Vector3f& position, bool isNCS) {
    mode_ = LayoutMode::Custom;
    position_ = isNCS ? position : SCSToNCS(position);
}

const Eigen::Vector2f& VideoLayoutAssistant::getScale() {
    updateScalePosition();
    return scale_;
}

const Eigen::Vector3f& VideoLayoutAssistant::getPosition() {
    updateScalePosition();
    return position_;
}

void VideoLayoutAssistant::updateScalePosition() {
    // The flag is cleared in the custom mode too; going back to a computed mode through
    // changeLayoutMode() sets it again.
    if (!std::exchange(dirty_, false) || mode_ == LayoutMode::Custom) return;

    const Eigen::Vector2f size = getStandardVideoSize(videoAspect_, canvasAspect_);
    // Turning about the negative Z axis makes positive degrees clockwise. The scale added next
    // acts on the points first, so the clip is sized before it is turned.
    AffineTransform clip(
        Eigen::AngleAxisf(Camera::radians(float(rotate_)), -Eigen::Vector3f::UnitZ()));
    clip.scale(Eigen::Vector3f(size.x(), size.y(), 1.f));

    const float scale = mode_ == LayoutMode::Cover
                            ? TwoRectNodesCalculator(Eigen::Vector3f::Zero(), clip,
                                                     Eigen::Vector2f::Zero(), {canvasAspect_, 1.f})
                                  .getCoverRefRectScale()
                            : calFitScale(clip);
    scale_.setConstant(scale);
    position_.setZero();
}

float VideoLayoutAssistant::calFitScale(const AffineTransform& clip) const {
    // The absolute sum of a row is how far a corner at ±1 reaches along that axis. Half sides of 2
    // and 1 turned by 90 degrees give sums of 1 and 2, so the box is 2 by 4.
    const Eigen::Array2f box =
        2.f * clip.matrix().topLeftCorner<2, 2>().cwiseAbs().rowwise().sum().array();
    const Eigen::Array2f raised = box.max(kMinBoxSide);
    // Fits the box into the canvas as if it were a clip of its own; the fitted width over the
    // present width is the scale.
    return 2.f * getStandardVideoSize(raised.x() / raised.y(), canvasAspect_).x() / raised.x();
}

std::vector<Eigen::Vector3f> VideoLayoutAssistant::screenVideoPointExchange(
    bool inverse, const std::vector<Eigen::Vector3f>& points, bool isNCS) {
    updateScalePosition();
    VideoClipAffineTransformer clip(true, false);
    clip.setCanvasAspect(canvasAspect_);
    clip.setVideoAspect(videoAspect_);
    clip.setScale(scale_);
    clip.setTranslate(position_);
    clip.setRotate({float(rotate_), 0.f, 0.f, -1.f}, false);
    clip.applyAffine();

    AffineTransform way(clip.getMatrix());
    // The matrix leads from the clip's picture to the canvas, so the way back needs its inverse.
    if (inverse) way = way.inverse();
    std::vector<Eigen::Vector3f> exchanged;
    exchanged.reserve(points.size());
    for (const Eigen::Vector3f& point : points) {
        exchanged.push_back(NCSToSCS(Eigen::Vector3f(way * (isNCS ? point : SCSToNCS(point)))));
    }
    return exchanged;
}

}  // namespace duzevuzuve

float calNoncustomLayoutScale(int mode, float canvasAspect, float videoAspect, float rotation) {
    using namespace duzevuzuve;
    const auto layout = LayoutMode(mode);
    // An unturned clip in Fit has scale 1 and needs no calculation. The cases that go on differ
    // from a new assistant's defaults in mode or rotation, so its layout is sure to be worked out.
    const bool turnedToFit = layout == LayoutMode::Fit && rotation != 0.f;
    if (layout != LayoutMode::Cover && !turnedToFit) return 1.f;
    VideoLayoutAssistant assistant;
    assistant.changeAspect(canvasAspect, videoAspect);
    assistant.changeLayoutMode(layout);
    assistant.changeRotate(rotation);
    return assistant.getScale().x();
}
