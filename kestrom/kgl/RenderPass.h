#pragma once

#include <vector>

#include "kestrom/kgl/Format.h"
#include "kestrom/kgl/RenderSystemChild.h"

namespace KGL {

inline constexpr uint32_t kMaxColorAttachments = 8;

enum class AttachmentLoadOp : uint32_t { Undefined, Load, Clear };
enum class AttachmentStoreOp : uint32_t { Undefined, Store };

struct AttachmentFormatDescriptor {
    Format format = Format::Undefined;
    AttachmentLoadOp loadOp = AttachmentLoadOp::Undefined;
    AttachmentStoreOp storeOp = AttachmentStoreOp::Store;
};

struct RenderPassDescriptor {
    std::vector<AttachmentFormatDescriptor> colorAttachments;
    AttachmentFormatDescriptor depthAttachment;
    AttachmentFormatDescriptor stencilAttachment;
    uint32_t samples = 1;
};

// Indices of the colour attachments that a pass clears, 0xFF behind the last.
void ResetClearColorAttachmentIndices(uint32_t count, uint8_t* indices);
uint32_t FillClearColorAttachmentIndices(uint32_t count, uint8_t* indices,
                                         const RenderPassDescriptor& desc);

// What happens to a target's attachments when drawing begins.
class RenderPass : public Numbered<RenderPass, kRenderPass> {
public:
    using Numbered::Numbered;
};

}  // namespace KGL
