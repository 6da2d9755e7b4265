#include "kestrom/text/TextStickers.h"

#include "kestrom/text/DynSubtitleSticker.h"

namespace duzevuzuve {

void registerTextStickers() {
    StickerFactory::add<VideoSubtitleSticker>("subtitle");
    StickerFactory::add<DynSubtitleSticker>("dynsubtitle");
}

}  // namespace duzevuzuve
