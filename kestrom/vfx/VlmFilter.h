#pragma once

#include <Eigen/Core>
#include <map>
#include <string>
#include <vector>

#include "kestrom/vfx/VlmGraphicApi.h"
#include "kestrom/vfx/VlmSubtitle.h"

namespace Vlm {

// A picture for one of the numbered places that a scene leaves open.
struct VlmSlotInfo {
    int slot;
    uint32_t texture;
};

// One scene file, drawn at any time over any pictures: what template effects show. Timelines make
// them with loadVlmEffect(). Textures and targets are the unique ids of KGL objects.
//
// Everything but getSceneDuration() and getScenePath() runs on the render thread.
class VlmFilter {
public:
    virtual ~VlmFilter() = default;

    // To be set before drawing and kept alive for as long; null detaches.
    virtual void setGraphicApi(VlmGraphicApi* api) = 0;
    // Places whatever the scene draws into the target itself.
    virtual void setClientMatrix(const Eigen::Matrix4f& matrix) = 0;
    // Numbers for the scene's programs, by index from 0 to 15. Others are ignored.
    virtual void setUserParams(const std::map<int, float>& params) = 0;

    // Each draws the scene at t microseconds; its last frame stays. False when there is nothing to
    // draw, as in a scene that couldn't be read.
    virtual bool drawSceneFilter(int64_t t, uint32_t image, uint32_t target) = 0;
    virtual bool drawSceneTransition(int64_t t, uint32_t first, uint32_t second, uint32_t target,
                                     uint32_t material) = 0;
    // The first call decides for all later ones whether the first picture goes to slot 0 or 1.
    virtual bool drawEffect(int64_t t, bool firstInSlot0, uint32_t first, uint32_t second,
                            uint32_t target, uint32_t material) = 0;
    virtual bool drawSceneSubtitle(int64_t t, VlmSubtitle* subtitle, uint32_t target,
                                   uint32_t material) = 0;
    // Slots that aren't in the list are empty.
    virtual bool drawEEEngine(int64_t t, const std::vector<VlmSlotInfo>& slots,
                              uint32_t target) = 0;

    // Forgets what lies on the GPU; the next draw makes it again. The graphic interface frees it.
    virtual void deleteGpuResource() = 0;

    // Whether drawEffect() shows the first or the second picture.
    virtual bool showsPictures() const = 0;
    virtual float getSceneDuration() const = 0;  // seconds
    virtual const std::string& getScenePath() const = 0;
};

}  // namespace Vlm
