/*
 * Maps the effect's time to a moment within a window of the template and has filter_ draw the
 * scene there. The properties set that window; getDesignSpan() gives its length, getDesignTime()
 * the moment in it and drawScene() the call that suits the role. A picture file takes another
 * path: setWebpFile() opens it on the caller's thread and posts it, and onNtifyDirtyInfos() makes
 * it the current material on the render thread.
 */
#include "kestrom/templates/scenes/Engine2Common.h"

#include <algorithm>
#include <limits>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/FrameTime.h"

namespace Engine2 {

void Engine2Common::addEngineProps(EffectDesc& desc) {
    constexpr int64_t kMax = std::numeric_limits<int64_t>::max();
    addJsonProp(desc);
    desc.addProp("jsonchardur", int64_t{0}, 0, kMax);
    desc.addProp("jsonscndur", int64_t{0}, 0, kMax);
    desc.addProp("jsonvheader", int64_t{0}, 0, 1);
    desc.addProp("jsonstime", int64_t{0}, 0, kMax);
    // An end this late never wins over jsonDuration_ in getDesignSpan(), so by default the
    // template plays to its own end.
    desc.addProp("jsonetime", kMax, 0, kMax);
}

bool Engine2Common::onCheckEngineProp(const std::string& name, const PropValue& value) {
    // Negative times count as 0, which for the two durations means "not set" to the subtitle
    // sticker.
    const auto time = [&] { return std::max<int64_t>(value.getIntValue(-1), 0); };
    if (name == "jsonchardur") {
        characterDuration_ = time();
    } else if (name == "jsonscndur") {
        sceneDuration_ = time();
    } else if (name == "jsonvheader") {
        videoHeader_ = value.getIntValue(-1) != 0;
    } else if (name == "jsonstime") {
        windowStart_ = time();
    } else if (name == "jsonetime") {
        windowEnd_ = time();
    } else {
        return Engine23Common::onCheckEngineProp(name, value);
    }
    return true;
}

void Engine2Common::setWebpFile(const std::string& path, bool loop) {
    const MaterialConfig config{.loop = loop, .softDecode = true, .decoderThreads = 3};
    setDirtyAttribute(kAttrWebpFile, std::make_shared<ParticularAttribute<Material>>(
                                         createMaterialTexProvider(path, kSourceSticker, config)));
}

void Engine2Common::onNtifyDirtyInfos(VideoCommRenderEnv& env, ParticularAttributes& attrs) {
    Engine23Common::onNtifyDirtyInfos(env, attrs);
    // Without a newly posted file the present material stays.
    const auto posted = attrs.find(kAttrWebpFile);
    if (posted == attrs.end()) return;
    material_ = static_cast<ParticularAttribute<Material>&>(*posted->second).value;
    setMaterials(env.graphic, {material_});
}

uint32_t Engine2Common::getMaterialHandle() const {
    KGLTexture* texture = material_ ? material_->getTexture() : nullptr;
    return texture ? texture->getUniqueID() : 0;
}

int64_t Engine2Common::getDesignSpan() const {
    constexpr int64_t kShortest = 50'000;
    // A window from 2,000,000 to 5,000,000 in a template of 4,000,000 gives 2,000,000. An end
    // before the start would give a negative length, so the lower bound keeps the span positive.
    return std::max(std::min(windowEnd_, jsonDuration_) - windowStart_, kShortest);
}

int64_t Engine2Common::getDesignTime(int64_t t, int64_t duration) const {
    const int64_t span = getDesignSpan();
    changeTimeToApplyPlayMode(t, duration, span);
    // With a start of 500,000, a span of 2,000,000 and t at 1,000,000 of 4,000,000 after the play
    // mode, this gives 500,000 and the result is 1,000,000. Times outside the effect are held
    // within the window.
    const int64_t time = av_rescale_rnd(t, span, duration, AV_ROUND_DOWN);
    return windowStart_ + std::clamp<int64_t>(time, 0, lastTimeBefore(span));
}

bool Engine2Common::drawScene(VideoCommRenderEnv&, const VideoCustomRenderInfo& info,
                              int64_t designTime) {
    const uint32_t first = info.getImageUUID(0), second = info.getImageUUID(1);
    const uint32_t target = info.target->getUniqueID();
    switch (role_) {
        case kEngineFilter:
            return filter_->drawSceneFilter(designTime, first, target);
        case kEngineTransition:
            return filter_->drawSceneTransition(designTime, first, second, target,
                                                getMaterialHandle());
        default:
            return filter_->drawEffect(designTime, videoHeader_, first, second, target,
                                       getMaterialHandle());
    }
}

}  // namespace Engine2
