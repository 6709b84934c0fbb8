#include "pellix/host/open_gl/context.h"

#include <algorithm>

#include "framework/application/events/input.h"
#include "framework/application/windows/window.h"

namespace Engine3D {

static void Check(bool isDone, const char* problem) {
  if (!isDone) throw GL_ExceptionX(problem);
}

static constexpr const char* kNoWindow = "a child OpenGL window could not be created";

static std::shared_ptr<platform::OffScreenGL> ShareOpenGL() {
  static std::weak_ptr<platform::OffScreenGL> shared;
  if (auto openGL = shared.lock()) return openGL;
  const auto openGL = std::make_shared<platform::OffScreenGL>();
  Check(openGL->Open(), kNoWindow);
  Check(openGL->ChooseFormat(), "there was no appropriate pixel format available");
  Check(openGL->MakeContext(), "an OpenGL context could not be created.");
  shared = openGL;
  return openGL;
}

GL_ContextWindowPAC::GL_ContextWindowPAC(const FWWindow& window, const FWRect& rect)
    : window(window), openGL(ShareOpenGL()) {
  UpdateViewport(rect);
}

void GL_ContextWindowPAC::UpdateViewport(const FWRect& rect) {
  FWRect inWindow = rect;
  inWindow.Offset(window.GetFrameOffsetH(), window.GetFrameOffsetV());
  const desktop::Rect pixels = FWScaleRect(inWindow);
  const int32_t newWidth = std::max(pixels.Width(), 1), newHeight = std::max(pixels.Height(), 1);
  if (surface && newWidth == width && newHeight == height) return;

  constexpr int32_t kLongestSide = INT16_MAX;  // of a picture
  constexpr int64_t kMostPixels = 1 << 26;     // more than any screen has
  Check(std::max(newWidth, newHeight) <= kLongestSide && int64_t(newWidth) * newHeight <= kMostPixels,
        kNoWindow);
  platform::OffScreenGL::Surface newSurface = openGL->MakeSurface(newWidth, newHeight);
  Check(newSurface != nullptr, "an OpenGL error occured");
  surface = std::move(newSurface);
  width = newWidth;
  height = newHeight;
}

void GL_ContextWindowPAC::MakeCurrentNoViewport() {
  Check(openGL->MakeCurrent(surface), "could not set the current OpenGL context");
}

void GL_ContextWindowPAC::MakeCurrent() {
  MakeCurrentNoViewport();
  openGL->SetViewport(width, height);
}

void GL_ContextWindowPAC::SwapBuffers() {
  if (picture.GetWidth() != width || picture.GetHeight() != height) {
    picture.SetBounds(FWRect(0, 0, width, height));
  }
  Check(picture.HasBitmap() && openGL->Read(surface, width, height, picture.Row<uint32_t>(0)),
        "SwapBuffers failed");
}

std::unique_ptr<FWDrawContext> GL_ContextWindowPAC::MakeDrawContext() {
  return std::make_unique<FWDrawContext>(&picture);
}

std::unique_ptr<GL_ContextWindowPAC> MakeWindowContext(const FWWindow& window, const FWRect& rect) {
  return std::make_unique<GL_ContextWindowPAC>(window, rect);
}

}  // namespace Engine3D
