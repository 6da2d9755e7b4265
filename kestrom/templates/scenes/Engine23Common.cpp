/*
 * Common ground of the effects that draw scene templates: it swaps the template's filter, keeps
 * its materials and turns effect time into template time. setVideoFxFile() posts a loader as an
 * attribute, and onNtifyDirtyInfos() runs it and replaces filter_. renderTemplate() brings the
 * engine up to date, then the materials, and touches the target only if the environment accepts
 * their state.
 */
#include "kestrom/templates/scenes/Engine23Common.h"

#include <algorithm>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/FrameTime.h"
#include "kestrom/core/SizeUtils.h"

namespace duzevuzuve {
namespace {

using Filter = std::shared_ptr<Vlm::VlmFilter>;
using LoadFilter = std::function<Filter()>;

// Takes the place of shorter durations, zero included, so that nothing is divided by zero.
constexpr int64_t kShortestUs = 10'000;

}  // namespace

Engine23Common::Engine23Common(std::shared_mutex& mutex, std::weak_ptr<EffectHost> host,
                               int generation, EngineRole role)
    : EngineCommon(mutex, std::move(host)) {
    generation_ = generation;
    role_ = role;
    // Scenes enlarge what the host has placed to twice its size.
    transformer_.setTranslateScale(0.5f);
}

Engine23Common::~Engine23Common() {
    // The filter holds a pointer to the member graphic_ and is shared, so it may outlive this
    // object; the pointer has to be taken back first.
    if (filter_) filter_->setGraphicApi(nullptr);
}

void* Engine23Common::QueryEngineInterface(std::string_view id) {
    return id == "eng23common" ? this : EngineCommon::QueryEngineInterface(id);
}

void Engine23Common::setVideoFxFile(const std::string& path, bool immediate) {
    // Captures the host weakly and nothing of this object, so a posted loader neither keeps the
    // host alive nor depends on this object. If the host is gone, the result is null.
    LoadFilter load = [=, weak = engineHost_]() -> Filter {
        av_log(nullptr, AV_LOG_INFO, "createVlmEngine %s at %s\n",
               path.empty() ? "null" : path.c_str(), immediate ? "workThread" : "renderThread");
        const auto host = weak.lock();
        return host ? host->loadVlmEffect(path) : nullptr;
    };
    // The capture calls load() at once, on the caller's thread; what is posted then only hands
    // over the finished filter. Otherwise loading waits until the attribute is taken.
    if (immediate) load = [filter = load()] { return filter; };
    setDirtyAttribute(kAttrVlmFile, std::make_shared<ParticularAttribute<LoadFilter>>(load));
}

void Engine23Common::onNtifyDirtyInfos(VideoCommRenderEnv& env, ParticularAttributes& attrs) {
    if (const auto posted = attrs.find(kAttrVlmFile); posted != attrs.end()) {
        if (filter_) {
            // The old filter frees its GPU resources while it still has its graphic, and only then
            // is detached and replaced.
            deleteEngGpuResource(env.graphic);
            filter_->setGraphicApi(nullptr);
        }
        filter_ = static_cast<ParticularAttribute<LoadFilter>&>(*posted->second).value();
        if (filter_) filter_->setGraphicApi(&graphic_);
    }
    EngineCommon::onNtifyDirtyInfos(env, attrs);
}

void Engine23Common::checkEngineStatus(VideoCommRenderEnv& env, float canvasAspect, bool nested) {
    // Comes first because it may replace filter_, which the lines below use.
    updateDirtyAttributes(env);
    graphic_.setCanvasStdSize(env.graphic->getCanvasSize());
    graphic_.updateKGLGraphic(env.graphic->getKGLGraphic());
    if (!filter_) return;
    const bool sticker = role_ == kEngineSticker || role_ == kEngineTextSticker;
    // Only a sticker that stands on its own, with a template that allows it, is placed by the
    // transformer; the others get the identity.
    const bool placed = sticker && !nested && json_.validScaleAspectSetting();
    transformer_.setCanvasAspect(canvasAspect);
    transformer_.applyAffine();
    filter_->setClientMatrix(placed ? transformer_.getMatrix()
                                    : Eigen::Matrix4f(Eigen::Matrix4f::Identity()));
}

MediaRenderState Engine23Common::renderTemplate(VideoCommRenderEnv& env,
                                                const VideoCustomRenderInfo& info, int64_t t,
                                                int64_t duration, bool sticker, bool nested) {
    checkEngineStatus(env, getSizeRatio(info.target->size, kOrientation0), nested);
    // While subtitles are edited, the template is held at its edit time, if it has one; a negative
    // value means none.
    const bool standsStill =
        role_ != kEngineTransition && jsonEditTime_ >= 0 && env.states->inSubtitleEditMode();
    const int64_t designTime = standsStill ? jsonEditTime_ : getDesignTime(t, duration);

    MediaRenderState state;
    for (const Material& material : materials_.get())
        state.updateStateIfNeed(material->updateFrame(env, getMaterialTime(t, designTime)));
    // Returns before the target is cleared, so what it holds is kept when the materials' state
    // isn't accepted.
    if (!env.accepts(state)) return {state.status, false};

    if (!sticker && !info.keep)
        env.graphic->getKGLGraphic()->clearRenderTargetColor(info.target, clearColor(info.opaque));
    const bool drawn = filter_ && drawScene(env, info, designTime);
    // An effect falls back to the film's frame. A sticker or a transition that can't be drawn adds
    // nothing here.
    if (!drawn && !sticker && role_ != kEngineTransition) info.directDraw(env);
    state.updateStateFromBoolResultIfNeed(true);
    return state;
}

void Engine23Common::prepareTemplate(VideoCommRenderEnv& env) {
    updateDirtyAttributes(env);
    for (const Material& material : materials_.get())
        material->tickSource(env, getMaterialTime(0, getDesignTime(0, kShortestUs)));
}

void Engine23Common::stopMaterials() {
    for (const Material& material : materials_.get()) material->getSource()->active(false);
}

void Engine23Common::deleteEngGpuResource(Graphic* graphic) {
    graphic_.deleteGpuResource();
    if (filter_) filter_->deleteGpuResource();
    for (const Material& material : materials_.get()) {
        material->deleteGpuResource(graphic);
        material->setInvalid();
    }
}

// Maps effect time to template time. By default the template is stretched: 2 s into an 8 s effect
// with a 4 s template gives 2 * 4 / 8 = 1 s. Looped, 9 s gives 9 % 4 = 1 s; played once, 9 s stops
// at 4 s and is then held to the last time before the end.
int64_t Engine23Common::getDesignTime(int64_t t, int64_t duration) const {
    const int64_t span = std::max(jsonDuration_, kShortestUs);
    changeTimeToApplyPlayMode(t, duration, span);
    // av_rescale_rnd() keeps the product of two times in microseconds from overflowing 64 bits.
    const int64_t time = av_rescale_rnd(t, span, duration, AV_ROUND_DOWN);
    return std::clamp<int64_t>(time, 0, std::max<int64_t>(lastTimeBefore(jsonDuration_), 0));
}

void Engine23Common::changeTimeToApplyPlayMode(int64_t& t, int64_t& duration,
                                               int64_t designDuration) const {
    t = std::max<int64_t>(t, 0);
    duration = std::max(duration, kShortestUs);
    designDuration = std::max(designDuration, kShortestUs);
    if (jsonPlayMode_ != kPlayOnce && jsonPlayMode_ != kPlayLooped) return;
    t = jsonPlayMode_ == kPlayOnce ? std::min(t, designDuration) : t % designDuration;
    // With both durations equal, the rescaling in getDesignTime() leaves t as it is, so the
    // template runs at its own speed.
    duration = designDuration;
}

Engine23Common::Material Engine23Common::createMaterialTexProvider(
    const std::string& path, SourceType type, const MaterialConfig& config) const {
    if (path.empty()) return nullptr;
    auto material =
        MaterialTextureProvider::createMaterialTextureLoader(engineHost_, path, type, config);
    // No loader and a loader whose source reports an error end alike: a warning in the log and
    // null, which setMaterials() drops.
    const std::string error = material ? material->getSource()->getRawAttribute().error
                                       : "isn't anything that the template can play";
    if (error.empty()) return material;
    av_log(nullptr, AV_LOG_WARNING, "%s: %s\n", path.c_str(), error.c_str());
    return nullptr;
}

void Engine23Common::setMaterials(Graphic* graphic, std::vector<Material> materials) {
    // The loops over materials_ use each entry without a check, so null ones must not get in.
    std::erase(materials, nullptr);
    for (const Material& old : materials_.get()) {
        old->deleteGpuResource(graphic);
        old->setInvalid();
    }
    materials_.set(materials);
}

}  // namespace duzevuzuve
