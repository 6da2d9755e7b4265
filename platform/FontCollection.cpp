#include "platform/FontCollection.h"

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "platform/Fonts.h"
#include "skia/core/SkGraphics.h"

namespace platform {
namespace {

int distance(const SkTypeface& typeface, SkFontStyle wanted) {
    const bool italic = wanted.slant() != SkFontStyle::kUpright_Slant;
    return std::abs(typeface.fontStyle().weight() - wanted.weight()) +
           (typeface.isItalic() == italic ? 0 : 1000);
}

// The first where both are as near; null only without either.
sk_sp<SkTypeface> nearer(sk_sp<SkTypeface> a, sk_sp<SkTypeface> b, SkFontStyle wanted) {
    return !a || (b && distance(*b, wanted) < distance(*a, wanted)) ? b : a;
}

template <auto destroy>
struct Destroyer {
    void operator()(auto* object) const { destroy(object); }
};

// Skia asks the machine for families only.
sk_sp<SkTypeface> openByPostScriptName(SkFontMgr& machine, const std::string& name) {
    const std::unique_ptr<FcPattern, Destroyer<FcPatternDestroy>> wanted(
        FcPatternBuild(nullptr, FC_POSTSCRIPT_NAME, FcTypeString, name.c_str(), nullptr));
    const std::unique_ptr<FcObjectSet, Destroyer<FcObjectSetDestroy>> asked(
        FcObjectSetBuild(FC_FILE, FC_INDEX, nullptr));
    const std::unique_ptr<FcFontSet, Destroyer<FcFontSetDestroy>> fonts(
        FcFontList(nullptr, wanted.get(), asked.get()));
    FcChar8* file = nullptr;
    int index = 0;
    if (!fonts || fonts->nfont == 0 ||
        FcPatternGetString(fonts->fonts[0], FC_FILE, 0, &file) != FcResultMatch ||
        FcPatternGetInteger(fonts->fonts[0], FC_INDEX, 0, &index) != FcResultMatch) {
        return nullptr;
    }
    return machine.makeFromFile(reinterpret_cast<const char*>(file), index);
}

}  // namespace

std::string registerFontFile(const std::string& path) {
    return FontCollection::shared().registerFile(path);
}

FontCollection& FontCollection::shared() {
    static auto* collection = [] {
        SkGraphics::Init();         // lets Skia use all that the processor can
        return new FontCollection;  // outlives every thread that draws text
    }();
    return *collection;
}

std::string FontCollection::registerFile(const std::string& path) {
    std::lock_guard lock(mutex_);
    std::string& first = registeredFiles_[path];
    if (!first.empty()) return first;
    for (int i = 0; auto typeface = machine_->makeFromFile(path.c_str(), i); ++i) {
        SkString family, name;
        typeface->getFamilyName(&family);
        if (!typeface->getPostScriptName(&name)) name = family;
        if (first.empty()) first = name.c_str();
        registered_.emplace(name.c_str(), typeface);
        if (family != name) registered_.emplace(family.c_str(), typeface);
    }
    return first;
}

sk_sp<SkTypeface> FontCollection::findLocked(const std::string& name, SkFontStyle style) {
    sk_sp<SkTypeface> nearest;
    const auto [begin, end] = registered_.equal_range(name);
    for (auto it = begin; it != end; ++it) {
        nearest = nearer(nearest, it->second, style);
    }
    if (nearest && distance(*nearest, style) == 0) return nearest;
    auto [entry, added] = found_.try_emplace({name, style.weight(), style.slant()});
    if (added) {
        const char* family = name.empty() ? nullptr : name.c_str();
        entry->second.reset(machine_->matchFamilyStyle(family, style));
        if (!entry->second && family) entry->second = openByPostScriptName(*machine_, name);
    }
    return nearer(nearest, entry->second, style);
}

sk_sp<SkTypeface> FontCollection::find(const std::string& name, SkFontStyle style) {
    std::lock_guard lock(mutex_);
    auto typeface = findLocked(name, style);
    if (!typeface) return typeface;
    // A PostScript name stands for one style, which is kept; its family may have more of it.
    const SkFontStyle own = typeface->fontStyle();
    const bool bold = style.weight() > SkFontStyle::kNormal_Weight;
    const SkFontStyle wanted(bold ? std::max(own.weight(), style.weight()) : own.weight(),
                             own.width(), typeface->isItalic() ? own.slant() : style.slant());
    if (distance(*typeface, wanted) == 0) return typeface;
    SkString family;
    typeface->getFamilyName(&family);
    return nearer(typeface, findLocked(family.c_str(), wanted), wanted);
}

sk_sp<SkTypeface> FontCollection::open(const std::string& path) {
    std::lock_guard lock(mutex_);
    auto& typeface = opened_[path];
    if (!typeface) typeface = machine_->makeFromFile(path.c_str());
    return typeface;
}

sk_sp<SkTypeface> FontCollection::findFor(int32_t codepoint, const std::string& language) {
    std::lock_guard lock(mutex_);
    auto [entry, added] = foundFor_.try_emplace({language, codepoint});
    if (added) {
        const char* languages[] = {language.c_str()};
        entry->second.reset(machine_->matchFamilyStyleCharacter(
            nullptr, SkFontStyle(), languages, language.empty() ? 0 : 1, codepoint));
    }
    return entry->second;
}

}  // namespace platform
