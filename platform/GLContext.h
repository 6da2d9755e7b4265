#pragma once

#include <memory>

#include "platform/Export.h"

namespace platform {

// An off-screen OpenGL ES 3 context: what is drawn ends in framebuffer objects, never in a window.
class PLATFORM_API GLContext {
public:
    // Null when the machine has no OpenGL ES 3. Objects are shared with `shareWith` when it is
    // given.
    static std::unique_ptr<GLContext> create(const GLContext* shareWith = nullptr);
    // The calling thread's context, whoever made it and will end it. Null when there is none.
    static std::unique_ptr<GLContext> adoptCurrent();
    ~GLContext();
    GLContext(const GLContext&) = delete;
    GLContext& operator=(const GLContext&) = delete;

    // A context is current on one thread at a time, and a thread has one current context.
    bool makeCurrent();
    bool isCurrent() const;
    static void releaseCurrent();

    int majorVersion() const;  // of OpenGL ES: 3, but an adopted context may be older

private:
    GLContext(void* context, bool owned) : context_(context), owned_(owned) {}

    void* const context_;  // EGLContext, kept out of this header with its many macros
    const bool owned_;
};

}  // namespace platform
