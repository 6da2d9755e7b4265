#pragma once

#include <string>

#include "tests/support/ModelFiles.h"
#include "tests/support/TemporaryFile.h"

// A network for pictures between others, written by hand: it takes everything to move to the right,
// by so many pixels of its input from one picture to the next. Returns its name; it lies in the
// folder of the temporary files.
inline std::string steadyMotion(float pixels) {
    const std::string name = "motion" + std::to_string(pixels);
    ModelFiles()
        .layer("Input first 0 1 in0")
        .layer("Input second 0 1 in1")
        .layer("Input moment 0 1 in2")
        .layer("Split split 1 2 in2 a b")
        .layer("Convolution flow 1 1 a out0 0=4 1=1 5=1 6=4")
        .tagged({-pixels, 0, -pixels, 0})
        .plain({0, 0, pixels, 0})
        .layer("Convolution mask 1 1 b out1 0=1 1=1 5=1 6=1")
        .tagged({-1})
        .plain({1})
        .save(temporaryFile(name));
    return name;
}
