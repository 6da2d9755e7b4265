#include "kestrom/text/animated/SkTextLayout.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>

#include "kestrom/core/StringUtils.h"
#include "kestrom/text/ShapedParagraph.h"
#include "kestrom/text/WordBreaker.h"
#include "skia/core/SkFontMetrics.h"
#include "skia/core/SkTypeface.h"

namespace duzevuzuve {
namespace {

std::string makeKey(const FontCluster& cluster) {
    std::string key = cluster.text;
    const auto append = [&](uint32_t number) {
        key.append(reinterpret_cast<const char*>(&number), sizeof(number));
    };
    append(cluster.font.getTypefaceOrDefault()->uniqueID());
    for (const ShapedGlyph& glyph : cluster.glyphs) append(glyph.id);
    return key;
}

// Whether the glyphs are pictures that bring their own colours.
bool isColored(const FontCluster& cluster) {
    const SkTypeface* typeface = cluster.font.getTypefaceOrDefault();
    constexpr SkFontTableTag kPictures[] = {SkSetFourByteTag('C', 'B', 'D', 'T'),
                                            SkSetFourByteTag('C', 'O', 'L', 'R'),
                                            SkSetFourByteTag('s', 'b', 'i', 'x')};
    return std::any_of(std::begin(kPictures), std::end(kPictures),
                       [&](SkFontTableTag tag) { return typeface->getTableSize(tag) > 0; });
}

// Joins the clusters of each letter, such as those of its marks.
std::vector<FontCluster> joinLetters(std::vector<FontCluster> clusters, const std::string& text) {
    const std::vector<size_t> ends = breakCharacters(text);
    const auto letterOf = [&](const FontCluster& cluster) {
        return std::upper_bound(ends.begin(), ends.end(), cluster.offset);
    };
    std::vector<FontCluster> letters;
    for (FontCluster& cluster : clusters) {
        if (letters.empty() || letterOf(letters.back()) != letterOf(cluster) ||
            letters.back().font != cluster.font) {
            letters.push_back(std::move(cluster));
            continue;
        }
        FontCluster& letter = letters.back();
        letter.text = letter.offset < cluster.offset ? letter.text + cluster.text
                                                     : cluster.text + letter.text;
        letter.offset = std::min(letter.offset, cluster.offset);
        letter.glyphs.insert(letter.glyphs.end(), cluster.glyphs.begin(), cluster.glyphs.end());
        letter.width += cluster.width;
    }
    return letters;
}

LineToken shapeAndTokenizeLine(const std::string& text, const SkTextFontManager& fonts,
                               float letterSpacing,
                               ShapeDirection direction = ShapeDirection::guess) {
    ShapedParagraph shaped(text, fonts.getFont(), fonts.getFallbackFont(), letterSpacing == 0,
                           direction);
    LineToken line{.rightToLeft = shaped.rightToLeft};
    std::set<size_t> words;
    for (const TextRange& word : breakWords(text)) words.insert(word.begin);
    for (const FontCluster& cluster : joinLetters(std::move(shaped.clusters), text)) {
        line.clusters.push_back({makeKey(cluster), cluster.text, cluster.width,
                                 buildClusterBlob(cluster, cluster.font), isColored(cluster),
                                 cluster.isSpace(), cluster.offset,
                                 words.contains(cluster.offset)});
        line.width = std::trunc(line.width + cluster.width + letterSpacing);
    }
    if (!line.clusters.empty()) line.width = std::trunc(line.width - letterSpacing);
    return line;
}

// Whether a line may end between two neighbours, in whichever direction they are read.
bool isBetweenWords(const ClusterToken& left, const ClusterToken& right) {
    return left.isSpace || (left.offset > right.offset ? left : right).startsWord;
}

// Without the spaces at the end.
float measureLetters(const std::vector<ClusterToken>& letters, float letterSpacing) {
    float start = 0, seen = 0;
    for (const ClusterToken& letter : letters) {
        const float end = std::trunc(start + letter.width);
        start = std::trunc(end + letterSpacing);
        if (!letter.isSpace) seen = end;
    }
    return seen;
}

// Lines end behind the letter after which there is no room for another one as wide, or before the
// word that it is in.
std::vector<LineToken> splitLineToken(const LineToken& paragraph, float frameWidth,
                                      float letterSpacing) {
    const std::vector<ClusterToken>& letters = paragraph.clusters;
    std::vector<LineToken> lines;
    for (size_t first = 0, next; first < letters.size(); first = next) {
        float start = 0;
        for (next = first; next < letters.size();) {
            const float width = letters[next++].width, end = std::trunc(start + width);
            if (frameWidth - width <= end) break;
            start = std::trunc(end + letterSpacing);
        }
        while (next < letters.size() && letters[next].isSpace) ++next;  // these need no room
        size_t word = next;
        while (word < letters.size() && word > first &&
               !isBetweenWords(letters[word - 1], letters[word]))
            --word;
        if (word > first) next = word;

        LineToken& line = lines.emplace_back();
        line.rightToLeft = paragraph.rightToLeft;
        line.clusters.assign(letters.begin() + first, letters.begin() + next);
        line.width = measureLetters(line.clusters, letterSpacing);
    }
    // The start of the paragraph comes first.
    if (paragraph.rightToLeft) std::reverse(lines.begin(), lines.end());
    return lines;
}

// Lines of a paragraph that mixes writing directions: filled in the order of reading, and then each
// arranged as it is written.
std::vector<LineToken> splitMixedLineToken(LineToken paragraph, const std::string& text,
                                           float frameWidth, const SkTextFontManager& fonts,
                                           float letterSpacing) {
    const auto direction =
        paragraph.rightToLeft ? ShapeDirection::rightToLeft : ShapeDirection::leftToRight;
    std::ranges::sort(paragraph.clusters, {}, &ClusterToken::offset);
    paragraph.rightToLeft = false;
    std::vector<LineToken> lines;
    for (const LineToken& line : splitLineToken(paragraph, frameWidth, letterSpacing)) {
        const size_t begin = line.clusters.front().offset;
        const ClusterToken& last = line.clusters.back();
        std::string words = text.substr(begin, last.offset + last.text.size() - begin);
        words.erase(words.find_last_not_of(' ') + 1);
        if (words.empty()) continue;
        lines.push_back(shapeAndTokenizeLine(words, fonts, letterSpacing, direction));
    }
    return lines;
}

bool mixesDirections(const LineToken& line) {
    const auto& clusters = line.clusters;
    return !std::ranges::is_sorted(clusters, {}, &ClusterToken::offset) &&
           !std::ranges::is_sorted(clusters, std::greater(), &ClusterToken::offset);
}

// A text without lines, in the font's size.
ParaghToken measure(const SkTextFontManager& fonts) {
    SkFontMetrics metrics;
    fonts.getFont().getMetrics(&metrics);
    ParaghToken result;
    result.lineHeight =
        std::abs(metrics.fAscent) + std::abs(metrics.fDescent) + std::abs(metrics.fLeading);
    result.baselineOffset = (metrics.fAscent + metrics.fDescent) / 2;
    return result;
}

// The text in the font's size, in lines that the frame is wide enough for.
ParaghToken layOut(const TextLetters& letters, const TextAttr& attr, float frameWidth,
                   const SkTextFontManager& fonts) {
    const float size = fonts.getFont().getSize();
    const float scale = attr.fontSize > 0 ? size / attr.fontSize : 1;
    ParaghToken result = measure(fonts);
    result.lineHeight *= letters.lineSpacing;
    const float spacing =
        letters.charSpacing != 0 ? scale * letters.charSpacing : size * attr.charSpacing / 1000;
    result.letterSpacing = std::clamp(spacing, -10'000.f, 10'000.f);
    result.extraOffset = -attr.basicOffset * scale;

    for (const std::string& text : split(letters.text, '\n')) {
        LineToken paragraph = shapeAndTokenizeLine(text, fonts, result.letterSpacing);
        if (paragraph.width == 0) continue;
        if (paragraph.width < frameWidth) {
            result.lines.push_back(std::move(paragraph));
        } else {
            const bool mixed = mixesDirections(paragraph);
            for (LineToken& line :
                 mixed ? splitMixedLineToken(std::move(paragraph), text, frameWidth, fonts,
                                             result.letterSpacing)
                       : splitLineToken(paragraph, frameWidth, result.letterSpacing)) {
                result.lines.push_back(std::move(line));
            }
        }
    }
    return result;
}

}  // namespace

int ParaghToken::countClusters() const {
    int count = 0;
    for (const LineToken& line : lines) count += line.clusters.size();
    return count;
}

float ParaghToken::getWidth() const {
    float width = 0;
    for (const LineToken& line : lines) width = std::max(width, line.width);
    return width;
}

ParaghToken adapteTextToCanvas(const TextLetters& letters, const TextData& data,
                               SkTextFontManager& fonts) {
    float width = data.frameWidth, height = data.frameHeight;
    if (width <= 0 || height <= 0) {
        width = std::trunc(data.compositeWidth * 0.6f);
        height = std::trunc(data.compositeHeight * 0.9f);
    }
    if (letters.vertical) std::swap(width, height);

    for (float size = letters.size;;) {
        fonts.setSize(size);
        ParaghToken result = layOut(letters, *data.attr, width, fonts);
        const float filled = result.getHeight() / std::max(height, 1.f);
        if (filled <= 0.95f || size == 1) return result;
        size = std::max(size / (filled > 1.05f ? std::sqrt(filled) : filled + 0.075f), 1.f);
    }
}

ParaghToken adapteCanvasToText(const TextLetters& letters, SkTextFontManager& fonts) {
    fonts.setSize(letters.size);
    ParaghToken result = measure(fonts);
    result.letterSpacing = letters.charSpacing;
    result.padding = letters.size / 2;
    for (const std::string& text : split(letters.text, '\n')) {
        LineToken line = shapeAndTokenizeLine(text, fonts, result.letterSpacing);
        if (line.clusters.empty()) continue;
        line.width += 2 * result.padding;
        result.lines.push_back(std::move(line));
    }
    return result;
}

}  // namespace duzevuzuve
