/*
 * Draws a template scene by putting the host's textures into its numbered slots and rendering it
 * at a given time. There is one method for each kind of template; it fills the slots of that kind
 * and ends in draw, which gives the target to the bridge before the renderer runs. Slots keep
 * their textures from one call to the next unless they are set again.
 */
#include "kestrom/vfx/FilterImplement.h"

#include <algorithm>

namespace Vlm {
namespace {

// The places that the scenes of each kind of template leave open.
enum Slots {
    kSecondImage = 2,
    kText = 111,
    kTextColor = 112,
    kMaterial = 222,
    kExtraImageA = 333,
    kExtraImageB = 334,
    kFilterImage = 1000,
};

}  // namespace

bool FilterImplement::showsPictures() const {
    constexpr int kPictures[] = {0, 1, kSecondImage, kExtraImageA, kExtraImageB};
    return std::ranges::any_of(kPictures, [&](int slot) { return scene_->usesImageSlot(slot); });
}

void FilterImplement::setUserParams(const std::map<int, float>& params) {
    for (const auto& [index, value] : params) bridge_.setUserParams(index, value);
}

bool FilterImplement::drawSceneFilter(int64_t t, uint32_t image, uint32_t target) {
    setSlot(kFilterImage, image);
    return draw(t, target);
}

bool FilterImplement::drawSceneTransition(int64_t t, uint32_t first, uint32_t second,
                                          uint32_t target, uint32_t material) {
    // The choice is made at the first draw and holds until deleteGpuResource. An effect that began
    // with slot 0 stays there, even if firstInSlot0 is false later.
    if (firstSlot_ < 0) firstSlot_ = 1;
    setSlot(firstSlot_, first);
    setSlot(kSecondImage, second);
    setMaterial(material);
    return draw(t, target);
}

bool FilterImplement::drawEffect(int64_t t, bool firstInSlot0, uint32_t first, uint32_t second,
                                 uint32_t target, uint32_t material) {
    if (firstSlot_ < 0) firstSlot_ = firstInSlot0 ? 0 : 1;
    setSlot(firstSlot_, first);
    // The second picture goes to all three places, so it is found whichever of them the scene
    // reads.
    for (const int slot : {kSecondImage, kExtraImageA, kExtraImageB}) setSlot(slot, second);
    setMaterial(material);
    return draw(t, target);
}

bool FilterImplement::drawSceneSubtitle(int64_t t, VlmSubtitle* subtitle, uint32_t target,
                                        uint32_t material) {
    setSlot(kTextColor, subtitle->getColorTexHandle());
    setMaterial(material);
    renderer_.setTextSlot(kText, subtitle);
    const bool drawn = draw(t, target);
    // The subtitle is the caller's, so the renderer must not hold on to it after this draw.
    renderer_.setTextSlot(kText, nullptr);
    return drawn;
}

bool FilterImplement::drawEEEngine(int64_t t, const std::vector<VlmSlotInfo>& slots,
                                   uint32_t target) {
    // A slot that isn't in this list would otherwise show its texture from the last call.
    for (auto& [slot, bitmap] : slots_) bitmap->texture = 0;
    for (const auto& [slot, texture] : slots) setSlot(slot, texture);
    return draw(t, target);
}

void FilterImplement::setSlot(int slot, uint32_t texture) {
    std::shared_ptr<VFXBitmap>& bitmap = slots_[slot];
    // The renderer gets the bitmap once; from then on a new handle in the same object is enough.
    if (!bitmap) {
        bitmap = std::make_shared<VFXBitmap>();
        bitmap->slot = slot;
        renderer_.setImageSlot(slot, bitmap);
    }
    bitmap->texture = texture;
}

// A scene that never gets a material may have a picture of its own in that place.
void FilterImplement::setMaterial(uint32_t material) {
    // Once a material was set, 0 is passed on too, so that the old one doesn't stay.
    if (material || slots_.contains(kMaterial)) setSlot(kMaterial, material);
}

bool FilterImplement::draw(int64_t t, uint32_t target) {
    bridge_.setFinalTarget(target);
    return renderer_.renderWithTime(t);
}

void FilterImplement::deleteGpuResource() {
    renderer_.clearCacheData();
    slots_.clear();
    // Lets the next draw choose the slot of the first picture anew.
    firstSlot_ = -1;
}

}  // namespace Vlm
