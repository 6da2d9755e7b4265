#include "kestrom/text/AutoLineWarp.h"

namespace duzevuzuve {

std::vector<std::string> wrapLine(const FontDrawer& drawer, const std::string& line,
                                  const std::vector<TextRange>& words, float maxWidth) {
    const std::vector<float> widths = drawer.getTextWidths(line);
    std::vector<std::string> pieces;
    size_t start = 0;
    for (const TextRange& word : words) {
        if (word.begin == start || widths[word.end] - widths[start] <= maxWidth) continue;
        pieces.push_back(line.substr(start, word.begin - start));
        start = word.begin;
    }
    pieces.push_back(line.substr(start));
    return pieces;
}

AutoLineWarp::AutoLineWarp(const std::string& text) {
    for (std::string& line : splitStringByLine(text)) {
        auto words = breakWords(line);
        lines_.push_back({std::move(line), std::move(words)});
    }
}

bool AutoLineWarp::wrap(const FontDrawer& drawer, const Place& place) {
    if (!wrapped_.empty() && place == place_) return false;
    place_ = place;
    wrapped_.clear();
    constexpr float kUsableWidth = 0.95f;
    const float canvasHeight = drawer.getFontHeight() / std::abs(place.lineHeight * place.scale);
    const float maxWidth = canvasHeight * place.canvasAspect * kUsableWidth;
    for (const Line& line : lines_) {
        for (const std::string& piece : wrapLine(drawer, line.text, line.words, maxWidth)) {
            if (!wrapped_.empty()) wrapped_ += '\n';
            wrapped_ += piece;
        }
        // A blank line stands out more than it was typed.
        if (line.text.empty()) wrapped_ += '\n';
    }
    return true;
}

}  // namespace duzevuzuve
