#pragma once

#include <array>

#include "kestrom/templates/slots/VideoEngine3Effect.h"

namespace Engine3 {

using namespace duzevuzuve;

// "aeTextSticker": a title, whose texts are counted from 0. The text properties of the sticker are
// those of the first one; where they aren't set, it looks as the template says.
class Engine3Subtitle : public VideoEngine3Sticker {
public:
    explicit Engine3Subtitle(std::weak_ptr<EffectHost> host);

    // Of the first text, as a TextAttributeConfiger has it; only the outer colours are seen.
    void setGradientColor(bool stroke, const TextGradientColor& gradient);

    // What the template says of a text: see UxEngineSubtitleSticker.
    int getDefaultConfigInt(int text, const std::string& key) const;
    Eigen::Vector4f getDefaultConfigVec4(int text, const std::string& key) const;
    std::string getDefaultConfigString(int text, const std::string& key) const;

    int getSlotCount() const;
    // Left, top, right and bottom, from 0 to 1 across the template, y downwards; all 0 for none.
    Eigen::Vector4f getSlotBounds(int text) const;
    // The upper corners of a text, then the lower ones, from left to right: where a title with that
    // placement shows them on the canvas or, inverse, which places of the template those of the
    // canvas show. All places are measured like the bounds; degrees count clockwise.
    std::array<Eigen::Vector2f, 4> mapInputFrameToScreen(int text, float degrees, float scale,
                                                         const Eigen::Vector2f& position,
                                                         bool inverse) const;

    bool isLocalEffect() const override { return true; }
    void* QueryInterface(std::string_view id) override;

protected:
    void onConfigSet(const TemplateFile& file) override;
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    bool onCheckStrProp(const std::string& name, const PropStrValue& value) override;
    TextureLayout getTextLayout() const override { return {.flip = vmirror_, .mirror = hmirror_}; }

private:
    // Null for a text that the template says nothing about. The lock is held.
    const TextPainterAttribute* findTextLocked(int text) const;
};

}  // namespace Engine3
