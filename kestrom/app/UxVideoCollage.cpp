/*
 * Passes the slots of a collage between the app and the engine's VideoCollage, through onCollage.
 * Positions are converted on the way between the app's SCS and the engine's NCS coordinates, and
 * transforms that aren't numbers are dropped.
 */
#include "kestrom/app/UxVideoCollage.h"

#include "kestrom/app/EffectInterface.h"
#include "kestrom/app/Numbers.h"
#include "kestrom/graphics/CoordinateSpace.h"
#include "kestrom/templates/VideoCollage.h"

using duzevuzuve::VideoCollage;

namespace {

template <class F>
auto onCollage(F f) {
    return onInterface<VideoCollage>("collage", f);
}

}  // namespace

void UxVideoCollage::setClassicCollageFile(const std::string& path, bool pip) {
    tell(onCollage([&](auto& collage) { collage.setCollageData(path, pip); }));
}

int UxVideoCollage::getSlotCount() const {
    return ask(onCollage([](auto& collage) { return collage.getSlotCount(); }));
}

float UxVideoCollage::getCollageAspect() const {
    return ask(1.F, onCollage([](auto& collage) { return collage.getCollageAspect(); }));
}

UxVec4 UxVideoCollage::getSlotArea(int slot) const {
    VAV::CollageArea area;
    // The function writes into a local variable that the next line reads, so tell must have run it
    // before it returns.
    tell(onCollage([&](auto& collage) { area = collage.getSlotArea(slot); }));
    const Eigen::Vector2f center = duzevuzuve::NCSToSCS(area.center), size = area.halfSize;
    // The half size serves as the full size in SCS. A centre of 0.5, 0.5 there and a half size of
    // 0.5, 0.5 give the area 0.25, 0.25, 0.5, 0.5: corner, then size.
    return {center.x() - size.x() / 2, center.y() - size.y() / 2, size.x(), size.y()};
}

int UxVideoCollage::pickSlot(const UxVec2& point, bool ncs) const {
    const Eigen::Vector2f at(point.x, point.y);
    return ask(-1, onCollage([&](auto& collage) {
        // The collage expects NCS, so the point is converted unless the caller says it already is.
        return collage.pickSlot(ncs ? at : duzevuzuve::SCSToNCS(at));
    }));
}

void UxVideoCollage::setPosition(int slot, const UxVec3& v) {
    if (areNumbers(v.x, v.y, v.z))
        tell(onCollage([=](auto& collage) { collage.setTranslate(slot, {v.x, v.y, v.z}); }));
}

void UxVideoCollage::setScale(int slot, const UxVec2& v) {
    if (areNumbers(v.x, v.y))
        tell(onCollage([=](auto& collage) { collage.setScale(slot, {v.x, v.y}); }));
}

void UxVideoCollage::setRotateDegree(int slot, float degrees) {
    if (areNumbers(degrees))
        tell(onCollage([=](auto& collage) {
            // The angle comes first, then the axis. Minus z turns the opposite way from plus z.
            collage.setRotate(slot, {degrees, 0, 0, -1}, false);
        }));
}
