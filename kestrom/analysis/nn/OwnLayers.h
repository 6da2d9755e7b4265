/*
 * Declares the functions that make the program's own layers. They share one signature, with the
 * parameters of a layer's line and the weight file, so that they can be called alike whether or
 * not a layer has weights. The layer that comes back belongs to the caller.
 */
#pragma once

#include <memory>

#include "kestrom/analysis/nn/Layer.h"

// The layers of the file format that OpenCV doesn't have, or computes in another way.
namespace nn {

std::unique_ptr<Layer> makeBinaryOp(const Params& params, WeightFile&);
std::unique_ptr<Layer> makeUnaryOp(const Params& params, WeightFile&);
std::unique_ptr<Layer> makeHardSwish(const Params& params, WeightFile&);
std::unique_ptr<Layer> makeReduction(const Params& params, WeightFile&);

// These four change only the shape and keep the values in their order, so their layers can work in
// place.
std::unique_ptr<Layer> makeReshape(const Params& params, WeightFile&);
std::unique_ptr<Layer> makeFlatten(const Params& params, WeightFile&);
std::unique_ptr<Layer> makeSqueeze(const Params& params, WeightFile&);
std::unique_ptr<Layer> makeExpandDims(const Params& params, WeightFile&);

// These copy values into blobs of another size: a piece, several pieces, or the whole with a
// border around it.
std::unique_ptr<Layer> makeSlice(const Params& params, WeightFile&);
std::unique_ptr<Layer> makeCrop(const Params& params, WeightFile&);
std::unique_ptr<Layer> makePadding(const Params& params, WeightFile& weights);

std::unique_ptr<Layer> makeMatMul(const Params& params, WeightFile&);
std::unique_ptr<Layer> makeGemm(const Params& params, WeightFile& weights);

// The first three of these work on pictures and take a vector as a picture of one pixel.
std::unique_ptr<Layer> makeInterp(const Params& params, WeightFile&);
std::unique_ptr<Layer> makePixelShuffle(const Params& params, WeightFile&);
std::unique_ptr<Layer> makeAdaptivePooling(const Params& params, WeightFile&);
std::unique_ptr<Layer> makeInstanceNorm(const Params& params, WeightFile& weights);

}  // namespace nn
