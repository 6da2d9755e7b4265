#pragma once

#include <cstdint>

namespace Vlm {

// One character as a picture on the GPU. Lengths are in fractions of the text size; x is the room
// before the picture, y its lower edge over the base line.
class VlmFontCharacter {
public:
    virtual ~VlmFontCharacter() = default;

    virtual uint32_t getTexHandle() const = 0;

    float x = 0;
    float y = 0;
    float width = 0;
    float height = 0;
    float advance = 0;  // to the next character
};

// A text that somebody puts into a scene, character by character.
class VlmSubtitle {
public:
    virtual ~VlmSubtitle() = default;

    virtual uint32_t getColorTexHandle() const = 0;  // a picture of the text's colours; 0: none
    virtual float getTextSize() const = 0;           // up to 0: as large as the scene says
    virtual int getTextLength() const = 0;
    // Null for a character that can't be drawn: then the whole text isn't.
    virtual const VlmFontCharacter* getFontCharacter(int index) const = 0;
};

}  // namespace Vlm
