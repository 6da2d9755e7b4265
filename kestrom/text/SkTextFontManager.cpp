#include "kestrom/text/SkTextFontManager.h"

#include <unicode/uchar.h>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/Snapshot.h"
#include "platform/Device.h"
#include "platform/FontCollection.h"

namespace {

constexpr float kSlant = -0.2f;

Snapshot<std::string>& fallbackLangCode() {
    static Snapshot<std::string> code("zh-CN");
    return code;
}

}  // namespace

SkTextFontManager::SkTextFontManager() {
    update();
}

template <class T>
bool SkTextFontManager::change(T& member, const T& value) {
    if (member == value) return false;
    member = value;
    update();
    return true;
}

bool SkTextFontManager::setFontPath(const std::string& path) {
    byPath_ |= path != path_;
    return change(path_, path);
}

bool SkTextFontManager::setFontName(const std::string& name) {
    byPath_ &= name == name_;
    if (name != name_ && !platform::FontCollection::shared().find(name, SkFontStyle())) {
        av_log(nullptr, AV_LOG_WARNING, "no font is named %s\n", name.c_str());
    }
    return change(name_, name);
}

bool SkTextFontManager::setBold(bool bold) {
    return change(bold_, bold);
}
bool SkTextFontManager::setLean(bool lean) {
    return change(lean_, lean);
}
bool SkTextFontManager::setSize(float size) {
    return change(size_, size);
}
bool SkTextFontManager::setScaleX(float scale) {
    return change(scaleX_, scale);
}

void SkTextFontManager::update() {
    auto& fonts = platform::FontCollection::shared();
    const SkFontStyle style(bold_ ? SkFontStyle::kBold_Weight : SkFontStyle::kNormal_Weight,
                            SkFontStyle::kNormal_Width,
                            lean_ ? SkFontStyle::kItalic_Slant : SkFontStyle::kUpright_Slant);
    const bool byPath = byPath_ && !path_.empty();
    auto typeface = byPath ? fonts.open(path_) : nullptr;
    if (!typeface) typeface = fonts.find(name_, style);
    if (typeface || byPath) font_.setTypeface(std::move(typeface));
    for (SkFont* font : {&font_, &fallbackFont_}) {
        const auto typeface = font->refTypefaceOrDefault();
        font->setSize(size_);
        font->setScaleX(scaleX_);
        font->setEmbolden(bold_ && !typeface->isBold());
        font->setSkewX(lean_ && !typeface->isItalic() ? kSlant : 0);
    }
}

std::string getSystemLangCode() {
    const auto& languages = platform::Device::current().languages;
    return languages.empty() ? fallbackLangCode().get() : languages.front();
}

void setFallbackLangCode(const std::string& code) {
    fallbackLangCode().set(code);
}

void altFont(SkFont& font, char32_t codepoint, bool asEmoji) {
    // Fonts with coloured emoji say that this is their language.
    const bool emoji = asEmoji || u_hasBinaryProperty(codepoint, UCHAR_EMOJI_PRESENTATION) ||
                       u_hasBinaryProperty(codepoint, UCHAR_EXTENDED_PICTOGRAPHIC);
    const std::string language = emoji ? "und-zsye" : getSystemLangCode();
    auto typeface = platform::FontCollection::shared().findFor(codepoint, language);
    if (typeface) font.setTypeface(std::move(typeface));
}
