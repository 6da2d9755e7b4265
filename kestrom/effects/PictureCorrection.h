#pragma once

#include <array>
#include <memory>
#include <string>

#include "kestrom/graphics/FullFramePainter.h"
#include "kestrom/graphics/Graphic.h"

namespace duzevuzuve {

// A full-frame pass over "tex" that can fade its corners. The program calls
// "vec3 addVignette(vec3 color)".
class VignettePainter : public FullFramePainter {
public:
    explicit VignettePainter(const std::string& program);

    // To black below 0, to white above; the farther from 0, up to 0.5, the closer to the centre.
    void setVignette(float strength);

private:
    UniformSampler tex_ = 0;
    int hasVignette_ = 0;
    UniformFloat vignetteStart_;
    UniformFloat vignetteColor_;
};

// The passes that the adjust and enhance effects share: first the colours, which each effect
// changes with a painter of its own, then the sharpness. Only what changes something is drawn.
class PictureCorrection {
public:
    struct Options {
        float sharpen = 0.f;   // how much of the difference to the blurred picture is added
        float vignette = 0.f;  // drawn with the sharpness; without one the colours' painter does it
        float proportion = 1.f;  // the left part of the width that is corrected
    };

    // colors may be null where only the sharpness changes.
    void render(Graphic* graphic, FullFramePainter* colors, const Options& options,
                KGLTexture* input, KGLRenderTarget* target);

private:
    class BlurPainter;
    class SharpenPainter;
    class SplitPainter;

    KGLRenderTarget* scratch(Graphic* graphic, int index, KGL::Extent2D size);

    std::shared_ptr<BlurPainter> blur_;
    std::shared_ptr<SharpenPainter> sharpen_;
    std::shared_ptr<SplitPainter> split_;
    std::array<std::shared_ptr<KGLRenderTarget>, 3> scratch_;
};

}  // namespace duzevuzuve
