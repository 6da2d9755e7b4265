#pragma once

#include "kestrom/templates/TextSticker.h"
#include "kestrom/templates/VideoEngine1Effect.h"

namespace Engine1 {

using namespace duzevuzuve;

// "eng1stlsticker": a theme whose first slot holds a text. The user's pictures follow, then the
// film's frame.
class Engine1SubtitleSticker : public TextSticker<VideoEngine1Effect> {
public:
    explicit Engine1SubtitleSticker(std::weak_ptr<EffectHost> host)
        : TextSticker(std::move(host), "eng1stlsticker") {}

    bool needInputImage() override { return usesSlot(1 + countSlotPictures()); }
    void deleteGpuResource(Graphic* graphic) override;

protected:
    bool drawTheme(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info) override;

private:
    KGLTexture* getText(Graphic* graphic);

    std::shared_ptr<KGLTexture> text_;
    std::shared_ptr<KGLRenderTarget> mirroredText_;  // while it is wanted
    TextureLayout layout_;                           // of that copy
};

}  // namespace Engine1
