/*
 * Applies a filter from a file to the picture, with a strength that may change over time.
 * setKzFilterName() loads the data and leaves it in newData_ under the lock; doRender() moves it
 * into filter_ before drawing. If the filter can't draw, the picture is drawn unchanged.
 */
#include "kestrom/templates/VideoEngine1ImageFilterEffect.h"

#include "kestrom/templates/ImageFilterDataCache.h"

namespace VAV {

VideoEngine1ImageFilterEffect::VideoEngine1ImageFilterEffect(std::weak_ptr<EffectHost> host)
    : VideoEffect(host), EngineCommon(mutex_, host) {
    generation_ = 1;
    role_ = kEngineFilter;
    desc.name = "eng1imgfilter";
    desc.addProp("power", 1.0, 0.0, 1.0);
    // Gives the key frames the same full strength that desc has as its default.
    power_.setValue(-1, 1);
}

void VideoEngine1ImageFilterEffect::setKzFilterName(const std::string& path) {
    {
        // Held for the comparison only, so that rendering isn't blocked while the file is read.
        std::shared_lock lock(mutex_);
        if (path == path_) return;
    }
    auto data =
        path.empty() ? nullptr : ImageFilterDataCache::getInstance().getImageFilterData(path);
    std::unique_lock lock(mutex_);
    path_ = data ? path : "";  // a file that isn't there yet is looked for again
    newData_ = std::move(data);
    filterChanged_ = true;
}

bool VideoEngine1ImageFilterEffect::onCheckProp(const std::string& name, const PropValue& value) {
    if (name != "power") return VideoEffect::onCheckProp(name, value);
    propValueToKeyFrameMapper(value, power_);
    return true;
}

void* VideoEngine1ImageFilterEffect::QueryInterface(std::string_view id) {
    if (id == "eng1imgfilter") return this;
    void* engine = QueryEngineInterface(id);
    return engine ? engine : VideoEffect::QueryInterface(id);
}

MediaRenderState VideoEngine1ImageFilterEffect::doRender(VideoCommRenderEnv& env,
                                                         VideoCustomRenderInfo& info) {
    if (filterChanged_) {
        std::unique_lock lock(mutex_);
        // Cleared under the lock in which the setter raises it, so a filter set right after this
        // is taken at the next frame.
        filterChanged_ = false;
        filter_.setData(std::move(newData_));
    }
    const int64_t t = getEffectTime(info.pts);
    if (!filter_.renderImage(*env.graphic, info, t, power_.linear(t))) info.directDraw(env);
    return {};
}

void VideoEngine1ImageFilterEffect::deleteGpuResource(Graphic* graphic) {
    filter_.deleteGpuResource();
    VideoEffect::deleteGpuResource(graphic);
}

}  // namespace VAV
