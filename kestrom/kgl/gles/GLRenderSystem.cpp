/*
 * Builds the OpenGL ES objects of the renderer and keeps them until they are released or the
 * system goes. A create method checks its descriptor where there is something to check and passes
 * it to Add, which constructs the object, stores it in objects_ and returns a bare pointer;
 * releasing it ends in Remove, which destroys it. Contexts are kept apart in contexts_, and a new
 * one shares with the first. An available context lets QueryDriver read the extensions and
 * features that later creations are checked against, so a context has to come before textures,
 * render targets and shaders.
 */
#include "kestrom/kgl/gles/GLRenderSystem.h"

#include <algorithm>
#include <limits>
#include <stdexcept>

#include "kestrom/kgl/BasicPipelineLayout.h"
#include "kestrom/kgl/Except.h"
#include "kestrom/kgl/gles/GLBuffer.h"
#include "kestrom/kgl/gles/GLCapabilities.h"
#include "kestrom/kgl/gles/GLDeferredCommandBuffer.h"
#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLImmediateCommandBuffer.h"
#include "kestrom/kgl/gles/GLPipelineState.h"
#include "kestrom/kgl/gles/GLQueryHeap.h"
#include "kestrom/kgl/gles/GLRenderPass.h"
#include "kestrom/kgl/gles/GLRenderTarget.h"
#include "kestrom/kgl/gles/GLResourceHeap.h"
#include "kestrom/kgl/gles/GLShader.h"
#include "kestrom/kgl/gles/GLShaderProgram.h"
#include "kestrom/kgl/gles/GLTexture.h"
#include "kestrom/kgl/gles/GLTypes.h"
#include "kestrom/kgl/gles/ModuleOpenGLES3.h"

