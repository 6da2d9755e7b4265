#pragma once

#include "kestrom/templates/VideoEngine1Effect.h"
#include "kestrom/text/TextAttributeConfiger.h"

namespace Engine1 {

// "eng1stlsticker": a theme whose first slot holds a text. The user's pictures follow, then the
// film's frame.
class Engine1SubtitleSticker : public VideoEngine1Effect {
public:
    explicit Engine1SubtitleSticker(std::weak_ptr<duzevuzuve::EffectHost> host);

    bool needInputImage() override { return usesSlot(1 + countSlotPictures()); }
    void deleteGpuResource(duzevuzuve::Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const duzevuzuve::PropValue& value) override;
    bool onCheckStrProp(const std::string& name, const duzevuzuve::PropStrValue& value) override;
    bool somethingDirty() override;
    bool drawTheme(duzevuzuve::VideoCommRenderEnv& env,
                   const duzevuzuve::VideoCustomRenderInfo& info) override;

private:
    duzevuzuve::KGLTexture* getText(duzevuzuve::Graphic* graphic);

    duzevuzuve::TextAttributeConfiger configer_;
    std::shared_ptr<duzevuzuve::KGLTexture> text_;
    std::shared_ptr<duzevuzuve::KGLRenderTarget> mirroredText_;  // while it is wanted
    duzevuzuve::TextureLayout layout_;                           // of that copy
};

}  // namespace Engine1
