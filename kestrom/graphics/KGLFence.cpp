/*
 * Submits and awaits a fence on the calling thread's command queue.
 */
#include "kestrom/graphics/KGLFence.h"

#include "kestrom/graphics/KGLGraphic.h"

namespace duzevuzuve {

void KGLFence::submit() {
    KGLGraphic::getThreadLocalGraphic()->getCommandQueue()->Submit(*fence);
}

void KGLFence::wait(int64_t timeout) {
    // Microseconds become nanoseconds.
    KGLGraphic::getThreadLocalGraphic()->getCommandQueue()->WaitFence(*fence, timeout * 1000);
}

}  // namespace duzevuzuve
