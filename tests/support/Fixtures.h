#pragma once

#include <string>

// The path of a piece of test media; tests/support/make-fixtures says what there is.
std::string fixture(const std::string& name);

// The path of a program of the FFmpeg that the engine is built with: "ffmpeg" or "ffprobe".
std::string tool(const std::string& name);

// The path of a picture that somebody looked at and found right: tests/references/NAME.
std::string reference(const std::string& name);
