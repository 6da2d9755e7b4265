/*
 * Fills a render target behind a clip with a colour, a picture or a blurred picture. Property
 * changes set the mode, path, colour and blur level, and updateBGSource keeps the loader in step
 * with the first two. drawBG picks the source, cover leaves its placement in transformer_, and
 * drawCovering or drawBlur draws with that. So cover must run before either of them, for the same
 * picture and target.
 */
#include "kestrom/effects/VideoBackGroundPainter.h"

#include <algorithm>

#include "kestrom/core/SizeUtils.h"
#include "kestrom/graphics/StandardPainter.h"

namespace duzevuzuve {
namespace {

// A blur is so many pixels wide: of one size for all canvases, it looks the same in the preview and
// in an export of any size. This is half of 720p.
constexpr KGL::Extent2D kBlurredSize{360, 640};

// How many pixels of the picture one of the target stands for, in a row.
float shrinkage(const KGLTexture& picture, const Eigen::Matrix4f& place, KGL::Extent2D target) {
    // For a quad from -1 to 1, the first column times the target size is the drawn width in
    // pixels, and its length stays right when the picture is turned. A picture 1920 wide that is
    // drawn 640 wide gives 3.
    const Eigen::Array2f size(target.width, target.height);
    return float(picture.size.width) / (place.col(0).head<2>().array() * size).matrix().norm();
}

}  // namespace

// Leaves nothing of a picture out that it draws at half its size.
class VideoBackGroundPainter::ShrinkingPainter : public StandardPainter {
public:
    ShrinkingPainter() { uniforms_.addUniformValue("texel", &texel); }

    // The size of one source pixel in texture coordinates, to be set for each picture before
    // drawing.
    UniformFloat2 texel;

protected:
    // Gives out premultiplied colour whether or not the source has it.
    std::string getShaderFilterColor() const override {
        return std::string(DualBlurPainter::kFilter) + R"(
uniform sampler2D tex;

vec4 filterColor(vec2 tuv) {
    vec4 color = tent(tex, tuv);
    if (texPremultied == 0) color.rgb *= color.a;
    return color;
}
)";
    }
};

VideoBackGroundPainter::VideoBackGroundPainter(std::weak_ptr<EffectHost> host)
    : host_(std::move(host)) {}

VideoBackGroundPainter::~VideoBackGroundPainter() = default;

void VideoBackGroundPainter::AddProp(EffectDesc& desc) {
    desc.addProp("bgmode", 0, 0, 3);
    desc.addProp("bgpic", std::string());
    desc.addProp("bgcolor", Eigen::Vector4f(0, 0, 0, 0));
    desc.addProp("bgblurlevel", 0, 0, 5);
}

bool VideoBackGroundPainter::onCheckProp(const std::string& name, const PropValue& value) {
    if (name == "bgmode") {
        // Time -1 reads the base value: key frames have no influence on the background.
        mode_ = value.getIntValue(-1);
        updateBGSource();
    } else if (name == "bgcolor") {
        color_ = value.getVec4Value(-1);
    } else if (name == "bgblurlevel") {
        // Clamped before it is narrowed to int, so that a huge value can't wrap round.
        blurLevel_ = int(std::clamp<int64_t>(value.getIntValue(-1), 0, 5));
    } else {
        return false;
    }
    av_log(nullptr, AV_LOG_INFO, "backGround %s changed\n", name.c_str());
    return true;
}

bool VideoBackGroundPainter::onCheckStrProp(const std::string& name, const PropStrValue& value) {
    if (name != "bgpic") return false;
    av_log(nullptr, AV_LOG_INFO, "backGround %s changed\n", name.c_str());
    picturePath_ = value.getString(-1);
    updateBGSource();
    return true;
}

void VideoBackGroundPainter::updateBGSource() {
    const bool wanted = (mode_ == kPicture || mode_ == kBlurredPicture) && !picturePath_.empty();
    // Mode and path can change in either order and both lead here. A change between the sharp and
    // the blurred picture keeps the loader.
    if (loader_ && wanted && loader_->plays(picturePath_)) return;
    if (loader_) loader_->deleteGpuResource(nullptr);
    loader_ = wanted
                  ? AutoVideoFrameGpuLoader::createTextureLoader(host_, picturePath_, kSourceImage)
                  : nullptr;
}

void VideoBackGroundPainter::drawBG(VideoCommRenderEnv& env, KGLTexture* clip,
                                    KGLVertexBuffer* quad, const AffineInfo& placement,
                                    KGLRenderTarget* target) {
    if (mode_ != kBlurredClip) return drawBG(env, target);
    cover(*clip, placement, *target);
    drawBlur(env.graphic, clip, quad, target);
}

void VideoBackGroundPainter::drawBG(VideoCommRenderEnv& env, KGLRenderTarget* target) {
    if (mode_ == kColor) {
        // Whatever its alpha: a frame has nothing behind its background.
        env.graphic->getKGLGraphic()->clearRenderTargetColor(target,
                                                             {color_[0], color_[1], color_[2], 1});
        return;
    }
    // In kBlurredClip there is no clip to draw here, and a picture mode may have an empty path.
    // The target then keeps what it held.
    if (!loader_) return;
    loader_->updateImageFrame(env);
    KGLTexture* picture = loader_->getTexture();
    if (!picture) return loader_->reportError(env);

    cover(*picture, AffineInfo::getDefaultAffineInfo(), *target);
    KGLVertexBuffer* quad = env.graphic->getStandardVertexBuffer();
    if (mode_ == kPicture) {
        drawCovering(env.graphic, picture, quad, target);
    } else {
        drawBlur(env.graphic, picture, quad, target);
    }
}

