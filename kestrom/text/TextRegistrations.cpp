/*
 * Ties three type names to their sticker classes in the factory and gives the platform
 * drawLabelPicture as the function that draws its labels.
 */
#include "kestrom/text/TextRegistrations.h"

#include "kestrom/text/DynSubtitleSticker.h"
#include "kestrom/text/LabelPicture.h"
#include "kestrom/text/VideoSegmentProgressSticker.h"

namespace duzevuzuve {

void registerTexts() {
    StickerFactory::add<VideoSubtitleSticker>("subtitle");
    StickerFactory::add<DynSubtitleSticker>("dynsubtitle");
    StickerFactory::add<VideoSegmentProgressSticker>("segprogress");
    platform::setLabelDrawer(drawLabelPicture);
}

}  // namespace duzevuzuve
