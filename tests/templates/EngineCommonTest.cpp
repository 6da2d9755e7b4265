/*
 * Checks how EngineCommon passes on its properties and what they do to the placement. Engine joins
 * it to VideoEffect and draws nothing. A test sets properties and calls frame(), which checks
 * them, delivers the changes and then applies the transformation, in this order; videoAspect() and
 * width() are read after that.
 */
#include "kestrom/templates/EngineCommon.h"

#include <gtest/gtest.h>

#include "kestrom/effects/VideoEffect.h"

using namespace duzevuzuve;

namespace {

class Engine : public VideoEffect, public EngineCommon {
public:
    Engine(int generation, EngineRole role) : VideoEffect({}), EngineCommon(mutex_, {}) {
        addJsonProp(desc);
        generation_ = generation;
        role_ = role;
    }

    void* QueryInterface(std::string_view id) override {
        // The engine's own names are tried first and the rest is left to VideoEffect. Without
        // this, as<EngineCommon>() would not find the second base class.
        if (void* engine = QueryEngineInterface(id)) return engine;
        return VideoEffect::QueryInterface(id);
    }

    // One frame. Returns whether anything was delivered.
    bool frame() {
        checkEffectProps();
        VideoCommRenderEnv env;
        const bool delivered = updateDirtyAttributes(env);
        transformer_.applyAffine();
        return delivered;
    }

    float videoAspect() const { return transformer_.getVideoAspect(); }
    // On a square canvas, which the standard quad spans from -1 to 1.
    float width() const { return transformer_.getMatrix()(0, 0); }

    int deliveries = 0;

protected:
    MediaRenderState doRender(VideoCommRenderEnv&, VideoCustomRenderInfo&) override { return {}; }
    bool onCheckProp(const std::string& name, const PropValue& value) override {
        // A property that EngineCommon doesn't claim, such as "power", goes on to VideoEffect.
        return onCheckJsonProp(name, value) || VideoEffect::onCheckProp(name, value);
    }
    void onNtifyDirtyInfos(VideoCommRenderEnv& env, ParticularAttributes& attrs) override {
        ++deliveries;
        EngineCommon::onNtifyDirtyInfos(env, attrs);
    }
};

}  // namespace

TEST(EngineCommon, PlacesByTheSizeOfTheTemplate) {
    // A sticker of generation 2 takes over aspect and scale: 16 x 9 at 0.5 gives 16 / 9 and 0.5. A
    // text sticker takes only the scale. In the last two rows a scale of 0.005 and a height of 0
    // have no effect, and both results stay 1.
    const struct {
        int generation;
        EngineRole role;
        float scale;
        Eigen::Vector2f size;
        float aspect, width;
    } cases[] = {
        {2, kEngineSticker, 1.f, {16, 9}, 16.f / 9, 1.f},
        {2, kEngineSticker, 0.5f, {16, 9}, 16.f / 9, 0.5f},
        {2, kEngineTextSticker, 0.5f, {16, 9}, 1.f, 0.5f},
        {1, kEngineEffect, 1.f, {16, 9}, 1.f, 0.125f},
        {2, kEngineSticker, 0.005f, {16, 9}, 1.f, 1.f},
        {3, kEngineSticker, 0.5f, {16, 0}, 1.f, 1.f},
    };
    for (const auto& c : cases) {
        Engine engine(c.generation, c.role);
        engine.setFloatVal("jsonscale", c.scale);
        engine.setVec2Val("jsonaspect", c.size);
        engine.frame();
        EXPECT_FLOAT_EQ(engine.videoAspect(), c.aspect) << c.generation << ' ' << c.scale;
        EXPECT_FLOAT_EQ(engine.width(), c.width) << c.generation << ' ' << c.scale;
    }
}

TEST(EngineCommon, DeliversTheChangesOfAFrameOnce) {
    Engine engine(2, kEngineEffect);
    EXPECT_EQ(engine.getIntVal("jsonettime"), -1);
    engine.setIntVal("jsondur", 3'000'000);
    engine.setIntVal("jsonplaymode", kPlayLooped);
    EXPECT_TRUE(engine.frame());
    // Two properties have changed, but they arrive in a single delivery.
    EXPECT_EQ(engine.deliveries, 1);

    engine.setFloatVal("power", 1.0);  // somebody else's
    EXPECT_FALSE(engine.frame());
}

TEST(EngineCommon, IsFoundByItsName) {
    Engine engine(3, kEngineTransition);
    // Asks through the base class, as code does that knows no more than an Effect.
    Effect& effect = engine;
    ASSERT_TRUE(effect.as<EngineCommon>("engcommon"));
    EXPECT_EQ(effect.as<EngineCommon>("engcommon")->getGeneration(), 3);
    EXPECT_EQ(effect.getVideoEffect(), &engine);
}
