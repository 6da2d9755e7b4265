/*
 * Describes how vertex attributes lie in their buffers and builds interleaved formats one
 * attribute at a time. AppendAttribute derives location and offset from the attribute before, then
 * gives the whole format a new stride. Strides or slots that differ between attributes therefore
 * have to be set after the last append.
 */
#include "kestrom/kgl/VertexFormat.h"

#include <algorithm>

namespace KGL {

VertexAttribute::VertexAttribute(std::string name, Format format, uint32_t location,
                                 uint32_t instanceDivisor, SystemValue systemValue)
    : name(std::move(name)),
      format(format),
      location(location),
      systemValue(systemValue),
      instanceDivisor(instanceDivisor) {}

VertexAttribute::VertexAttribute(std::string name, uint32_t semanticIndex, Format format,
                                 uint32_t location, uint32_t instanceDivisor)
    : VertexAttribute(std::move(name), semanticIndex, format, location, 0, 0, 0, instanceDivisor) {}

VertexAttribute::VertexAttribute(std::string name, Format format, uint32_t location,
                                 uint32_t offset, uint32_t stride, uint32_t slot,
                                 uint32_t instanceDivisor)
    : VertexAttribute(std::move(name), 0, format, location, offset, stride, slot, instanceDivisor) {
}

VertexAttribute::VertexAttribute(std::string name, uint32_t semanticIndex, Format format,
                                 uint32_t location, uint32_t offset, uint32_t stride, uint32_t slot,
                                 uint32_t instanceDivisor)
    : name(std::move(name)),
      format(format),
      location(location),
      semanticIndex(semanticIndex),
      slot(slot),
      offset(offset),
      stride(stride),
      instanceDivisor(instanceDivisor) {}

// A format that vertices may not carry counts as 0 bytes, so an attribute appended after it lands
// on the same offset.
uint32_t VertexAttribute::GetSize() const {
    const FormatAttributes& attribs = GetFormatAttribs(format);
    return attribs.flags & FormatFlags::SupportsVertex ? attribs.bitSize / 8 : 0;
}

void VertexFormat::AppendAttribute(const VertexAttribute& attribute, bool customLocation,
                                   uint32_t offset) {
    VertexAttribute appended = attribute;
    const VertexAttribute* previous = attributes.empty() ? nullptr : &attributes.back();
    // Location 0 counts as not chosen once there is a previous attribute; customLocation keeps it
    // at 0. Other locations stay as given.
    if (!customLocation && appended.location == 0 && previous)
        appended.location = previous->location + 1;
    // The offset stored in the given attribute is ignored in favour of the parameter. After 16
    // bytes at offset 0, the next attribute starts at 16.
    if (offset == kAppendOffset) offset = previous ? previous->offset + previous->GetSize() : 0;
    appended.offset = offset;
    // This may reallocate the vector, so the previous pointer must not be used from here on.
    attributes.push_back(std::move(appended));

    uint32_t stride = 0;
    // The furthest end counts, not the last one, because a custom offset may place an attribute
    // before others.
    for (const VertexAttribute& a : attributes) stride = std::max(stride, a.offset + a.GetSize());
    SetStride(stride);
}

uint32_t VertexFormat::GetStride() const {
    // The first attribute speaks for the format; where strides differ by slot, use the overload
    // that takes one.
    return attributes.empty() ? 0 : attributes.front().stride;
}

uint32_t VertexFormat::GetStride(uint32_t slot) const {
    const auto found = std::ranges::find(attributes, slot, &VertexAttribute::slot);
    return found == attributes.end() ? 0 : found->stride;
}

void VertexFormat::SetStride(uint32_t stride) {
    for (VertexAttribute& attribute : attributes) attribute.stride = stride;
}

void VertexFormat::SetStride(uint32_t stride, uint32_t slot) {
    for (VertexAttribute& attribute : attributes)
        if (attribute.slot == slot) attribute.stride = stride;
}

void VertexFormat::SetSlot(uint32_t slot) {
    for (VertexAttribute& attribute : attributes) attribute.slot = slot;
}

}  // namespace KGL
