#pragma once

#include <cstdlib>
#include <string>

#include "tests/support/Fixtures.h"
#include "tests/support/TemporaryFile.h"

// A temporary file made by the ffmpeg tool; empty when that fails.
inline std::string makeMedia(const std::string& name, const std::string& arguments) {
    const std::string path = temporaryFile(name);
    const std::string command =
        tool("ffmpeg") + " -nostdin -v error -y " + arguments + " '" + path + "'";
    return std::system(command.c_str()) == 0 ? path : "";
}
