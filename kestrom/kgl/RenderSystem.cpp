/*
 * Holds what back ends share: picking the module, checking descriptors before an object is made,
 * and handing out pixels that were read back. Load asks the OpenGL ES module for a system and then
 * labels it. The Assert methods return quietly or throw, so a back end that calls them first
 * doesn't reach the driver with a descriptor they reject. CopyTextureImageData checks the caller's
 * room, then copies or converts, using the thread count of the configuration.
 */
#include "kestrom/kgl/RenderSystem.h"

#include <cstring>
#include <stdexcept>

#include "kestrom/core/PlainText.h"
#include "kestrom/kgl/ImageConversion.h"
#include "kestrom/kgl/Log.h"
#include "kestrom/kgl/gles/ModuleOpenGLES3.h"

namespace KGL {

namespace {

[[noreturn]] void throwInvalid(const std::string& message) {
    throw std::invalid_argument(message);
}

[[noreturn]] void throwTooManyColorAttachments(const char* object) {
    throwInvalid(std::string("too many color attachments for ") + object + " (exceeded limits of " +
                 std::to_string(kMaxColorAttachments) + ")");
}

}  // namespace

std::vector<std::string> RenderSystem::FindModules() {
    return {ModuleOpenGLES3::GetModuleName()};
}

std::unique_ptr<RenderSystem> RenderSystem::Load(const RenderSystemDescriptor& desc,
                                                 RenderingProfiler* profiler,
                                                 RenderingDebugger* debugger) {
    // The match is exact, so another spelling or case gives null, not an exception.
    if (desc.moduleName != ModuleOpenGLES3::GetModuleName()) return nullptr;
    std::unique_ptr<RenderSystem> renderSystem = ModuleOpenGLES3::AllocRenderSystem(desc);
    // This is just reported: the system is still returned, and neither object is used.
    if (profiler || debugger)
        Log::PostReport(Log::ReportType::Error, "KGL was not compiled with debug layer support",
                        "");
    renderSystem->name_ = ModuleOpenGLES3::GetRendererName();
    renderSystem->rendererID_ = ModuleOpenGLES3::GetRendererID();
    return renderSystem;
}

void RenderSystem::AssertCreateBuffer(const BufferDescriptor& desc, uint64_t maxSize) {
    // A size equal to the limit passes. Going over it throws runtime_error, while the other checks
    // here throw invalid_argument, so a caller that catches one type misses the other.
    if (desc.size > maxSize)
        throw std::runtime_error("cannot create buffer with size of " + std::to_string(desc.size) +
                                 " byte(s) while limit is " + std::to_string(maxSize));

    constexpr uint64_t kBufferFlags = BindFlags::VertexBuffer | BindFlags::IndexBuffer |
                                      BindFlags::ConstantBuffer | BindFlags::StreamOutputBuffer |
                                      BindFlags::IndirectBuffer | BindFlags::Sampled |
                                      BindFlags::Storage | BindFlags::CopySrc | BindFlags::CopyDst;
    // One bit outside the mask is enough to fail, even when it is mixed with valid flags.
    if ((desc.bindFlags & ~kBufferFlags) != 0) {
        throwInvalid("cannot create buffer with invalid binding flags: 0x" +
                     plain::toUpper(plain::toHex(uint32_t(desc.bindFlags), 8)));
    }
}

void RenderSystem::AssertCreateBufferArray(uint32_t numBuffers, Buffer* const* buffers) {
    if (numBuffers == 0) throwInvalid("cannot create buffer array with zero buffers");
    if (!buffers) throwInvalid("cannot create buffer array with invalid array pointer");
    for (uint32_t i = 0; i < numBuffers; ++i)
        if (!buffers[i]) throwInvalid("cannot create buffer array with invalid pointer in array");
}

void RenderSystem::AssertCreateShader(const ShaderDescriptor& desc) {
    if (!desc.source) throwInvalid("cannot create shader with <source> being a null pointer");
    // The size is checked for this source type alone; for others a 0 passes here.
    if (desc.sourceType == ShaderSourceType::BinaryBuffer && desc.sourceSize == 0)
        throwInvalid("cannot create shader from binary buffer with <sourceSize> being zero");
}

void RenderSystem::AssertCreateShaderProgram(const ShaderProgramDescriptor& desc) {
    const struct {
        const Shader* shader;
        const char* slot;
        ShaderType type;
        const char* typeName;
    } kSlots[] = {
        {desc.vertexShader, "vertexShader", ShaderType::Vertex, "Vertex"},
        {desc.tessControlShader, "tessControlShader", ShaderType::TessControl, "TessControl"},
        {desc.tessEvaluationShader, "tessEvaluationShader", ShaderType::TessEvaluation,
         "TessEvaluation"},
        {desc.geometryShader, "geometryShader", ShaderType::Geometry, "Geometry"},
        {desc.fragmentShader, "fragmentShader", ShaderType::Fragment, "Fragment"},
        {desc.computeShader, "computeShader", ShaderType::Compute, "Compute"},
    };
    int numShaders = 0;
    // Each filled slot is counted and must hold a shader of its own kind, so a fragment shader in
    // vertexShader throws before the combinations are looked at.
    for (const auto& slot : kSlots) {
        if (!slot.shader) continue;
        ++numShaders;
        if (slot.shader->GetType() != slot.type)
            throwInvalid(std::string("cannot create shader program with '") + slot.slot +
                         "' not being of type <KGL::ShaderType::" + slot.typeName + ">");
    }
    if (desc.computeShader) {
        if (numShaders > 1)
            throwInvalid(
                "cannot create shader program with 'computeShader' in conjunction with any other "
                "shader");
    } else if (!desc.vertexShader) {
        throwInvalid("cannot create shader program without vertex shader");
    } else if (!desc.tessControlShader != !desc.tessEvaluationShader) {
        // The negations turn both pointers into booleans, so this is reached when exactly one of
        // the pair is set. Both or neither pass.
        throwInvalid(
            "cannot create shader program with 'tessControlShader' and 'tessEvaluationShader' "
            "being partially specified");
    }
}

void RenderSystem::AssertCreateRenderTarget(const RenderTargetDescriptor& desc) {
    std::size_t numColors = 0;
    for (const AttachmentDescriptor& attachment : desc.attachments)
        numColors += attachment.type == AttachmentType::Color;
    // Eight colours plus one other attachment, 9 in all, is the most that passes: 9 colours fail
    // the first test, and 8 colours with 2 others the second.
    if (numColors > kMaxColorAttachments || desc.attachments.size() > kMaxColorAttachments + 1)
        throwTooManyColorAttachments("render target");
}

void RenderSystem::AssertCreateRenderPass(const RenderPassDescriptor& desc) {
    if (desc.colorAttachments.size() > kMaxColorAttachments)
        throwTooManyColorAttachments("render pass");
}

void RenderSystem::AssertImageDataSize(std::size_t dataSize, std::size_t requiredDataSize,
                                       const char* useCase) {
    if (dataSize >= requiredDataSize) return;
    throwInvalid("image data size is too small" + (useCase ? std::string(" for ") + useCase : "") +
                 " (" + std::to_string(requiredDataSize) + " byte(s) are required, but only " +
                 std::to_string(dataSize) + " is specified)");
}

void RenderSystem::CopyTextureImageData(const DstImageDescriptor& dst, const Extent3D& extent,
                                        Format format, const void* data, uint32_t rowStride) const {
    const FormatAttributes& attribs = GetFormatAttribs(format);
    // Widening the first factor makes the whole product use size_t, so where that has 64 bits a
    // large extent isn't cut to 32.
    const std::size_t pixels = std::size_t{extent.width} * extent.height * extent.depth;
    const std::size_t pixelSize = GetMemoryFootprint(attribs.format, attribs.dataType, 1);
    const std::size_t rowSize = extent.width * pixelSize;
    // A stride of 0 means that rows follow each other without padding.
    if (rowStride == 0) rowStride = uint32_t(rowSize);
    // Copies the source rows without their padding: at 3 bytes per pixel and width 3, a stride of
    // 12 becomes 9.
    const auto pack = [&](void* packed) {
        BitBlit(extent, uint32_t(pixelSize), packed, rowSize, rowSize * extent.height, data,
                rowStride, std::size_t{rowStride} * extent.height);
    };

    // Comes before both paths below, so nothing is written to dst.data when it is too small.
    AssertImageDataSize(dst.dataSize, GetMemoryFootprint(dst.format, dst.dataType, pixels));
    if (dst.format == attribs.format && dst.dataType == attribs.dataType) return pack(dst.data);

    ByteBuffer packed;
    // The conversion gets one unbroken run of pixels, so padded rows are packed into a temporary
    // first. packed is declared outside this block because data points into it until the
    // conversion is done.
    if (rowStride != rowSize) {
        packed = GenerateEmptyByteBuffer(pixels * pixelSize, false);
        pack(packed.get());
        data = packed.get();
    }
    const std::size_t dstSize = GetMemoryFootprint(dst.format, dst.dataType, pixels);
    ConvertImageBuffer({attribs.format, attribs.dataType, data, pixels * pixelSize},
                       {dst.format, dst.dataType, dst.data, dstSize}, config_.threadCount);
}

}  // namespace KGL
