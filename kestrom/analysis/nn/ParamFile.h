#pragma once

#include <string>
#include <vector>

#include "kestrom/analysis/nn/Params.h"

namespace nn {

// One line of a network's text file: a layer, the blobs that it reads and those that it makes.
struct LayerLine {
    std::string type;
    std::string name;
    std::vector<std::string> bottoms;
    std::vector<std::string> tops;
    Params params;
};

// Every blob is made once, and before a layer reads it. Throws a std::runtime_error otherwise, and
// when the file is none of these.
std::vector<LayerLine> readParamFile(const std::string& path);

}  // namespace nn
