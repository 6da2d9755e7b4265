#pragma once

#include <cstdlib>
#include <fstream>
#include <string>
#include <vector>

#include "tests/support/Fixtures.h"
#include "tests/support/TemporaryFile.h"

// A temporary file made by the ffmpeg tool; empty when that fails.
inline std::string makeMedia(const std::string& name, const std::string& arguments) {
    const std::string path = temporaryFile(name);
    const std::string command =
        tool("ffmpeg") + " -nostdin -v error -y " + arguments + " '" + path + "'";
    return std::system(command.c_str()) == 0 ? path : "";
}

// A temporary file of several, one behind the other.
inline std::string joinMedia(const std::string& name, const std::vector<std::string>& pieces) {
    const std::string path = temporaryFile(name);
    std::ofstream whole(path, std::ios::binary);
    for (const std::string& piece : pieces) whole << std::ifstream(piece, std::ios::binary).rdbuf();
    return path;
}
