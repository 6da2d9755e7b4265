#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kestrom/stickers/AnimateCodec.h"

// An animated picture as its author sees it, the pictures it must show, and the files that hold it.
// Pixels are R, G, B, A in bytes, colours not multiplied by alpha.
struct Animation {
    struct Frame {
        XvSkia::SkIRect rect;
        std::vector<uint32_t> pixels;
        XvSkia::DisposalMethod disposal = XvSkia::DisposalMethod::keep;
        bool over = true;  // blended over the canvas; else it replaces what was there
        int ms = 40;
    };

    int width;
    int height;
    std::vector<Frame> frames;
};

enum class Format { gif, apng, webp };

// Frames of every size, place, disposal, blending and transparency that the format has.
Animation randomAnimation(Format format, unsigned seed, int frameCount);

// What is on the canvas after each frame, drawn one after the other.
std::vector<std::vector<uint32_t>> play(const Animation& animation);

// The bytes of the file. WebP has no interlacing.
std::string encode(Format format, const Animation& animation, bool interlaced = false);
