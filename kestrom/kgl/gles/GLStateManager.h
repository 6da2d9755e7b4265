#pragma once

#include <GLES3/gl32.h>
// After the core header, whose names it extends.
#include <GLES2/gl2ext.h>

#include <array>
#include <functional>
#include <memory>
#include <span>

#include "kestrom/kgl/CommandBuffer.h"
#include "kestrom/kgl/Geometry.h"

namespace KGL {

class GL2XSampler;
class GLBlendState;
class GLDepthStencilState;
class GLRasterizerState;
class GLRenderPass;
class GLRenderTarget;
class GLTexture;

enum class GLState {
    Blend,
    CullFace,
    DepthTest,
    Dither,
    PolygonOffsetFill,
    PrimitiveRestartFixedIndex,
    RasterizerDiscard,
    SampleAlphaToCoverage,
    SampleCoverage,
    ScissorTest,
    StencilTest,
};

enum class GLBufferTarget {
    Array,
    CopyRead,
    CopyWrite,
    ElementArray,
    PixelPack,
    PixelUnpack,
    ShaderStorage,
    TransformFeedback,
    Uniform,
};

// The first one stands for the other two.
enum class GLFramebufferTarget { Framebuffer, DrawFramebuffer, ReadFramebuffer };

enum class GLTextureTarget { Texture2D, Texture3D, Texture2DArray, TextureCubeMap };

// What SetGraphicsAPIDependentState takes here.
struct OpenGLDependentStateDescriptor {
    bool originLowerLeft = false;
    bool invertFrontFace = false;
};

// Mirrors the state of one OpenGL context and skips the calls that would change nothing. Whoever
// changes state does it here. A manager belongs to the thread on which its context is current.
class GLStateManager {
public:
    static constexpr uint32_t numTextureLayers = 32;

    // The calling thread's manager, null when no context is current there.
    static GLStateManager* Get();
    static void BindGLStateManager(GLStateManager* manager);

    GLStateManager() = default;
    ~GLStateManager();
    GLStateManager(const GLStateManager&) = delete;
    GLStateManager& operator=(const GLStateManager&) = delete;

    void DetermineExtensionsAndLimits();
    // Brings OpenGL into the state that drawing starts from, whatever other code made of it.
    void Restore();
    void DisableCache(bool disable) { cacheDisabled_ = disable; }

    void Set(GLState state, bool enabled);
    void Enable(GLState state) { Set(state, true); }
    void Disable(GLState state) { Set(state, false); }
    bool IsEnabled(GLState state) const { return enabled_[size_t(state)]; }

    // Viewports and scissors count from the top when the origin is GL_UPPER_LEFT.
    void SetClipControl(GLenum origin) { upperLeftOrigin_ = origin == GL_UPPER_LEFT_EXT; }
    void NotifyRenderTargetHeight(int height) { renderTargetHeight_ = height; }
    void SetGraphicsAPIDependentState(const OpenGLDependentStateDescriptor& state);
    void SetViewport(const Viewport& viewport);  // and its depth range
    void SetScissor(const Scissor& scissor);

    void SetFrontFace(GLenum mode);
    void SetCullFace(GLenum face);
    void SetPolygonOffset(float factor, float units);
    void SetLineWidth(float width);
    void SetDepthFunc(GLenum func);
    void SetDepthMask(bool write);
    void SetBlendColor(const Color<float, 4>& color);
    void SetStencilRef(int reference, GLenum face);
    void BindDepthStencilState(const std::shared_ptr<const GLDepthStencilState>& state);
    void BindRasterizerState(const std::shared_ptr<const GLRasterizerState>& state);
    void BindBlendState(const std::shared_ptr<const GLBlendState>& state);

    void SetPixelStorePack(int rowLength, int alignment);
    void SetPixelStoreUnpack(int rowLength, int imageHeight, int alignment);

    void BindBuffer(GLBufferTarget target, GLuint buffer);
    void BindBufferBase(GLBufferTarget target, GLuint index, GLuint buffer);
    void BindBufferRange(GLBufferTarget target, GLuint index, GLuint buffer, GLintptr offset,
                         GLsizeiptr size);
    void UnbindBuffersBase(GLBufferTarget target, GLuint first, uint32_t count);
    void BindVertexArray(GLuint vertexArray);
    // Indices belong to a vertex array: without one they wait for the next that is bound.
    void BindElementArrayBufferToVAO(GLuint buffer);

    void ActiveTexture(uint32_t layer);
    void BindTexture(GLTextureTarget target, GLuint texture);  // on the active layer
    void BindGLTexture(GLTexture& texture);                    // with the layer's GL2XSampler
    void UnbindTextures(uint32_t first, uint32_t count);
    void BindGL2XSampler(uint32_t layer, const GL2XSampler& sampler);
    void BindSampler(uint32_t layer, GLuint sampler);  // a GLSampler's
    void UnbindSamplers(uint32_t first, uint32_t count);

