#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "kestrom/text/SkiaContext.h"
#include "kestrom/text/animated/LFUCache.h"
#include "kestrom/text/animated/SkTextEffectRenderer.h"
#include "kestrom/text/animated/SkTextLayout.h"
#include "kestrom/text/animated/SkiaTextApi.h"
#include "kestrom/text/animated/TextPlacement.h"

namespace duzevuzuve {

// Draws one animated text: every letter once, as a picture of its own, which is then moved, and
// what decorates the whole behind them. Belongs to the render thread.
class SkTextPainter {
public:
    explicit SkTextPainter(const std::string& configPath);
    // A text that has no template: all that it is comes from the user.
    SkTextPainter();
    ~SkTextPainter();

    void setUserParam(const UserParam& param);
    // Takes the movement of another template; that of its own for an empty path.
    void setAnimaPath(const std::string& path);
    void setCurvePath(const CurvePath& curve);
    // Only these letters are drawn by the template's programs; without ranges all of them.
    void setHighLightRange(const std::vector<CharacterRange>& ranges);

    // See SkiaTextApi::DrawText().
    std::optional<DrawResult> drawTemplate(const std::shared_ptr<SkiaContext>& skia, int time);

    // For a text without a template: the room that it takes, and the text on a canvas of any size,
    // x pixels from the left edge.
    SkISize updateTextLayout();
    std::optional<DrawResult> drawNormalText(const std::shared_ptr<SkiaContext>& skia, int width,
                                             int height, int x, int time);

    // How many letters have been drawn so far, not only moved.
    size_t countDrawnLetters() const { return images_.getMisses(); }

private:
    struct LetterPicture {
        sk_sp<SkImage> image;
        SkIRect part;  // of the letter's cell and its margin
    };

    // The template's, or those of the user's file.
    const TextEffects& getEffects() const { return effects_ ? *effects_ : data_->effects; }
    const TextAnimation& getAnimation() const {
        return animation_ ? *animation_ : data_->animation;
    }

    bool updateSurface(sk_sp<SkSurface>& surface, SkISize size);
    void updateLayout();
    void updateMargin();
    void draw(int time);
    UserParam::Background getBackground(int time) const;
    // Moves the emoji, or else all other letters, to their places; answers the part of the canvas
    // that they cover.
    SkIRect drawLetters(const std::vector<PlacedCluster>& clusters, int time, bool emoji);
    LetterPicture drawLetter(const ClusterToken& cluster, const std::vector<ShaderUniform>& passes);
    void dropPictures();

    const bool plain_ = false;  // there is no template; the data say only where the text lies
    std::optional<TextData> data_;
    UserParam user_;
    std::optional<TextEffects> effects_;
    std::string animationPath_;
    std::optional<TextAnimation> animation_;
    CurvePath curve_;
    std::vector<CharacterRange> highlights_;
    TextLook look_;
    bool dirty_ = true;  // something has changed since the last drawing

    std::optional<TextLetters> laidOut_;  // what follows is theirs
    SkTextFontManager fonts_;
    ParaghToken paragraph_;
    SkISize cell_ = {0, 0};    // the room of each letter
    SkISize margin_ = {0, 0};  // around it, for letters that reach over its edges

    // What the pictures show.
    std::optional<TextLook> drawn_;
    std::optional<DrawResult> result_;
    uint32_t version_ = 0;
    int drawnTime_ = 0;

    std::weak_ptr<SkiaContext> skia_;  // that the pictures belong to
    sk_sp<SkSurface> surface_;         // the whole text
    sk_sp<SkImage> texture_;           // what it shows
    sk_sp<SkSurface> letterSurface_;
    LFUCache<std::string, LetterPicture> images_{100};
    SkTextEffectRenderer effectRenderer_;
};

}  // namespace duzevuzuve
