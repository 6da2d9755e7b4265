/*
 * Corrects a picture in up to four passes: the caller's colours, a blur down the columns, a blur
 * along the rows that also sharpens and fades the corners, and a split that shows the original on
 * the right. render() picks the passes that are needed and chains them through scratch targets,
 * with the last one writing to the caller's target. Painters and scratch targets are created on
 * first use and kept for later frames.
 */
#include "kestrom/effects/PictureCorrection.h"

#include <cmath>
#include <string>

namespace duzevuzuve {
namespace {

// The distance from the centre to a corner, in texture coordinates.
constexpr float kCorner = 0.7071f;

constexpr char kHead[] = R"(
precision highp float;
varying vec2 uv;
uniform sampler2D tex;
)";

// Three fetches between the texels weigh five of them like a Gaussian bell.
constexpr char kBlur[] = R"(
vec4 blur(sampler2D picture, vec2 texel) {
    vec2 side = 1.3846153846 * texel;
    return 0.2641509434 * texture2D(picture, uv) +
           0.3679245283 * (texture2D(picture, uv + side) + texture2D(picture, uv - side));
}
)";

}  // namespace

// The program is appended last, so it can use uv, tex and addVignette(). The fade grows from
// vignetteStart to the corner and is divided by 1.5, so even a corner takes on at most two thirds
// of the vignette's colour.
VignettePainter::VignettePainter(const std::string& program)
    : FullFramePainter(std::string(kHead) + R"(
uniform float vignetteStart;
uniform float vignetteColor;

vec3 addVignette(vec3 color) {
    if (hasVignette == 0) return color;
    float faded = smoothstep(vignetteStart, 0.7071, distance(uv, vec2(0.5))) / 1.5;
    return mix(clamp(color, 0.0, 1.0), vec3(vignetteColor), faded);
}
)" + program) {
    addSwitch("hasVignette", &hasVignette_);
    uniforms_.addUniformValue("tex", &tex_);
    uniforms_.addUniformValue("vignetteStart", &vignetteStart_);
    uniforms_.addUniformValue("vignetteColor", &vignetteColor_);
}

void VignettePainter::setVignette(float strength) {
    hasVignette_ = strength != 0.f;
    vignetteStart_ = kCorner * (1.f - 2.f * std::abs(strength));
    vignetteColor_ = strength > 0.f ? 1.f : 0.f;
}

class PictureCorrection::BlurPainter : public FullFramePainter {
public:
    // Blurs down the columns only; SharpenPainter does the rows, so two passes of three fetches
    // cover both directions. The weights add up to 1 (0.264 + 2 * 0.368), which keeps even areas
    // as they are.
    BlurPainter()
        : FullFramePainter(std::string(kHead) + "uniform float texelHeight;\n" + kBlur +
                           "void main() { gl_FragColor = blur(tex, vec2(0.0, texelHeight)); }\n") {
        uniforms_.addUniformValue("tex", &tex_);
        uniforms_.addUniformValue("texelHeight", &texelHeight);
    }

    UniformFloat texelHeight;

private:
    UniformSampler tex_ = 0;
};

// Finishes the blur across and takes it away from the picture.
class PictureCorrection::SharpenPainter : public VignettePainter {
public:
    // Mixing with a factor above 1 goes past the picture, away from the blurred one: 0.6 over a
    // blurred 0.5 gives 0.65 at a weight of 0.5. A negative weight softens instead, and -1 shows
    // just the blur. Both colours are made straight before they are mixed, and the picture's own
    // alpha is kept.
    SharpenPainter()
        : VignettePainter(std::string(kBlur) + R"(
uniform sampler2D blurred;
uniform float texelWidth;
uniform float blurWeight;

void main() {
    vec4 soft = blur(blurred, vec2(texelWidth, 0.0));
    soft = straight(soft);
    vec4 color = texture2D(tex, uv);
    color = straight(color);
    color.rgb = addVignette(mix(soft.rgb, color.rgb, 1.0 + blurWeight));
    gl_FragColor = multiplied(color);
}
)") {
        uniforms_.addUniformValue("blurred", &blurred_);
        uniforms_.addUniformValue("texelWidth", &texelWidth);
        uniforms_.addUniformValue("blurWeight", &blurWeight);
    }

    UniformFloat texelWidth;
    UniformFloat blurWeight;

