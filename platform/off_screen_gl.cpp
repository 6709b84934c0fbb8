#include "platform/off_screen_gl.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GL/gl.h>

#include <algorithm>

#include "platform/shared_library.h"

namespace platform {

// The program is not linked to what the headers declare.
#define FOUND(function) reinterpret_cast<decltype(&function)>(find(#function))

bool OffScreenGL::Open() {
  void* const library = LoadSharedLibrary("libEGL.so.1");  // which stays: drivers have threads
  if (!library) return false;
  find = reinterpret_cast<decltype(find)>(FindExport(library, "eglGetProcAddress"));
  const auto getDisplay = find ? FOUND(eglGetPlatformDisplay) : nullptr;
  display = getDisplay ? getDisplay(EGL_PLATFORM_SURFACELESS_MESA, nullptr, nullptr) : EGL_NO_DISPLAY;
  return display && FOUND(eglInitialize)(display, nullptr, nullptr);
}

OffScreenGL::~OffScreenGL() {
  if (!display) return;
  MakeCurrent(EGL_NO_SURFACE, EGL_NO_CONTEXT);
  for (void* const each : {context, reader}) {
    if (each) FOUND(eglDestroyContext)(display, each);
  }
}

bool OffScreenGL::ChooseFormat() {
  constexpr EGLint kWanted[][2] = {{EGL_SURFACE_TYPE, EGL_PBUFFER_BIT},
                                   {EGL_RENDERABLE_TYPE, EGL_OPENGL_BIT},
                                   {EGL_RED_SIZE, 8},
                                   {EGL_GREEN_SIZE, 8},
                                   {EGL_BLUE_SIZE, 8},
                                   {EGL_ALPHA_SIZE, 8},
                                   {EGL_DEPTH_SIZE, 24},
                                   {EGL_NONE, 0}};
  EGLint count = 0;
  return FOUND(eglChooseConfig)(display, kWanted[0], &format, 1, &count) && count > 0;
}

bool OffScreenGL::MakeContext() {
  if (!FOUND(eglBindAPI)(EGL_OPENGL_API)) return false;
  context = FOUND(eglCreateContext)(display, format, EGL_NO_CONTEXT, nullptr);
  reader = FOUND(eglCreateContext)(display, format, EGL_NO_CONTEXT, nullptr);
  return context && reader;
}

OffScreenGL::Surface OffScreenGL::MakeSurface(int32_t width, int32_t height) const {
  const EGLint size[] = {EGL_WIDTH, width, EGL_HEIGHT, height, EGL_NONE};
  void* const surface = FOUND(eglCreatePbufferSurface)(display, format, size);
  if (!surface) return nullptr;
  return {surface,
          [display = display, destroy = FOUND(eglDestroySurface)](void* made) { destroy(display, made); }};
}

bool OffScreenGL::MakeCurrent(void* surface, void* withContext) const {
  return FOUND(eglMakeCurrent)(display, surface, surface, withContext);
}

bool OffScreenGL::MakeCurrent(const Surface& surface) const { return MakeCurrent(surface.get(), context); }

void OffScreenGL::SetViewport(int32_t width, int32_t height) const { FOUND(glViewport)(0, 0, width, height); }

bool OffScreenGL::Read(const Surface& surface, int32_t width, int32_t height, uint32_t* pixels) const {
  void* const before = FOUND(eglGetCurrentSurface)(EGL_DRAW);
  if (!MakeCurrent(surface.get(), reader)) return false;
  FOUND(glReadPixels)(0, 0, width, height, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, pixels);
  const bool isRead = FOUND(glGetError)() == GL_NO_ERROR;
  for (int32_t top = 0, bottom = height - 1; top < bottom; ++top, --bottom) {
    uint32_t* const row = pixels + int64_t(top) * width;
    std::swap_ranges(row, row + width, pixels + int64_t(bottom) * width);
  }
  // The plug-in may have destroyed the view that was current.
  return (MakeCurrent(before, context) || MakeCurrent(surface)) && isRead;
}

}  // namespace platform
