#pragma once

#include "kestrom/app/UxEffect.h"

// Shows the clips of a collage track together, each in a slot of a template. Slots count from 0, in
// the order of the clips; one that isn't there changes nothing.
class KESTROM_API UxVideoCollage : public UxVideoEffect {
public:
    using UxVideoEffect::UxVideoEffect;

    // A template file: of pictures with places for the clips, or of plain boxes.
    void setClassicCollageFile(const std::string& path, bool pip);
    int getSlotCount() const;            // 0 without a template, and for a file that can't be used
    float getCollageAspect() const;      // width / height; 1 without a template
    UxVec4 getSlotArea(int slot) const;  // left, top, width and height from 0 to 1, y downwards
    // The slot at a point, -1 for none. The point reaches from -1 to 1 with y up or, without ncs,
    // from 0 to 1 with y down.
    int pickSlot(const UxVec2& point, bool ncs) const;

    // A clip lies in its slot as a whole. These move it there, as on the canvas; what leaves the
    // slot isn't seen.
    void setPosition(int slot, const UxVec3& position);
    void setScale(int slot, const UxVec2& scale);
    void setRotateDegree(int slot, float degrees);  // clockwise

    // Shares, from 0 to 1, of the shortest slot's shorter side or, for the boxes' corners and the
    // gap around them, of half of it.
    void setBorderRoundRadius(float radius) { setFloatVal("roundradius", radius); }
    void setBorderWidth(float width) { setFloatVal("borderwidth", width); }
    // Outlines a slot; -1: none.
    void setHLSlot(int slot) { setIntVal("hlslot", slot); }
    void setHLColor(const UxVec4& color) { setVec4Val("hlcolor", color); }
    void setHLWidth(float width) { setFloatVal("hlwidth", width); }

    // Behind the slots: 0 nothing, 1 the colour, 2 the picture, 3 the picture blurred.
    void setBackGroundMode(int mode) { setIntVal("bgmode", mode); }
    void setBackGroundColor(const UxVec4& color) { setVec4Val("bgcolor", color); }
    void setBackGroundImage(const std::string& path) { setStringVal("bgpic", path); }
    void setBackGroundBlurLevel(int level) { setIntVal("bgblurlevel", level); }  // 0 to 5
};
