/*
 * Corrects a picture in up to four full-frame passes: colours, a blur down the picture, a
 * sharpening that finishes the blur across, and a split that sets the corrected left part beside
 * the input. Passes hand their results on through scratch targets of the input's size, kept
 * between calls. The vignette goes into the last pass before the split, so it is applied once and
 * is not sharpened itself.
 */
#include "kestrom/timeline/PictureCorrection.h"

#include <cmath>

namespace duzevuzuve {
namespace {

// The distance from the centre to a corner, in texture coordinates.
constexpr float kCorner = 0.7071f;

constexpr char kVignette[] = R"(
precision highp float;
varying vec2 uv;
uniform sampler2D tex;
uniform float vignette;
uniform float vignetteMaskColor;

vec3 addVignette(vec3 color) {
    if (vignette >= 0.7071) return color;
    float faded = smoothstep(vignette, 0.7071, distance(uv, vec2(0.5))) / 1.5;
    return mix(clamp(color, 0.0, 1.0), vec3(vignetteMaskColor), faded);
}
)";

// Three fetches between the texels weigh five of them like a Gaussian bell.
constexpr char kBell[] = R"(
vec4 blur(sampler2D picture, vec2 texel) {
    vec2 side = 1.3846153846 * texel;
    return 0.2641509434 * texture2D(picture, uv) +
           0.3679245283 * (texture2D(picture, uv + side) + texture2D(picture, uv - side));
}
)";

}  // namespace

// The program is appended to the vignette text, which already declares uv, tex and the precision,
// so it must not declare them again.
CorrectionPainter::CorrectionPainter(const std::string& program)
    : FullFramePainter(kVignette + program) {
    uniforms_.addUniformValue("tex", &tex_);
    uniforms_.addUniformValue("vignette", &vignette_);
    uniforms_.addUniformValue("vignetteMaskColor", &vignetteMaskColor_);
    setVignette(0.f);
}

void CorrectionPainter::setVignette(float strength) {
    // Where the fading starts, as a distance from the centre: 0 gives 0.7071, at which the shader
    // returns the colour untouched, 0.25 gives about 0.354, and 0.5 or -0.5 gives 0, the centre
    // itself. The sign only picks white or black. Even in the corners the mask colour reaches just
    // two thirds, because the shader divides by 1.5.
    vignette_ = kCorner * (1.f - 2.f * std::abs(strength));
    vignetteMaskColor_ = strength > 0.f ? 1.f : 0.f;
}

// The blur's first half, along the height only; a Gaussian bell can be applied one axis at a time,
// which takes far fewer fetches. The weights add up to 1, so brightness stays the same.
class PictureCorrection::BlurPainter : public FullFramePainter {
public:
    BlurPainter()
        : FullFramePainter(
              std::string("precision highp float;\n"
                          "varying vec2 uv;\n"
                          "uniform sampler2D tex;\n"
                          "uniform float deltaTexCoordY;\n") +
              kBell + "void main() { gl_FragColor = blur(tex, vec2(0.0, deltaTexCoordY)); }\n") {
        uniforms_.addUniformValue("tex", &tex_);
        uniforms_.addUniformValue("deltaTexCoordY", &deltaTexCoordY);
    }

    UniformFloat deltaTexCoordY;

private:
    UniformSampler tex_ = 0;
};

// Finishes the blur across and takes it away from the picture.
class PictureCorrection::SharpenPainter : public CorrectionPainter {
public:
    // With a weight of 0.5, a value of 0.8 whose surroundings blur to 0.6 becomes 0.8 * 1.5 - 0.6
    // * 0.5 = 0.9, while an even area keeps its value. The vignette comes after this and clamps
    // the colour when it is on.
    SharpenPainter()
        : CorrectionPainter(std::string("uniform sampler2D blurred;\n"
                                        "uniform float deltaTexCoordX;\n"
                                        "uniform float blurWeight;\n") +
                            kBell + R"(
void main() {
    vec4 soft = blur(blurred, vec2(deltaTexCoordX, 0.0));
    vec4 color = texture2D(tex, uv) * (1.0 + blurWeight) - soft * blurWeight;
    gl_FragColor = vec4(addVignette(color.rgb), color.a);
}
)") {
        uniforms_.addUniformValue("blurred", &blurred_);
        uniforms_.addUniformValue("deltaTexCoordX", &deltaTexCoordX);
        uniforms_.addUniformValue("blurWeight", &blurWeight);
    }

    UniformFloat deltaTexCoordX;
    UniformFloat blurWeight;

