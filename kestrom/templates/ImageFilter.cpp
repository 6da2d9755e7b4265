/*
 * Runs the passes of a filter file over a frame. At the first frame prepare() turns the data into
 * one painter per pass, uploads the textures and registers the properties as uniforms;
 * renderImage() then draws the passes in order and mixes the original back in if the power is
 * below full. The painters refer to the data and the uniform array points at values owned here, so
 * setData() and deleteGpuResource() drop these objects together.
 */
#include "kestrom/templates/ImageFilter.h"

#include <algorithm>
#include <regex>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/graphics/PosUvVertexPainter.h"

namespace VAV {

namespace {

// The file's own main() runs inside of ours, which hands it straight colours and brings the frame's
// alpha back. All names but those of the attributes and "time" are the file's to choose, so ours
// have a prefix, and the macros that every painter gets are taken back.
constexpr char kVertexHead[] = R"(
precision mediump float;
attribute vec3 in_pos;
attribute vec2 in_uv;
uniform float time;
varying highp vec2 kestrom_uv;
#define main kestrom_main
)";
// The input coordinate is copied before the file's code runs, so the fragment tail can find the
// frame's pixel whatever the file does with its own varyings.
constexpr char kVertexTail[] = R"(
#undef main
void main() {
    kestrom_uv = in_uv;
    kestrom_main();
}
)";
// The two readers match texture2D() with and without a bias. They use the macro straight, so they
// have to stand before the #undef.
constexpr char kFragmentHead[] = R"(
precision mediump float;
uniform float time;
uniform sampler2D kestrom_frame;
varying highp vec2 kestrom_uv;
vec4 kestrom_read(sampler2D frame, vec2 uv) {
    vec4 color = texture2D(frame, uv);
    return straight(color);
}
vec4 kestrom_read(sampler2D frame, vec2 uv, float bias) {
    vec4 color = texture2D(frame, uv, bias);
    return straight(color);
}
#undef straight
#undef multiplied
#define main kestrom_main
)";
// Colours are clamped before they are multiplied: a red of 1.4 where the frame's alpha is 0.5 ends
// as 0.5, not 0.7. A blended pass keeps the alpha it wrote, since the blend factors may need it.
constexpr char kFragmentTail[] = R"(
#undef main
void main() {
    kestrom_main();
    float shown = texture2D(kestrom_frame, kestrom_uv).a;
    gl_FragColor.rgb = clamp(gl_FragColor.rgb, 0.0, 1.0) * shown;
    if (kestrom_blended == 0) gl_FragColor.a = shown;
}
)";

// What blends over the frame leaves its alpha as it is.
KGLRenderState withoutAlpha(const KGL::BlendTargetDescriptor& blend) {
    KGLRenderState state{.blend = blend};
    state.blend.colorMask.a = !blend.blendEnabled;
    return state;
}

}  // namespace

// Holds a reference to its pass data, so the ImageFilterData must outlive it and its list of
// passes mustn't change meanwhile.
class ImageFilterPass : public PosUvVertexPainter {
public:
    explicit ImageFilterPass(const ImageFilterPassData& data)
        : data_(data), blended_(data.blend.blendEnabled) {
        uniforms_.addUniformValue("time", &seconds);
        // Two names for texture unit 0: the file's code reads _MainTex, while the tail reads the
        // alpha under a name of ours.
        uniforms_.addUniformValue("kestrom_frame", &frame_);
        uniforms_.addUniformValue("_MainTex", &frame_);
        uniforms_.addUniformValue("_MainTex2", &secondFrame_);
        addSwitch("kestrom_blended", &blended_);
    }

    UniformFloat seconds;

protected:
    ShaderProgramCreateInfo getShaderProgramCreateInfo() override {
        // Redirects only reads of the two frames: texture2D(_MainTex, uv) becomes
        // kestrom_read(_MainTex, uv), while a read of one of the file's own textures stays as it
        // is.
        static const std::regex reads(R"(\btexture2D(\s*\(\s*_MainTex2?\b))");
        return {.vertexShader = kVertexHead + data_.vertex + kVertexTail,
                .fragmentShader = kFragmentHead +
                                  std::regex_replace(data_.fragment, reads, "kestrom_read$1") +
                                  kFragmentTail,
                .vertexFormat = getVertexFormat(),
                .renderState = withoutAlpha(data_.blend)};
    }

private:
    const ImageFilterPassData& data_;
    const int blended_;
    UniformSampler frame_ = 0;
    UniformSampler secondFrame_ = 1;
};

