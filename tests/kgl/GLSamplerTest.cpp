/*
 * Checks a GLSampler by asking OpenGL directly, both for the parameters it was given and for the
 * layer where the state manager bound it. One sampler is bound, destroyed and followed by another,
 * which shows whether the manager has dropped what it remembered.
 */
#include "kestrom/kgl/gles/GLSampler.h"

#include "kestrom/kgl/gles/GLStateManager.h"
#include "tests/kgl/GLFixture.h"

using namespace KGL;

TEST(GLSampler, CarriesItsSettingsAndIsForgottenOnEveryLayer) {
    const GLDevice device;
    GLStateManager& manager = *GLStateManager::Get();
    const auto bound = [](uint32_t layer) {
        GLint sampler = 0;
        // OpenGL answers for the active texture unit, so the layer has to be selected first.
        glActiveTexture(GL_TEXTURE0 + layer);
        glGetIntegerv(GL_SAMPLER_BINDING, &sampler);
        return GLuint(sampler);
    };
    GLuint first = 0;
    {
        GLSampler sampler(device.renderSystem.get());
        sampler.SetDesc({.addressModeU = SamplerAddressMode::Clamp,
                         .minFilter = SamplerFilter::Nearest,
                         .mipMapping = false,
                         .compareEnabled = true,
                         .compareOp = CompareOp::Greater});
        first = sampler.GetID();
        GLint values[4];
        glGetSamplerParameteriv(first, GL_TEXTURE_WRAP_S, &values[0]);
        glGetSamplerParameteriv(first, GL_TEXTURE_MIN_FILTER, &values[1]);
        glGetSamplerParameteriv(first, GL_TEXTURE_COMPARE_MODE, &values[2]);
        glGetSamplerParameteriv(first, GL_TEXTURE_COMPARE_FUNC, &values[3]);
        EXPECT_EQ(values[0], GL_CLAMP_TO_EDGE);
        EXPECT_EQ(values[1], GL_NEAREST);
        EXPECT_EQ(values[2], GL_COMPARE_REF_TO_TEXTURE);
        EXPECT_EQ(values[3], GL_GREATER);
        // The check looks at layer 3, so clearing only the first layer on which the sampler sits
        // would not pass.
        for (const uint32_t layer : {0, 3}) manager.BindSampler(layer, first);
        EXPECT_EQ(bound(3), first);
    }
    EXPECT_EQ(bound(3), 0U);

    // OpenGL gives out the same name again; it must reach the layer all the same.
    GLSampler next(device.renderSystem.get());
    // If the manager still held the deleted name for layer 3, it would take an equal new name as
    // bound already and leave the layer at 0.
    manager.BindSampler(3, next.GetID());
    EXPECT_EQ(bound(3), next.GetID());
    manager.UnbindSamplers(0, 4);
    EXPECT_EQ(bound(3), 0U);
}
