#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "kestrom/text/animated/UserParam.h"

namespace duzevuzuve {

class Graphic;

// A picture of a whole text, colours multiplied by alpha, with its top row first: for
// SkiaOpenGLTexture. The text owns it, until it is drawn again.
struct DrawResult {
    uint32_t textureId;  // in OpenGL
    uint32_t width, height;
    uint32_t version;  // from 1; another one for each picture that the text has had
};

// Texts that bring their own design: a template, which is a folder of JSON, pictures, fonts and
// shaders. Belongs to the render thread.
class SkiaTextApi {
public:
    static std::shared_ptr<SkiaTextApi> createText();
    virtual ~SkiaTextApi() = default;

    // Answers the text's id. It follows the user's wishes for the slot whose key, see below, is the
    // frame number. A template that can't be read gives a text that can't be drawn.
    virtual int createTextByConfig(const std::string& configPath, int frameNumber) = 0;

    // Slots begin at 0; their keys, and the numbers of their frames, at 80000.
    virtual void setUserParam(int slot, const UserParam& param) = 0;
    // For all texts; an empty list changes nothing.
    virtual void setHighLightRange(const std::vector<CharacterRange>& ranges) = 0;

    // At that time since the text's start, in milliseconds. Without a change the last picture
    // stands, at no cost. Nothing when the template can't be drawn.
    virtual std::optional<DrawResult> DrawText(Graphic* graphic, int id, int64_t time) = 0;

    // Whether the picture depends on the time. Always true: DrawText() knows better.
    virtual bool hasAnima(int id) const = 0;
    // Whether the user's wishes have changed since clean().
    virtual bool isDirty() const = 0;
    virtual void clean() = 0;

    // Drops all texts with what they have on the GPU; the user's wishes stay. To be called before
    // another graphic draws them, and at the end.
    virtual void clear() = 0;
};

}  // namespace duzevuzuve
