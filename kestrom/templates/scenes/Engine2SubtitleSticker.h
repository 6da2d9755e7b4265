#pragma once

#include "kestrom/templates/TextSticker.h"
#include "kestrom/templates/scenes/VideoEngine2Effect.h"

namespace Engine2 {

using namespace duzevuzuve;

// The letters of a text, for a scene that moves them.
class Engine2SubtitleHelper : public Vlm::VlmSubtitle {
public:
    // Draws them anew where the text has changed.
    void checkFont(Graphic* graphic, TextPainter& painter);
    void deleteGpuResources() { letters_ = {}, characters_.clear(); }

    uint32_t getColorTexHandle() const override;
    float getTextSize() const override { return -1; }
    int getTextLength() const override { return int(letters_.text.size()); }
    const Vlm::VlmFontCharacter* getFontCharacter(int index) const override;

private:
    struct Character : Vlm::VlmFontCharacter {
        uint32_t getTexHandle() const override { return texture; }
        uint32_t texture = 0;
    };
    Engine2FontCharTextureCollection letters_;
    std::map<char32_t, Character> characters_;
};

// "eng2stlsticker": a text whose letters come and go one by one.
class Engine2SubtitleSticker : public TextSticker<VideoEngine2Effect> {
public:
    explicit Engine2SubtitleSticker(std::weak_ptr<EffectHost> host)
        : TextSticker(std::move(host), "eng2stlsticker") {}

    void deleteGpuResource(Graphic* graphic) override;

protected:
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;
    int64_t getDesignTime(int64_t t, int64_t duration) const override;
    bool drawScene(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                   int64_t designTime) override;

private:
    Engine2SubtitleHelper letters_;
};

}  // namespace Engine2
