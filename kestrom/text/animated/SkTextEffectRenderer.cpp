/*
 * Adds effects to letters that are already drawn on a Skia surface. Outlines, shadows, blurs and
 * glows all go through drawBehind, which takes a picture of what is there, makes a shape of it
 * with an image filter and puts that underneath. Effects therefore pile up from front to back, and
 * each one is shaped by the letters together with the effects before it. setSurface has to come
 * before them, as they share its surface, bounds, cell and scale. renderSingleChar works on a
 * surface of its own instead and runs shader programs over one letter; programs and pictures are
 * cached by path.
 */
#include "kestrom/text/animated/SkTextEffectRenderer.h"

#include <algorithm>
#include <cmath>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/text/SkiaContext.h"
#include "platform/ImageFile.h"
#include "skia/core/SkCanvas.h"
#include "skia/core/SkColorFilter.h"
#include "skia/core/SkColorSpace.h"
#include "skia/core/SkData.h"
#include "skia/core/SkRRect.h"
#include "skia/effects/SkGradientShader.h"
#include "skia/effects/SkImageFilters.h"
#include "skia/effects/SkTableColorFilter.h"

namespace duzevuzuve {
namespace {

const SkSamplingOptions kLinear(SkFilterMode::kLinear);

// Turns the soft edge of a blurred shape into a firm one, far outside.
sk_sp<SkImageFilter> makeBand(sk_sp<SkImageFilter> blurred) {
    // Built once and shared. An alpha of 2 or less out of 255 becomes 0 and one of 7 or more
    // becomes 255; the few steps between are eased, which keeps the edge smooth. The null tables
    // leave the colours alone.
    static const sk_sp<SkColorFilter> firm = [] {
        uint8_t table[256];
        for (int i = 0; i < 256; ++i) {
            const float t = std::clamp((i / 255.f - 0.01f) / 0.015f, 0.f, 1.f);
            table[i] = std::lround(t * t * (3 - 2 * t) * 255);
        }
        return SkTableColorFilter::MakeARGB(table, nullptr, nullptr, nullptr);
    }();
    return SkImageFilters::ColorFilter(firm, std::move(blurred));
}

sk_sp<SkImageFilter> tint(const SkColor4f& color, sk_sp<SkImageFilter> shape) {
    return SkImageFilters::ColorFilter(
        SkColorFilters::Blend(color.toSkColor(), SkBlendMode::kSrcIn), std::move(shape));
}

}  // namespace

sk_sp<SkShader> makeGradientShader(const TextGradient& gradient, float left, float right) {
    const SkPoint ends[] = {{left, 0}, {right, 0}};
    const SkColor4f colors[] = {toSkia(gradient.from), toSkia(gradient.to)};
    // Beyond both ends the clamp carries on with the end colours, so shapes that reach past them
    // are still filled.
    return SkGradientShader::MakeLinear(ends, colors, nullptr, nullptr, 2, SkTileMode::kClamp);
}

void SkTextEffectRenderer::setSurface(sk_sp<SkSurface> surface, const SkIRect& bounds, SkISize cell,
                                      float scale) {
    // This state holds for all effects that follow. They use the surface without a check, so it
    // has to be set again after clearCaches.
    surface_ = std::move(surface);
    bounds_ = bounds;
    cell_ = cell;
    scale_ = scale;
}

// The filter makes a shape of what is there already.
void SkTextEffectRenderer::drawBehind(const sk_sp<SkImageFilter>& shape, sk_sp<SkShader> fill,
                                      int times) {
    const SkIRect canvasBounds = SkIRect::MakeWH(surface_->width(), surface_->height());
    // Cuts the bounds down to the surface, as the snapshot must lie within it; with nothing left
    // there is nothing to make a shape of.
    if (!bounds_.intersect(canvasBounds)) return;
    // The snapshot keeps its content while the surface is drawn on, so every repetition below
    // starts from the same picture.
    const sk_sp<SkImage> picture = surface_->makeImageSnapshot(bounds_);
    if (!picture || !shape) return;
    // A blur or an offset reaches past the letters, so the filter is asked how far its result can
    // go.
    SkIRect reached =
        shape->filterBounds(bounds_, SkMatrix::I(), SkImageFilter::kForward_MapDirection);
    if (!reached.intersect(canvasBounds)) return;

    SkPaint paint;
    paint.setBlendMode(SkBlendMode::kDstOver);
    // The shape is the background of this blend and the fill the foreground, so the fill stays
    // only where the shape covers. Without a fill the filter's own colours are drawn.
    paint.setImageFilter(fill ? SkImageFilters::Blend(SkBlendMode::kSrcIn, shape,
                                                      SkImageFilters::Shader(std::move(fill)))
                              : shape);
    SkCanvas* canvas = surface_->getCanvas();
    SkAutoCanvasRestore restore(canvas, true);
    canvas->clipIRect(reached);
    for (int i = 0; i < times; ++i) {
        canvas->drawImage(picture, bounds_.left(), bounds_.top(), kLinear, &paint);
    }
    // The next effect has to see what this one added, or its shape would be cut off at the old
    // edge.
    bounds_.join(reached);
}

void SkTextEffectRenderer::renderUserOutline(float width, const Eigen::Vector4f& color,
                                             const std::optional<TextGradient>& gradient) {
    if (width <= 0 || (!gradient && color.w() <= 0)) return;
    // The letters are thickened by about a third of the width, and the blurred edge, made firm,
    // adds the rest. A width of 6 gives a radius of 2 and a sigma of 1.2; thin outlines still get
    // a radius of 1.
    const float radius = std::max(std::round(width / 3), 1.f);
    const auto band = makeBand(SkImageFilters::Blur(
        0.6f * radius, 0.6f * radius, SkImageFilters::Dilate(radius, radius, nullptr)));
    if (gradient) {
        drawBehind(band, makeGradientShader(*gradient, 0, surface_->width()));
    } else {
        drawBehind(tint(toSkia(color), band));
    }
}

void SkTextEffectRenderer::renderOutline(const RinKakuInfo& info) {
    // In a cell 256 wide a degree of 8 is a sigma of 1 at scale 1.
    const float sigma = cell_.width() * info.degree * scale_ / 2048;
    // Cut to whole pixels before the scale is applied, so the offset keeps its proportion to the
    // text at any scale.
    const float x = scale_ * std::trunc(info.offsetX * cell_.width());
    const float y = scale_ * std::trunc(info.offsetY * cell_.height());
    // Written with a negation so that NaN is turned away along with negative degrees.
    if (!(sigma >= 0) || (sigma == 0 && x == 0 && y == 0)) return;
    // Without a width it is a copy of the letters: a hard shadow.
    const auto band =
        sigma > 0
            ? makeBand(SkImageFilters::Offset(x, y, SkImageFilters::Blur(sigma, sigma, nullptr)))
            : SkImageFilters::Offset(x, y, nullptr);
    SkColor4f color = toSkia(info.color);
    color.fA = std::clamp(info.transparency, 0.f, 1.f);
    if (info.enableTex) {
        // The picture keeps its own colours, as kDstIn takes just the alpha of the colour. The
        // call on the shader relies on getImageShader answering with white where there is no
        // picture.
        drawBehind(band, getImageShader(info.texturePath, surface_->width(), surface_->height())
                             ->makeWithColorFilter(
                                 SkColorFilters::Blend(color.toSkColor(), SkBlendMode::kDstIn)));
    } else {
        drawBehind(tint(color, band));
    }
}

void SkTextEffectRenderer::renderBlur(const RinKakuInfo& info) {
    if (!(info.degree > 0)) return;
    // Below 1 the degree is a share of a tenth of the cell's height, from 1 on it is pixels: 0.5
    // in a cell 100 high is 5, and so is a degree of 5.
    const float sigma =
        scale_ * (info.degree < 1 ? info.degree * cell_.height() / 10 : info.degree);
    if (info.useFixColor) {
        drawBehind(SkImageFilters::Blur(sigma, sigma, nullptr));
    } else {
        drawBehind(
            SkImageFilters::DropShadowOnly(scale_ * std::trunc(info.offsetX * cell_.width()),
                                           scale_ * std::trunc(info.offsetY * cell_.height()),
                                           sigma, sigma, toSkia(info.color).toSkColor(), nullptr));
    }
}

void SkTextEffectRenderer::renderDefaultGlow(const UserParam::Glow& glow) {
    // A strength of 1 gives two layers, 0.5 gives one, and below 0.1 there is none. Since both
    // values are capped at 1, more than two never come about.
    const float length = std::min(glow.length, 1.f), strength = std::min(glow.strength, 1.f);
    if (!(length > 0)) return;
    const float sigma = std::trunc(length * cell_.width() / 15);
    SkColor4f color = toSkia(glow.color);
    color.fA = 1;
    // Layers of the same light make it stronger.
    drawBehind(SkImageFilters::DropShadowOnly(0, 0, sigma, sigma, color.toSkColor(), nullptr),
               nullptr, std::ceil(int(strength * 10) / 5.f));
}

void SkTextEffectRenderer::renderSharpShadow(const UserParam::Shadow& shadow) {
    // The radius only switches the shadow on; its edge stays hard.
    if (!(shadow.radius > 0)) return;
    const auto shift = [&](float offset, int cell) {
        // A full offset of 1 is a tenth of the cell: 0.5 in a cell 200 wide moves the shadow by 10
        // pixels at scale 1.
        return std::trunc(scale_ * std::clamp(offset, -1.f, 1.f) / 10 * cell);
    };
    drawBehind(SkImageFilters::Offset(shift(shadow.offset.x(), cell_.width()),
                                      shift(shadow.offset.y(), cell_.height()),
                                      tint(toSkia(shadow.color), nullptr)));
}

void SkTextEffectRenderer::renderBackground(const std::vector<SkRect>& boxes,
                                            const UserParam::Background& info) {
    SkPaint paint;
    paint.setAntiAlias(true);
    // Puts the boxes under all that is drawn so far. They don't widen bounds_, so a shape made
    // after them would take in just the part of them that lies inside.
    paint.setBlendMode(SkBlendMode::kDstOver);
    SkColor4f color = toSkia(info.color);
    color.fA = std::clamp(info.transparency, 0.f, 1.f);
    if (info.gradient) {
        // One gradient runs across all boxes together instead of starting anew in each.
        SkRect all = SkRect::MakeEmpty();
        for (const SkRect& box : boxes) all.join(box);
        TextGradient gradient = *info.gradient;
        // The gradient's own alpha gives way to the transparency, as the plain colour's does.
        gradient.from.w() = gradient.to.w() = color.fA;
        paint.setShader(makeGradientShader(gradient, all.left(), all.right()));
    } else {
        paint.setColor(color);
    }
    // For a cell 100 wide, a radius of 1 rounds the corners by 50, and each box grows by 25 at the
    // sides and by 10 above and below.
    const float radius = std::max(info.radius, 0.f) * cell_.width() / 2;
    for (const SkRect& box : boxes) {
        surface_->getCanvas()->drawRoundRect(
            box.makeOutset(0.25f * cell_.width(), 0.1f * cell_.width()), radius, radius, paint);
    }
}

void SkTextEffectRenderer::renderSingleChar(SkSurface& letter, SkISize cell,
                                            const std::vector<ShaderUniform>& passes) {
    // The snapshot is in pixels of the surface, while programs work in the canvas's shifted
    // coordinates. Taking the shift back makes point 0 of a canvas moved by 10 read pixel 10, so
    // the letter stays in place from pass to pass.
    const SkMatrix toCell =
        SkMatrix::Translate(-letter.getCanvas()->getTotalMatrix().getTranslateX(),
                            -letter.getCanvas()->getTotalMatrix().getTranslateY());
    for (const ShaderUniform& pass : passes) {
        const std::string& path = pass.effect->shaderPath;
        const sk_sp<SkRuntimeEffect> program = getRuntimeEffect(path);
        // Taken anew for each pass, so a program sees what the one before it made. A program that
        // couldn't be loaded is skipped and the others still run.
        const sk_sp<SkImage> drawn = program ? letter.makeImageSnapshot() : nullptr;
        if (!drawn) continue;

        // The letter comes first, then the pictures in the template's order; the program has to
        // declare its children likewise.
        std::vector<SkRuntimeEffect::ChildPtr> children = {drawn->makeShader(kLinear, toCell)};
        for (const UniformData& uniform : pass.effect->uniforms) {
            if (uniform.type != "sample2D") continue;
            children.push_back(getImageShader(uniform.path, cell.width(), cell.height()));
        }
        SkPaint paint;
        // The program reads the letter and answers with its whole new look, so the old one is
        // replaced and not blended with.
        paint.setBlendMode(SkBlendMode::kSrc);
        paint.setShader(program->makeShader(
            SkData::MakeWithCopy(pass.uniformData.data(), pass.uniformData.size() * sizeof(float)),
            {children.data(), children.size()}));
        if (paint.getShader()) {
            letter.getCanvas()->drawPaint(paint);
        } else {
            av_log(nullptr, AV_LOG_WARNING, "%s: has other uniforms than its template says\n",
                   path.c_str());
            // An empty entry makes getRuntimeEffect answer null from now on, so the warning isn't
            // repeated for every letter and frame.
            programs_[path] = nullptr;
        }
    }
}

void SkTextEffectRenderer::clearCaches() {
    programs_.clear();
    images_.clear();
    surface_ = nullptr;
}

sk_sp<SkRuntimeEffect> SkTextEffectRenderer::getRuntimeEffect(const std::string& path) {
    // The entry is made before the file is read and stays empty on failure, so a bad path is tried
    // and reported once until clearCaches.
    auto [program, added] = programs_.try_emplace(path);
    if (added) {
        std::string error = "can't be read";
        if (const sk_sp<SkData> text = SkData::MakeFromFileName(path.c_str())) {
            auto result = SkRuntimeEffect::MakeForShader(
                SkString(static_cast<const char*>(text->data()), text->size()));
            program->second = std::move(result.effect);
            error.assign(result.errorText.c_str(), result.errorText.size());
            // Compiler messages can span several lines; the log gets them as one.
            std::replace(error.begin(), error.end(), '\n', ' ');
        }
        if (!program->second) {
            av_log(nullptr, AV_LOG_WARNING, "%s: %s\n", path.c_str(), error.c_str());
        }
    }
    return program->second;
}

// Covers that many pixels with the picture; white when there is none.
sk_sp<SkShader> SkTextEffectRenderer::getImageShader(const std::string& path, int width,
                                                     int height) {
    auto [entry, added] = images_.try_emplace(path);
    sk_sp<SkImage>& image = entry->second;
    if (added) {
        if (const auto file = platform::readImage(path)) {
            const SkPixmap pixels(SkImageInfo::Make(file->width, file->height,
                                                    kRGBA_8888_SkColorType, kPremul_SkAlphaType),
                                  file->rgba.data(), size_t(file->width) * 4);
            // Copies the pixels, because those of the file are freed at the end of this block.
            image = SkImage::MakeRasterCopy(pixels);
        } else {
            av_log(nullptr, AV_LOG_WARNING, "%s: no picture\n", path.c_str());
        }
    }
    if (!image) return SkShaders::Color(SK_ColorWHITE);
    // Each axis is stretched by itself: a picture of 200 by 100 on a cell of 100 by 100 is scaled
    // by 0.5 and 1.
    const SkMatrix cover =
        SkMatrix::Scale(float(width) / image->width(), float(height) / image->height());
    return image->makeShader(kLinear, cover);
}

}  // namespace duzevuzuve
