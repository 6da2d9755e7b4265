#pragma once

#include "kestrom/kgl/Display.h"
#include "platform/Layer.h"

namespace KGL {

// Where a render context presents its frames.
class Surface : public Identified<kSurface, Interface> {
public:
    // Takes the frames; null when nothing is to be presented.
    virtual platform::Layer* GetNativeHandle() const = 0;
    virtual Extent2D GetContentSize() const = 0;  // pixels
    // May change the mode to what the surface can show. Answers whether the surface adapted.
    virtual bool AdaptForVideoMode(VideoModeDescriptor& mode) = 0;
    virtual void ResetPixelFormat() {}
    virtual bool ProcessEvents() { return true; }  // false: the surface wants to close
    virtual std::unique_ptr<Display> FindResidentDisplay() const { return nullptr; }
};

}  // namespace KGL