private:
    // Sampler numbers follow the order of the textures given to draw: the picture first, then its
    // blurred copy.
    UniformSampler blurred_ = 1;
};

// Shows the corrected picture up to filterProportion of the width and the untouched input to the
// right of it.
class PictureCorrection::SplitPainter : public FullFramePainter {
public:
    SplitPainter()
        : FullFramePainter(R"(
precision highp float;
varying vec2 uv;
uniform sampler2D corrected;
uniform sampler2D original;
uniform float filterProportion;

void main() {
    gl_FragColor = uv.x <= filterProportion ? texture2D(corrected, uv) : texture2D(original, uv);
}
)") {
        uniforms_.addUniformValue("corrected", &corrected_);
        uniforms_.addUniformValue("original", &original_);
        uniforms_.addUniformValue("filterProportion", &filterProportion);
    }

    UniformFloat filterProportion = 1.f;

private:
    UniformSampler corrected_ = 0;
    UniformSampler original_ = 1;
};

void PictureCorrection::render(Graphic* graphic, CorrectionPainter& colors, const Options& options,
                               KGLTexture* input, KGLRenderTarget* target) {
    // Draws one pass and returns the texture it wrote, ready to be the next pass's input.
    const auto draw = [&](FullFramePainter& painter, std::vector<KGLTexture*> textures,
                          KGLRenderTarget* to) {
        painter.draw(
            {.vertexBuffer = graphic->getStandardVertexBuffer(), .textures = std::move(textures)},
            to, nullptr, 0);
        return to->colorTexture.get();
    };

    const bool splits = options.proportion < 1.f;
    // A split still has to read both pictures, so the correction can't go straight to the target
    // then.
    KGLRenderTarget* corrected = splits ? scratch(graphic, 0, input->size) : target;
    if (options.sharpen == 0.f) {
        colors.setVignette(options.vignette);
        draw(colors, {input}, corrected);
    } else {
        KGLTexture* picture = input;
        if (options.changesColors) {
            // Turned off explicitly, since the painter keeps the strength of an earlier call and
            // the sharpening pass adds the vignette below.
            colors.setVignette(0.f);
            picture = draw(colors, {input}, scratch(graphic, 1, input->size));
        }
        if (!blur_) blur_ = std::make_shared<BlurPainter>();
        // One texel of the input's height; the scratch targets share that size, so the step fits
        // them as well.
        blur_->deltaTexCoordY = 1.f / float(input->size.height);
        KGLTexture* blurred = draw(*blur_, {picture}, scratch(graphic, 2, input->size));

        if (!sharpen_) sharpen_ = std::make_shared<SharpenPainter>();
        sharpen_->deltaTexCoordX = 1.f / float(input->size.width);
        sharpen_->blurWeight = options.sharpen;
        sharpen_->setVignette(options.vignette);
        draw(*sharpen_, {picture, blurred}, corrected);
    }
    if (splits) {
        if (!split_) split_ = std::make_shared<SplitPainter>();
        split_->filterProportion = options.proportion;
        draw(*split_, {corrected->colorTexture.get(), input}, target);
    }
}

KGLRenderTarget* PictureCorrection::scratch(Graphic* graphic, int index, KGL::Extent2D size) {
    std::shared_ptr<KGLRenderTarget>& kept = scratch_[index];
    // Each slot keeps its target until another size is asked for, which frees the old one. The
    // passes of one render use different slots, so none writes to a texture it is reading.
    if (!kept || kept->size != size) kept = graphic->getKGLGraphic()->createRenderTarget(size);
    return kept.get();
}

}  // namespace duzevuzuve
