#pragma once

#include "kestrom/effects/Effect.h"
#include "kestrom/text/TextPainter.h"

namespace duzevuzuve {

struct TextProp;

// Lets the properties of an effect set the looks of its text. The effect answers its address for
// the interface "textconfiger".
class TextAttributeConfiger {
public:
    TextAttributeConfiger();

    static void addSubtitleProp(EffectDesc& desc);

    // For the effect's own hooks; answer whether the name is one of these properties.
    bool onCheckSubtitleProp(const std::string& name, const PropValue& value);
    bool onCheckSubtitleStrProp(const std::string& name, const PropStrValue& value);

    // Takes over what the effect's properties say now, without waiting for its next frame.
    void copyFrom(const Effect& effect);

    // Of the outline, or else of the letters. An empty one brings the single colour back.
    void setGradientColor(bool stroke, const TextGradientColor& gradient);

    TextPainter& getPainter() { return painter_; }

private:
    template <class Read>
    void set(const TextProp& prop, Read&& read);

    TextPainter painter_;
};

}  // namespace duzevuzuve
