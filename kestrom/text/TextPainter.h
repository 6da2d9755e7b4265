#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "kestrom/graphics/AffineTransformer.h"
#include "kestrom/graphics/MeshManager.h"
#include "kestrom/text/AutoLineWarp.h"
#include "kestrom/text/FontDrawer.h"

namespace duzevuzuve {

// One piece of a caption: a texture, and where it lies on the caption's quad.
struct MeshTextureMap {
    std::shared_ptr<KGLTexture> texture;
    SubtitleMeshManager meshes;
};

// The letters of a text one by one, for scenes that move them.
struct Engine2FontCharTextureCollection {
    std::vector<char32_t> text;  // without spaces and line breaks
    std::map<char32_t, GlyphPicture> characters;
    std::shared_ptr<KGLTexture> color;  // of the letters
};

// One text and its looks, as textures. Any thread sets them; the render thread picks the changes up
// with its next update, and nothing is drawn anew without one.
class TextPainter {
public:
    void setText(const std::string& text);
    template <class T>
    void setAttribute(T TextPainterAttribute::*attribute, const T& value) {
        std::lock_guard lock(mutex_);
        if (attribute_.*attribute == value) return;
        attribute_.*attribute = value;
        dirty_ = true;
    }

    // Whether the last update is out of date.
    bool isDirty() const {
        std::lock_guard lock(mutex_);
        return dirty_;
    }

    // The height of one line in pixels where the text is shown. Changes of up to half a pixel don't
    // count.
    void setRealFontSize(float size);

    // For captions: tells the transformer the text's proportions, wraps the text where it has to,
    // and draws it into as many textures as its width needs. Answers whether they are new.
    bool updateNormalTextLayoutTexture(Graphic* graphic, SubtitleAffineTransformer& transformer,
                                       std::vector<MeshTextureMap>& strips);

    // For labels: the text in the middle of a box of that width / height, in which a line takes
    // lineHeight of the height. What doesn't fit ends in "...". Null for an empty text.
    std::shared_ptr<KGLTexture> drawText(Graphic* graphic, float boxAspect, float lineHeight);

    // For templates: the whole text, alone in its texture or, with a fixed aspect, amid the room
    // that this leaves; and its letters. Both answer whether anything was drawn anew, as it also is
    // where there is no texture or colour yet.
    bool updateEngine1TextTexture(Graphic* graphic, std::shared_ptr<KGLTexture>& texture);
    bool updateEngine2TextTexture(Graphic* graphic, Engine2FontCharTextureCollection& letters);

    // Width and height in canvas heights, where a line has that height.
    Eigen::Vector2f getNormalTextSize(float lineHeight);
    // The same after wrapping the text, which is then found in `wrapped`.
    Eigen::Vector2f getNormalAutoWrapTextSize(const CaptionPlace& place, std::string& wrapped);

private:
    bool updateLayoutLocked();
    bool takeImageDirtyLocked(bool missing);
    void drawStripsLocked(Graphic* graphic, std::vector<MeshTextureMap>& strips) const;

    mutable std::mutex mutex_;
    std::string text_;
    TextPainterAttribute attribute_;
    bool dirty_ = true;  // text or attributes have changed since the last layout

    FontDrawer drawer_;
    TextLayout layout_;
    std::optional<CaptionPlace> wrappedFor_;  // none: the layout is that of the text as it is
    bool imageDirty_ = true;                  // the layout has changed since the last drawing
};

}  // namespace duzevuzuve
