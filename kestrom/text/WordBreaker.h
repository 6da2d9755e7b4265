#pragma once

#include <cstddef>
#include <string>
#include <vector>

struct TextRange {
    size_t begin, end;  // bytes
};

// The pieces of a line that a line break must leave whole: words with their punctuation, without
// the spaces behind them. Knows the words of languages that are written without spaces.
std::vector<TextRange> breakWords(const std::string& line);

// Where characters end as people count them: one of several parts, such as a flag, is one, and an
// invisible mark of direction is a part of the next one.
std::vector<size_t> breakCharacters(const std::string& text);
