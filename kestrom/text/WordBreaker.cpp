/*
 * Finds where text may be cut, with ICU's break iterators running over its UTF-8 bytes, so all
 * positions are byte offsets. Both functions open their iterators through openBreaker and answer
 * with an empty list when that fails.
 */
#include "kestrom/text/WordBreaker.h"

#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/utext.h>

#include <memory>

#include "kestrom/text/SkTextFontManager.h"
#include "kestrom/text/Unicode.h"

namespace {

using Breaker = std::unique_ptr<UBreakIterator, decltype(&ubrk_close)>;

// The iterator reads the caller's bytes in place, so the text must outlive it. ICU calls do
// nothing once the error is set, which is why one check at the end is enough.
Breaker openBreaker(UBreakIteratorType type, const std::string& text) {
    UErrorCode error = U_ZERO_ERROR;
    Breaker breaker(ubrk_open(type, getSystemLangCode().c_str(), nullptr, 0, &error), ubrk_close);
    UText bytes = UTEXT_INITIALIZER;
    utext_openUTF8(&bytes, text.data(), text.size(), &error);
    ubrk_setUText(breaker.get(), &bytes, &error);  // keeps a copy of the UText
    utext_close(&bytes);
    if (U_FAILURE(error)) breaker.reset();
    return breaker;
}

}  // namespace

std::vector<TextRange> breakWords(const std::string& line) {
    const Breaker lines = openBreaker(UBRK_LINE, line);
    const Breaker words = openBreaker(UBRK_WORD, line);
    std::vector<TextRange> ranges;
    if (!lines || !words) return ranges;
    size_t begin = 0;
    for (int32_t end; (end = ubrk_next(lines.get())) != UBRK_DONE;) {
        // Chinese lines may end behind any character; inside a word they read badly.
        if (!ubrk_isBoundary(words.get(), end)) continue;
        // "Hi  you" breaks at 4, and the search back from 3 finds the "i" at 1, so the piece is 0
        // to 2. A piece of nothing but blanks is dropped.
        const size_t last = line.find_last_not_of(" \t", end - 1);
        if (last != line.npos && last >= begin) ranges.push_back({begin, last + 1});
        begin = end;
    }
    return ranges;
}

std::vector<size_t> breakCharacters(const std::string& text) {
    const Breaker characters = openBreaker(UBRK_CHARACTER, text);
    std::vector<size_t> ends;
    if (!characters) return ends;
    for (int32_t begin = 0, end; (end = ubrk_next(characters.get())) != UBRK_DONE; begin = end) {
        const char32_t first = decodeUtf8(text, begin).codepoint;
        // Leaving out the end of a three-byte mark before an "a" makes both one character that
        // ends at 4. A mark at the very end of the text gets no end.
        if (!u_hasBinaryProperty(first, UCHAR_BIDI_CONTROL)) ends.push_back(end);
    }
    return ends;
}
