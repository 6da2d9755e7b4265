/*
 * Keeps a waveform in a cache file: a fixed header, then the raw 16-bit points. Reading accepts a
 * file only if its header and its size agree, and deletes it otherwise, so that a caller can build
 * it again. Writing goes to a part file that takes the place of the old one once all is written.
 */
#include "kestrom/jobs/waveform/WFPCMFile.h"

#include <filesystem>
#include <fstream>

#include "kestrom/core/FFmpeg.h"
#include "platform/FileReplacement.h"

namespace duzevuzuve {
namespace {

// Little-endian, with the samples behind it.
struct Header {
    int32_t version = 1006;
    int32_t rate = 0;
    int32_t channels = 1;
    int32_t sampleSize = sizeof(int16_t);
    int32_t sampleCount = 0;
    int32_t max = 0;
};
// The struct is read and written as it lies in memory, so its size is part of the file format.
static_assert(sizeof(Header) == 24);

// The size must match exactly: 100 points need 24 + 200 = 224 bytes. The product is taken in 64
// bits, so a large count can't overflow it.
bool fits(const Header& header, int64_t fileSize) {
    const Header expected;
    return header.version == expected.version && header.channels == expected.channels &&
           header.sampleSize == expected.sampleSize && header.rate > 0 && header.sampleCount > 0 &&
           fileSize == int64_t(sizeof(Header)) + int64_t{header.sampleCount} * header.sampleSize;
}

}  // namespace

bool WFPCMFile::readAllSamples(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) return false;
    Header header;
    file.read(reinterpret_cast<char*>(&header), sizeof(header));
    std::error_code error;
    // A file shorter than the header has already failed the stream. If the size can't be read it
    // becomes -1, which never fits. Only then is the count used to allocate.
    if (file && fits(header, int64_t(std::filesystem::file_size(path, error)))) {
        samples.resize(header.sampleCount);
        file.read(reinterpret_cast<char*>(samples.data()),
                  std::streamsize(samples.size() * sizeof(int16_t)));
        rate = header.rate;
        max = int16_t(header.max);
        if (file) return true;
    }
    av_log(nullptr, AV_LOG_ERROR, "%s is no waveform of this version\n", path.c_str());
    samples.clear();
    std::filesystem::remove(path, error);
    return false;
}

bool WFPCMFile::write(const std::string& path) const {
    platform::FileReplacement replacement(path);
    if (replacement.create() != 0) return false;
    Header header;
    header.rate = rate;
    header.sampleCount = int32_t(samples.size());
    header.max = int16_t(max);
    std::ofstream file(replacement.partPath(), std::ios::binary);
    file.write(reinterpret_cast<const char*>(&header), sizeof(header));
    file.write(reinterpret_cast<const char*>(samples.data()),
               std::streamsize(samples.size() * sizeof(int16_t)));
    // Closing flushes what is buffered, so a late write error still shows in the stream before
    // finish() is called.
    file.close();
    return file && replacement.finish() == 0;
}

}  // namespace duzevuzuve
