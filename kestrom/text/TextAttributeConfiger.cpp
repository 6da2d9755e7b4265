#include "kestrom/text/TextAttributeConfiger.h"

#include <variant>

namespace duzevuzuve {
namespace {

using Attribute = TextPainterAttribute;

}  // namespace

struct TextProp {
    const char* name;
    std::variant<bool Attribute::*, int Attribute::*, float Attribute::*,
                 Eigen::Vector2f Attribute::*, Eigen::Vector4f Attribute::*>
        attribute;
    float def = 0, min = 0, max = 1;  // of a number
};

namespace {

const TextProp kTextProps[] = {
    {"fontsize", &Attribute::fontSize, 50, 0, 200},
    {"bold", &Attribute::bold},
    {"italic", &Attribute::italic},
    {"kern", &Attribute::letterSpacing, 0, 0, 30},
    {"tcolor", &Attribute::textColor},
    {"strokecolor", &Attribute::strokeColor},
    {"strokewidth", &Attribute::strokeWidth, 0, 0, 50},
    {"shadowraduis", &Attribute::shadowBlurRadius, 0, 0, 100},
    {"shadowoffset", &Attribute::shadowOffset},
    {"shadowcolor", &Attribute::shadowColor},
    {"align", &Attribute::alignment, 0, 0, 3},
    {"fixaspect", &Attribute::fixAspect, 0, 0.02f, 60},
    {"autowrap", &Attribute::autoWrap},
};

const std::pair<const char*, std::string Attribute::*> kTextStrProps[] = {
    {"fontname", &Attribute::fontName},
    {"fontpath", &Attribute::fontPath},
};

const Eigen::Vector4f kBlack(0, 0, 0, 1);

}  // namespace

TextAttributeConfiger::TextAttributeConfiger() {
    // What a property says until somebody sets it is also what is drawn.
    painter_.setAttribute(&Attribute::fontSize, 50.f);
    painter_.setAttribute(&Attribute::strokeColor, kBlack);
    painter_.setAttribute(&Attribute::shadowColor, kBlack);
}

void TextAttributeConfiger::addSubtitleProp(EffectDesc& desc) {
    for (const TextProp& prop : kTextProps) {
        std::visit(
            [&]<class T>(T Attribute::*) {
                if constexpr (std::is_same_v<T, Eigen::Vector4f>) {
                    desc.addProp(prop.name, kBlack);
                } else if constexpr (std::is_same_v<T, Eigen::Vector2f>) {
                    desc.addProp(prop.name, Eigen::Vector2f(0, 0));
                } else if constexpr (std::is_same_v<T, float>) {
                    desc.addProp(prop.name, prop.def, prop.min, prop.max);
                } else {
                    desc.addProp(prop.name, int(prop.def), int(prop.min), int(prop.max));
                }
            },
            prop.attribute);
    }
    for (const auto& [name, attribute] : kTextStrProps) desc.addProp(name, std::string());
    desc.addProp("text", std::string());
}

template <class Read>
void TextAttributeConfiger::set(const TextProp& prop, Read&& read) {
    std::visit(
        [&]<class T>(T Attribute::*attribute) {
            // The kind that properties keep such a value as.
            using Kind =
                std::conditional_t<std::is_integral_v<T>, int64_t,
                                   std::conditional_t<std::is_same_v<T, float>, double, T>>;
            painter_.setAttribute(attribute, T(read.template operator()<Kind>()));
        },
        prop.attribute);
}

bool TextAttributeConfiger::onCheckSubtitleProp(const std::string& name, const PropValue& value) {
    for (const TextProp& prop : kTextProps) {
        if (name != prop.name) continue;
        set(prop, [&]<class Kind>() { return value.get<Kind>(-1); });
        return true;
    }
    return false;
}

bool TextAttributeConfiger::onCheckSubtitleStrProp(const std::string& name,
                                                   const PropStrValue& value) {
    if (name == "text") {
        painter_.setText(value.getString(-1));
        return true;
    }
    for (const auto& [prop, attribute] : kTextStrProps) {
        if (name != prop) continue;
        painter_.setAttribute(attribute, value.getString(-1));
        return true;
    }
    return false;
}

void TextAttributeConfiger::copyFrom(const Effect& effect) {
    for (const TextProp& prop : kTextProps) {
        set(prop, [&]<class Kind>() { return effect.read<Kind>(prop.name); });
    }
    for (const auto& [name, attribute] : kTextStrProps) {
        painter_.setAttribute(attribute, effect.getStringVal(name));
    }
    painter_.setText(effect.getStringVal("text"));
}

void TextAttributeConfiger::setGradientColor(bool stroke, const TextGradientColor& gradient) {
    painter_.setAttribute(stroke ? &Attribute::strokeGradient : &Attribute::textGradient, gradient);
}

}  // namespace duzevuzuve
