#include "platform/GLContext.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>

#include <algorithm>
#include <string_view>
#include <vector>

namespace platform {

namespace {

template <typename Function>
Function eglFunction(const char* name) {
    return reinterpret_cast<Function>(eglGetProcAddress(name));
}

bool isSoftware(EGLDeviceEXT device) {
    static const auto queryString =
        eglFunction<PFNEGLQUERYDEVICESTRINGEXTPROC>("eglQueryDeviceStringEXT");
    const char* extensions = queryString ? queryString(device, EGL_EXTENSIONS) : nullptr;
    return extensions && std::string_view(extensions).find("software") != std::string_view::npos;
}

// Graphics processors first, the software rasteriser after them.
std::vector<EGLDeviceEXT> devices() {
    const auto queryDevices = eglFunction<PFNEGLQUERYDEVICESEXTPROC>("eglQueryDevicesEXT");
    EGLint count = 0;
    if (!queryDevices || !queryDevices(0, nullptr, &count)) return {};
    std::vector<EGLDeviceEXT> found(count);
    queryDevices(count, found.data(), &count);
    std::stable_partition(found.begin(), found.end(),
                          [](EGLDeviceEXT device) { return !isSoftware(device); });
    return found;
}

struct Display {
    EGLDisplay display = EGL_NO_DISPLAY;
    EGLConfig config = nullptr;

    bool open(EGLDisplay candidate) {
        if (candidate == EGL_NO_DISPLAY || !eglInitialize(candidate, nullptr, nullptr))
            return false;
        const EGLint wanted[] = {EGL_RENDERABLE_TYPE, EGL_OPENGL_ES3_BIT, EGL_SURFACE_TYPE,
                                 EGL_DONT_CARE, EGL_NONE};
        EGLint count = 0;
        if (!eglChooseConfig(candidate, wanted, &config, 1, &count) || count == 0) return false;
        display = candidate;
        return true;
    }
};

// Opened once and kept: closing a display would take every context of the process with it.
const Display& sharedDisplay() {
    static const Display shared = [] {
        Display result;
        const auto platformDisplay =
            eglFunction<PFNEGLGETPLATFORMDISPLAYEXTPROC>("eglGetPlatformDisplayEXT");
        if (!platformDisplay) return result;
        for (EGLDeviceEXT device : devices())
            if (result.open(platformDisplay(EGL_PLATFORM_DEVICE_EXT, device, nullptr)))
                return result;
        result.open(platformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr));
        return result;
    }();
    return shared;
}

}  // namespace

std::unique_ptr<GLContext> GLContext::create(const GLContext* shareWith) {
    const auto& [display, config] = sharedDisplay();
    if (display == EGL_NO_DISPLAY) return nullptr;
    eglBindAPI(EGL_OPENGL_ES_API);
    const EGLint attributes[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_NONE};
    EGLContext context = eglCreateContext(
        display, config, shareWith ? shareWith->context_ : EGL_NO_CONTEXT, attributes);
    if (context == EGL_NO_CONTEXT) return nullptr;
    return std::unique_ptr<GLContext>(new GLContext(context, true));
}

std::unique_ptr<GLContext> GLContext::adoptCurrent() {
    EGLContext context = eglGetCurrentContext();
    if (context == EGL_NO_CONTEXT) return nullptr;
    return std::unique_ptr<GLContext>(new GLContext(context, false));
}

GLContext::~GLContext() {
    if (!owned_) return;
    if (isCurrent()) releaseCurrent();
    eglDestroyContext(sharedDisplay().display, context_);
}

bool GLContext::makeCurrent() {
    return eglMakeCurrent(sharedDisplay().display, EGL_NO_SURFACE, EGL_NO_SURFACE, context_);
}

bool GLContext::isCurrent() const {
    return eglGetCurrentContext() == context_;
}

void GLContext::releaseCurrent() {
    eglMakeCurrent(sharedDisplay().display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
}

int GLContext::majorVersion() const {
    EGLint version = 0;
    eglQueryContext(sharedDisplay().display, context_, EGL_CONTEXT_CLIENT_VERSION, &version);
    return version;
}

}  // namespace platform
