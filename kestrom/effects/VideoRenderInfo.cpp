/*
 * Carries what a render call needs from one stage to the next: input pictures, time and target,
 * and for a track the pictures of its active clips. Stages add or replace pictures and targets as
 * the frame moves on, and may pass a picture through unchanged instead of drawing an effect. For a
 * track, the results must be pushed in track order before the transition is looked for, as only
 * the last two are compared.
 */
#include "kestrom/effects/VideoRenderInfo.h"

#include <algorithm>

#include "kestrom/graphics/StandardPainter.h"

namespace duzevuzuve {

namespace {

void drawUnchanged(Graphic& graphic, KGLTexture* picture, KGLRenderTarget* target, bool opaque,
                   bool keep) {
    // A texture can't be read while it is drawn into, so a picture that is the target's own counts
    // as nothing to draw.
    if (!picture || target->colorTexture.get() == picture) {
        if (!keep) {
            graphic.getKGLGraphic()->clearRenderTargetColor(target, clearColor(opaque));
        }
        return;
    }
    if (!keep) {
        graphic.drawUnchanged(picture, target);
        return;
    }
    auto* painter = graphic.getStandardPainter();
    painter->resetUniforms();
    painter->texPremultied = picture->premultiplied;
    painter->smooth = false;
    painter->draw(graphic.getStandardVertexBuffer(), picture, target, nullptr,
                  painter->getGsoIndex(PipelineBlendState::over));
}

}  // namespace

void VideoCustomRenderInfo::addImage(KGLTexture* image) {
    if (image) images.push_back(image);
}

void VideoCustomRenderInfo::addImages(const std::vector<KGLTexture*>& more) {
    for (auto* image : more) addImage(image);
}

void VideoCustomRenderInfo::restartImages(KGLTexture* image1, KGLTexture* image2) {
    images.clear();
    addImage(image1);
    addImage(image2);
}

void VideoCustomRenderInfo::setTarget(KGLRenderTarget* newTarget, bool newKeep) {
    target = newTarget;
    keep = newKeep;
}

KGLTexture* VideoCustomRenderInfo::getImage(int i) const {
    // Clamping needs a last index of at least 0, so the empty case leaves first. With two images,
    // index 5 gives the second and -1 the first.
    if (images.empty()) return nullptr;
    return images[std::clamp<int>(i, 0, images.size() - 1)];
}

uint32_t VideoCustomRenderInfo::getImageUUID(int i) const {
    auto* image = getImage(i);
    return image ? image->getUniqueID() : 0;
}

void VideoCustomRenderInfo::directDraw(VideoCommRenderEnv& env) const {
    drawUnchanged(*env.graphic, getImage(0), target, opaque, keep);
}

// Clips at 0 to 5 s and 4 to 9 s overlap for 1 s; at 4.25 s the position is 0.25 s and the ratio
// 0.25. With fewer than two results the other fields keep their values, so look at transitionIndex
// first.
void VideoTransRenderInfo::checkTransitionState() {
    transitionIndex = -1;
    transitionClipId = 0;
    if (results.size() < 2) return;

    const auto& a = results[results.size() - 2];
    const auto& b = results.back();
    int64_t start = std::max(a.range.getStartUs(), b.range.getStartUs());
    int64_t overlap = std::min(a.range.getEndUs(), b.range.getEndUs()) - start;
    // A gap gives a negative overlap. It is raised to 0 before it serves as the upper limit below,
    // which must not lie under the lower one.
    transitionDuration = std::max<int64_t>(overlap, 0);
    transitionPosition = std::clamp<int64_t>(pts - start, 0, transitionDuration);
    if (overlap > 0 && b.index == a.index + 1) {
        transitionIndex = a.index;
        transitionClipId = a.clipId;
    }
    from = a.picture;
    to = b.picture;
}

double VideoTransRenderInfo::getTransitionRatio() const {
    // Without an overlap the ratio is 1, the end of a transition, and nothing is divided by zero.
    return transitionDuration < 1 ? 1.0 : double(transitionPosition) / double(transitionDuration);
}

void VideoTransRenderInfo::fillTransitionDrawData(KGLDrawData& data) const {
    data.textures.push_back(from);
    data.textures.push_back(to);
}

void VideoTransRenderInfo::directDraw(VideoCommRenderEnv& env) const {
    auto* picture = results.empty() ? nullptr : results.back().picture;
    drawUnchanged(*env.graphic, picture, target, opaque, keep);
}

}  // namespace duzevuzuve