namespace KGL {

namespace {

// The feature is given by its field name in RenderingFeatures, so that the exception can say which
// capability is missing.
void requireFeature(bool available, const char* function, const char* feature) {
    if (!available) ThrowRenderingFeatureNotSupportedExcept(function, feature);
}

// Throws unless the features cover the type. One- and two-dimensional textures need none, and a
// cube array asks for hasCubeArrayTextures alone, not for hasCubeTextures as well.
void validateTextureType(TextureType type, const RenderingFeatures& features) {
    const auto require = [](bool available, const char* feature) {
        requireFeature(available, "ValidateGLTextureType", feature);
    };
    switch (type) {
        case TextureType::Texture1D:
        case TextureType::Texture2D:
            return;
        case TextureType::Texture3D:
            return require(features.has3DTextures, "has3DTextures");
        case TextureType::TextureCube:
            return require(features.hasCubeTextures, "hasCubeTextures");
        case TextureType::Texture1DArray:
        case TextureType::Texture2DArray:
            return require(features.hasArrayTextures, "hasArrayTextures");
        case TextureType::TextureCubeArray:
            return require(features.hasCubeArrayTextures, "hasCubeArrayTextures");
        case TextureType::Texture2DMS:
        case TextureType::Texture2DMSArray:
            return require(features.hasMultiSampleTextures, "hasMultiSampleTextures");
    }
    // Reached by a value that no case names, such as an integer cast to TextureType.
    throw std::invalid_argument("failed to create texture with invalid texture type");
}

// Bytes that an upload of this extent reads.
std::size_t imageSize(const SrcImageDescriptor& image, const Extent3D& extent) {
    // Counts the rows of all slices together. The last row needs its own texels but not the
    // padding up to rowLength: an extent of 4 x 3 x 1 with a rowLength of 8 gives (3 - 1) * 8 + 4
    // = 20 texels. A rowLength of 0 means tightly packed rows, here 2 * 4 + 4 = 12.
    const std::size_t rows = std::size_t(extent.height) * extent.depth;
    // An extent without rows reads nothing, and rows - 1 would wrap around to a huge number.
    if (rows == 0) return 0;
    const std::size_t rowLength = image.rowLength ? image.rowLength : extent.width;
    return GetMemoryFootprint(image.format, image.dataType, (rows - 1) * rowLength + extent.width);
}

std::string getString(GLenum name) {
    const GLubyte* text = nullptr;
    KGL_CHECK(text = glGetString(name));
    // glGetString answers null on an error, and a std::string must not be built from null.
    return text ? reinterpret_cast<const char*>(text) : "";
}

template <class Object>
Object* findIn(const std::unordered_map<uint32_t, Object*>& objects, uint32_t id) {
    // Uses find() because operator[] would insert a null entry for an unknown id.
    const auto found = objects.find(id);
    return found == objects.end() ? nullptr : found->second;
}

}  // namespace

std::unique_ptr<RenderSystem> ModuleOpenGLES3::AllocRenderSystem(
    const RenderSystemDescriptor& desc) {
    return std::make_unique<GLRenderSystem>(desc);
}

// The configuration asks for a version, and there is only one here: no more than its size matters.
GLRenderSystem::GLRenderSystem(const RenderSystemDescriptor& desc) {
    if (desc.rendererConfig && desc.rendererConfigSize != 0 &&
        desc.rendererConfigSize != sizeof(RendererConfigurationOpenGL))
        throw std::invalid_argument("invalid renderer configuration structure");
}

// The names of OpenGL's objects mean others in a foreign context: it steps back meanwhile.
GLRenderSystem::~GLRenderSystem() {
    GLContext* foreign = GLContext::Active();
    // A context of this system is destroyed below and cannot be made current again, so null takes
    // its place.
    for (const auto& context : contexts_)
        if (context->IsCurrent()) foreign = nullptr;
    // Deleting names needs a context that knows them. The contexts share their objects, so the
    // first will do for what was made under another.
    GLRenderContext::GLMakeCurrent(contexts_.empty() ? nullptr : contexts_.front().get());
    // The objects go before the contexts, because their destructors still call OpenGL.
    objects_.clear();
    contexts_.clear();
    GLContext::MakeCurrent(foreign);
}

// Constructs the object with this system as its first argument. If the constructor throws, nothing
// is stored. The key is the object's address as a RenderSystemChild, the same one that Remove
// looks up.
template <class Object, class... Arguments>
Object* GLRenderSystem::Add(Arguments&&... arguments) {
    auto owned = std::make_unique<Object>(this, std::forward<Arguments>(arguments)...);
    // Taken before the move below, which leaves owned empty.
    Object* const object = owned.get();
    objects_.emplace(object, std::move(owned));
    return object;
}

RenderContext* GLRenderSystem::CreateRenderContext(const RenderContextDescriptor& desc,
                                                   const std::shared_ptr<Surface>& surface) {
    // The first context has none to share with and gets null; later ones get the front of the
    // list.
    auto context = std::make_unique<GLRenderContext>(
        this, desc, surface, contexts_.empty() ? nullptr : contexts_.front().get());
    // An empty extensions_ marks a driver that has not been asked yet. If the first context is not
    // available, a later one that is does the asking.
    if (context->available() && extensions_.empty()) QueryDriver();
    // One queue serves all contexts: it is made along with the first and stays when contexts are
    // released.
    if (!queue_) queue_ = std::make_unique<GLCommandQueue>(this);
    return contexts_.emplace_back(std::move(context)).get();
}

// Destroys the context. If it was the first, the next in the list becomes the one that new
// contexts share with.
void GLRenderSystem::Release(RenderContext& renderContext) {
    std::erase_if(contexts_, [&](const auto& context) { return context.get() == &renderContext; });
}

// Needs a current context, since glGetString asks the driver through it. Filling extensions_ also
// tells CreateRenderContext not to ask again.
void GLRenderSystem::QueryDriver() {
    extensions_ = QueryExtensions();
    SetRendererInfo({.rendererName = "OpenGL ES " + getString(GL_VERSION),
                     .deviceName = getString(GL_RENDERER),
                     .vendorName = getString(GL_VENDOR),
                     .shadingLanguageName = "ESSL " + getString(GL_SHADING_LANGUAGE_VERSION)});
    // CreateTexture, CreateRenderTarget and CreateShader test the features that are set here.
    SetRenderingCaps(GLQueryRenderingCaps());
}

CommandBuffer* GLRenderSystem::CreateCommandBuffer(const CommandBufferDescriptor& desc) {
    if (contexts_.empty())
        throw std::runtime_error(
            "cannot create OpenGL command buffer without active render context");
    // Either flag is enough to choose the deferred kind; with neither, the immediate kind is made,
    // which takes no flags.
    if (desc.flags & (CommandBufferFlags::Secondary | CommandBufferFlags::MultiSubmit))
        return Add<GLDeferredCommandBuffer>(desc.flags);
    return Add<GLImmediateCommandBuffer>();
}

Buffer* GLRenderSystem::CreateBuffer(const BufferDescriptor& desc, const void* initialData) {
    // OpenGL takes buffer sizes as signed numbers, so the limit is the largest int64_t and not the
    // largest uint64_t.
    AssertCreateBuffer(desc, uint64_t(std::numeric_limits<int64_t>::max()));
    return Add<GLBuffer>(desc, initialData);
}

BufferArray* GLRenderSystem::CreateBufferArray(uint32_t numBuffers, Buffer* const* buffers) {
    // Checked first, because the span below trusts the count and the pointer as they come.
    AssertCreateBufferArray(numBuffers, buffers);
    return Add<GLBufferArray>(std::span(buffers, numBuffers));
}

void GLRenderSystem::WriteBuffer(Buffer& buffer, uint64_t offset, const void* data, uint64_t size) {
    static_cast<GLBuffer&>(buffer).Write(offset, data, size);
}

void* GLRenderSystem::MapBuffer(Buffer&, CPUAccess) {
    GLTypes::ThrowMapFailed("CPUAccess");
}

Texture* GLRenderSystem::CreateTexture(const TextureDescriptor& desc,
                                       const SrcImageDescriptor* image) {
    // The type and the size of the image are checked before the object is made, so a refusal
    // leaves nothing to undo.
    validateTextureType(desc.type, GetRenderingCaps().features);
    if (image)
        AssertImageDataSize(
            image->dataSize,
            imageSize(*image, CalcTextureExtent(desc.type, desc.extent, desc.arrayLayers)),
            "texture");
    Texture* texture = Add<GLTexture>(desc, image);
    // The id is known once the texture exists. This entry does not own the texture, objects_ does.
    textures_[texture->GetUniqueID()] = texture;
    return texture;
}

void GLRenderSystem::Release(Texture& texture) {
    // The id has to be read before Remove, which destroys the texture and leaves the reference
    // dangling.
    textures_.erase(texture.GetUniqueID());
    Remove(texture);
}

void GLRenderSystem::WriteTexture(Texture& texture, const TextureRegion& region,
                                  const SrcImageDescriptor& image) {
    // The layers come from the region's subresource, so the size check covers the part that is
    // written, not the whole texture.
    const Extent3D extent =
        CalcTextureExtent(texture.GetType(), region.extent, region.subresource.numArrayLayers);
    AssertImageDataSize(image.dataSize, imageSize(image, extent), "texture");
    static_cast<GLTexture&>(texture).TextureSubImage(region, image);
}

void GLRenderSystem::ReadTexture(Texture& texture, const TextureRegion&,
                                 const DstImageDescriptor& image) {
    // A null destination is reported ahead of the refusal to read.
    if (!image.data) ThrowNullPointerExcept("ReadTexture", "imageDesc.data");
    static_cast<GLTexture&>(texture).GetTextureSubImage();
}

Texture* GLRenderSystem::FindTexture(uint32_t id) {
    // Null for an id that was never given out or whose texture has been released.
    return findIn(textures_, id);
}

Sampler* GLRenderSystem::CreateSampler(const SamplerDescriptor& desc) {
    return Add<GL2XSampler>(desc);
}

void GLRenderSystem::Release(Sampler& sampler) {
    // The state manager is told while the sampler is still alive. There may be no manager, and
    // then there is nobody to tell.
    if (GLStateManager* manager = GLStateManager::Get())
        manager->NotifySamplerRelease(static_cast<GL2XSampler&>(sampler));
    Remove(sampler);
}

ResourceHeap* GLRenderSystem::CreateResourceHeap(const ResourceHeapDescriptor& desc) {
    return Add<GLResourceHeap>(desc);
}

RenderPass* GLRenderSystem::CreateRenderPass(const RenderPassDescriptor& desc) {
    AssertCreateRenderPass(desc);
    return Add<GLRenderPass>(desc);
}

RenderTarget* GLRenderSystem::CreateRenderTarget(const RenderTargetDescriptor& desc) {
    // The missing feature is reported before the descriptor is looked at.
    requireFeature(GetRenderingCaps().features.hasRenderTargets, "CreateRenderTarget",
                   "hasRenderTargets");
    AssertCreateRenderTarget(desc);
    RenderTarget* target = Add<GLRenderTarget>(desc);
    renderTargets_[target->GetUniqueID()] = target;
    return target;
}

void GLRenderSystem::Release(RenderTarget& renderTarget) {
    // As with textures, the entry goes first, while the id can still be read.
    renderTargets_.erase(renderTarget.GetUniqueID());
    Remove(renderTarget);
}

RenderTarget* GLRenderSystem::FindRenderTarget(uint32_t id) {
    return findIn(renderTargets_, id);
}

Shader* GLRenderSystem::CreateShader(const ShaderDescriptor& desc) {
    AssertCreateShader(desc);
    // Tessellation, geometry and compute shaders each depend on a feature; other stages pass
    // without a test.
    const RenderingFeatures& features = GetRenderingCaps().features;
    if (desc.type == ShaderType::TessControl || desc.type == ShaderType::TessEvaluation)
        requireFeature(features.hasTessellationShaders, "CreateShader", "hasTessellationShaders");
    if (desc.type == ShaderType::Geometry)
        requireFeature(features.hasGeometryShaders, "CreateShader", "hasGeometryShaders");
    if (desc.type == ShaderType::Compute)
        requireFeature(features.hasComputeShaders, "CreateShader", "hasComputeShaders");
    return Add<GLShader>(desc);
}

ShaderProgram* GLRenderSystem::CreateShaderProgram(const ShaderProgramDescriptor& desc) {
    AssertCreateShaderProgram(desc);
    return Add<GLShaderProgram>(desc);
}

PipelineLayout* GLRenderSystem::CreatePipelineLayout(const PipelineLayoutDescriptor& desc) {
    return Add<BasicPipelineLayout>(desc);
}

PipelineState* GLRenderSystem::CreatePipelineState(const GraphicsPipelineDescriptor& desc,
                                                   std::unique_ptr<Blob>*) {
    // Graphics and compute pipeline states are given the same statePool_.
    return Add<GLGraphicsPSO>(statePool_, desc);
}

PipelineState* GLRenderSystem::CreatePipelineState(const ComputePipelineDescriptor& desc,
                                                   std::unique_ptr<Blob>*) {
    return Add<GLPipelineState>(statePool_, desc.pipelineLayout, desc.shaderProgram);
}

QueryHeap* GLRenderSystem::CreateQueryHeap(const QueryHeapDescriptor& desc) {
    return Add<GLQueryHeap>(desc);
}

Fence* GLRenderSystem::CreateFence() {
    return Add<Fence>();
}

bool GLRenderSystem::hasRenderExtension(RenderExtesion extension) const {
    // Before an available context has been made extensions_ is empty, and the answer is false for
    // both.
    switch (extension) {
        case RenderExtesion::EXTFramebufferFetch:
            return extensions_.contains("GL_EXT_shader_framebuffer_fetch");
        case RenderExtesion::ARMFramebufferFetch:
            return extensions_.contains("GL_ARM_shader_framebuffer_fetch");
    }
    return false;
}

}  // namespace KGL
