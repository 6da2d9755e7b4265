#pragma once

#include <string>
#include <vector>

#include "tests/support/ModelFiles.h"
#include "tests/support/TemporaryFile.h"

// Networks written by hand that stand in for trained ones: they see nothing but colour.

// Looks of an object: the mean of its red, green and blue, in a feature of 512 numbers. Returns the
// path without ".param" and ".bin".
inline std::string colourLooks() {
    std::vector<float> weights(512 * 3, 0);
    for (int i = 0; i < 3; ++i) weights[i * 3 + i] = 1;
    const std::string path = temporaryFile("looks");
    ModelFiles()
        .layer("Input i 0 1 images")
        .layer("Pooling mean 1 1 images means 0=1 4=1")
        .layer("InnerProduct spread 1 1 means output 0=512 1=0 2=1536")
        .tagged(weights)
        .save(path);
    return path;
}
