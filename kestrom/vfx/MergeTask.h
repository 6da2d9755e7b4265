#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "platform/ImageFile.h"

namespace Vlm {

// Completes a scene file that came without the pixels of its textures: they are cut out of it and
// lie beside it as pictures.
//
//     source   |aaaaaa|bbb|cccc|           offsets and sizes are those in the output
//     output   |aaaaaa|111|bbb|22222|cccc|
class MergeTask {
public:
    bool checkImage(const std::string& name) const { return pictures_.contains(name); }
    void addImage(const std::string& name, const platform::Image& image);
    // A picture that is compressed for the GPU. False when the file can't be read.
    bool addPKMData(const std::string& name, const std::string& path);

    enum Format { kRGB = 0, kRGBA = 2 };  // others are those of compressed pictures
    // In the order of their places. A picture that nobody added is transparent there.
    void addData(std::string name, int64_t offset, int64_t size, int format);

    // An output that can't be completed isn't written at all.
    bool merge(const std::string& source, const std::string& output) const;

private:
    struct Picture {
        int width = 0;
        int height = 0;
        std::vector<uint8_t> bytes;  // RGBA with the top row first; without a size, compressed
    };
    struct Block {
        std::string name;
        int64_t offset;
        int64_t size;
        int format;
    };
    std::vector<uint8_t> pixelsOf(const Block& block) const;

    std::map<std::string, Picture> pictures_;
    std::vector<Block> blocks_;
};

}  // namespace Vlm