    void BindFramebuffer(GLFramebufferTarget target, GLuint framebuffer);
    void BindRenderbuffer(GLuint renderbuffer);
    void SetDefaultFramebuffer(GLuint framebuffer) { defaultFramebuffer_ = framebuffer; }

    void BindShaderProgram(GLuint program);

    // Begins to draw into a target: the one before it is resolved, then the pass clears.
    void BindRenderPass(RenderTarget& target, const GLRenderPass* renderPass,
                        std::span<const ClearValue> clearValues, const ClearValue& defaultValue);
    void Clear(uint32_t clearFlags);
    void ClearBuffers(std::span<const AttachmentClear> attachments);

    // Restores the binding of a target when the returned object dies.
    class [[nodiscard]] BindingGuard;
    BindingGuard KeepTexture(GLTextureTarget target);  // on the active layer
    BindingGuard KeepFramebuffer(GLFramebufferTarget target);

    // Delete an object and forget its name in the calling thread's manager: OpenGL gives out the
    // same names again.
    static void DeleteBuffer(GLuint buffer);
    static void DeleteVertexArray(GLuint vertexArray);
    static void DeleteTexture(GLuint texture);
    static void DeleteSampler(GLuint sampler);
    static void DeleteFramebuffer(GLuint framebuffer);
    static void DeleteRenderbuffer(GLuint renderbuffer);
    void NotifyShaderProgramRelease(GLuint program);
    void NotifySamplerRelease(const GL2XSampler& sampler);
    void NotifyGLRenderTargetRelease(const GLRenderTarget& target);

private:
    class WriteMasks;
    struct TextureLayer {
        std::array<GLuint, 4> names{};  // by GLTextureTarget
        GLTexture* texture = nullptr;
        const GL2XSampler* sampler = nullptr;
        GLuint nativeSampler = 0;
    };

    template <typename T>
    bool Change(T& known, const T& value);
    void ClearAttachmentsWithRenderPass(const GLRenderPass& renderPass,
                                        std::span<const ClearValue> clearValues,
                                        const ClearValue& defaultValue);

    bool cacheDisabled_ = false;
    std::array<bool, 11> enabled_{};  // by GLState
    std::array<float, 2> lineWidthRange_{1, 1};

    bool upperLeftOrigin_ = false;
    int renderTargetHeight_ = 0;
    OpenGLDependentStateDescriptor apiState_;

    GLenum requestedFrontFace_ = GL_CCW;
    GLenum frontFace_ = GL_CCW;
    GLenum cullFace_ = GL_BACK;
    std::array<float, 2> polygonOffset_{};
    float lineWidth_ = 1;
    GLenum depthFunc_ = GL_LESS;
    bool depthMask_ = true;
    Color<float, 4> blendColor_;
    std::shared_ptr<const GLDepthStencilState> depthStencilState_;
    std::shared_ptr<const GLRasterizerState> rasterizerState_;
    std::shared_ptr<const GLBlendState> blendState_;

    int packRowLength_ = 0;
    int packAlignment_ = 4;
    int unpackRowLength_ = 0;
    int unpackImageHeight_ = 0;
    int unpackAlignment_ = 4;

    std::array<GLuint, 9> buffers_{};  // by GLBufferTarget
    GLuint vertexArray_ = 0;
    GLuint pendingIndexBuffer_ = 0;

    uint32_t activeLayer_ = 0;
    std::array<TextureLayer, numTextureLayers> layers_;

    GLuint drawFramebuffer_ = 0;
    GLuint readFramebuffer_ = 0;
    GLuint defaultFramebuffer_ = 0;
    GLuint renderbuffer_ = 0;
    GLRenderTarget* renderTarget_ = nullptr;

    GLuint program_ = 0;
};

class GLStateManager::BindingGuard {
public:
    explicit BindingGuard(std::function<void()> restore) : restore_(std::move(restore)) {}
    ~BindingGuard() { restore_(); }
    BindingGuard(const BindingGuard&) = delete;
    BindingGuard& operator=(const BindingGuard&) = delete;

private:
    std::function<void()> restore_;
};

// Makes another context's manager the calling thread's for a scope.
class GLStateMangerGuard {
public:
    explicit GLStateMangerGuard(GLStateManager* manager) : previous_(GLStateManager::Get()) {
        GLStateManager::BindGLStateManager(manager);
    }
    ~GLStateMangerGuard() { GLStateManager::BindGLStateManager(previous_); }
    GLStateMangerGuard(const GLStateMangerGuard&) = delete;
    GLStateMangerGuard& operator=(const GLStateMangerGuard&) = delete;

private:
    GLStateManager* const previous_;
};

}  // namespace KGL
