#pragma once

#include <array>
#include <memory>
#include <string>

#include "kestrom/graphics/FullFramePainter.h"
#include "kestrom/graphics/Graphic.h"

namespace duzevuzuve {

// A full-frame pass over "tex" that may fade to black or white towards the corners. The program
// calls "vec3 addVignette(vec3 color)".
class CorrectionPainter : public FullFramePainter {
public:
    explicit CorrectionPainter(const std::string& program);

    // Below 0 to black, above to white; the farther from 0, up to 0.5, the closer to the centre.
    void setVignette(float strength);

private:
    UniformSampler tex_ = 0;
    UniformFloat vignette_;
    UniformFloat vignetteMaskColor_;
};

// The passes that the adjust and enhance effects share: first the colours, which each effect
// changes in its own way, then the sharpness. Passes that would change nothing aren't drawn.
class PictureCorrection {
public:
    struct Options {
        bool changesColors = true;
        float sharpen = 0.f;  // how much of the difference to the blurred picture is added
        float vignette = 0.f;
        float proportion = 1.f;  // the left part of the width that is corrected
    };

    void render(Graphic* graphic, CorrectionPainter& colors, const Options& options,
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
