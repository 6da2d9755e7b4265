/*
 * Compares what the state manager is told with what OpenGL then reports through glGetIntegerv and
 * glIsEnabled. Each test makes a device first and fetches the manager or a command buffer
 * afterwards, since both work on that device's context. The tests cover skipped calls, index
 * buffers, flipped coordinates and odd viewport values.
 */
#include "kestrom/kgl/gles/GLStateManager.h"

#include <cmath>

#include "kestrom/kgl/gles/GLBuffer.h"
#include "kestrom/kgl/gles/GLTexture.h"
#include "tests/kgl/GLFixture.h"

using namespace KGL;

namespace {

template <size_t Count = 1>
std::array<GLint, Count> getInts(GLenum parameter) {
    // Count must cover all the values OpenGL writes for the parameter, four for GL_VIEWPORT,
    // because glGetIntegerv is told no size.
    std::array<GLint, Count> values{};
    glGetIntegerv(parameter, values.data());
    return values;
}

GLint getInt(GLenum parameter) {
    return getInts(parameter)[0];
}

}  // namespace

// Changes made behind the manager's back show which of its calls reach OpenGL.
TEST(GLStateManager, SkipsWhatItKnowsWhileTheCacheIsOn) {
    const GLDevice device;
    GLStateManager& manager = *GLStateManager::Get();
    const GLuint texture =
        static_cast<GLTexture*>(device.texture(Format::RGBA8UNorm, 1, 1))->GetID();
    const auto bindAgain = [&] {
        // Both states are undone past the manager and then asked for again. A result of 0 and
        // false means the calls were skipped; the texture's name and true mean they went through.
        glBindTexture(GL_TEXTURE_2D, 0);
        glDisable(GL_BLEND);
        manager.BindTexture(GLTextureTarget::Texture2D, texture);
        manager.Enable(GLState::Blend);
        return std::pair(GLuint(getInt(GL_TEXTURE_BINDING_2D)), glIsEnabled(GL_BLEND) == GL_TRUE);
    };
    manager.Enable(GLState::Blend);
    EXPECT_EQ(bindAgain(), std::pair(0u, false));
    device.context->disableRenderStateCache(true);
    EXPECT_EQ(bindAgain(), std::pair(texture, true));
}

TEST(GLStateManager, KeepsIndicesForTheNextVertexArray) {
    const GLDevice device;
    GLStateManager& manager = *GLStateManager::Get();
    VertexFormat format;
    format.AppendAttribute({"position", Format::RG32Float});
    const auto* vertices =
        static_cast<GLBuffer*>(device.renderSystem->CreateBuffer(VertexBufferDesc(8, format)));
    auto* indices = device.renderSystem->CreateBuffer(IndexBufferDesc(8, Format::R16UInt));
    const GLuint id = static_cast<GLBuffer*>(indices)->GetID();

    // In OpenGL the index binding belongs to the vertex array, so the manager only keeps the id
    // here and applies it once an array is bound.
    manager.BindElementArrayBufferToVAO(id);
    EXPECT_EQ(getInt(GL_ELEMENT_ARRAY_BUFFER_BINDING), 0);
    manager.BindVertexArray(vertices->GetVertexArray()->GetID());
    EXPECT_EQ(getInt(GL_ELEMENT_ARRAY_BUFFER_BINDING), GLint(id));
    // Writing other indices leaves those of the vertex array in place.
    device.renderSystem->CreateBuffer(IndexBufferDesc(8, Format::R16UInt), "01234567");
    EXPECT_EQ(getInt(GL_ELEMENT_ARRAY_BUFFER_BINDING), GLint(id));
}

TEST(GLStateManager, TurnsViewportsAndFacesOver) {
    const GLDevice device;
    GLStateManager& manager = *GLStateManager::Get();
    manager.NotifyRenderTargetHeight(100);
    manager.SetClipControl(GL_UPPER_LEFT_EXT);
    manager.SetViewport({1, 10, 20, 30});
    manager.SetScissor({1, 10, 20, 30});
    // Counted from the top, the rectangle's lower edge lies at 100 - 10 - 30 = 60 from the bottom.
    EXPECT_EQ(getInts<4>(GL_VIEWPORT), (std::array{1, 60, 20, 30}));
    EXPECT_EQ(getInts<4>(GL_SCISSOR_BOX), (std::array{1, 60, 20, 30}));

    // Set before the state changes, so the inversion must also reach a front face that was already
    // chosen.
    manager.SetFrontFace(GL_CW);
    const OpenGLDependentStateDescriptor state{.originLowerLeft = true, .invertFrontFace = true};
    device.commands->SetGraphicsAPIDependentState(&state, sizeof state);
    manager.SetViewport({1, 10, 20, 30});
    EXPECT_EQ(getInts<4>(GL_VIEWPORT), (std::array{1, 10, 20, 30}));
    EXPECT_EQ(getInt(GL_FRONT_FACE), GL_CCW);
}

TEST(GLStateManager, TakesViewportsThatAreNoNumbers) {
    const ErrorLines errors;
    const GLDevice device;
    // Converting an infinity, NaN or 1e30 to int is undefined in C++, so such values must be dealt
    // with before the conversion. NaN ends as 0, and 7.9 is cut to 7.
    device.commands->SetViewport({-INFINITY, 1e30f, NAN, 7.9f});
    EXPECT_EQ(getInts<4>(GL_VIEWPORT)[2], 0);
    EXPECT_EQ(getInts<4>(GL_VIEWPORT)[3], 7);
    EXPECT_EQ(errors.lines(), std::vector<std::string>());
}
