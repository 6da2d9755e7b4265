#pragma once

#include "kestrom/effects/VideoRenderInfo.h"
#include "kestrom/templates/ImageFilterData.h"

namespace VAV {

using namespace duzevuzuve;

class ImageFilterPass;
class BlendBackPainter;

// Draws the filter of a filter file. Everything runs on the render thread.
class ImageFilter {
public:
    ImageFilter();
    ~ImageFilter();

    // Null: none.
    void setData(std::shared_ptr<ImageFilterData> data);

    // Every pass reads the frame as it was before the filter and draws over the passes before it.
    // Power says how much of the result is seen. False, with nothing drawn, without a filter or
    // with one that the driver can't compile.
    bool renderImage(Graphic& graphic, const VideoCustomRenderInfo& info, int64_t t, float power);
    void deleteGpuResource();

private:
    void prepare(KGLGraphic* graphic);

    std::shared_ptr<ImageFilterData> data_;

    // Made at the first frame.
    std::vector<std::unique_ptr<ImageFilterPass>> passes_;
    std::vector<std::shared_ptr<KGLTexture>> textures_;
    std::vector<std::unique_ptr<UniformValue>> values_;
    UniformVariableArray properties_;
    std::unique_ptr<BlendBackPainter> blendBack_;
};

}  // namespace VAV
