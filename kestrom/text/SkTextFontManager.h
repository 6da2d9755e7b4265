#pragma once

#include <string>

#include "skia/core/SkFont.h"

// The fonts that a text is drawn in. Setters answer whether glyphs that were measured or drawn
// before are out of date.
class SkTextFontManager {
public:
    SkTextFontManager();

    // Whichever came last chooses the typeface. In place of a file that holds no font it is the
    // name, or else the default one; a name that nobody knows changes nothing.
    bool setFontPath(const std::string& path);
    bool setFontName(const std::string& name);

    // A typeface of the family where there is one, else the same one made thicker or slanted.
    bool setBold(bool bold);
    bool setLean(bool lean);

    bool setSize(float size);
    bool setScaleX(float scale);

    const SkFont& getFont() const { return font_; }
    // For characters that the font lacks: see altFont().
    const SkFont& getFallbackFont() const { return fallbackFont_; }

private:
    template <class T>
    bool change(T& member, const T& value);
    void update();

    std::string path_;
    std::string name_;
    bool byPath_ = false;
    bool bold_ = false;
    bool lean_ = false;
    float size_ = 12;
    float scaleX_ = 1;

    SkFont font_;
    SkFont fallbackFont_;
};

// The language that the user reads, as a tag such as zh-CN.
std::string getSystemLangCode();
// What counts where the system doesn't say.
void setFallbackLangCode(const std::string& code);

// A typeface that has the character, if wanted as a coloured picture; the font's own where nobody
// has it.
void altFont(SkFont& font, char32_t codepoint, bool asEmoji = false);
