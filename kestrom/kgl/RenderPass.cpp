/*
 * Lists which colour attachments a render pass clears, packed at the front of a caller's array of
 * count bytes.
 */
#include "kestrom/kgl/RenderPass.h"

#include <algorithm>

namespace KGL {

void ResetClearColorAttachmentIndices(uint32_t count, uint8_t* indices) {
    std::fill_n(indices, count, uint8_t{0xFF});
}

uint32_t FillClearColorAttachmentIndices(uint32_t count, uint8_t* indices,
                                         const RenderPassDescriptor& desc) {
    // Clearing the second and third of three attachments with count 4 gives 1, 2, 0xFF, 0xFF and
    // returns 2.
    ResetClearColorAttachmentIndices(count, indices);
    uint32_t filled = 0;
    for (std::size_t i = 0; i < desc.colorAttachments.size() && filled < count; ++i)
        if (desc.colorAttachments[i].loadOp == AttachmentLoadOp::Clear)
            indices[filled++] = uint8_t(i);
    return filled;
}

}  // namespace KGL
