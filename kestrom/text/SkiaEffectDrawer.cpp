#include "kestrom/text/SkiaEffectDrawer.h"

#include <algorithm>
#include <chrono>

#include "skia/core/SkCanvas.h"
#include "skia/core/SkData.h"
#include "skia/effects/SkImageFilters.h"
#include "skia/effects/SkRuntimeEffect.h"

namespace duzevuzuve {
namespace {

const SkSamplingOptions kLinear(SkFilterMode::kLinear);

constexpr char kWarm[] = R"(
uniform shader MainTex;
half4 main(float2 p) {
    half4 c = MainTex.eval(p);
    return half4(clamp(c.rgb * half3(1.2, 1.1, 0.85), 0, c.a), c.a);
})";

// Rows move to the side by 1.5% of the width at most.
constexpr char kWave[] = R"(
uniform float uTime;
uniform float2 uResolution;
uniform shader MainTex;
half4 main(float2 p) {
    float wave = sin(p.y / uResolution.y * 6.2832 + uTime * 3) * uResolution.x * 0.015;
    return MainTex.eval(float2(p.x + wave, p.y));
})";

void drawWith(const sk_sp<SkRuntimeEffect>& program, const std::vector<float>& uniforms,
              SkCanvas& canvas, const sk_sp<SkImage>& picture) {
    SkRuntimeEffect::ChildPtr child = picture->makeShader(kLinear);
    SkPaint paint;
    paint.setShader(program->makeShader(
        SkData::MakeWithCopy(uniforms.data(), uniforms.size() * sizeof(float)), {&child, 1}));
    canvas.drawPaint(paint);
}

void drawOver(sk_sp<SkImageFilter> behind, float alpha, SkCanvas& canvas,
              const sk_sp<SkImage>& picture, int times = 1) {
    SkPaint paint;
    paint.setImageFilter(std::move(behind));
    paint.setAlphaf(alpha);
    for (int i = 0; i < times; ++i) canvas.drawImage(picture, 0, 0, kLinear, &paint);
    canvas.drawImage(picture, 0, 0);
}

}  // namespace

SkiaEffectDrawer::~SkiaEffectDrawer() {
    if (const auto skia = skia_.lock()) skia->run([&] { surface_ = nullptr, result_ = nullptr; });
}

uint32_t SkiaEffectDrawer::draw(
    uint32_t texture, int width, int height,
    const std::function<void(SkCanvas& canvas, const sk_sp<SkImage>& picture)>& draw) {
    const auto skia = skia_.lock();
    if (!skia) return 0;
    uint32_t name = 0;
    skia->run([&] {
        result_ = nullptr;
        const sk_sp<SkImage> picture = skia->wrapTexture(texture, width, height);
        if (!picture) return;
        if (!surface_ || surface_->width() != width || surface_->height() != height) {
            surface_ = skia->createSurface(width, height);
        }
        if (!surface_) return;
        SkCanvas* canvas = surface_->getCanvas();
        SkAutoCanvasRestore restore(canvas, true);
        canvas->clear(SK_ColorTRANSPARENT);
        canvas->translate(0, height);  // the bottom row comes first
        canvas->scale(1, -1);
        draw(*canvas, picture);
        result_ = skia->makeTexture(*surface_);
        name = SkiaContext::getTextureId(result_.get());
    });
    return name;
}

uint32_t SkiaEffectDrawer::drawEffect(uint32_t texture, int width, int height) {
    static const auto warm = SkRuntimeEffect::MakeForShader(SkString(kWarm)).effect;
    return draw(texture, width, height,
                [](auto& canvas, auto& picture) { drawWith(warm, {}, canvas, picture); });
}

uint32_t SkiaEffectDrawer::drawAnimation(uint32_t texture, int width, int height) {
    static const auto wave = SkRuntimeEffect::MakeForShader(SkString(kWave)).effect;
    const std::chrono::duration<float> now = std::chrono::steady_clock::now().time_since_epoch();
    return draw(texture, width, height, [&](auto& canvas, auto& picture) {
        drawWith(wave, {now.count(), float(width), float(height)}, canvas, picture);
    });
}

uint32_t SkiaEffectDrawer::drawShadow(uint32_t texture, int width, int height) {
    const float sigma = std::max(width, height) * 0.03f;
    return draw(texture, width, height, [&](auto& canvas, auto& picture) {
        drawOver(SkImageFilters::DropShadowOnly(width * 0.02f, height * 0.02f, sigma, sigma,
                                                SkColorSetARGB(180, 0, 0, 0), nullptr),
                 1, canvas, picture);
    });
}

uint32_t SkiaEffectDrawer::drawBackground(uint32_t texture, int width, int height) {
    const float sigma = std::max(width, height) * 0.05f;
    return draw(texture, width, height, [&](auto& canvas, auto& picture) {
        drawOver(SkImageFilters::Blur(sigma, sigma, SkTileMode::kClamp, nullptr), 0.6f, canvas,
                 picture);
    });
}

uint32_t SkiaEffectDrawer::drawGlow(uint32_t texture, int width, int height) {
    const float sigma = std::max(width, height) * 0.04f;
    return draw(texture, width, height, [&](auto& canvas, auto& picture) {
        drawOver(SkImageFilters::DropShadowOnly(0, 0, sigma, sigma, SK_ColorWHITE, nullptr), 1,
                 canvas, picture, 3);
    });
}

}  // namespace duzevuzuve
