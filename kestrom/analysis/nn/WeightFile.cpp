/*
 * Hands out a network's weights as float matrices, read front to back. Both readers move on in
 * file_, so the layers must be asked for in the order they are stored and with their exact shapes.
 * Every read goes through take(), which keeps left_ at the number of bytes still unread and throws
 * when a read fails.
 */
#include "kestrom/analysis/nn/WeightFile.h"

#include <filesystem>
#include <stdexcept>

namespace nn {
namespace {

constexpr uint32_t kFloat = 0;
constexpr uint32_t kFloatToo = 0x0002C056;
constexpr uint32_t kHalf = 0x01306B47;

uint64_t count(const std::vector<int>& shape) {
    uint64_t result = 1;
    for (int size : shape) {
        // result is at most INT32_MAX before each step, so a product with a size of 0 or more
        // stays below 2^62. A negative size may wrap, but is refused by its sign.
        result *= static_cast<uint64_t>(size);
        if (size < 0 || result > INT32_MAX) throw std::runtime_error("a layer is too large");
    }
    return result;
}

}  // namespace

WeightFile::WeightFile(const std::string& path) : file_(path, std::ios::binary) {
    std::error_code error;
    left_ = std::filesystem::file_size(path, error);
    if (!file_ || error) throw std::runtime_error("it can't be read");
}

cv::Mat WeightFile::tagged(const std::vector<int>& shape) {
    uint32_t tag = 0;
    take(&tag, sizeof tag);
    if (tag == kFloat || tag == kFloatToo) return plain(shape);
    if (tag != kHalf) throw std::runtime_error("its weights are neither floats nor half floats");
    const uint64_t number = count(shape);
    if (2 * number > left_) throw std::runtime_error("it ends too early");
    cv::Mat halves(1, static_cast<int>(number), CV_16F), floats;
    take(halves.data, 2 * number);
    if (number % 2 != 0) {  // whatever follows begins at a multiple of four bytes
        uint16_t filling = 0;
        // Three halves are 6 bytes; these 2 make it 8.
        take(&filling, sizeof filling);
    }
    halves.convertTo(floats, CV_32F);
    return floats.reshape(1, shape);
}

cv::Mat WeightFile::plain(const std::vector<int>& shape) {
    const uint64_t bytes = 4 * count(shape);
    // Checked before the matrix is made, so that a wrong shape can't ask for memory far beyond the
    // file's size.
    if (bytes > left_) throw std::runtime_error("it ends too early");
    cv::Mat floats(1, static_cast<int>(bytes / 4), CV_32F);
    take(floats.data, bytes);
    return floats.reshape(1, shape);
}

void WeightFile::take(void* to, uint64_t bytes) {
    if (bytes > left_ || !file_.read(static_cast<char*>(to), static_cast<std::streamsize>(bytes))) {
        throw std::runtime_error("it ends too early");
    }
    left_ -= bytes;
}

}  // namespace nn
