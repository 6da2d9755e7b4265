#pragma once

#include <GLES3/gl32.h>

#include "kestrom/kgl/PipelineDescriptor.h"
#include "kestrom/kgl/TextureRegion.h"
#include "kestrom/kgl/UniformType.h"

// The layer's enumerations in OpenGL's words and back. A value that OpenGL ES has no word for is a
// mistake of the caller and raises std::invalid_argument, unless said otherwise.
namespace KGL::GLTypes {

GLenum Map(DataType dataType);
GLenum Map(ImageFormat format, bool integer = false);
GLenum Map(TextureType type);
GLenum Map(TextureSwizzle swizzle);
GLenum Map(SamplerAddressMode mode);
GLenum Map(SamplerFilter filter);
GLenum Map(SamplerFilter minFilter, SamplerFilter mipMapFilter);
GLenum Map(CompareOp op);  // GL_LESS for unknown values
GLenum Map(StencilOp op);
GLenum Map(StencilFace face);
GLenum Map(BlendOp op);
GLenum Map(BlendArithmetic arithmetic);  // GL_FUNC_ADD for unknown values
GLenum Map(CullMode mode);               // 0: culling off
GLenum Map(ShaderType type);

GLenum ToDrawMode(PrimitiveTopology topology);
GLenum ToPrimitiveMode(PrimitiveTopology topology);  // for transform feedback; 0 for patches
GLenum ToTextureCubeMap(unsigned int layer);
GLenum ToColorAttachment(unsigned int index);  // 0 beyond the eighth

GLenum MapFormat(Format format);          // layout of the pixels handed to OpenGL
GLenum MapInternalFormat(Format format);  // layout of the texture
GLenum FormatMapOrZero(Format format);
GLenum InternalFormatMapOrZero(Format format);

DataType UnmapDataType(GLenum dataType);
Format UnmapFormat(GLenum internalFormat);  // Undefined for unknown codes
UniformType UnmapUniformType(GLenum type);  // Undefined for unknown codes
bool IsIntegerTypedFormat(GLenum internalFormat);

[[noreturn]] void ThrowMapFailed(const char* typeName);

}  // namespace KGL::GLTypes
