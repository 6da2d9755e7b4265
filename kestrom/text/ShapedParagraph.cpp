#include "kestrom/text/ShapedParagraph.h"

#include <fribidi.h>
#include <hb.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <numeric>

#include "kestrom/text/SkTextFontManager.h"
#include "kestrom/text/Unicode.h"
#include "skia/core/SkTypeface.h"

namespace {

// A stretch of one direction and one script.
struct Run {
    size_t begin, end;  // characters
    bool rightToLeft;
    int place;  // where it starts among all characters as they are seen
};

bool isCommon(hb_script_t script) {
    return script == HB_SCRIPT_COMMON || script == HB_SCRIPT_INHERITED ||
           script == HB_SCRIPT_UNKNOWN;
}

std::vector<Run> splitRuns(const std::vector<Utf8Character>& characters, ShapeDirection start,
                           bool& rightToLeft) {
    const int count = characters.size();
    std::vector<FriBidiChar> codepoints(count);
    std::transform(characters.begin(), characters.end(), codepoints.begin(),
                   [](const Utf8Character& character) { return character.codepoint; });
    std::vector<FriBidiCharType> types(count);
    std::vector<FriBidiBracketType> brackets(count);
    std::vector<FriBidiLevel> levels(count);
    fribidi_get_bidi_types(codepoints.data(), count, types.data());
    fribidi_get_bracket_types(codepoints.data(), count, types.data(), brackets.data());

    // Without memory to sort it the text is drawn as it was typed.
    std::vector<FriBidiStrIndex> seen(count), places(count);
    std::iota(seen.begin(), seen.end(), 0);
    FriBidiParType direction = start == ShapeDirection::guess         ? FRIBIDI_PAR_ON
                               : start == ShapeDirection::rightToLeft ? FRIBIDI_PAR_RTL
                                                                      : FRIBIDI_PAR_LTR;
    if (fribidi_get_par_embedding_levels_ex(types.data(), brackets.data(), count, &direction,
                                            levels.data()) &&
        !fribidi_reorder_line(FRIBIDI_FLAGS_DEFAULT, types.data(), count, 0, direction,
                              levels.data(), nullptr, seen.data())) {
        std::iota(seen.begin(), seen.end(), 0);
    }
    rightToLeft = FRIBIDI_IS_RTL(direction);
    for (int i = 0; i < count; ++i) places[seen[i]] = i;

    std::vector<Run> runs;
    hb_script_t script = HB_SCRIPT_COMMON;
    for (int i = 0; i < count; ++i) {
        const hb_script_t next = hb_unicode_script(hb_unicode_funcs_get_default(), codepoints[i]);
        const bool otherScript = !isCommon(next) && !isCommon(script) && next != script;
        if (i == 0 || levels[i] != levels[i - 1] || otherScript) {
            runs.push_back({size_t(i), size_t(i), bool(levels[i] & 1), places[i]});
            script = next;
        }
        if (!isCommon(next)) script = next;
        runs.back().end = i + 1;
        runs.back().place = std::min(runs.back().place, places[i]);
    }
    std::sort(runs.begin(), runs.end(), [](auto& a, auto& b) { return a.place < b.place; });
    return runs;
}

// Marks, joiners and the like stay with the character before them, in one typeface.
bool belongsToPrevious(const ShapedCluster& previous, const ShapedCluster& cluster) {
    constexpr char kJoiner[] = "\u200D";
    if (previous.text.ends_with(kJoiner)) return true;
    const char32_t first = decodeUtf8(cluster.text, 0).codepoint;
    const int kind = u_getIntPropertyValue(first, UCHAR_GRAPHEME_CLUSTER_BREAK);
    return kind == U_GCB_EXTEND || kind == U_GCB_ZWJ || kind == U_GCB_SPACING_MARK;
}

// Signs and digits that most fonts have are asked for as coloured pictures by what follows them.
bool isAskedForAsEmoji(const ShapedCluster& cluster, std::string_view text) {
    constexpr char kEmojiStyle[] = "\uFE0F";
    const size_t length = decodeUtf8(text, cluster.offset).length;
    return text.substr(cluster.offset + length).starts_with(kEmojiStyle);
}

// For each cluster of the text that the font lacks, the typeface to take it from; null for all
// others.
std::vector<SkTypeface*> findTypefaces(const std::vector<ShapedCluster>& clusters,
                                       std::string_view text, bool rightToLeft,
                                       const SkFont& fallbackFont) {
    std::vector<SkTypeface*> typefaces(clusters.size());
    const ShapedCluster* previous = nullptr;
    SkTypeface* typeface = nullptr;
    for (size_t n = 0; n < clusters.size(); ++n) {  // in reading order
        const size_t i = rightToLeft ? clusters.size() - 1 - n : n;
        if (!previous || !typeface || !belongsToPrevious(*previous, clusters[i])) {
            typeface = nullptr;
            const bool emoji = isAskedForAsEmoji(clusters[i], text);
            if (emoji || clusters[i].isMissing()) {
                SkFont font = fallbackFont;
                altFont(font, decodeUtf8(clusters[i].text, 0).codepoint, emoji);
                typeface = font.getTypefaceOrDefault();
            }
        }
        typefaces[i] = typeface;
        previous = &clusters[i];
    }
    return typefaces;
}

}  // namespace

ShapedParagraph::ShapedParagraph(std::string_view text, const SkFont& font,
                                 const SkFont& fallbackFont, bool ligatures, ShapeDirection start) {
    if (text.empty()) return;
    const auto append = [&](std::vector<ShapedCluster> shaped, const SkFont& shapedWith,
                            uint32_t offset) {
        for (ShapedCluster& cluster : shaped) {
            cluster.offset += offset;
            clusters.push_back({std::move(cluster), shapedWith});
        }
    };

    const std::vector<Utf8Character> characters = decodeUtf8(text);
    for (const Run& run : splitRuns(characters, start, rightToLeft)) {
        const uint32_t start = characters[run.begin].offset;
        const uint32_t end = characters[run.end - 1].offset + characters[run.end - 1].length;
        const std::string_view runText = text.substr(start, end - start);
        const auto direction =
            run.rightToLeft ? ShapeDirection::rightToLeft : ShapeDirection::leftToRight;

        const std::vector<ShapedCluster> shaped = shapeLine(runText, font, direction, ligatures);
        const auto typefaces = findTypefaces(shaped, runText, run.rightToLeft, fallbackFont);
        for (size_t i = 0, next; i < shaped.size(); i = next) {
            next = i + 1;
            while (next < shaped.size() && typefaces[next] == typefaces[i]) ++next;
            if (!typefaces[i]) {
                append({shaped.begin() + i, shaped.begin() + next}, font, start);
                continue;
            }
            const auto& first = run.rightToLeft ? shaped[next - 1] : shaped[i];
            const auto& last = run.rightToLeft ? shaped[i] : shaped[next - 1];
            SkFont other = fallbackFont;
            other.setTypeface(sk_ref_sp(typefaces[i]));
            append(shapeLine(
                       runText.substr(first.offset, last.offset + last.text.size() - first.offset),
                       other, direction),
                   other, start + first.offset);
        }
    }
}
