#pragma once

// The kinds of item that a film is made of. The numbers are those in stored drafts.
struct JqMediaType {
    enum : int {
        kImage = 0,  // on the main track, like the next one
        kVideo = 1,
        kMusic = 2,
        kDub = 3,
        kSound = 4,
        kSticker = 6,
        kSubtitle = 7,
        kDynSubtitle = 8,  // crosses the frame
        kFxSubtitle = 9,   // a text template
        kTransition = 10,
        kPipVideo = 11,
        kPipImage = 12,
        kDrawing = 13,
        kFx = 14,
        kMosaic = 15,
        kWatermark = 16,
        kTextWatermark = 17,
        kImageWatermark = 18,
    };
};
