#pragma once

#include "framework/application/drawing/draw_context.h"
#include "framework/foundation/text/exceptions.h"
#include "platform/off_screen_gl.h"

namespace Engine3D {

class GL_ExceptionX : public FWException {
  using FWException::FWException;
};

// What OpenGL draws in. All but the destructor throw GL_ExceptionX.
class GL_ContextPAC {
 public:
  virtual ~GL_ContextPAC() = default;
  virtual std::unique_ptr<FWDrawContext> MakeDrawContext() = 0;  // for the same pixels
  virtual void MakeCurrent() = 0;                                // with its viewport
  virtual void MakeCurrentNoViewport() = 0;
  virtual void UpdateViewport(const FWRect& /*rect*/) {}
  virtual void SwapBuffers() = 0;  // what was drawn can be seen
};

// A part of a window, as large as its pixels there. All of them share one OpenGL context, with the textures
// and lists in it, which lives as long as any of them.
class GL_ContextWindowPAC : public GL_ContextPAC {
 public:
  GL_ContextWindowPAC(const FWWindow& window, const FWRect& rect);  // in the content of the window

  std::unique_ptr<FWDrawContext> MakeDrawContext() override;
  void MakeCurrent() override;
  void MakeCurrentNoViewport() override;
  void UpdateViewport(const FWRect& rect) override;  // when the part may have changed
  void SwapBuffers() override;

  const ImageBuffer& GetPicture() const { return picture; }  // as of the last swap

 private:
  const FWWindow& window;
  const std::shared_ptr<platform::OffScreenGL> openGL;
  platform::OffScreenGL::Surface surface;
  int32_t width = 0, height = 0;  // of the surface
  ImageBuffer picture;
};

std::unique_ptr<GL_ContextWindowPAC> MakeWindowContext(const FWWindow& window, const FWRect& rect);

}  // namespace Engine3D
