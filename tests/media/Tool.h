/*
 * Runs a command through the shell and gathers its standard output line by line, without trailing
 * white space; if the pipe can't be opened, the list is empty.
 */
#pragma once

#include <cstdio>
#include <string>
#include <vector>

#include "tests/support/Fixtures.h"

// The lines that a built FFmpeg program prints.
inline std::vector<std::string> toolLines(const std::string& program, const std::string& args) {
    std::vector<std::string> lines;
    FILE* pipe = popen((tool(program) + " -v error " + args).c_str(), "r");
    char line[512];
    // A line longer than 511 characters arrives as several entries.
    while (pipe && std::fgets(line, sizeof(line), pipe)) {
        lines.emplace_back(line);
        while (!lines.back().empty() &&
               std::isspace(static_cast<unsigned char>(lines.back().back())))
            lines.back().pop_back();
    }
    if (pipe) pclose(pipe);
    return lines;
}