// Mixes the unfiltered frame into the target.
class BlendBackPainter : public PosUvVertexPainter {
public:
    // The shader puts part into alpha to steer the blending; the render state keeps it out of the
    // target's own alpha.
    BlendBackPainter() {
        uniforms_.addUniformValue("tex", &tex_);
        uniforms_.addUniformValue("part", &part);
        smooth = false;
    }

    UniformFloat part;

protected:
    ShaderProgramCreateInfo getShaderProgramCreateInfo() override {
        return {.vertexShader = bypass_vertex_shader,
                .fragmentShader = R"(
precision mediump float;
uniform sampler2D tex;
uniform float part;
varying vec2 uv;
void main() { gl_FragColor = vec4(texture2D(tex, uv).rgb, part); }
)",
                .vertexFormat = getVertexFormat(),
                .renderState = withoutAlpha({.blendEnabled = true})};
    }

private:
    UniformSampler tex_ = 0;
};

// Both stand here because the header only declares the painters, and destroying a unique_ptr needs
// the complete type.
ImageFilter::ImageFilter() = default;
ImageFilter::~ImageFilter() = default;

void ImageFilter::setData(std::shared_ptr<ImageFilterData> data) {
    // Before the data is replaced, as the passes refer to the old one.
    deleteGpuResource();
    data_ = std::move(data);
}

void ImageFilter::prepare(KGLGraphic* graphic) {
    for (const ImageFilterPassData& pass : data_->passes)
        passes_.push_back(std::make_unique<ImageFilterPass>(pass));

    // The array keeps the address of the value, which stays the same when the unique_ptr moves
    // into values_ and when that vector grows.
    const auto add = [&](const std::string& name, auto value) {
        properties_.addUniformValue(name, value.get());
        values_.push_back(std::move(value));
    };
    for (const FilterProperty* texture : data_->getTextures()) {
        auto picture = std::get<std::shared_ptr<Texture2D>>(texture->value)->upload(graphic);
        if (!picture) continue;
        textures_.push_back(std::move(picture));
        // Units 0 and 1 belong to the frames, so the first texture, with the list already at size
        // 1, gets unit 2. One that fails to upload takes no unit, which keeps the numbers in step
        // with the list in renderImage().
        add(texture->name, std::make_unique<UniformSampler>(int(textures_.size()) + 1));
    }
    for (const auto& [name, value] : data_->properties) {
        if (auto* number = std::get_if<float>(&value))
            add(name, std::make_unique<UniformFloat>(*number));
        if (auto* number = std::get_if<int>(&value))
            add(name, std::make_unique<UniformInt>(*number));
        if (auto* numbers = std::get_if<Eigen::Vector4f>(&value))
            add(name, std::make_unique<UniformFloat4>(*numbers));
    }
    blendBack_ = std::make_unique<BlendBackPainter>();
}

bool ImageFilter::renderImage(Graphic& graphic, const VideoCustomRenderInfo& info, int64_t t,
                              float power) {
    KGLTexture* frame = info.getImage(0);
    if (!data_ || data_->passes.empty() || !frame) return false;
    data_->lastUsed = av_gettime_relative();
    // An empty list means not prepared yet. Data without passes was turned away above, so this
    // happens once until the resources are deleted.
    if (passes_.empty()) prepare(graphic.getKGLGraphic());
    // All passes are checked before anything is drawn, so that false leaves the target untouched.
    if (!std::ranges::all_of(passes_, [](auto& pass) { return pass->isUsable(); })) return false;

    // A blended first pass needs the frame beneath it; one without blending replaces what the
    // target holds.
    if (data_->passes[0].blend.blendEnabled) graphic.drawUnchanged(frame, info.target);
    // The second image keeps its place even when there is none, or the file's textures would slip
    // to the wrong units.
    KGLDrawData data{.vertexBuffer = graphic.getStandardVertexBuffer(),
                     .textures = {frame, info.getImage(1)},
                     .uniforms = &properties_};
    for (const auto& texture : textures_) data.textures.push_back(texture.get());
    for (const auto& pass : passes_) {
        // Microseconds to seconds, divided as double so that long times lose precision only in the
        // final float.
        pass->seconds = float(double(t) / 1e6);
        pass->draw(data, info.target, nullptr, 0);
    }
    // With a power of 0.75 the frame comes back at 0.25. From 0.999 on the difference is too small
    // to be worth a draw.
    if (power < 0.999f) {
        blendBack_->part = 1 - power;
        blendBack_->draw(data.vertexBuffer, frame, info.target, nullptr, 0);
    }
    return true;
}

void ImageFilter::deleteGpuResource() {
    passes_.clear();
    textures_.clear();
    // Goes before values_, which owns what it points to. The data stays, so the next frame
    // prepares everything again.
    properties_ = {};
    values_.clear();
    blendBack_ = nullptr;
}

}  // namespace VAV
