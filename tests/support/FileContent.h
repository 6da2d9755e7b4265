/*
 * Reads and writes whole files as raw bytes; a file that can't be opened reads as empty.
 */
#pragma once

#include <fstream>
#include <iterator>
#include <string>

inline std::string contentOf(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Answers the path.
inline std::string writeFile(const std::string& path, const std::string& content) {
    // The unnamed stream closes here, so the content is written out before the path returns.
    std::ofstream(path, std::ios::binary) << content;
    return path;
}
