#pragma once

#include <cstdint>
#include <memory>

namespace platform {

// OpenGL that draws in memory, not in a window of the system. The first three functions are steps in this
// order; nothing is loaded before. All answer whether the system could do it.
class OffScreenGL {
 public:
  OffScreenGL() = default;
  ~OffScreenGL();  // with all that was made in its context
  OffScreenGL(const OffScreenGL&) = delete;

  bool Open();
  bool ChooseFormat();  // 8 bits each for red, green, blue and alpha, 24 for depth
  bool MakeContext();

  using Surface = std::shared_ptr<void>;
  Surface MakeSurface(int32_t width, int32_t height) const;  // in pixels; null on failure
  bool MakeCurrent(const Surface& surface) const;
  void SetViewport(int32_t width, int32_t height) const;

  // As 0xAARRGGBB, from the top row to the bottom. What is current, and how it is set, stays.
  bool Read(const Surface& surface, int32_t width, int32_t height, uint32_t* pixels) const;

 private:
  bool MakeCurrent(void* surface, void* withContext) const;

  using Function = void (*)();
  Function (*find)(const char* name) = nullptr;  // of EGL and OpenGL alike
  void *display = nullptr, *format = nullptr;
  void* context = nullptr;
  void* reader = nullptr;  // a second context, since programs leave theirs in any state
};

}  // namespace platform
