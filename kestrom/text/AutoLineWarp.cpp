#include "kestrom/text/AutoLineWarp.h"

#include <cmath>

#include "kestrom/text/WordBreaker.h"

namespace duzevuzuve {

std::vector<std::string> wrapLines(const FontDrawer& drawer, const std::string& text,
                                   float maxWidth) {
    std::vector<std::string> lines;
    for (const std::string& line : splitStringByLine(text)) {
        const std::vector<float> widths = drawer.getTextWidths(line);
        size_t start = 0;
        for (const TextRange& word : breakWords(line)) {
            if (word.begin == start || widths[word.end] - widths[start] <= maxWidth) continue;
            lines.push_back(line.substr(start, word.begin - start));
            start = word.begin;
        }
        lines.push_back(line.substr(start));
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
