/*
 * Ties an animated picture's file to the one render that reads it.
 */
#pragma once

#include <memory>
#include <string>

#include "kestrom/source/DynamicStickerRender.h"
#include "kestrom/source/Source.h"

namespace duzevuzuve {

// An animated picture: a GIF, WebP or PNG file.
class StickerSource : public Source {
public:
    StickerSource(const std::shared_ptr<StreamingStates>& states, const std::string& path,
                  SourceType type, bool loop);

    // Null for other types, so the result must be checked.
    Source* queryInterface(SourceType type) override {
        return isStickerSourceType(type) ? this : nullptr;
    }
    int getFrameCount() const { return render_->getFrameCount(); }

private:
    // Held by its own type, as getFrameCount() needs more than the base class's view of it.
    const std::shared_ptr<DynamicStickerRender> render_;
};

}  // namespace duzevuzuve
