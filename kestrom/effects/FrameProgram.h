#pragma once

#include <string>
#include <vector>

#include "kestrom/graphics/FullFramePainter.h"
#include "kestrom/graphics/Graphic.h"

namespace duzevuzuve {

// A row in the tables of looks and transitions: what such an effect computes for every pixel.
//
// The shader reads the frame that it changes, or the two that it joins, as tex0 and tex1; the
// engine's pictures follow as the next textures. The row at y = 0 is the bottom one of a frame, but
// the top one of a picture. Besides "uv" there are:
//     progress     from 0 at the effect's start to 1 at its end
//     seconds      since the effect's start
//     resolution   the target's size in pixels
//     lookup(picture, x, y)   the picture's red at (x.r, y.r), its green at (x.g, y.g), its blue
//     ...
struct FrameProgram {
    const char* type;  // name of the effect
    std::string shader;
    std::vector<int> pictures = {};  // ids of loadFilterImageToTexture()
    bool readsAround = false;        // takes pixels of the frame from elsewhere than uv
};

class FrameProgramPainter : private FullFramePainter {
public:
    explicit FrameProgramPainter(const FrameProgram& program);

    // Fills the target. False, with nothing drawn, while one of the program's pictures is missing.
    bool drawFrames(Graphic& graphic, std::vector<KGLTexture*> frames, KGLRenderTarget* target);

    UniformFloat progress;
    UniformFloat seconds;

private:
    bool loadPictures();

    const FrameProgram& program_;
    std::vector<std::shared_ptr<KGLTexture>> pictures_;
    UniformSampler textures_[4] = {0, 1, 2, 3};
    UniformFloat2 resolution_;
};

}  // namespace duzevuzuve
