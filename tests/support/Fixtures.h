#pragma once

#include <string>

// The path of a piece of test media; tests/support/make-fixtures says what there is.
std::string fixture(const std::string& name);

// The path of a program of the FFmpeg that the engine is built with: "ffmpeg" or "ffprobe".
std::string tool(const std::string& name);

// The path of a file that the tests can't make, tests/references/NAME: a picture that somebody
// looked at and found right, or what another program or an earlier version has written.
std::string reference(const std::string& name);
