#include "kestrom/text/AutoLineWarp.h"

#include <fribidi.h>

#include <cmath>

#include "kestrom/text/Unicode.h"
#include "kestrom/text/WordBreaker.h"

namespace duzevuzuve {
namespace {

std::vector<FriBidiCharType> getBidiTypes(const std::string& line) {
    std::vector<FriBidiCharType> types;
    for (const Utf8Character& character : decodeUtf8(line))
        types.push_back(fribidi_get_bidi_type(character.codepoint));
    return types;
}

// An invisible letter of the direction that the line is read in, as its first letter tells.
std::string getDirectionMark(const std::string& line) {
    const std::vector<FriBidiCharType> types = getBidiTypes(line);
    const auto direction = fribidi_get_par_direction(types.data(), int(types.size()));
    return direction == FRIBIDI_PAR_RTL ? "\u200F" : "\u200E";
}

bool isMostlyReadFromRight(const std::string& line) {
    int right = 0;
    for (const FriBidiCharType type : getBidiTypes(line))
        if (FRIBIDI_IS_LETTER(type)) right += FRIBIDI_IS_RTL(type) ? 1 : -1;
    return right > 0;
}

}  // namespace

std::vector<std::string> wrapLines(const FontDrawer& drawer, const std::string& text,
                                   float maxWidth) {
    std::vector<std::string> lines;
    for (const std::string& line : splitStringByLine(text)) {
        const std::vector<float> widths = drawer.getTextWidths(line);
        std::string mark = getDirectionMark(line);
        // It may only begin with a Latin name. One that begins in Hebrew is never taken for
        // English: those often have more Latin letters.
        const std::string markOfFurther = isMostlyReadFromRight(line) ? "\u200F" : mark;
        // One that begins with a word of the other direction is still read like the whole.
        const auto add = [&](const std::string& part) {
            lines.push_back(getDirectionMark(part) == mark ? part : mark + part);
            mark = markOfFurther;
        };
        size_t start = 0;
        for (const TextRange& word : breakWords(line)) {
            if (word.begin == start || widths[word.end] - widths[start] <= maxWidth) continue;
            add(line.substr(start, word.begin - start));
            start = word.begin;
        }
        add(line.substr(start));
    }
    return lines;
}

std::string joinLines(const std::vector<std::string>& lines) {
    std::string text;
    for (const std::string& line : lines) {
        if (&line != &lines.front()) text += '\n';
        text += line;
    }
    return text;
}

std::string wrapCaption(const FontDrawer& drawer, const std::string& text,
                        const CaptionPlace& place) {
    constexpr float kUsableWidth = 0.95f;
    const float canvasHeight = drawer.getFontHeight() / std::abs(place.lineHeight * place.scale);
    auto lines = wrapLines(drawer, text, canvasHeight * place.canvasAspect * kUsableWidth);
    // Blank lines stand out more than they were typed.
    for (std::string& line : lines) {
        if (line.empty()) line += '\n';
    }
    return joinLines(lines);
}

}  // namespace duzevuzuve
