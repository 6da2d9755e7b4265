/*
 * Exercises the thin wrappers around raw GL objects inside the off-screen context. One test takes
 * a target, a shader and a fence through a whole draw and reads a pixel back. The other checks
 * when a texture is reused or refused, and that it counts as not made once its context is gone.
 */
#include "kestrom/graphics/RawGL.h"

#include "tests/graphics/OffScreen.h"

using namespace duzevuzuve;

class RawGLTest : public OffScreen {};

TEST_F(RawGLTest, DrawsWithItsOwnObjects) {
    RenderTarget target;
    EXPECT_FALSE(target.init(GL_RED, 8, 8));
    ASSERT_TRUE(target.init(GL_RGBA, 8, 8));
    EXPECT_FALSE(target.needReInit(GL_RGBA, 8, 8));
    EXPECT_TRUE(target.needReInit(GL_RGBA, 8, 9));

    GLShader shader;
    shader.setInt("color", 1);  // no program yet: nothing happens
    EXPECT_FALSE(shader.init("void main() {}", "nonsense"));
    ASSERT_TRUE(shader.init("attribute vec2 p; void main() { gl_Position = vec4(p, 0.0, 1.0); }",
                            "uniform lowp vec4 color; void main() { gl_FragColor = color; }"));
    EXPECT_EQ(shader.getLocation("missing", true), -1);

    // One triangle covers the whole target: its long side runs through the corner (1, 1).
    const float corners[] = {-1, -1, 3, -1, -1, 3};
    target.active();
    shader.active();
    glViewport(0, 0, 8, 8);
    // With no buffer bound, GL takes the attribute pointer as an address in memory; otherwise it
    // would be an offset into the buffer.
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glBindVertexArray(0);
    shader.setVertexAttribArray("p", 2, 0, corners);
    const float green[] = {0, 1, 0, 1};
    shader.setFloatv4("color", green);
    // An unknown uniform is ignored and must leave no error for the last check.
    shader.setFloat("missing", 1);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glDisableVertexAttribArray(shader.getLocation("p", false));

    GLFenceSync fence;
    // A fence that was never created counts as complete.
    EXPECT_TRUE(fence.isSyncComplete(0));
    ASSERT_TRUE(fence.createFenceSync());
    EXPECT_TRUE(fence.isSyncComplete(1000000));

    uint8_t pixel[4] = {};
    glReadPixels(7, 7, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
    EXPECT_EQ(pixel[1], 255);
    shader.deactive();
    target.deactive();
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

TEST_F(RawGLTest, ObjectsOfAnotherContextCountAsNotMade) {
    GLTexture texture;
    EXPECT_FALSE(texture.init(GL_RGBA, 3841, 100));
    ASSERT_TRUE(texture.init(GL_RGBA, 3840, 4));
    const GLuint name = texture.getName();
    // The same format and size keep the existing texture.
    ASSERT_TRUE(texture.init(GL_RGBA, 3840, 4));
    EXPECT_EQ(texture.getName(), name);
    const uint8_t pixels[64] = {};
    // An update must match the texture's size, 3840 x 4 here.
    EXPECT_FALSE(texture.update(pixels, GL_RGBA, 4, 4));

    graphic.destroyGraphicResource();
    EXPECT_FALSE(texture.inited());
    SetUp();
    // A new context may give out the same names again, so a name alone cannot show that the
    // texture exists.
    EXPECT_FALSE(texture.inited());
    ASSERT_TRUE(texture.init(GL_RGBA, 4, 4));
    EXPECT_TRUE(texture.update(pixels, GL_RGBA, 4, 4));
    texture.destroy();
}
