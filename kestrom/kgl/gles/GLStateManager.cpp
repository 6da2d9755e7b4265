/*
 * Keeps a copy of the OpenGL state of one context, so that setters can tell whether a call is
 * needed. Most of them go through Change, which compares, stores and reports the difference.
 * Deleted names are replaced by a marker that matches no object, so that a reused name isn't
 * mistaken for one still bound. Textures and samplers meet per layer, and front faces, viewports
 * and scissors are adapted to the winding and origin asked for. A thread-local pointer gives the
 * static Delete functions the manager to correct.
 */
#include "kestrom/kgl/gles/GLStateManager.h"

#include <algorithm>
#include <limits>

#include "kestrom/core/SaturatingCast.h"
#include "kestrom/kgl/gles/GL2XSampler.h"
#include "kestrom/kgl/gles/GLBlendState.h"
#include "kestrom/kgl/gles/GLDepthStencilState.h"
#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLRasterizerState.h"
#include "kestrom/kgl/gles/GLRenderTarget.h"
#include "kestrom/kgl/gles/GLTexture.h"

namespace KGL {

namespace {

// Each in the order of its enumeration.
constexpr GLenum kStates[] = {GL_BLEND,
                              GL_CULL_FACE,
                              GL_DEPTH_TEST,
                              GL_DITHER,
                              GL_POLYGON_OFFSET_FILL,
                              GL_PRIMITIVE_RESTART_FIXED_INDEX,
                              GL_RASTERIZER_DISCARD,
                              GL_SAMPLE_ALPHA_TO_COVERAGE,
                              GL_SAMPLE_COVERAGE,
                              GL_SCISSOR_TEST,
                              GL_STENCIL_TEST};
// The enumerators are direct indices: a new one needs its entry at the same place here and room in
// buffers_, whose size is a plain 9.
constexpr GLenum kBufferTargets[] = {
    GL_ARRAY_BUFFER,          GL_COPY_READ_BUFFER,          GL_COPY_WRITE_BUFFER,
    GL_ELEMENT_ARRAY_BUFFER,  GL_PIXEL_PACK_BUFFER,         GL_PIXEL_UNPACK_BUFFER,
    GL_SHADER_STORAGE_BUFFER, GL_TRANSFORM_FEEDBACK_BUFFER, GL_UNIFORM_BUFFER};
constexpr GLenum kFramebufferTargets[] = {GL_FRAMEBUFFER, GL_DRAW_FRAMEBUFFER, GL_READ_FRAMEBUFFER};
constexpr GLenum kTextureTargets[] = {GL_TEXTURE_2D, GL_TEXTURE_3D, GL_TEXTURE_2D_ARRAY,
                                      GL_TEXTURE_CUBE_MAP};

// No object has this name, so that the next binding reaches OpenGL whatever it is.
constexpr GLuint kForgotten = ~0u;

void forget(GLuint& known, GLuint name) {
    if (known == name) known = kForgotten;
}

GLuint nameToRestore(GLuint known) {
    return known == kForgotten ? 0 : known;
}

// A viewport computed from an empty picture may hold anything.
GLint wholePixels(float value) {
    // Both ends are clamped to the same magnitude: 3e9 becomes 2147483647 and -3e9 becomes
    // -2147483647. Casting such a float straight to GLint would be undefined.
    constexpr int64_t limit = std::numeric_limits<GLint>::max();
    return GLint(std::clamp(saturatedInt64(value), -limit, limit));
}

thread_local GLStateManager* currentManager = nullptr;

}  // namespace

GLStateManager* GLStateManager::Get() {
    return currentManager;
}

void GLStateManager::BindGLStateManager(GLStateManager* manager) {
    currentManager = manager;
}

GLStateManager::~GLStateManager() {
    if (currentManager == this) currentManager = nullptr;
    Log::kgl_log(32, "~GLStateManager %p", static_cast<void*>(this));
}

template <typename T>
bool GLStateManager::Change(T& known, const T& value) {
    // With the cache disabled every value counts as changed, yet is still stored, so the copy is
    // right when the cache comes back. A caller that gets true has to make the OpenGL call, or
    // copy and context part ways.
    if (known == value && !cacheDisabled_) return false;
    known = value;
    return true;
}

void GLStateManager::DetermineExtensionsAndLimits() {
    KGL_CHECK(glGetFloatv(GL_ALIASED_LINE_WIDTH_RANGE, lineWidthRange_.data()));
}

void GLStateManager::Restore() {
    // While the cache is off, the setters below reach OpenGL even where the copy already agrees,
    // since other code may have changed the context behind it.
    const bool cacheWasDisabled = std::exchange(cacheDisabled_, true);
    for (size_t i = 0; i < enabled_.size(); ++i)
        Set(GLState(i),
            GLState(i) == GLState::Dither || GLState(i) == GLState::PrimitiveRestartFixedIndex);
    SetFrontFace(GL_CW);
    SetDepthMask(true);
    KGL_CHECK(glStencilMask(~0u));
    KGL_CHECK(glColorMask(1, 1, 1, 1));
    // Dropped so that the next state object bound is applied even if it is the same one as before;
    // the masks just set may differ from what it wants.
    depthStencilState_ = nullptr;
    rasterizerState_ = nullptr;
    blendState_ = nullptr;

    SetPixelStorePack(0, 1);
    SetPixelStoreUnpack(0, 0, 1);
    for (GLenum skipped : {GL_PACK_SKIP_PIXELS, GL_PACK_SKIP_ROWS, GL_UNPACK_SKIP_PIXELS,
                           GL_UNPACK_SKIP_ROWS, GL_UNPACK_SKIP_IMAGES})
        KGL_CHECK(glPixelStorei(skipped, 0));

    BindShaderProgram(0);
    // The vertex array goes before the buffers: with another one bound, unbinding the element
    // array buffer would take the index buffer away from that one.
    BindVertexArray(0);
    for (size_t i = 0; i < buffers_.size(); ++i) BindBuffer(GLBufferTarget(i), 0);
    for (uint32_t i = 0; i < numTextureLayers; ++i) BindSampler(i, 0);
    UnbindTextures(0, numTextureLayers);
    // UnbindTextures leaves the last layer active.
    ActiveTexture(0);
    BindFramebuffer(GLFramebufferTarget::Framebuffer, defaultFramebuffer_);
    BindRenderbuffer(0);
    cacheDisabled_ = cacheWasDisabled;
}

void GLStateManager::Set(GLState state, bool enabled) {
    if (!Change(enabled_[size_t(state)], enabled)) return;
    if (enabled)
        KGL_CHECK(glEnable(kStates[size_t(state)]));
    else
        KGL_CHECK(glDisable(kStates[size_t(state)]));
}

void GLStateManager::SetGraphicsAPIDependentState(const OpenGLDependentStateDescriptor& state) {
    // Only a change of winding needs action now: the face asked for last is sent again under the
    // new rule, and the rasterizer state is dropped so that its next binding isn't skipped. The
    // origin is read anew by each SetViewport and SetScissor.
    const bool frontFaceChanged = apiState_.invertFrontFace != state.invertFrontFace;
    apiState_ = state;
    if (frontFaceChanged || cacheDisabled_) {
        SetFrontFace(requestedFrontFace_);
        rasterizerState_ = nullptr;
    }
}

void GLStateManager::SetViewport(const Viewport& viewport) {
    const bool flip = upperLeftOrigin_ && !apiState_.originLowerLeft;
    // OpenGL counts from the bottom. In a target 600 high, a viewport 100 high at 20 from the top
    // starts at 600 - 100 - 20 = 480. The target's height must be known by then, as a later change
    // moves nothing already set.
    const float y = flip ? renderTargetHeight_ - viewport.height - viewport.y : viewport.y;
    KGL_CHECK(glViewport(wholePixels(viewport.x), wholePixels(y), wholePixels(viewport.width),
                         wholePixels(viewport.height)));
    KGL_CHECK(glDepthRangef(viewport.minDepth, viewport.maxDepth));
}

void GLStateManager::SetScissor(const Scissor& scissor) {
    const bool flip = upperLeftOrigin_ && !apiState_.originLowerLeft;
    const int y = flip ? renderTargetHeight_ - scissor.height - scissor.y : scissor.y;
    KGL_CHECK(glScissor(scissor.x, y, scissor.width, scissor.height));
}

void GLStateManager::SetFrontFace(GLenum mode) {
    // Kept as asked, before inversion, so that SetGraphicsAPIDependentState can work out the
    // winding again. With inversion on, GL_CW goes out as GL_CCW, and frontFace_ holds what OpenGL
    // was given.
    requestedFrontFace_ = mode;
    if (apiState_.invertFrontFace) mode = mode == GL_CW ? GL_CCW : GL_CW;
    if (Change(frontFace_, mode)) KGL_CHECK(glFrontFace(mode));
}

void GLStateManager::SetCullFace(GLenum face) {
    if (Change(cullFace_, face)) KGL_CHECK(glCullFace(face));
}

void GLStateManager::SetPolygonOffset(float factor, float units) {
    if (Change(polygonOffset_, {factor, units})) KGL_CHECK(glPolygonOffset(factor, units));
}

void GLStateManager::SetLineWidth(float width) {
    // Clamped before the comparison: with a range of 1 to 8, widths 10 and 12 both become 8 and
    // the second makes no call.
    width = std::clamp(width, lineWidthRange_[0], lineWidthRange_[1]);
    if (Change(lineWidth_, width)) KGL_CHECK(glLineWidth(width));
}

void GLStateManager::SetDepthFunc(GLenum func) {
    if (Change(depthFunc_, func)) KGL_CHECK(glDepthFunc(func));
}

void GLStateManager::SetDepthMask(bool write) {
    if (Change(depthMask_, write)) KGL_CHECK(glDepthMask(write));
}

void GLStateManager::SetBlendColor(const Color<float, 4>& color) {
    if (Change(blendColor_, color)) KGL_CHECK(glBlendColor(color.r, color.g, color.b, color.a));
}

void GLStateManager::SetStencilRef(int reference, GLenum face) {
    if (depthStencilState_) depthStencilState_->BindStencilRefOnly(reference, face);
}

void GLStateManager::BindDepthStencilState(
    const std::shared_ptr<const GLDepthStencilState>& state) {
    // Null leaves the present state in place. States are compared by address, and holding the
    // pointer keeps that address from being reused by another state.
    if (state && Change(depthStencilState_, state)) state->Bind(*this);
}

void GLStateManager::BindRasterizerState(const std::shared_ptr<const GLRasterizerState>& state) {
    if (state && Change(rasterizerState_, state)) state->Bind(*this);
}

void GLStateManager::BindBlendState(const std::shared_ptr<const GLBlendState>& state) {
    if (state && Change(blendState_, state)) state->Bind(*this);
}

void GLStateManager::SetPixelStorePack(int rowLength, int alignment) {
    if (Change(packRowLength_, rowLength)) KGL_CHECK(glPixelStorei(GL_PACK_ROW_LENGTH, rowLength));
    if (Change(packAlignment_, alignment)) KGL_CHECK(glPixelStorei(GL_PACK_ALIGNMENT, alignment));
}

void GLStateManager::SetPixelStoreUnpack(int rowLength, int imageHeight, int alignment) {
    if (Change(unpackRowLength_, rowLength))
        KGL_CHECK(glPixelStorei(GL_UNPACK_ROW_LENGTH, rowLength));
    if (Change(unpackImageHeight_, imageHeight))
        KGL_CHECK(glPixelStorei(GL_UNPACK_IMAGE_HEIGHT, imageHeight));
    if (Change(unpackAlignment_, alignment))
        KGL_CHECK(glPixelStorei(GL_UNPACK_ALIGNMENT, alignment));
}

void GLStateManager::BindBuffer(GLBufferTarget target, GLuint buffer) {
    if (Change(buffers_[size_t(target)], buffer))
        KGL_CHECK(glBindBuffer(kBufferTargets[size_t(target)], buffer));
}

void GLStateManager::BindBufferBase(GLBufferTarget target, GLuint index, GLuint buffer) {
    // Always sent, as the indexed bindings have no copy. OpenGL binds the buffer to the plain
    // target as well, so that copy has to follow.
    KGL_CHECK(glBindBufferBase(kBufferTargets[size_t(target)], index, buffer));
    buffers_[size_t(target)] = buffer;
}

void GLStateManager::BindBufferRange(GLBufferTarget target, GLuint index, GLuint buffer,
                                     GLintptr offset, GLsizeiptr size) {
    KGL_CHECK(glBindBufferRange(kBufferTargets[size_t(target)], index, buffer, offset, size));
    buffers_[size_t(target)] = buffer;
}

void GLStateManager::UnbindBuffersBase(GLBufferTarget target, GLuint first, uint32_t count) {
    for (uint32_t i = 0; i < count; ++i) BindBufferBase(target, first + i, 0);
}

void GLStateManager::BindVertexArray(GLuint vertexArray) {
    if (!Change(vertexArray_, vertexArray)) return;
    KGL_CHECK(glBindVertexArray(vertexArray));
    // The index buffer is the vertex array's own, whichever that is.
    buffers_[size_t(GLBufferTarget::ElementArray)] = kForgotten;
    // The buffer stays pending after this, so a vertex array bound later gets it too, until
    // another is set or it is deleted. With none pending, the vertex array keeps its own.
    if (vertexArray != 0 && pendingIndexBuffer_ != 0)
        BindBuffer(GLBufferTarget::ElementArray, pendingIndexBuffer_);
}

void GLStateManager::BindElementArrayBufferToVAO(GLuint buffer) {
    pendingIndexBuffer_ = buffer;
    if (vertexArray_ != 0) BindBuffer(GLBufferTarget::ElementArray, buffer);
}

void GLStateManager::ActiveTexture(uint32_t layer) {
    if (Change(activeLayer_, std::min(layer, numTextureLayers - 1)))
        KGL_CHECK(glActiveTexture(GL_TEXTURE0 + activeLayer_));
}

void GLStateManager::BindTexture(GLTextureTarget target, GLuint texture) {
    if (Change(layers_[activeLayer_].names[size_t(target)], texture))
        KGL_CHECK(glBindTexture(kTextureTargets[size_t(target)], texture));
}

void GLStateManager::BindGLTexture(GLTexture& texture) {
    BindTexture(texture.GetTarget(), texture.GetID());
    TextureLayer& layer = layers_[activeLayer_];
    // Remembered so that a GL2XSampler bound later finds the texture to set its parameters on. If
    // the sampler came first, they are set now, so either order works.
    layer.texture = &texture;
    if (layer.sampler) texture.BindTexParameters(*layer.sampler);
}

void GLStateManager::UnbindTextures(uint32_t first, uint32_t count) {
    // Clipped to the layers there are: first 30 and count 8 unbind 30 and 31. The active layer
    // changes on the way.
    const uint32_t end = std::min(first + count, numTextureLayers);
    for (uint32_t i = first; i < end; ++i) {
        ActiveTexture(i);
        for (size_t target = 0; target < std::size(kTextureTargets); ++target)
            BindTexture(GLTextureTarget(target), 0);
        layers_[i].texture = nullptr;
    }
}

void GLStateManager::BindGL2XSampler(uint32_t layer, const GL2XSampler& sampler) {
    if (layer >= numTextureLayers || !Change(layers_[layer].sampler, &sampler)) return;
    if (GLTexture* texture = layers_[layer].texture) {
        // Parameters are set on the texture bound to the active layer, so this layer has to be
        // selected first; it stays selected.
        ActiveTexture(layer);
        texture->BindTexParameters(sampler);
    }
}

void GLStateManager::BindSampler(uint32_t layer, GLuint sampler) {
    if (layer < numTextureLayers && Change(layers_[layer].nativeSampler, sampler))
        KGL_CHECK(glBindSampler(layer, sampler));
}

void GLStateManager::UnbindSamplers(uint32_t first, uint32_t count) {
    const uint32_t end = std::min(first + count, numTextureLayers);
    for (uint32_t i = first; i < end; ++i) {
        layers_[i].sampler = nullptr;
        if (layers_[i].nativeSampler != 0) BindSampler(i, 0);
    }
}

void GLStateManager::BindFramebuffer(GLFramebufferTarget target, GLuint framebuffer) {
    bool changed = false;
    // Framebuffer stands for both bindings, so both copies are updated before the one call. If
    // draw holds 5 and read holds 0, binding 5 to Framebuffer still goes out for the read side.
    if (target != GLFramebufferTarget::ReadFramebuffer)
        changed |= Change(drawFramebuffer_, framebuffer);
    if (target != GLFramebufferTarget::DrawFramebuffer)
        changed |= Change(readFramebuffer_, framebuffer);
    if (changed) KGL_CHECK(glBindFramebuffer(kFramebufferTargets[size_t(target)], framebuffer));
}

void GLStateManager::BindRenderbuffer(GLuint renderbuffer) {
    if (Change(renderbuffer_, renderbuffer))
        KGL_CHECK(glBindRenderbuffer(GL_RENDERBUFFER, renderbuffer));
}

void GLStateManager::BindShaderProgram(GLuint program) {
    if (Change(program_, program)) KGL_CHECK(glUseProgram(program));
}

GLStateManager::BindingGuard GLStateManager::KeepTexture(GLTextureTarget target) {
    // Only the name is kept, not the layer, so the same layer must be active when the guard dies.
    // The guard uses this manager, which must outlive it.
    const GLuint name = nameToRestore(layers_[activeLayer_].names[size_t(target)]);
    return BindingGuard([this, target, name] { BindTexture(target, name); });
}

GLStateManager::BindingGuard GLStateManager::KeepFramebuffer(GLFramebufferTarget target) {
    const bool read = target == GLFramebufferTarget::ReadFramebuffer;
    const GLuint name = nameToRestore(read ? readFramebuffer_ : drawFramebuffer_);
    return BindingGuard([this, target, name] { BindFramebuffer(target, name); });
}

void GLStateManager::DeleteBuffer(GLuint buffer) {
    KGL_CHECK(glDeleteBuffers(1, &buffer));
    if (!currentManager) return;
    // Suppose buffer 7 is bound and deleted, and a new buffer is named 7: the copy would still say
    // 7 and binding the new one would be skipped. The marker forces the call.
    for (GLuint& known : currentManager->buffers_) forget(known, buffer);
    if (currentManager->pendingIndexBuffer_ == buffer) currentManager->pendingIndexBuffer_ = 0;
}

void GLStateManager::DeleteVertexArray(GLuint vertexArray) {
    KGL_CHECK(glDeleteVertexArrays(1, &vertexArray));
    if (currentManager) forget(currentManager->vertexArray_, vertexArray);
}

void GLStateManager::DeleteTexture(GLuint texture) {
    KGL_CHECK(glDeleteTextures(1, &texture));
    if (!currentManager) return;
    for (TextureLayer& layer : currentManager->layers_) {
        for (GLuint& known : layer.names) forget(known, texture);
        // Asks the GLTexture for its name, so the object must still exist when its name is
        // deleted.
        if (layer.texture && layer.texture->GetID() == texture) layer.texture = nullptr;
    }
}

void GLStateManager::DeleteSampler(GLuint sampler) {
    KGL_CHECK(glDeleteSamplers(1, &sampler));
    if (!currentManager) return;
    for (TextureLayer& layer : currentManager->layers_) forget(layer.nativeSampler, sampler);
}

void GLStateManager::DeleteFramebuffer(GLuint framebuffer) {
    KGL_CHECK(glDeleteFramebuffers(1, &framebuffer));
    if (!currentManager) return;
    forget(currentManager->drawFramebuffer_, framebuffer);
    forget(currentManager->readFramebuffer_, framebuffer);
    // Restore binds this name, so it falls back to 0, the context's own framebuffer.
    if (currentManager->defaultFramebuffer_ == framebuffer) currentManager->defaultFramebuffer_ = 0;
}

void GLStateManager::DeleteRenderbuffer(GLuint renderbuffer) {
    KGL_CHECK(glDeleteRenderbuffers(1, &renderbuffer));
    if (currentManager) forget(currentManager->renderbuffer_, renderbuffer);
}

void GLStateManager::NotifyShaderProgramRelease(GLuint program) {
    forget(program_, program);
}

void GLStateManager::NotifySamplerRelease(const GL2XSampler& sampler) {
    // Samplers are held by plain pointer. Without this, a new one at the same address would pass
    // for the one already bound, and its parameters wouldn't be set.
    for (TextureLayer& layer : layers_)
        if (layer.sampler == &sampler) layer.sampler = nullptr;
}

void GLStateManager::NotifyGLRenderTargetRelease(const GLRenderTarget& target) {
    // Only the address is compared, so this may be called while the target is being destroyed.
    if (renderTarget_ == &target) renderTarget_ = nullptr;
}

}  // namespace KGL
