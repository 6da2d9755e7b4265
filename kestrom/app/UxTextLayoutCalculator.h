#pragma once

#include <memory>
#include <string>

#include "kestrom/app/UxVec.h"
#include "kestrom/core/Export.h"

namespace duzevuzuve {
class TextAttributeConfiger;
}

// Says how large a caption will be before there is one. Sizes are width and height, measured in
// heights of the frame.
class KESTROM_API UxTextLayoutCalculator {
public:
    UxTextLayoutCalculator();
    ~UxTextLayoutCalculator();

    // As those of OrielTextAttributeConfiger.
    void setText(const std::string& text);
    void setTextFontName(const std::string& name);
    void setTextFontSize(float size);
    void setTextBold(bool on);
    void setTextItalic(bool on);
    void setTextKern(float pixels);
    void setTextAligin(int align);
    void setTextStrokeWidth(float percent);
    void setTextShadowBlurRaduis(float radius);
    void setTextShadowOffset(const UxVec2& offset);

    double lineHeight = 0.1;

    UxVec2 getTextNormSize() const;
    // The text with the line breaks that it needs in a frame of that width / height, where the
    // caption has that scale; `size` receives its size.
    std::string getAutoWrapText(double canvasAspect, const UxVec2& scale, UxVec2* size) const;

private:
    const std::unique_ptr<duzevuzuve::TextAttributeConfiger> text_;
};
