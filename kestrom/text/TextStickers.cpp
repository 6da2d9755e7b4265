/*
 * Ties three type names to their sticker classes in the factory, so that stickers can be looked up
 * by name.
 */
#include "kestrom/text/TextStickers.h"

#include "kestrom/text/DynSubtitleSticker.h"
#include "kestrom/text/VideoSegmentProgressSticker.h"

namespace duzevuzuve {

void registerTextStickers() {
    StickerFactory::add<VideoSubtitleSticker>("subtitle");
    StickerFactory::add<DynSubtitleSticker>("dynsubtitle");
    StickerFactory::add<VideoSegmentProgressSticker>("segprogress");
}

}  // namespace duzevuzuve
