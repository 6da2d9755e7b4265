#pragma once

#include <shared_mutex>

#include "kestrom/effects/KeyFrameMapper.h"
#include "kestrom/effects/VideoEffect.h"
#include "kestrom/graphics/AffineTransformer.h"

namespace duzevuzuve {

// An effect that is placed on the canvas: key-framed position, turn, size, mirroring and opacity.
// Times are in the effect's own time.
//
// While captions are edited the placement stands still at the properties' base values, unless
// "ignoreem" is set.
class VideoTransformEffect : public VideoEffect {
public:
    explicit VideoTransformEffect(std::weak_ptr<EffectHost> host);

    // Any thread: what the key frames say for t.
    Eigen::Vector3f getTimeTranslate(int64_t t) const { return valueAt(position_, t, false); }
    Eigen::Vector2f getTimeScale(int64_t t) const { return valueAt(scale_, t, false); }
    // Degrees, then the axis.
    Eigen::Vector4f getTimeRotate(int64_t t) const { return valueAt(rotate_, t, false); }

    // Render thread: what the frame shows at t.
    void setAffineInfo(const VideoCommRenderEnv& env, VideoCanvasAffineTransformer& transformer,
                       int64_t t, bool withTranslate) const;
    virtual Eigen::Vector3f getAffineTranslate(const VideoCommRenderEnv& env, int64_t t,
                                               int64_t parentDur);
    Eigen::Vector2f getAffineScale(const VideoCommRenderEnv& env, int64_t t) const;
    float getAlpha(const VideoCommRenderEnv& env, int64_t t) const;

    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    bool isScaleAnimated() const {
        std::shared_lock lock(mutex_);
        return scale_.hasKeyFrames();
    }

    std::atomic<bool> vmirror_ = false;
    std::atomic<bool> hmirror_ = false;

private:
    bool isFrozen(const VideoCommRenderEnv& env) const;

    template <class T>
    T valueAt(const KeyFrameMapper<T>& mapper, int64_t t, bool frozen) const {
        std::shared_lock lock(mutex_);
        return frozen ? mapper.base() : mapper.linear(t);
    }

    // Under the effect's lock.
    KeyFrameMapper<Eigen::Vector3f> position_;
    KeyFrameMapper<Eigen::Vector2f> scale_;
    KeyFrameMapper<Eigen::Vector4f> rotate_;
    KeyFrameMapper<float> alpha_;
};

}  // namespace duzevuzuve
