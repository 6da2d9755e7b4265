#pragma once

#include <string>

namespace duzevuzuve {

// What went wrong, for programs and for people.
struct EngineError {
    // An error that has no word of its own is known by its text.
    explicit EngineError(const std::string& text) : code(text), text(text) {}
    EngineError(std::string code, std::string text)
        : code(std::move(code)), text(std::move(text)) {}

    std::string code;  // the engine's own word, "AVMuxerWriteError"; hosts compare it
    std::string text;  // "film.mp4: the disk is full"
};

// What an errno or an error of FFmpeg means to whoever asked for a file: "the disk is full".
std::string describeError(int error);
// Why a file can't be opened for reading; the given reason where nothing keeps it from being read.
std::string describeUnreadableFile(const std::string& path, const std::string& reason);

}  // namespace duzevuzuve
