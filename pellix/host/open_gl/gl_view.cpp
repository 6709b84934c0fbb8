#include "pellix/host/open_gl/gl_view.h"

#include "common/saturated.h"
#include "framework/application/views/view_factory.h"
#include "framework/controls/control_access.h"
#include "framework/foundation/pictures/screens.h"
#include "pellix/host/dialogs/control_calls.h"
#include "pellix/host/dialogs/modal_dialog.h"

static SubClassFactory<FWView, Zq_GLView> factory(Zq_GLView::kClassName);

// ---- Drawing ----

bool Zq_GLView::BeginGLDrawing() try {
  const FWRect rect = GetWindowBounds();
  if (!context) context = Engine3D::MakeWindowContext(*GetWindow(), rect);
  context->UpdateViewport(rect);
  context->MakeCurrent();
  return true;
} catch (const Engine3D::GL_ExceptionX&) {
  return false;
}

void Zq_GLView::EndGLDrawing() {
  if (!context) return;
  context->SwapBuffers();
  isPictureNew = true;
  Guarded([this] { FWRedraw(*this); });  // in which plug-ins may draw other controls
  isPictureNew = false;
}

void Zq_GLView::Draw(FWDrawContext& drawContext) {
  if (draw && !isPictureNew) {
    const Zq_ModalDialog::Use use(Zq_ModalDialog::Of(*this));
    draw(HandleOf<ZqControl>(this));
  }
  if (context && context->GetPicture().HasBitmap()) {
    drawContext.DrawImageAt(&context->GetPicture(), GetBounds());
  } else if (!draw) {
    drawContext.FillRectWithColor(GetBounds(), FWColor(255, 127, 127, 127));
  }
}

// ---- Mouse ----

bool Zq_GLView::Click(int32_t keys, const FWPoint& mouse) {
  if (!click) return true;
  const Zq_ModalDialog::Use use(Zq_ModalDialog::Of(*this));
  return click(HandleOf<ZqControl>(this), keys, mouse.h, mouse.v) != 0;
}

void Zq_GLView::FollowMouse(int32_t keys, const FWPoint& mouse, MousePhase phase) {
  if (!mouseMoved) return;
  const Zq_ModalDialog::Use use(Zq_ModalDialog::Of(*this));
  mouseMoved(HandleOf<ZqControl>(this), keys, mouse.h, mouse.v, phase);
}

// ---- Coordinates ----

void Zq_GLView::WindowToGL(const FWWindow& window, int32_t* x, int32_t* y) {
  const double scale = FWGetDisplayScale();
  const double fromTop = double(window.GetFrameOffsetV()) + *y;
  *x = Saturated<int32_t>(scale * (double(window.GetFrameOffsetH()) + *x));
  *y = Saturated<int32_t>(scale * (window.GetClientBounds().Height() - fromTop));
}

void Zq_GLView::GLToWindow(const FWWindow& window, int32_t* x, int32_t* y) {
  const double scale = FWGetDisplayScale();
  *x = Saturated<int32_t>(*x / scale - window.GetFrameOffsetH());
  *y = Saturated<int32_t>(window.GetClientBounds().Height() - *y / scale - window.GetFrameOffsetV());
}

// ---- The plug-in's calls ----

void Zq_SetGLDrawFunction(ZqControl* view, ZqGLDrawFunction function) {
  WithControl<Zq_GLView>(view, [function](Zq_GLView& glView) { glView.SetDrawFunction(function); });
}
void Zq_SetGLClickFunction(ZqControl* view, ZqGLClickFunction function) {
  WithControl<Zq_GLView>(view, [function](Zq_GLView& glView) { glView.SetClickFunction(function); });
}
void Zq_SetGLControlMouseMoved(ZqControl* view, ZqGLMouseMovedFunction function) {
  WithControl<Zq_GLView>(view, [function](Zq_GLView& glView) { glView.SetMouseMovedFunction(function); });
}

int32_t Zq_BeginGLDrawing(ZqControl* view) {
  return WithControl<Zq_GLView>(view, 0, [](Zq_GLView& glView) { return glView.BeginGLDrawing(); });
}
void Zq_EndGLDrawing(ZqControl* view) {
  WithControl<Zq_GLView>(view, [](Zq_GLView& glView) { glView.EndGLDrawing(); });
}

void Zq_WindowToGL(ZqDialog* dialog, int32_t* x, int32_t* y) {
  if (dialog && x && y) Zq_GLView::WindowToGL(*Behind(dialog), x, y);
}
void Zq_GLToWindow(ZqDialog* dialog, int32_t* x, int32_t* y) {
  if (dialog && x && y) Zq_GLView::GLToWindow(*Behind(dialog), x, y);
}
