#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "kestrom/core/Serializer.h"

// Writes 16-bit sound to a WAV file, to listen to a stage of the engine while looking for a fault.
class wav_writer {
public:
    explicit wav_writer(std::string path) : path_(std::move(path)) {}
    ~wav_writer() { close(); }

    bool open(unsigned sampleRate, unsigned channels);
    bool isopen() const { return file_ != nullptr; }
    void write(const short* samples, int frames);
    void close();  // completes the header

private:
    void writeHeader();

    const std::string path_;
    std::unique_ptr<FileSerializer> file_;
    unsigned sampleRate_ = 0;
    unsigned channels_ = 0;
    int64_t frames_ = 0;
};
