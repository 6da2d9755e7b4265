#pragma once

#include <array>
#include <memory>

#include "kestrom/graphics/FullFramePainter.h"
#include "kestrom/graphics/Graphic.h"

namespace duzevuzuve {

// Lets a painter fade its corners: its program includes the shader text, reads "uv" and calls
// "vec3 addVignette(vec3 color)".
struct Vignette {
    static const char* const shader;

    void addUniforms(UniformVariableArray& uniforms);
    // To black below 0, to white above; the farther from 0, up to 0.5, the closer to the centre.
    void setStrength(float strength);

    UniformFloat start;
    UniformFloat color;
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
    std::array<std::shared_ptr<SharpenPainter>, 2> sharpen_;  // without and with a vignette
    std::shared_ptr<SplitPainter> split_;
    std::array<std::shared_ptr<KGLRenderTarget>, 3> scratch_;
};

}  // namespace duzevuzuve