void VideoBackGroundPainter::cover(const KGLTexture& picture, const AffineInfo& placement,
                                   const KGLRenderTarget& target) {
    transformer_.setCanvasAspect(getSizeRatio(target.size, kOrientation0));
    transformer_.setVideoAspect(getSizeRatio(picture.size, kOrientation0));
    // Nothing but the rotation is taken from the placement, so the background turns with its clip.
    transformer_.setRotate(placement.rotate, placement.isQuaternion);
    transformer_.applyAffine();
}

void VideoBackGroundPainter::drawCovering(Graphic* graphic, KGLTexture* picture,
                                          KGLVertexBuffer* quad, KGLRenderTarget* target) {
    paintCovering(*graphic->getStandardPainter(), picture, quad, target);
}

void VideoBackGroundPainter::paintCovering(StandardPainter& painter, KGLTexture* picture,
                                           KGLVertexBuffer* quad, KGLRenderTarget* target) {
    // Comes first, so that it clears what an earlier draw left without undoing the settings made
    // here.
    painter.resetUniforms();
    painter.setMVP(&transformer_.getMatrix());
    painter.texPremultied = picture->premultiplied;
    painter.draw(quad, picture, target, nullptr, painter.getGsoIndex(PipelineBlendState::over));
}

void VideoBackGroundPainter::drawBlur(Graphic* graphic, KGLTexture* picture, KGLVertexBuffer* quad,
                                      KGLRenderTarget* target) {
    if (blurLevel_ == 0) {
        drawCovering(graphic, picture, quad, target);
        return;
    }
    const KGL::Extent2D size = limitMinSize(adjustPixels(target->size, kBlurredSize), 32);
    // Drawn in one step, stripes of a few pixels would become broad bars.
    constexpr float kHardlySmaller = 1.6f;
    constexpr int kMostHalvings = 2;
    float shrink = shrinkage(*picture, transformer_.getMatrix(), size);
    int halvings = 0;
    // What remains in shrink is left to the first drawing. A shrinkage of 7 goes to 3.5 and 1.75
    // in two halvings; 10 stops at 2.5, as two is the limit.
    for (; shrink > 2 && halvings < kMostHalvings; shrink /= 2) ++halvings;
    // The targets serve frame after frame until the size or the number of halvings changes.
    if (!blurred_ || blurred_->size != size || int(sharp_.size()) != halvings + 1) {
        KGLGraphic* gpu = graphic->getKGLGraphic();
        blurred_ = gpu->createRenderTarget(size);
        sharp_.clear();
        // From large to small: with two halvings the targets have 4, 2 and 1 times the size in
        // each direction. The picture is drawn into the first, and the last has the size of
        // blurred_.
        for (int i = halvings; i >= 0; --i)
            sharp_.push_back(gpu->createRenderTarget({size.width << i, size.height << i}));
    }
    if (!blurred_ || std::ranges::count(sharp_, nullptr) > 0) {
        // a canvas so narrow that no picture can have its shape
        drawCovering(graphic, picture, quad, target);
        return;
    }
    if (!blur_) blur_ = std::make_unique<DualBlurEffect>();
    KGLRenderTarget* sharp = sharp_[0].get();
    // The picture is blended over the target, so the previous frame would show through its
    // transparent parts.
    graphic->getKGLGraphic()->clearRenderTargetColor(sharp, clearColor(true));
    // Tested against what the halvings left over: 1.75 takes the shrinking painter, 1.5 the
    // standard one.
    if (shrink > kHardlySmaller) {
        if (!shrinking_) shrinking_ = std::make_unique<ShrinkingPainter>();
        shrinking_->texel = Eigen::Vector2f(1.f / picture->size.width, 1.f / picture->size.height);
        paintCovering(*shrinking_, picture, quad, sharp);
    } else {
        drawCovering(graphic, picture, quad, sharp);
    }
    for (size_t i = 1; i < sharp_.size(); ++i) {
        // Each pass reads the target before it and writes one of half the size, so sharp ends as
        // the smallest.
        blur_->pass(graphic, sharp->colorTexture.get(), sharp_[i].get());
        sharp = sharp_[i].get();
    }
    // Can't become negative, since level 0 has returned above.
    blur_->blurLevel = blurLevel_ - 1;  // one level is the small size
    blur_->render(graphic, sharp->colorTexture.get(), blurred_.get());
    graphic->drawUnchanged(blurred_->colorTexture.get(), target);
}

void VideoBackGroundPainter::activeBGSource(bool active) {
    if (loader_) loader_->activeRender(active);
}

void VideoBackGroundPainter::deleteGpuResource(Graphic* graphic) {
    // The loader itself stays, unlike the painters and targets, which drawBlur makes again. Only
    // updateBGSource creates a loader, and that runs on property changes alone.
    if (loader_) loader_->deleteGpuResource(graphic);
    blur_ = nullptr;
    shrinking_ = nullptr;
    sharp_.clear();
    blurred_ = nullptr;
}

}  // namespace duzevuzuve
