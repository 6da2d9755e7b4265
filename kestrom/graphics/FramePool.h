#pragma once

#include <map>
#include <memory>
#include <utility>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/Extent2D.h"

namespace duzevuzuve {

// Video frames whose memory is used again once they are let go of, on whatever thread. The pool
// itself belongs to one thread, and may end before its frames.
class FramePool {
public:
    // Null when there is no memory.
    AVFramePtr newFrame(AVPixelFormat format, KGL::Extent2D size);

private:
    struct Free {
        void operator()(AVBufferPool* pool) const { av_buffer_pool_uninit(&pool); }
    };

    std::map<int, std::unique_ptr<AVBufferPool, Free>> buffers_;  // by their bytes
};

}  // namespace duzevuzuve
