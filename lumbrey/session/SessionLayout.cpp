// The shape of the film, and where the items go when it changes.
#include <algorithm>
#include <array>

#include "lumbrey/session/JqPlayerManager.h"

using namespace lumbrey;
using Kind = JqMediaType;

Size JqPlayerManager::canvasSize() const {
    return stage_.canvasSize();
}

// Fits the preview into rect. One clip wider than square is enough to make it landscape, in the
// widest shape up to 16:9; otherwise the narrowest shape down to 9:16 counts. In a 400 by 400
// rect, a 1920 by 1080 clip keeps the width 400, gets the height 400 / 1.778 = 225 and moves down
// by (400 - 225) / 2 = 87.5.
Rect JqPlayerManager::createPreviewViewRect(Rect rect, const Clips& clips) {
    constexpr float kNarrowest = 0.5625F, kWidest = 1.7777778F;  // 9:16 and 16:9
    // A widest of 0 means that no clip had a usable size; the preview then fills the rect.
    float widest = 0, narrowest = 1;
    for (const Clip& clip : clips) {
        if (!clip->isOnMainTrack() || clip->clipInfoHeight <= 0 || clip->clipInfoWidth == 0)
            continue;
        const auto aspect = float(clip->clipInfoWidth / clip->clipInfoHeight);
        widest = std::max(widest, std::min(aspect, kWidest));
        narrowest = std::min(narrowest, std::clamp(aspect, kNarrowest, kWidest));
    }

    Rect preview = rect;
    if (widest > 0) {
        const double aspect = widest > 1 ? widest : narrowest;
        preview.width = std::min(rect.width, rect.height * aspect);
        preview.height = std::min(rect.height, rect.width / aspect);
        if (preview.width < rect.width) preview.x = (rect.width - preview.width) / 2;
        if (preview.height < rect.height) preview.y = (rect.height - preview.height) / 2;
    }
    // Rounded to whole numbers, but not beyond the rect.
    preview.width = std::min(int(preview.width + 0.5), int(rect.width));
    preview.height = std::min(int(preview.height + 0.5), int(rect.height));
    return preview;
}

float JqPlayerManager::getThemeTypeSize(int type) {
    constexpr std::array kAspects = {0.0F, 0.5625F, 0.75F, 1.0F, 1.3333334F, 1.7777778F};
    // Types outside the table get 0, the same as type 0.
    return type >= 0 && type < int(kAspects.size()) ? kAspects[type] : 0;
}

// Here aspect is height divided by width, the reverse of the preview's. 0.5625 becomes 56 percent
// and gives "16-9"; 1.7778 is cut to 177 and gives "9-16". The ranges leave room for sizes that
// are slightly off, and what fits none counts as square.
std::string JqPlayerManager::getScaleFilesWithAspect(float aspect) {
    struct Shape {
        int least, most;  // height in percents of the width
        const char* name;
    };
    constexpr std::array<Shape, 4> kShapes = {
        {{54, 58, "16-9"}, {73, 77, "4-3"}, {131, 135, "3-4"}, {177, 181, "9-16"}}};
    const int shape = int(aspect * 100);
    for (const Shape& known : kShapes)
        if (shape >= known.least && shape <= known.most) return known.name;
    return "1-1";
}

// Changes the stored positions in place, so it must run once for a change: a second call would
// divide and shift them again. With viewAspect 2, an x of 0.8 becomes 0.4.
void JqPlayerManager::updateAllOverlayPosition() {
    for (const Clips* list :
         {&stickerArray, &subTitleArray, &drawingStickerArray, &overlayVideoArray})
        for (const Clip& clip : *list) {
            const Point old = clip->clipPositionToZero();
            clip->setClipPositionToZero({old.x / viewAspect, old.y});
        }
    // These had their top left corner there.
    for (const Clips* list : {&fxSubTitleArray, &customWarterMarkArray})
        for (const Clip& clip : *list) {
            const Point corner = clip->clipPositionToZero();
            const Size size = clip->clipSizeToZero();
            // From corner to centre: a corner at 0.25 with a size of 0.5 gives 0.5.
            clip->setClipPositionToZero({corner.x + size.width / 2, corner.y + size.height / 2});
        }
}

void JqPlayerManager::changeCustomWaterMarkRect(Size canvas) {
    if (!(canvas.width > 0 && canvas.height > 0)) return;
    for (const Clip& clip : customWarterMarkArray) {
        const auto& design = clip->subtitleData;
        if (clip->mediaType != Kind::kTextWatermark || !design || !(design->width > 0)) continue;
        // As wide a part of the canvas as before.
        const double width = design->scale;
        // Sizes are fractions of the canvas, so the design's proportions have to be corrected by
        // the canvas's. Scale 0.5 with a 200 by 100 design on a 1600 by 800 canvas gives 0.5 * 100
        // / 200 * 2 = 0.5, which is 800 by 400 and still two to one.
        const double height = width * design->height / design->width * canvas.width / canvas.height;
        Point center = clip->clipPositionToZero();
        constexpr int kBottomLeft = 7, kBottomRight = 9;
        // Marks in a bottom corner are set flush with the edges again, since their height may have
        // changed: at 0.5 by 0.5, the left one is centred at 0.25, 0.75. Others keep their centre.
        if (clip->gravity == kBottomLeft) center = {width / 2, 1 - height / 2};
        if (clip->gravity == kBottomRight) center = {1 - width / 2, 1 - height / 2};
        clip->setClipSizeToZero({width, height});
        clip->setClipPositionToZero(center);
    }
}
