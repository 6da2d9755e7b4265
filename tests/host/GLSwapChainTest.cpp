#include "kestrom/host/GLSwapChain.h"

#include <GLES3/gl3.h>
#include <gtest/gtest.h>

using namespace duzevuzuve;

TEST(GLSwapChain, ShowsFramesOfTheLayersSize) {
    auto layer = std::make_shared<platform::Layer>();
    layer->setScale(3);
    layer->setSize({5, 7});
    GLSwapChain chain;
    EXPECT_FALSE(chain.makeCurrent());
    ASSERT_TRUE(chain.create(layer));

    for (const double width : {5.0, 9.0}) {
        layer->setSize({width, 7});
        ASSERT_TRUE(chain.makeCurrent());
        EXPECT_EQ(chain.getSize(), (KGL::Extent2D{uint32_t(width * 3), 21}));
        glClearColor(0, 1, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        chain.swap();
        const auto shown = layer->presentedPicture();
        ASSERT_EQ(shown->width, int(width * 3));
        EXPECT_EQ(shown->rowFromTop(20)[shown->width * 4 - 3], 255);
    }

    layer->setSize({0, 0});
    EXPECT_FALSE(chain.makeCurrent());
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));

    auto sharing = chain.createShareSwapChain();
    EXPECT_TRUE(sharing->makeCurrent());
    EXPECT_TRUE(GLSwapChain::fromCurrentContext()->isValid());
    chain.destroy();
    EXPECT_FALSE(chain.isValid());
    EXPECT_FALSE(chain.createShareSwapChain());
}
