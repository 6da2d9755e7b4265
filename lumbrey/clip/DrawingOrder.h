#pragma once

namespace lumbrey {

// In which order things are drawn: those with the lowest number first, and within one number those
// that were added first. Both are queues of the engine's effect and sticker managers.

// Over one clip. The last three see its own picture, the others the canvas that it was placed on.
struct ClipLayer {
    enum : int {
        kLook = 2,
        kTheme = 4,
        kMoveAndZoom = 6,

        kFollowingMosaics = 16,
        kMask = 100,
        kMatte = 101,
    };
};

// Over the film. The engine draws stickers and texts before effects, whatever their numbers are.
struct FilmLayer {
    enum : int {
        kTheme = 5,
        kDrawings = 7,
        kStickers = 8,
        kEffects = 9,  // and mosaics from packages
        kScrollingTexts = 11,
        kTextTemplates = 12,
        kTexts = 13,
        kMosaicsAndWatermarks = 16,
    };
};

}  // namespace lumbrey
