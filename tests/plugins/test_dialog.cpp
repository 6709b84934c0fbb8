#include <GL/gl.h>
#include <dlfcn.h>

#include <iterator>
#include <string>
#include <utility>

#include "engine/plugins/protocol/host_interface.h"
#include "engine/plugins/protocol/plugin_entry.h"

// Shows its dialog when it is to build geometry, of which it has none, and writes down beside its library
// what the person has set there. It finds everything that its host offers by name.
using namespace plugin_protocol;

#define HOST(name) (reinterpret_cast<decltype(&Zq_##name)>(dlsym(RTLD_DEFAULT, "Zq_" #name)))

namespace {

// The numbers of its resources, and of the controls in there.
enum ID : int32_t {
  kSunPicture = 140,
  kLayout = 300,
  kDotCursor = 400,
  kOptions = 10,
  kQuality = 12,
  kSize = 13,
  kScroller = 14,
  kName = 16,
  kGreet = 17,
  kDrawing = 19,
  kList = 20,
  kColor = 22,
  kReady = 26,
  kShape = 30,
};

struct Life {
  ZqDialog* dialog = nullptr;
  ZqCurve sky = 0;
  float turn = 20;  // of the shape, in degrees
  std::string events;
} life;

ZqControl* Find(int32_t id) { return HOST(FindControlByID)(life.dialog, id); }

// ---- What it draws ----

// A cube in the light of the left, drawn anew for each turn.
void DrawShape(ZqControl* view) {
  static constexpr float kNormals[6][3] = {{1, 0, 0},  {-1, 0, 0}, {0, 1, 0},
                                           {0, -1, 0}, {0, 0, 1},  {0, 0, -1}};
  static constexpr float kFromLeft[] = {-0.5f, 0.4f, 1, 0}, kOrange[] = {1, 0.5f, 0.1f, 1};
  if (!HOST(BeginGLDrawing)(view)) return;
  glClearColor(0.1f, 0.1f, 0.3f, 1);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  glEnable(GL_DEPTH_TEST);
  glEnable(GL_LIGHTING);
  glEnable(GL_LIGHT0);
  glLightfv(GL_LIGHT0, GL_POSITION, kFromLeft);
  glMaterialfv(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE, kOrange);

  glMatrixMode(GL_PROJECTION);
  glLoadIdentity();
  glOrtho(-3, 3, -1.8, 1.8, -5, 5);
  glMatrixMode(GL_MODELVIEW);
  glLoadIdentity();
  glRotatef(25, 1, 0, 0);
  glRotatef(life.turn, 0, 1, 0);
  glBegin(GL_QUADS);
  for (const auto& normal : kNormals) {
    glNormal3fv(normal);
    for (const auto& [a, b] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) {
      const int axis = normal[0] != 0 ? 0 : normal[1] != 0 ? 1 : 2;
      float corner[3];
      corner[axis] = normal[axis];
      corner[(axis + 1) % 3] = float(a);
      corner[(axis + 2) % 3] = float(b);
      glVertex3fv(corner);
    }
  }
  glEnd();
  HOST(EndGLDrawing)(view);
}

int32_t TurnShape(ZqControl* view, int32_t, int32_t x, int32_t) {
  for (int32_t newX = x, y = 0; HOST(TrackMouseDown)(view, &newX, &y); x = newX) {
    life.turn += float(newX - x);
    DrawShape(view);
  }
  life.events += "turned ";
  return 0;
}

// The gradient, from the left to the right.
void DrawSky(ZqControl* control, ZqContext* context) {
  ZqRect bounds;
  HOST(GetControlBounds)(control, &bounds);
  for (int32_t x = bounds.left; x < bounds.right; ++x) {
    float values[4] = {float(x - bounds.left) / float(bounds.right - bounds.left)};
    HOST(GradientDataRequest)(life.sky, kZqEvaluate, 0, values);
    const ZqRGB color{uint8_t(255 * values[1]), uint8_t(255 * values[2]), uint8_t(255 * values[3])};
    HOST(SetForeColor)(context, &color);
    HOST(MoveTo)(context, x, bounds.top);
    HOST(LineTo)(context, x, bounds.bottom - 1);
  }
}

void MakeSky() {
  HOST(GradientDataRequest)(0, kZqMakeCurve, 0, &life.sky);
  ZqGradientKey keys[] = {
      {0, {1, 0.1f, 0.2f, 0.6f}, 0}, {0.6f, {1, 1, 0.8f, 0.5f}, 0}, {1, {1, 0.9f, 0.3f, 0.1f}, 0}};
  HOST(GradientDataRequest)(life.sky, kZqSetAllKeys, int32_t(std::size(keys)), keys);
}

// ---- What happens ----

void Greet(ZqControl*, ZqContext*) {
  char name[100];
  int32_t size = sizeof name;
  HOST(GetEditTextString)(Find(kName), name, &size);
  HOST(SetControlTitle)(Find(kReady), ("Hello " + std::string(name)).c_str());
  HOST(InsertListItem)(Find(kList), 0, name);
  life.events += "greeted ";
}

void Note(ZqControl* control, ZqContext*) {
  life.events += std::to_string(HOST(GetControlID)(control)) + ' ';
}

ZqFile* FileHere(const char* name, const char* extension) {
  ZqDirectory* const folder = HOST(GetHomeDirectory)();
  ZqFile* const file = HOST(MakeFileRef)(folder, name, 0, extension);
  HOST(DestroyDirectoryRef)(folder);
  return file;
}

void SetUp(ZqResourceFile* resources) {
  life.dialog = HOST(MakeDialog)(resources, kLayout);
  HOST(SetDialogTitle)(life.dialog, "Settings");
  HOST(SetGLDrawFunction)(Find(kShape), DrawShape);
  HOST(SetGLClickFunction)(Find(kShape), TurnShape);
  HOST(SetUserControlDraw)(Find(kDrawing), DrawSky);
  HOST(SetControlHitFunction)(Find(kGreet), Greet);
  for (const int32_t id : {kOptions, kQuality, kSize, kScroller, kList, kColor}) {
    HOST(SetControlHitFunction)(Find(id), Note);
  }
  for (const char* row : {"One", "Two", "Three"}) HOST(InsertListItem)(Find(kList), 99, row);
}

// The colour in the middle of what OpenGL has drawn, as the dialog shows it.
ZqRGB TakeShapeColor() {
  ZqRect place, pixel{0, 0, 1, 1};
  HOST(GetControlBounds)(Find(kShape), &place);
  place.left = (place.left + place.right) / 2;
  place.top = (place.top + place.bottom) / 2;
  HOST(SetRect)(&place, place.left, place.top, place.left + 1, place.top + 1);
  ZqImage* const image = HOST(MakeImageBuffer)(&pixel);
  ZqContext* const context = HOST(MakeContextForDialog)(life.dialog);
  HOST(CaptureImage)(context, image, &place, &pixel);
  const auto* const bytes = static_cast<const uint8_t*>(HOST(GetBufferBaseAddress)(image));
  const ZqRGB color{bytes[2], bytes[1], bytes[0]};
  HOST(DestroyContext)(context);
  HOST(DestroyImageBuffer)(image);
  return color;
}

int32_t NoteState(ZqDialog*) {
  const ZqRGB color = TakeShapeColor();
  life.events += color.red > color.blue ? "lit " : "dark ";
  return 1;
}

void WriteDown(int32_t result) {
  ZqFile* const file = FileHere("told", "txt");
  ZqStream* const stream = HOST(OpenFileStream)(file, kZqWrite);
  const std::string text = life.events + (result ? "ok" : "cancelled");
  auto size = int32_t(text.size());
  HOST(WriteStream)(stream, text.data(), &size);
  HOST(CloseStream)(stream);
  HOST(DestroyFileRef)(file);
}

void RunDialog() {
  ZqFile* const file = FileHere("test_dialog", "rsrc");
  ZqResourceFile* const resources = HOST(OpenResourceFile)(file);
  HOST(DestroyFileRef)(file);
  MakeSky();
  SetUp(resources);
  HOST(SetDialogValidateFunction)(life.dialog, NoteState);
  WriteDown(HOST(ExecuteDialog)(life.dialog));
  HOST(DestroyDialog)(life.dialog);
  HOST(GradientDataRequest)(life.sky, kZqDestroyCurve, 0, nullptr);
  HOST(CloseResourceFile)(resources);
}

}  // namespace

int32_t ServeHost(uint32_t selector, uint32_t, void*) {
  if (selector == Code("GENM")) RunDialog();
  return kDone;
}