private:
    UniformSampler blurred_ = 1;
};

class PictureCorrection::SplitPainter : public FullFramePainter {
public:
    // Takes the corrected picture up to and including filterProportion of the width, and the
    // original beyond it.
    SplitPainter()
        : FullFramePainter(std::string(kHead) + R"(
uniform sampler2D original;
uniform float filterProportion;

void main() {
    gl_FragColor = uv.x <= filterProportion ? texture2D(tex, uv) : texture2D(original, uv);
}
)") {
        uniforms_.addUniformValue("tex", &corrected_);
        uniforms_.addUniformValue("original", &original_);
        uniforms_.addUniformValue("filterProportion", &filterProportion);
        smooth = false;
    }

    UniformFloat filterProportion = 1.f;

private:
    UniformSampler corrected_ = 0;
    UniformSampler original_ = 1;
};

// Needs colors or a sharpness other than 0, since otherwise no pass writes the corrected picture.
// With colours, sharpness and a split, the picture goes from input to scratch 1, 2 and 0 and then
// to the target; colours alone are drawn straight into the target.
void PictureCorrection::render(Graphic* graphic, FullFramePainter* colors, const Options& options,
                               KGLTexture* input, KGLRenderTarget* target) {
    // Returns the texture just drawn, so that it can be the input of the next pass.
    const auto draw = [&](FullFramePainter& painter, std::vector<KGLTexture*> textures,
                          KGLRenderTarget* to) {
        painter.draw(
            {.vertexBuffer = graphic->getStandardVertexBuffer(), .textures = std::move(textures)},
            to, nullptr, 0);
        return to->colorTexture.get();
    };

    const bool splits = options.proportion < 1.f, sharpens = options.sharpen != 0.f;
    // The split reads the corrected picture while it fills the target, so the two must be
    // different targets.
    KGLRenderTarget* corrected = splits ? scratch(graphic, 0, input->size) : target;
    KGLTexture* picture = input;
    if (colors) {
        colors->smooth = false;
        picture = draw(*colors, {input}, sharpens ? scratch(graphic, 1, input->size) : corrected);
    }
    if (sharpens) {
        if (!blur_) blur_ = std::make_shared<BlurPainter>();
        // One texel of the input, whose size the scratch targets share.
        blur_->texelHeight = 1.f / float(input->size.height);
        KGLTexture* blurred = draw(*blur_, {picture}, scratch(graphic, 2, input->size));

        if (!sharpen_) sharpen_ = std::make_shared<SharpenPainter>();
        sharpen_->texelWidth = 1.f / float(input->size.width);
        sharpen_->blurWeight = options.sharpen;
        // Without sharpness this pass doesn't run and the vignette is left to the colours'
        // painter. With it, that painter must leave the vignette out, or the corners would fade
        // twice.
        sharpen_->setVignette(options.vignette);
        // The order matches the sampler units: tex is 0 and blurred is 1.
        draw(*sharpen_, {picture, blurred}, corrected);
    }
    if (splits) {
        if (!split_) split_ = std::make_shared<SplitPainter>();
        split_->filterProportion = options.proportion;
        // Here too the order counts: the corrected picture is unit 0, the original unit 1.
        draw(*split_, {corrected->colorTexture.get(), input}, target);
    }
}

// The result belongs to scratch_ and lasts until the same index is asked for with another size.
// Each index has one role (0 corrected, 1 colours, 2 blur), so no pass reads the target it is
// drawing to.
KGLRenderTarget* PictureCorrection::scratch(Graphic* graphic, int index, KGL::Extent2D size) {
    std::shared_ptr<KGLRenderTarget>& kept = scratch_[index];
    if (!kept || kept->size != size) kept = graphic->getKGLGraphic()->createRenderTarget(size);
    return kept.get();
}

}  // namespace duzevuzuve
