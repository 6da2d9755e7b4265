#pragma once

#include <memory>

#include "kestrom/app/UxVec.h"
#include "kestrom/core/Export.h"

namespace duzevuzuve {
class VideoLayoutAssistant;
}

// Where a video sits on a canvas, and which of its points lies under a finger. Aspects are
// width / height. Points go from (0, 0) at the canvas's top left to (1, 1), or with `ncs` from -1
// to 1 around its middle.
class KESTROM_API UxVideoLayoutAssistant {
public:
    UxVideoLayoutAssistant();
    ~UxVideoLayoutAssistant();

    void setCanvasVideoAspect(float canvasAspect, float videoAspect);
    // 0: the whole video fits in, 1: it covers the canvas, 2: as it was set. Any scale or position
    // that is set changes to the last one.
    void changeLayoutMode(int mode);
    void changeRotate(double degrees);  // clockwise
    void changeScale(const UxVec2& scale);
    void changeScaleAtCenter(const UxVec2& scale, const UxVec3& center, bool ncs);
    void changePosition(const UxVec3& position, bool ncs);
    void changeAffine(double degrees, const UxVec2& scale, const UxVec3& position, bool ncs);

    double getRotate() const;
    UxVec2 getScale() const;
    UxVec3 getPosition() const;

    // The points of a list's three-part vectors in the other's picture, from (0, 0) to (1, 1).
    UxVecArray screen2VideoPoint(const UxVecArray& points, bool ncs) const;
    UxVecArray video2ScreenPoint(const UxVecArray& points, bool ncs) const;

private:
    UxVecArray exchange(bool toVideo, const UxVecArray& points, bool ncs) const;

    const std::unique_ptr<duzevuzuve::VideoLayoutAssistant> assistance_;
};
