#pragma once

#include <map>
#include <string>
#include <vector>

#include "kestrom/text/animated/EffectParameters.h"
#include "skia/core/SkImageFilter.h"
#include "skia/core/SkSurface.h"
#include "skia/effects/SkRuntimeEffect.h"

namespace duzevuzuve {

sk_sp<SkShader> makeGradientShader(const TextGradient& gradient, float left, float right);

// What decorates an animated text. Belongs inside SkiaContext::run().
class SkTextEffectRenderer {
public:
    // What follows is drawn behind the text on that surface, which lies within the bounds. Offsets
    // and widths count in cells, the room of one letter; the scale says how much smaller than meant
    // the text is.
    void setSurface(sk_sp<SkSurface> surface, const SkIRect& bounds, SkISize cell, float scale);
    void renderUserOutline(float width, const Eigen::Vector4f& color,
                           const std::optional<TextGradient>& gradient);
    void renderOutline(const RinKakuInfo& info);
    void renderBlur(const RinKakuInfo& info);
    void renderDefaultGlow(const UserParam::Glow& glow);
    void renderSharpShadow(const UserParam::Shadow& shadow);
    // Boxes with some room around what they are for. These follow the canvas's own transform.
    void renderBackground(const std::vector<SkRect>& boxes, const UserParam::Background& info);

    // Draws the letter anew with each program, whose places count from its cell: the surface's
    // canvas says where that lies. One that doesn't work is passed over, and the log says so once.
    void renderSingleChar(SkSurface& letter, SkISize cell,
                          const std::vector<ShaderUniform>& passes);

    void clearCaches();

private:
    void drawBehind(const sk_sp<SkImageFilter>& shape, sk_sp<SkShader> fill = nullptr,
                    int times = 1);
    sk_sp<SkRuntimeEffect> getRuntimeEffect(const std::string& path);
    sk_sp<SkShader> getImageShader(const std::string& path, int width, int height);

    sk_sp<SkSurface> surface_;
    SkIRect bounds_;  // of what has been drawn so far
    SkISize cell_;
    float scale_ = 1;

    std::map<std::string, sk_sp<SkRuntimeEffect>> programs_;  // by path; null for broken ones
    std::map<std::string, sk_sp<SkImage>> images_;            // by path
};

}  // namespace duzevuzuve
