/*
 * Draws into layers through a swap chain and reads back what the layer presents. The first test
 * follows one chain through new sizes, an empty layer, sharing and destruction. The second hands a
 * current context from one thread to another, which works only if the first thread lets go of it
 * before.
 */
#include "kestrom/host/GLSwapChain.h"

#include <GLES3/gl3.h>
#include <gtest/gtest.h>

#include <future>
#include <utility>

#include "platform/Device.h"

using namespace duzevuzuve;

TEST(GLSwapChain, ShowsFramesOfTheLayersSize) {
    auto layer = std::make_shared<platform::Layer>();
    GLSwapChain chain;
    EXPECT_FALSE(chain.makeCurrent());
    // The scale counts at creation: it is put back right after, yet a layer 5 by 7 still gives 15
    // by 21 pixels below.
    const double usualScale = std::exchange(platform::Device::current().scale, 3);
    EXPECT_TRUE(chain.create(layer));
    platform::Device::current().scale = usualScale;

    for (const double width : {5.0, 9.0}) {
        layer->setSize({width, 7});
        // The layer's new size is picked up here, without a call of resize.
        ASSERT_TRUE(chain.makeCurrent());
        EXPECT_EQ(chain.getSize(), (KGL::Extent2D{uint32_t(width * 3), 21}));
        ASSERT_TRUE(layer->presentedPicture());
        EXPECT_EQ(layer->presentedPicture()->rgba, std::vector<uint8_t>(size_t(width * 3 * 21 * 4)))
            << "a new frame is transparent";
        glClearColor(0, 1, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        // The frame isn't swapped yet, so a second call must not start a new, transparent one over
        // the green.
        EXPECT_TRUE(chain.makeCurrent()) << "keeps the frame";
        chain.swap();
        const auto shown = layer->presentedPicture();
        ASSERT_EQ(shown->width, int(width * 3));
        // The green byte of the last pixel in the bottom row: with 15 pixels, 15 * 4 - 3 = 57 = 14
        // * 4 + 1.
        EXPECT_EQ(shown->rowFromTop(20)[shown->width * 4 - 3], 255);
    }
    EXPECT_TRUE(chain.resize(4, 2));
    EXPECT_EQ(layer->presentedPicture()->width, 4);

    layer->setSize({0, 0});
    EXPECT_FALSE(chain.makeCurrent());
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));

    auto sharing = chain.createShareSwapChain();
    EXPECT_TRUE(sharing->makeCurrent());
    chain.destroy();
    EXPECT_FALSE(chain.isValid());
    EXPECT_FALSE(chain.createShareSwapChain());
}

TEST(GLSwapChain, IsCurrentOnceCreatedAndMovesToAnotherThread) {
    const auto chain = createEmptySwapChain();
    EXPECT_FALSE(chain->supportGLES30());
    const auto layer = std::make_shared<platform::Layer>();
    layer->setSize({8, 8});
    ASSERT_TRUE(chain->create(layer));
    EXPECT_TRUE(chain->supportGLES30());
    const GLuint program = glCreateProgram();
    ASSERT_NE(program, 0U);

    // Takes over the context that is current on this thread, so it has to come before detach; the
    // next call finds none and gives an invalid chain.
    const auto adopted = createDefaultSwapChainOnGLThread();
    chain->detach();
    EXPECT_FALSE(createDefaultSwapChainOnGLThread()->isValid());
    std::async(std::launch::async, [&] {
        EXPECT_TRUE(adopted->makeCurrent());
        // The name is known only to the context that made the program, or one sharing with it.
        EXPECT_TRUE(glIsProgram(program));
        adopted->detach();
    }).get();
}
