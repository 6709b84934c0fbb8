#pragma once

#include "engine/plugins/protocol/host_interface.h"
#include "framework/controls/mouse_view.h"
#include "pellix/host/open_gl/context.h"

// A view in which a plug-in draws with OpenGL. It keeps the picture, and shows it wherever it is.
class Zq_GLView : public FWMouseView {
 public:
  static constexpr const char* kClassName = "Zq_GLView";

  void SetDrawFunction(ZqGLDrawFunction function) { draw = function; }
  void SetClickFunction(ZqGLClickFunction function) { click = function; }
  void SetMouseMovedFunction(ZqGLMouseMovedFunction function) { mouseMoved = function; }

  bool BeginGLDrawing();  // false where there is no OpenGL; the next call tries again
  void EndGLDrawing();    // shows the picture at once

  // Between points in the content of a window and pixels from its bottom left corner.
  static void WindowToGL(const FWWindow& window, int32_t* x, int32_t* y);
  static void GLToWindow(const FWWindow& window, int32_t* x, int32_t* y);

  void Draw(FWDrawContext& drawContext) override;
  FWRect GetDrawnRect() const override { return GetBounds(); }
  FWStr<255> GetClassName() const override { return FWStr<255>(kClassName); }

 private:
  bool Click(int32_t keys, const FWPoint& mouse) override;
  void FollowMouse(int32_t keys, const FWPoint& mouse, MousePhase phase) override;

  std::unique_ptr<Engine3D::GL_ContextWindowPAC> context;
  ZqGLDrawFunction draw = nullptr;
  ZqGLClickFunction click = nullptr;
  ZqGLMouseMovedFunction mouseMoved = nullptr;
  bool isPictureNew = false;  // and need not be drawn by the plug-in again
};
