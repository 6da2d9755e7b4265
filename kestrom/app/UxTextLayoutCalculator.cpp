/*
 * Measures text with the engine's own text painter, without a caption. The setters store
 * attributes in the one painter that text_ owns, and the two getters measure what it holds at that
 * moment, so set everything before asking. The line height isn't stored there: it goes along with
 * each measurement, and a change counts from the next one.
 */
#include "kestrom/app/UxTextLayoutCalculator.h"

#include "kestrom/app/Numbers.h"
#include "kestrom/text/TextAttributeConfiger.h"

using Attribute = duzevuzuve::TextPainterAttribute;

UxTextLayoutCalculator::UxTextLayoutCalculator()
    : text_(std::make_unique<duzevuzuve::TextAttributeConfiger>()) {}

// Defined here, where TextAttributeConfiger is a complete type; the header only declares it, and
// unique_ptr can't delete it there.
UxTextLayoutCalculator::~UxTextLayoutCalculator() = default;

void UxTextLayoutCalculator::setText(const std::string& text) {
    text_->getPainter().setText(text);
}

void UxTextLayoutCalculator::setTextFontName(const std::string& name) {
    text_->getPainter().setAttribute(&Attribute::fontName, name);
}

void UxTextLayoutCalculator::setTextFontSize(float size) {
    // A size that isn't a number is ignored and the earlier one stays, as in the other setters
    // that take floats.
    if (areNumbers(size)) text_->getPainter().setAttribute(&Attribute::fontSize, size);
}

void UxTextLayoutCalculator::setTextBold(bool on) {
    text_->getPainter().setAttribute(&Attribute::bold, on);
}

void UxTextLayoutCalculator::setTextItalic(bool on) {
    text_->getPainter().setAttribute(&Attribute::italic, on);
}

void UxTextLayoutCalculator::setTextKern(float pixels) {
    if (areNumbers(pixels)) text_->getPainter().setAttribute(&Attribute::letterSpacing, pixels);
}

void UxTextLayoutCalculator::setTextAligin(int align) {
    text_->getPainter().setAttribute(&Attribute::alignment, align);
}

void UxTextLayoutCalculator::setTextStrokeWidth(float percent) {
    if (areNumbers(percent)) text_->getPainter().setAttribute(&Attribute::strokeWidth, percent);
}

void UxTextLayoutCalculator::setTextShadowBlurRaduis(float radius) {
    if (areNumbers(radius)) text_->getPainter().setAttribute(&Attribute::shadowBlurRadius, radius);
}

void UxTextLayoutCalculator::setTextShadowOffset(const UxVec2& offset) {
    // One bad coordinate rejects both, so the offset never changes by half.
    if (!areNumbers(offset.x, offset.y)) return;
    text_->getPainter().setAttribute(&Attribute::shadowOffset, Eigen::Vector2f(offset.x, offset.y));
}

UxVec2 UxTextLayoutCalculator::getTextNormSize() const {
    const Eigen::Vector2f size = text_->getPainter().getNormalTextSize(lineHeight);
    return {size.x(), size.y()};
}

std::string UxTextLayoutCalculator::getAutoWrapText(double canvasAspect, const UxVec2& scale,
                                                    UxVec2* size) const {
    std::string wrapped;
    // One call gives both results: it returns the size and writes the broken text into `wrapped`.
    const Eigen::Vector2f wrappedSize = text_->getPainter().getNormalAutoWrapTextSize(
        {float(canvasAspect), scale.y, float(lineHeight)}, wrapped);
    // Callers who want just the text may pass null.
    if (size) *size = {wrappedSize.x(), wrappedSize.y()};
    return wrapped;
}
