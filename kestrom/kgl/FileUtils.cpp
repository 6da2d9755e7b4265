#include "kestrom/kgl/FileUtils.h"

#include <fstream>
#include <iterator>
#include <stdexcept>

namespace KGL {

std::string ReadFileString(const std::string& filename) {
    std::ifstream file(filename, std::ios::binary);
    if (!file) throw std::runtime_error("failed to open file: " + filename);
    return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace KGL
