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

// A segmentation network for squares of pure colours on dark ground, one of each colour: red is
// class 0, green 1, blue 2. From each anchor on a square it looks in four directions for as long as
// the colour goes on, up to 64 pixels of its input.
inline std::string colourSegmentation() {
    constexpr int kReach = 64;
    constexpr int kBins = 16;
    ModelFiles files;
    files
        .layer("Input i 0 1 in0")
        // Each colour becomes 1 or 0, whatever the grain.
        .layer("Convolution clean 1 1 in0 clean 0=3 1=1 5=1 6=9 9=3 -23310=2,0,1")
        .tagged({100, 0, 0, 0, 100, 0, 0, 0, 100})
        .plain({-60, -60, -60})
        .layer("Split s 1 7 clean c0 c1 c2 c3 c4 c5 c6")
        .layer("Pooling small 1 1 c6 small 0=1 1=4 2=4 5=1")
        .layer("Convolution prototypes 1 1 small out2 0=3 1=1 5=1 6=9")
        .tagged({20, 0, 0, 0, 20, 0, 0, 0, 20})
        .plain({-10, -10, -10});
    for (int i = 0; i < 3; ++i) {
        const int stride = 8 << i, half = stride / 2 + 1;
        const std::string n = std::to_string(i), step = " 3=" + std::to_string(stride);
        const std::string reach = std::to_string(2 * kReach), thin = std::to_string(half);
        const std::string pad = std::to_string(kReach - stride / 2);

        // How far each colour reaches to the left and right, and whether it is here at all.
        std::vector<float> weights(size_t(9 * 3 * half * 2 * kReach), 0);
        for (int out = 0; out < 9; ++out) {
            float* row = &weights[size_t(((out * 3 + out % 3) * half + half - 1) * 2 * kReach)];
            if (out < 3) std::fill_n(row, kReach, 1.f);
            if (out / 3 == 1) std::fill_n(row + kReach, kReach, 1.f);
            if (out >= 6) row[kReach] = 1;
        }
        files
            .layer("Convolution lr" + n + " 1 1 c" + std::to_string(2 * i) + " lr" + n +
                   " 0=9 1=" + reach + " 11=" + thin + step + " 4=" + pad + " 14=0 15=" + pad +
                   " 16=0 6=" + std::to_string(weights.size()))
            .tagged(weights);
        // The same up and down.
        weights.assign(size_t(6 * 3 * half * 2 * kReach), 0);
        for (int out = 0; out < 6; ++out) {
            for (int y = 0; y < kReach; ++y) {
                const int row = out < 3 ? y : y + kReach;
                weights[size_t(((out * 3 + out % 3) * 2 * kReach + row) * half + half - 1)] = 1;
            }
        }
        files
            .layer("Convolution tb" + n + " 1 1 c" + std::to_string(2 * i + 1) + " tb" + n +
                   " 0=6 1=" + thin + " 11=" + reach + step + " 4=0 14=" + pad + " 15=0 16=" + pad +
                   " 6=" + std::to_string(weights.size()))
            .tagged(weights)
            .layer("Slice a" + n + " 1 3 lr" + n + " l" + n + " r" + n + " h" + n +
                   " -23300=3,3,3,3")
            .layer("Slice b" + n + " 1 2 tb" + n + " t" + n + " d" + n + " -23300=2,3,3")
            .layer("Split h" + n + " 1 6 h" + n + " h0" + n + " h1" + n + " h2" + n + " h3" + n +
                   " h4" + n + " h5" + n)
            .layer("BinaryOp l" + n + " 2 1 l" + n + " h0" + n + " left" + n + " 0=2")
            .layer("BinaryOp t" + n + " 2 1 t" + n + " h1" + n + " top" + n + " 0=2")
            .layer("BinaryOp r" + n + " 2 1 r" + n + " h2" + n + " right" + n + " 0=2")
            .layer("BinaryOp d" + n + " 2 1 d" + n + " h3" + n + " bottom" + n + " 0=2")
            .layer("Concat sides" + n + " 4 1 left" + n + " top" + n + " right" + n + " bottom" +
                   n + " sides" + n);
        // Wide steps measure small squares badly, so they are less sure.
        const float sure = 12 - float(i);
        // A bell around the distance, whose mean is the distance.
        std::vector<float> bins(size_t(4 * kBins * 12), 0), bell;
        for (int bin = 0; bin < 4 * kBins; ++bin) {
            const auto place = float(bin % kBins);
            for (int colour = 0; colour < 3; ++colour) {
                bins[size_t(bin * 12 + bin / kBins * 3 + colour)] = 2 * place / float(stride);
            }
            bell.push_back(-place * place);
        }
        files.layer("Convolution bins" + n + " 1 1 sides" + n + " bins" + n + " 0=64 1=1 5=1 6=768")
            .tagged(bins)
            .plain(bell)
            .layer("Convolution classes" + n + " 1 1 h4" + n + " classes" + n + " 0=3 1=1 5=1 6=9")
            .tagged({sure, 0, 0, 0, sure, 0, 0, 0, sure})
            .plain({-6, -6, -6})
            .layer("Concat all" + n + " 2 1 bins" + n + " classes" + n + " all" + n)
            .layer("Reshape flat" + n + " 1 1 all" + n + " flat" + n + " 0=-1 1=67")
            .layer("Permute rows" + n + " 1 1 flat" + n + " rows" + n + " 0=1")
            .layer("Reshape parts" + n + " 1 1 h5" + n + " parts" + n + " 0=-1 1=3")
            .layer("Permute shares" + n + " 1 1 parts" + n + " shares" + n + " 0=1");
    }
    files.layer("Concat out0 3 1 rows0 rows1 rows2 out0")
        .layer("Concat out1 3 1 shares0 shares1 shares2 out1");
    const std::string path = temporaryFile("segmentation");
    files.save(path);
    return path;
}

// A model for the detection of objects, as a folder: each quarter of its input of 64 x 64 pixels is
// a person as far as it is red, a bicycle as far as it is green and a car as far as it is blue.
inline std::string colourModel() {
    std::vector<float> classes(80 * 3, 0);
    for (int i = 0; i < 3; ++i) classes[size_t(i * 3 + i)] = 1;
    const std::string path = temporaryFile("colours.mlmodelc");
    std::filesystem::create_directories(path);
    ModelFiles()
        .layer("Input i 0 1 image 0=64 1=64 2=3")
        .layer("Pooling quarters 1 1 image quarters 0=1 1=32 2=32 5=1")
        .layer("Convolution classes 1 1 quarters classes 0=80 1=1 6=240")
        .tagged(classes)
        .layer("Reshape scores 1 1 classes scores 0=4 1=80")
        .layer("MemoryData boxes 0 1 boxes 0=4 1=4")
        .plain({16, 48, 16, 48, 16, 16, 48, 48, 32, 32, 32, 32, 32, 32, 32, 32})
        .layer("Concat all 2 1 boxes scores all")
        .save(path + "/model");
    return path;
}
