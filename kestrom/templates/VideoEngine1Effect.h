#pragma once

#include "kestrom/effects/VideoTransformEffect.h"
#include "kestrom/templates/Engine1Common.h"

namespace Engine1 {

using namespace duzevuzuve;

// "engine1" and "eng1sticker": a theme around or over the film. Its slots hold the film's frame,
// then the pictures that the properties "slotpic1" to "slotpic3" name.
class VideoEngine1Effect : public VideoTransformEffect, public Engine1Common {
public:
    VideoEngine1Effect(std::weak_ptr<EffectHost> host, const char* type, EngineRole role);

    bool needInputImage() override { return isSticker() && usesSlot(0); }
    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    bool onCheckStrProp(const std::string& name, const PropStrValue& value) override;
    bool somethingDirty() override { return hasDirtyAttribute(kAttrEffectDir); }
    std::vector<int64_t> getNewProgramTimes() const override { return {0}; }
    bool doesEffectWork(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) override;
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

    // Draws the theme with all that its slots hold; false when it can't be drawn.
    virtual bool drawTheme(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info);
    // The user's pictures, without those that can't be loaded.
    std::vector<KGLTexture*> getSlotPictures(VideoCommRenderEnv& env);
    int countSlotPictures() const;

private:
    struct SlotPicture {
        std::string path;
        bool changed = false;  // the path: its picture is still to be loaded
        Picture picture = nullptr;
    };
    std::array<SlotPicture, 3> slots_;
};

}  // namespace Engine1
