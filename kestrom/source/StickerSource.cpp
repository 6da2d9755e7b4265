/*
 * Reads an animated picture's attributes through one render object, then offers that same object
 * to the base class as video render and as settings. An unreadable file still yields a source,
 * with the reason in raw_.error.
 */
#include "kestrom/source/StickerSource.h"

#include "kestrom/core/Assert.h"
#include "kestrom/core/EngineError.h"
#include "kestrom/core/SizeUtils.h"
#include "kestrom/graphics/ImageIO.h"

namespace duzevuzuve {

StickerSource::StickerSource(const std::shared_ptr<StreamingStates>& states,
                             const std::string& path, SourceType type, bool loop)
    : render_(std::make_shared<DynamicStickerRender>(states, path, type)) {
    const bool availSticker = type == kSourceWebp || type == kSourceGif || type == kSourceApng;
    KESTROM_ASSERT(availSticker);
    raw_.path = path;
    raw_.type = type;
    if (type != kSourceGif) FoundImageExifInfo(path, raw_.video);  // how it is turned
    render_->getSourceRawAttribute(raw_);
    if (!raw_.hasVideo) raw_.error = describeUnreadableFile(path, "this picture can't be read");
    // Needs the size and the orientation, so it follows both reads.
    raw_.video.ratio = getSizeRatio(raw_.video.size, raw_.video.orientation);

    videoRender_ = render_;
    // A bare pointer: render_ keeps the object alive.
    settings_ = render_.get();
    SourceSettingAttribute settings;
    settings.loop = loop;
    settings_->setSettingAttr(settings);
}

}  // namespace duzevuzuve
