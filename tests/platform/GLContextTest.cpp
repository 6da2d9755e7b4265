/*
 * Checks that a context sees the objects of another one only if it was created to share with it,
 * and that each thread has its own current context: what the worker makes current leaves the first
 * context current on the main thread.
 */
#include "platform/GLContext.h"

#include <GLES3/gl3.h>
#include <gtest/gtest.h>

#include <thread>

using platform::GLContext;

TEST(GLContext, SharesObjectsOnlyWhenAsked) {
    const auto first = GLContext::create();
    ASSERT_TRUE(first && first->makeCurrent());
    GLuint texture = 0;
    glGenTextures(1, &texture);
    // glGenTextures only reserves the name; glIsTexture is true for it once it has been bound.
    glBindTexture(GL_TEXTURE_2D, texture);

    std::thread([&] {
        const auto sharing = GLContext::create(first.get()), alone = GLContext::create();
        ASSERT_TRUE(sharing->makeCurrent());
        EXPECT_TRUE(glIsTexture(texture));
        ASSERT_TRUE(alone->makeCurrent());
        EXPECT_FALSE(glIsTexture(texture));
        EXPECT_FALSE(sharing->isCurrent());
    }).join();
    EXPECT_TRUE(first->isCurrent());
    GLContext::releaseCurrent();
    EXPECT_FALSE(first->isCurrent());
}
