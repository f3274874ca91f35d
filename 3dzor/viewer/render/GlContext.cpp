/*
 * Opens an OpenGL 3.3 context through EGL without any surface. Create tries the displays from
 * FindDisplays in order, devices first and the surfaceless platform last, and keeps the first that
 * yields a context. A CUse then makes it current for the calling thread until the end of its
 * scope.
 */
#include "3dzor/viewer/render/GlContext.h"

#define EGL_NO_X11
#include <EGL/egl.h>
#include <EGL/eglext.h>

#include <vector>

namespace {

/// Graphics cards come before the software driver.
std::vector<EGLDisplay> FindDisplays() {
    constexpr int kMostDevices = 16;
    EGLDeviceEXT devices[kMostDevices];
    EGLint count = 0;
    // Without the extension the count stays 0, and only the surfaceless display is left to try.
    if (const auto query = reinterpret_cast<PFNEGLQUERYDEVICESEXTPROC>(eglGetProcAddress("eglQueryDevicesEXT")))
        query(kMostDevices, devices, &count);
    std::vector<EGLDisplay> displays;
    for (int i = 0; i < count; i++)
        displays.push_back(eglGetPlatformDisplay(EGL_PLATFORM_DEVICE_EXT, devices[i], nullptr));
    displays.push_back(eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr));
    return displays;
}

}

std::unique_ptr<CGlContext> CGlContext::Create() {
    constexpr EGLint kVersion[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_CONTEXT_MINOR_VERSION, 3, EGL_NONE};
    // A display is the process's, shared by all contexts: it is never terminated.
    for (const EGLDisplay display : FindDisplays()) {
        if (!eglInitialize(display, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_API)) continue;
        if (const EGLContext context = eglCreateContext(display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, kVersion))
            return std::unique_ptr<CGlContext>(new CGlContext(display, context));
    }
    return nullptr;
}

CGlContext::~CGlContext() { eglDestroyContext(m_display, m_context); }

CGlContext::CUse::CUse(const CGlContext& context) : m_display(context.m_display) {
    // EGL keeps the bound API for each thread, and this thread may not be the one that ran Create.
    eglBindAPI(EGL_OPENGL_API);
    eglMakeCurrent(m_display, EGL_NO_SURFACE, EGL_NO_SURFACE, context.m_context);
}

// Leaves no context current, even if another one was before, so uses must not be nested.
CGlContext::CUse::~CUse() { eglMakeCurrent(m_display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT); }
