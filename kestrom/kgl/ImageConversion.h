#pragma once

#include <memory>

#include "kestrom/kgl/Geometry.h"
#include "kestrom/kgl/ImageDescriptor.h"

namespace KGL {

using ByteBuffer = std::unique_ptr<std::byte[]>;

// From this value on, a thread count stands for one per processor core.
inline constexpr std::size_t kMaxThreadCount = 0xFFFFFFFF;

// Change the order or type of the channels. Channels that the source lacks become 0, alpha full.
// False or null when there is nothing to change. Sizes that don't fit throw.
bool ConvertImageBuffer(const SrcImageDescriptor& src, const DstImageDescriptor& dst,
                        std::size_t threadCount = 0);
ByteBuffer ConvertImageBuffer(const SrcImageDescriptor& src, ImageFormat dstFormat,
                              DataType dstDataType, std::size_t threadCount = 0);

// Strides are in pixels.
void CopyImageBufferRegion(const DstImageDescriptor& dst, const Offset3D& dstOffset,
                           uint32_t dstRowStride, uint32_t dstLayerStride,
                           const SrcImageDescriptor& src, const Offset3D& srcOffset,
                           uint32_t srcRowStride, uint32_t srcLayerStride, const Extent3D& extent);

// Strides are in bytes.
void BitBlit(const Extent3D& extent, uint32_t bytesPerPixel, void* dst, std::size_t dstRowStride,
             std::size_t dstLayerStride, const void* src, std::size_t srcRowStride,
             std::size_t srcLayerStride);

ByteBuffer GenerateImageBuffer(ImageFormat format, DataType dataType, std::size_t numPixels,
                               const Color<double, 4>& color);
ByteBuffer GenerateEmptyByteBuffer(std::size_t size, bool initialize = true);

uint16_t CompressFloat16(float value);  // cuts the digits that don't fit
float DecompressFloat16(uint16_t value);

}  // namespace KGL
