#include "kestrom/text/animated/SkTextPainter.h"

#include <algorithm>
#include <cmath>

#include "kestrom/core/FFmpeg.h"
#include "skia/core/SkCanvas.h"
#include "skia/core/SkFontMetrics.h"

namespace duzevuzuve {
namespace {

constexpr int kMaxSide = 4096;
constexpr int kTimeStep = 30;  // milliseconds between two pictures of a moving text

bool isDrawable(const TextData& data) {
    const auto fits = [](int side) { return side > 0 && side <= kMaxSide; };
    return data.attr && fits(data.compositeWidth) && fits(data.compositeHeight);
}

// What distinguishes the pictures of two letters that look the same without programs.
std::string makeKey(const std::vector<ShaderUniform>& passes) {
    std::string key;
    for (const ShaderUniform& pass : passes) {
        key.append(reinterpret_cast<const char*>(pass.uniformData.data()),
                   pass.uniformData.size() * sizeof(float));
    }
    return key;
}

// The part of a surface with anything on it, and a pixel around for smoothing. All of one on the
// GPU, where empty pixels cost little.
SkIRect findInk(SkSurface& surface) {
    const SkIRect whole = SkIRect::MakeSize(surface.imageInfo().dimensions());
    SkPixmap pixels;
    if (!surface.peekPixels(&pixels)) return whole;
    SkIRect ink = SkIRect::MakeEmpty();
    const auto isInk = [](uint32_t pixel) { return pixel != 0; };
    for (int y = 0; y < whole.height(); ++y) {
        const uint32_t* row = pixels.addr32(0, y);
        const uint32_t* end = row + whole.width();
        const uint32_t* first = std::find_if(row, end, isInk);
        if (first == end) continue;
        while (!isInk(end[-1])) --end;
        ink.join(SkIRect::MakeLTRB(first - row, y, end - row, y + 1));
    }
    if (ink.isEmpty()) return ink;
    ink.outset(1, 1);
    ink.intersect(whole);
    return ink;
}

}  // namespace

SkTextPainter::SkTextPainter(const std::string& configPath) : data_(loadTextTemplate(configPath)) {
    if (data_ && !isDrawable(*data_)) {
        av_log(nullptr, AV_LOG_WARNING, "%s: has no text, or no canvas of 1 to %d pixels\n",
               configPath.c_str(), kMaxSide);
        data_.reset();
    }
    if (data_) look_ = makeTextLook(*data_->attr, std::nullopt, user_);
}

SkTextPainter::SkTextPainter() : plain_(true) {
    data_.emplace().attr.emplace().fontSize = 128;
    look_ = makeTextLook(*data_->attr, std::nullopt, user_);
}

SkTextPainter::~SkTextPainter() {
    dropPictures();
}

void SkTextPainter::setUserParam(const UserParam& param) {
    if (!data_ || param == user_) return;
    if (param.effectPath != user_.effectPath) {
        effects_ = param.effectPath.empty() ? std::nullopt : loadTextEffects(param.effectPath);
        drawn_.reset();
    }
    user_ = param;
    look_ = makeTextLook(*data_->attr, effects_ ? effects_->solid : std::nullopt, user_);
    dirty_ = true;
}

void SkTextPainter::setHighLightRange(const std::vector<CharacterRange>& ranges) {
    dirty_ |= ranges != highlights_;
    highlights_ = ranges;
}

void SkTextPainter::setAnimaPath(const std::string& path) {
    if (path == animationPath_) return;
    animationPath_ = path;
    const auto other = path.empty() ? std::nullopt : loadTextTemplate(path);
    animation_ = other ? std::optional(other->animation) : std::nullopt;
    dirty_ = true;
}

void SkTextPainter::setCurvePath(const CurvePath& curve) {
    dirty_ |= curve != curve_;
    curve_ = curve;
}

SkISize SkTextPainter::updateTextLayout() {
    updateLayout();
    return {int(paragraph_.getWidth() + 0.1f * cell_.width()),
            int(paragraph_.getHeight() + 0.2f * cell_.width())};
}

std::optional<DrawResult> SkTextPainter::drawNormalText(const std::shared_ptr<SkiaContext>& skia,
                                                        int width, int height, int x, int time) {
    const SkISize size = updateTextLayout();
    TextData& data = *data_;
    const int offset = x + (size.width() - width) / 2;
    dirty_ |= width != data.compositeWidth || height != data.compositeHeight ||
              offset != data.offsetHorizon;
    data.compositeWidth = width;
    data.compositeHeight = height;
    data.offsetHorizon = offset;
    data.frameWidth = size.width();
    data.frameHeight = size.height();
    return drawTemplate(skia, time);
}

std::optional<DrawResult> SkTextPainter::drawTemplate(const std::shared_ptr<SkiaContext>& skia,
                                                      int time) {
    if (!data_ || !isDrawable(*data_)) return std::nullopt;
    KeyedTime keyed = getAnimation().keyed;
    keyed.add(getEffects().keyed);
    time = keyed.reduce(time / kTimeStep * kTimeStep);

    if (skia_.lock() != skia) {
        dropPictures();
        skia_ = skia;
    } else if (!dirty_ && time == drawnTime_) {
        return result_;
    }
    result_.reset();
    skia->run([&] {
        texture_ = nullptr;
        if (!updateSurface(surface_, {data_->compositeWidth, data_->compositeHeight})) return;
        updateLayout();
        if (!updateSurface(letterSurface_, {cell_.width() + 2 * margin_.width(),
                                            cell_.height() + 2 * margin_.height()}))
            return;
        if (!drawn_ || drawn_->letters != look_.letters || drawn_->color != look_.color) {
            images_.clear();
        }
        drawn_ = look_;
        draw(time);
        texture_ = skia->makeTexture(*surface_);
        if (const uint32_t id = SkiaContext::getTextureId(texture_.get())) {
            result_ = {id, uint32_t(surface_->width()), uint32_t(surface_->height()), ++version_};
        }
    });
    dirty_ = false;
    drawnTime_ = time;
    return result_;
}

void SkTextPainter::dropPictures() {
    const auto drop = [&] {
        surface_ = letterSurface_ = nullptr;
        texture_ = nullptr;
        images_.clear();
        effectRenderer_.clearCaches();
    };
    if (const auto skia = skia_.lock()) {
        skia->run(drop);
    } else {
        drop();  // the GPU has forgotten them already
    }
    drawn_.reset();
}

// Of that size, with whatever was drawn on it before.
bool SkTextPainter::updateSurface(sk_sp<SkSurface>& surface, SkISize size) {
    if (!surface || surface->imageInfo().dimensions() != size) {
        surface = skia_.lock()->createSurface(size.width(), size.height());
    }
    return surface != nullptr;
}

void SkTextPainter::updateLayout() {
    const TextLetters& letters = look_.letters;
    if (laidOut_ == letters) return;
    laidOut_ = letters;
    fonts_ = SkTextFontManager();
    fonts_.setFontPath(letters.fontPath);
    fonts_.setFontName(letters.fontName);
    fonts_.setBold(letters.bold);
    fonts_.setLean(letters.lean);
    fonts_.setScaleX(letters.scaleX);
    if (plain_) {
        paragraph_ = adapteCanvasToText(letters, fonts_);
        const int side = paragraph_.lineHeight * 1.2f;
        cell_ = {side, side};
        updateMargin();
        return;
    }
    paragraph_ = adapteTextToCanvas(letters, *data_, fonts_);
    const int side = fonts_.getFont().getSize() * 1.3f;
    const int most = std::max(data_->compositeWidth, data_->compositeHeight);
    const bool given = data_->effectWidth > 0 && data_->effectHeight > 0;
    cell_ = {std::min(given ? data_->effectWidth : side, most),
             std::min(given ? data_->effectHeight : side, most)};
    updateMargin();
}

// A template's cells suit its own text: the user's may be larger, or have wider letters.
void SkTextPainter::updateMargin() {
    SkFontMetrics metrics;
    fonts_.getFont().getMetrics(&metrics);
    float width = 0;
    for (const LineToken& line : paragraph_.lines) {
        for (const ClusterToken& cluster : line.clusters) width = std::max(width, cluster.width);
    }
    // Slanted letters are wider than their room in the line, and accents may be higher.
    const float more = fonts_.getFont().getSize() / 4;
    const auto overhang = [=](float letter, int cell) {
        return std::max(int(std::ceil((std::min<float>(letter + more, kMaxSide) - cell) / 2)), 0);
    };
    margin_ = {overhang(width, cell_.width()),
               overhang(metrics.fDescent - metrics.fAscent, cell_.height())};
}

void SkTextPainter::draw(int time) {
    const bool vertical = look_.letters.vertical;
    const float fontSize = fonts_.getFont().getSize();
    const float scale = fontSize / look_.letters.size;
    const std::vector<EffectData>& effects = getEffects().effects;
    const UserParam::Background background = getBackground(time);

    TextFrame frame{.canvas = surface_->imageInfo().dimensions(),
                    .cell = cell_,
                    .width = vertical ? data_->frameHeight : data_->frameWidth,
                    .arrangement = look_.arrangement,
                    .vertical = vertical,
                    .boxes = background.mode,
                    .fontSize = fontSize,
                    .curve = curve_};
    if (data_->frameWidth <= 0 || data_->frameHeight <= 0) frame.width = frame.canvas.width();
    const TextPlacement placement = placeText(
        paragraph_, calculateAnima(getAnimation().units, time, paragraph_.countClusters()), frame);

    SkCanvas* canvas = surface_->getCanvas();
    // The lines of a vertical text are drawn from left to right on a canvas that lies on its side.
    const auto drawInFrame = [&](auto&& draw) {
        SkAutoCanvasRestore restore(canvas, true);
        canvas->translate(data_->offsetHorizon, data_->offsetVertical);
        if (vertical) canvas->rotate(90, frame.canvas.width() / 2, frame.canvas.height() / 2);
        draw();
    };

    canvas->clear(SK_ColorTRANSPARENT);
    SkIRect covered = SkIRect::MakeEmpty();
    drawInFrame([&] {
        covered = drawLetters(placement.clusters, time, false);
        if (look_.gradient) {
            // Across the canvas, wherever on it the text lies.
            const float left = plain_     ? 0
                               : vertical ? -data_->offsetVertical
                                          : -data_->offsetHorizon;
            SkPaint paint;
            paint.setShader(makeGradientShader(*look_.gradient, left, left + frame.canvas.width()));
            paint.setBlendMode(SkBlendMode::kSrcIn);
            canvas->drawPaint(paint);
        }
        covered.join(drawLetters(placement.clusters, time, true));  // these keep their colours
    });

    effectRenderer_.setSurface(surface_, covered, cell_, scale);
    effectRenderer_.renderUserOutline(scale * look_.outlineWidth, look_.outlineColor,
                                      look_.outlineGradient);
    for (const RinKakuInfo& layer : getRinkakuVector(effects, time)) {
        layer.blur ? effectRenderer_.renderBlur(layer) : effectRenderer_.renderOutline(layer);
    }
    if (look_.glow.on) effectRenderer_.renderDefaultGlow(look_.glow);
    effectRenderer_.renderSharpShadow(look_.shadow);
    drawInFrame([&] { effectRenderer_.renderBackground(placement.boxes, background); });
}

// The template's, unless the user wants another one that isn't wholly transparent.
UserParam::Background SkTextPainter::getBackground(int time) const {
    const auto& wanted = look_.background;
    if (wanted && wanted->transparency != 0) return *wanted;
    UserParam::Background background = getBgInfoFromEffectList(getEffects().effects, time);
    if (wanted) background.gradient = wanted->gradient;
    return background;
}

SkIRect SkTextPainter::drawLetters(const std::vector<PlacedCluster>& clusters, int time,
                                   bool emoji) {
    SkCanvas* canvas = surface_->getCanvas();
    SkRect covered = SkRect::MakeEmpty();
    for (const PlacedCluster& placed : clusters) {
        const ClusterToken& cluster = *placed.cluster;
        if (cluster.isEmoji != emoji) continue;
        const bool highlighted =
            highlights_.empty() ||
            std::any_of(highlights_.begin(), highlights_.end(), [&](const CharacterRange& range) {
                return range.first <= placed.index && placed.index <= range.last;
            });
        std::vector<ShaderUniform> passes;
        if (highlighted && !emoji && !cluster.isSpace) {
            passes = makeShaderParams(getEffects().effects, cell_.width(), cell_.height(), time,
                                      placed.index);
        }
        const auto& [image, part] =
            images_.get(cluster.key + makeKey(passes), [&] { return drawLetter(cluster, passes); });
        if (!image) continue;
        const SkRect place =
            SkMatrix::RectToRect(SkRect::Make(cell_), placed.cell).mapRect(SkRect::Make(part));

        SkAutoCanvasRestore restore(canvas, true);
        canvas->rotate(placed.rotation, placed.pivot.x(), placed.pivot.y());
        SkPaint paint;
        paint.setAntiAlias(true);
        paint.setAlphaf(placed.alpha);
        canvas->drawImageRect(image, place, SkSamplingOptions(SkFilterMode::kLinear), &paint);
        covered.join(canvas->getTotalMatrix().mapRect(place));
    }
    return covered.roundOut();
}

SkTextPainter::LetterPicture SkTextPainter::drawLetter(const ClusterToken& cluster,
                                                       const std::vector<ShaderUniform>& passes) {
    SkCanvas* canvas = letterSurface_->getCanvas();
    canvas->clear(SK_ColorTRANSPARENT);
    SkAutoCanvasRestore restore(canvas, true);
    canvas->translate(margin_.width(), margin_.height());
    if (look_.fill && cluster.blob) {
        SkPaint paint;
        paint.setAntiAlias(true);
        paint.setColor(toSkia(look_.color));
        canvas->drawTextBlob(cluster.blob, int((cell_.width() - cluster.width) / 2),
                             int(cell_.height() / 2 - paragraph_.baselineOffset), paint);
    }
    effectRenderer_.renderSingleChar(*letterSurface_, cell_, passes);
    const SkIRect ink = findInk(*letterSurface_);
    return {ink.isEmpty() ? nullptr : letterSurface_->makeImageSnapshot(ink),
            ink.makeOffset(-margin_.width(), -margin_.height())};
}

}  // namespace duzevuzuve
