#pragma once

#include "kestrom/templates/TextSticker.h"
#include "kestrom/templates/VideoEngine1Effect.h"

namespace Engine1 {

// "eng1stlsticker": a theme whose first slot holds a text. The user's pictures follow, then the
// film's frame.
class Engine1SubtitleSticker : public duzevuzuve::TextSticker<VideoEngine1Effect> {
public:
    explicit Engine1SubtitleSticker(std::weak_ptr<duzevuzuve::EffectHost> host)
        : TextSticker(std::move(host), "eng1stlsticker") {}

    bool needInputImage() override { return usesSlot(1 + countSlotPictures()); }
    void deleteGpuResource(duzevuzuve::Graphic* graphic) override;

protected:
    bool drawTheme(duzevuzuve::VideoCommRenderEnv& env,
                   const duzevuzuve::VideoCustomRenderInfo& info) override;

private:
    duzevuzuve::KGLTexture* getText(duzevuzuve::Graphic* graphic);

    std::shared_ptr<duzevuzuve::KGLTexture> text_;
    std::shared_ptr<duzevuzuve::KGLRenderTarget> mirroredText_;  // while it is wanted
    duzevuzuve::TextureLayout layout_;                           // of that copy
};

}  // namespace Engine1
