#pragma once

#include <string>

#include "kestrom/analysis/nn/Graph.h"

namespace nn {

struct LayerLine;
class WeightFile;

// Adds one layer of the file to the graph; one blob for each of its outputs.
using AddLayer = Graph::Blobs (*)(Graph&, const LayerLine&, const Graph::Blobs& inputs,
                                  WeightFile&);

// Null for a type that this engine doesn't know.
AddLayer findLayer(const std::string& type);

}  // namespace nn
